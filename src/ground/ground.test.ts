/*
 * Starts one ground for all tests, serves pages from its folder and checks both ends of what
 * happens: inside a page with `evaluate`, in this process through signals, `heard` and the desk.
 * The engine reports later than it is asked, so tests wait with `until` before they compare. The
 * ground, its folder, its downloads and the folder where dialogs begin outlive a test, so files
 * and counts left by one are there for the next. Tests that open views end them by force, which no
 * page can hold up.
 */
import { randomBytes } from "node:crypto";
import { mkdirSync, readdirSync, readFileSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import type { BridgeGround, PageView } from "./index";
import { evaluate, startTestGround, type TestGround, until } from "./testing";

// The hooks need the long limit too, since `beforeAll` starts the ground.
vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 });

/**
 * Set in `beforeAll`, so only hooks, tests and functions that they call may read it, not code that
 * runs while the tests are being declared.
 */
let ground: TestGround;
/**
 * The one handler of the wire "from" adds to this for every view, and tests compare it whole,
 * hence the emptying before each test.
 */
const heard: { wire: string; data: unknown; view: number; mainFrame: boolean }[] = [];
const pngSignature = [137, 80, 78, 71];

/**
 * Handed over as source text by `String(bridge)`, so it can use nothing from outside its body. Its
 * parameter hides the `ground` of the tests.
 */
function bridge(ground: BridgeGround) {
  ground.expose("velk", {
    args: ground.args,
    send: ground.send,
    on: ground.on,
    pathOf: ground.pathOf,
  });
}

/**
 * The view is in no pane yet, so it counts as hidden until a test puts it in one. The start
 * argument comes back as `velk.args`.
 */
const open = async (path: string) => {
  const view = ground.store().openView({ bridgeScript: String(bridge), startArgs: ["--tab"] });
  await view.open(ground.page(path));
  return view;
};

beforeAll(async () => {
  ground = await startTestGround({
    "index.html": `<!doctype html><title>One</title><script type="module" src="/first.js"></script>
      <iframe src="frame.html"></iframe>`,
    "frame.html": `<script>velk.send("from", "a frame")</script>`,
    "first.js": `window.seen = typeof velk + " " + typeof __ground + " " + crossOriginIsolated`,
  });
  ground.disk.redirect = (address) => (address === "file:///first.js" ? ground.page("first.js") : null);
  // The camera is refused to all and the rest allowed to pages from disk; the test of permissions
  // relies on this difference.
  ground.store().decide = ({ what, address }) => what !== "camera" && address.startsWith("file:///");
  // Sends the same data back on the wire "back", which makes it the far end of the echo in the
  // test of byte arrays. `frame.html` sends on this wire as it loads, so opening it adds an entry
  // as well.
  ground.store().onWire("from", (data, from) => {
    heard.push({ wire: "from", data, view: from.view.id, mainFrame: from.mainFrame });
    from.answer("back", data);
  });
});
afterAll(() => ground.finish());
beforeEach(() => {
  heard.length = 0;
});

it("gives a page its bridge before its scripts, and a sender that it cannot forge", async () => {
  const view = await open("index.html#/a");
  expect(view.address).toBe(ground.page("index.html#/a"));
  // `seen` was written by the page's own script while loading, so "object" proves that the bridge
  // came first, and "undefined" that the page can't see `__ground`.
  expect(await evaluate(view, "[seen, velk.args]")).toEqual(["object undefined true", ["--tab"]]);
  expect(await evaluate(view, `fetch("/etc/passwd").then((answer) => answer.status)`)).toBe(404);
  await until(() => heard.length);
  // The sender is the frame inside the page: the view is that of the tab, but `mainFrame` is
  // false. The page around it sends nothing, so there is one entry.
  expect(heard).toEqual([{ wire: "from", data: "a frame", view: view.id, mainFrame: false }]);
  view.leave("force");
});

it("carries byte arrays both ways, whole", async () => {
  const view = await open("frame.html");
  // Listens before it sends, so the answer can't be missed, and stops at the first answer.
  const echo = `(data) => new Promise((done) => { const off = velk.on("back", (back) => { off(); done(back); });
    velk.send("from", data); })`;
  // The part begins one byte into its buffer and has 60000 - 1 = 59999 bytes, so byte 0 of the
  // answer must be byte 1 of `big`. Sending the whole buffer would give another length, and losing
  // the offset would shift each byte.
  const equal = await evaluate(
    view,
    `(async () => {
      const big = crypto.getRandomValues(new Uint8Array(65536));
      const back = await (${echo})({ list: [big.subarray(1, 60000), 7], text: "é" });
      return back.text === "é" && back.list[1] === 7 && back.list[0].length === 59999 &&
        back.list[0].every((byte, at) => byte === big[at + 1]);
    })()`,
  );
  expect(equal).toBe(true);
  // The last entry is the echo's; the document's own "a frame" came before it.
  expect((heard.at(-1)!.data as { list: unknown[] }).list[0]).toBeInstanceOf(Uint8Array);
  // Unasked bytes, to a document that has sent none yet.
  await view.reload();
  // The closing 0 is the result, as the function that `velk.on` returns is no plain value.
  await evaluate(view, `velk.on("news", (bytes) => { window.news = bytes; }); 0`);
  const bytes = randomBytes(300);
  view.tell("news", bytes);
  await until(async () => (await evaluate(view, "window.news?.length")) === 300);
  expect(await evaluate(view, "[...news]")).toEqual([...bytes]);
  view.leave("force");
});

it("tells documents apart from moves, refusals and crashes", async () => {
  const view = await open("index.html");
  const log: string[] = [];
  view.onNewDocument(() => log.push("new document"));
  view.onMovedWithin((address) => log.push(`within ${new URL(address).hash}`));
  view.onRefused(({ address }) => log.push(`refused ${address}`));
  view.onWantsPane((address) => log.push(`window ${new URL(address).hash}`));
  view.onLoaded(() => log.push("loaded"));
  view.onProcessGone(({ reason }) => log.push(reason));
  view.mayGo = ({ address }) => address.startsWith("file:///");
  // Doesn't wait for the expression, because leaving the document can end it without a result. It
  // waits for as many entries as `what` lists, two for "new document, loaded", and then compares
  // them in order.
  const after = async (expression: string, what: string) => {
    log.length = 0;
    evaluate(view, expression).catch(() => {});
    await until(() => log.length === what.split(", ").length);
    expect(log.join(", ")).toBe(what);
  };
  await after(`location.hash = "#/b"`, "within #/b");
  await after(`location.href = "http://site.invalid/x#y"`, "refused http://site.invalid/x#y");
  await after(`location.href = "mailto:a@b.example"`, "refused mailto:a@b.example");
  // With `&& 0` the result is a number instead of a window object.
  await after(`window.open("frame.html#/c") && 0`, "window #/c");
  await after("location.reload()", "new document, loaded");
  // The answer may never come from a process that has just crashed, so the test watches `crashed`
  // instead.
  view.protocol("Page.crash").catch(() => {});
  await until(() => view.crashed);
  expect(log.at(-1)).toBe("crashed");
  await view.reload();
  expect(await evaluate(view, "typeof velk")).toBe("object");
  // A crashed view isn't gone: the reload above gave it a document with a bridge again.
  expect(view.gone).toBe(false);
  view.leave("force");
});

it("lets a page refuse to close, once", async () => {
  const view = await open("frame.html");
  await evaluate(view, `addEventListener("beforeunload", (event) => event.preventDefault())`);
  let stayed = 0;
  view.onStays(() => stayed++);
  // Asking leaves the decision to the page, whose listener prevents it; the force further down
  // doesn't.
  view.leave("ask");
  await until(() => stayed === 1);
  expect(view.gone).toBe(false);
  view.leave("force");
  await until(() => view.gone);
  expect(view.tell("news")).toBe(false);
});

it("shows one view at a time, and paints a covered one", async () => {
  const pane = ground.openPane({ size: { width: 640, height: 400 } });
  const [front, back] = await Promise.all([open("frame.html"), open("frame.html")]);
  const visible = async (view: PageView) => (await evaluate(view, "document.visibilityState")) === "visible";
  pane.put(front, "top");
  await until(() => visible(front));
  expect(await visible(back)).toBe(false);
  pane.put(back, "under");
  // Being under another view still gives it the pane's width.
  await until(async () => (await evaluate(back, "innerWidth")) === 640);
  // Animation frames come only to a page that is being painted, so this would wait forever if the
  // covered view were idle.
  expect(await evaluate(back, "new Promise((painted) => requestAnimationFrame(() => painted(true)))")).toBe(
    true,
  );
  pane.take(front);
  await until(async () => !(await visible(front)));
  // The view is in no pane now, and taking its picture must not leave it visible.
  const picture = await front.picture();
  expect([...picture.png.subarray(0, 4)]).toEqual(pngSignature);
  expect(await visible(front)).toBe(false);
  for (const view of [front, back]) view.leave("force");
  pane.destroy();
});

it("keeps claimed keys from the page, and the browser from its own", async () => {
  const view = await open("frame.html");
  const pressed: string[] = [];
  view.onKey(({ key }) => pressed.push(key));
  const command = { ctrl: true, meta: false, alt: false, shift: false };
  // Claims Ctrl+T and Ctrl+2, both without Shift.
  view.claimKeys(["t", "2"].map((key) => ({ key, ...command })));
  await evaluate(view, `window.keys = []; addEventListener("keydown", ({ key }) => keys.push(key), true)`);
  // The modifiers are bits: 2 is Ctrl, 8 is Shift, so 10 is both.
  for (const [key, modifiers] of [
    ["t", 2],
    ["y", 2],
    ["t", 10],
  ] as const) {
    await view.protocol("Input.dispatchKeyEvent", { type: "keyDown", key, modifiers });
  }
  // Ctrl+T is claimed and never reaches the page. Ctrl+Y isn't claimed, and Ctrl+Shift+T differs
  // from the claim by Shift, so the page gets both.
  expect([pressed, await evaluate(view, "keys")]).toEqual([["t"], ["y", "t"]]);
  // As on a French keyboard.
  for (const [key, modifiers] of [
    ["é", 2],
    ["2", 10],
  ] as const) {
    // There the key of the digit 2 writes "é", and "2" only with Shift. Both presses must count as
    // the claimed Ctrl+2, although the claim has no Shift.
    await view.protocol("Input.dispatchKeyEvent", { type: "keyDown", key, code: "Digit2", modifiers });
  }
  await until(() => pressed.length === 3);
  expect(pressed).toEqual(["t", "2", "2"]);
  // The browser's own commands are off, and the page cannot tell.
  const after = (key: string) =>
    evaluate(
      view,
      `(() => { let seen; addEventListener("keydown", (event) => { seen = event.defaultPrevented; }, { once: true });
        const press = new KeyboardEvent("keydown", { key: "${key}", ctrlKey: true, metaKey: true, cancelable: true });
        return [dispatchEvent(press), seen]; })()`,
    );
  // The first value is false when the press was cancelled, the second is what a listener of the
  // page saw. "n" is cancelled without the page seeing it; "c" is left alone.
  expect([await after("n"), await after("c")]).toEqual([
    [false, false],
    [true, false],
  ]);
  view.leave("force");
});

it("knows the paths of chosen files, and no path where two look the same", async () => {
  const view = await open("frame.html");
  const choose = () =>
    evaluate(
      view,
      `new Promise((done) => { const input = Object.assign(document.createElement("input"), { type: "file" });
        input.onchange = () => done([input.files[0].name, velk.pathOf(input.files[0])]);
        input.oncancel = () => done("canceled"); input.click(); })`,
    );
  // Called without waiting, before `choose`: it holds back until the question is open, and
  // `choose` ends only once it is answered. An empty list cancels.
  const answer = async (files: string[]) => {
    await until(() => ground.desk.openQuestions.length);
    // People take their time, and nothing in the page holds its input.
    await view.protocol("HeapProfiler.collectGarbage");
    ground.desk.answer(files);
  };
  // Both files have the same name, size and time of writing, which is all that a page's file shows
  // of them.
  const [one, twin] = ["one", "two"].map((name) => {
    const path = join(ground.folder, name === "one" ? "clip.mp4" : "app/clip.mp4");
    writeFileSync(path, "film");
    utimesSync(path, 1000, 1000);
    return path;
  }) as [string, string];
  answer([one]);
  // The twin is on the disk already, yet the path is known, as only one of the two has been chosen
  // so far.
  expect(await choose()).toEqual(["clip.mp4", one]);
  answer([]);
  expect(await choose()).toBe("canceled");
  answer([twin]);
  expect(await choose()).toEqual(["clip.mp4", ""]);
  view.leave("force");
});

it("lets a person type a file's name, whatever else happens meanwhile", async () => {
  // Dialogs begin where the last one was.
  await fetch(`${ground.deskAddress.replace("?", "/folder?")}&path=${encodeURIComponent(ground.folder)}`);
  // Stays pending until the dialog's last Enter, so it is awaited only at the end.
  const saved = ground.desk.askSave({ name: "Scene.mp4", filter: { name: "Film", extensions: ["mp4"] } });
  const view = ground.store().openView({});
  await view.open(ground.deskAddress);
  const pane = ground.openPane({ size: { width: 640, height: 400 } });
  pane.put(view, "top");
  // Keys sent before the field has the focus would be lost.
  await until(() => evaluate(view, `document.activeElement.ariaLabel === "File name"`));
  const type = (key: string, text: string) =>
    view.protocol("Input.dispatchKeyEvent", { type: "keyDown", key, text });
  await type("a", "a");
  // The notice changes the page between two letters; the field must keep both its text and the
  // focus.
  ground.desk.notify({ title: "An export has ended", body: "" });
  await until(() => evaluate(view, `document.body.innerText.includes("An export has ended")`));
  await type("b", "b");
  const film = join(ground.folder, "ab.mp4");
  // Written before Enter, so that the dialog finds the name taken and asks; the second Enter
  // agrees. The typed "ab" has got the ending of the filter.
  writeFileSync(film, "theirs");
  await type("Enter", "\r");
  await until(() => evaluate(view, `document.body.innerText.includes("“ab.mp4” already exists")`));
  await type("Enter", "\r");
  expect(await saved).toBe(film);
  view.leave("force");
  pane.destroy();
});

it("shows files that fit, opens linked folders, and finds entries by letters and by path", async () => {
  const folder = join(ground.folder, "footage");
  for (const name of ["archive", "shots"]) mkdirSync(join(folder, name), { recursive: true });
  symlinkSync(join(folder, "shots"), join(folder, "linked"));
  for (const name of ["notes.pdf", "shots/wave.MP4"]) writeFileSync(join(folder, name), "");
  // `notes.pdf` fits neither part and is only counted as another file, while `wave.MP4` fits
  // despite its capitals.
  const chosen = ground.desk.askFiles(true, "video/*, .srt");
  const view = ground.store().openView({});
  await view.open(ground.deskAddress);
  const pane = ground.openPane({ size: { width: 640, height: 400 } });
  pane.put(view, "top");
  const type = async (...keys: string[]) => {
    for (const key of keys) {
      // Spread last, so its text replaces the word "Enter", which would otherwise be typed.
      const enter = { text: "\r", windowsVirtualKeyCode: 13 };
      const event = { type: "keyDown", key, text: key, ...(key === "Enter" && enter) };
      await view.protocol("Input.dispatchKeyEvent", event);
    }
  };
  const rows = () =>
    evaluate<string>(
      view,
      `[...document.querySelectorAll(".list button")].map((row) => (row.querySelector(".name") ?? row).textContent).join(" ")`,
    );
  await until(() => evaluate(view, `!!document.querySelector("[aria-label=Folder]")`));
  // Selecting first makes the inserted path replace the old one.
  await evaluate(view, `document.querySelector("[aria-label=Folder]").select()`);
  await view.protocol("Input.insertText", { text: folder });
  await type("Enter");
  await until(async () => (await rows()) === "Up archive linked shots");
  expect(await evaluate(view, "document.body.innerText")).toContain("Show 1 other file");
  await type("l", "i", "Enter");
  await until(async () => (await rows()) === "Up wave.MP4");
  await type("w", "Enter");
  // The path keeps the name of the link and doesn't turn into that of `shots`.
  expect(await chosen).toEqual([join(folder, "linked", "wave.MP4")]);
  view.leave("force");
  pane.destroy();
});

it("answers requests that are no address, or whose key has other letters", async () => {
  const { origin, searchParams } = new URL(ground.deskAddress);
  // As many letters as the real key but twice the bytes in UTF-8, so equal length in letters
  // doesn't mean equal length in bytes.
  const sameLength = "é".repeat(searchParams.get("key")!.length);
  for (const path of ["//", "/~desk", `/~desk?key=${sameLength}`]) {
    expect((await fetch(origin + path)).status, path).toBe(403);
  }
});

it("asks the policy once per origin and never saves a download over a file", async () => {
  const view = await open("frame.html");
  const state = (name: string) =>
    evaluate(view, `navigator.permissions.query({ name: "${name}" }).then(({ state }) => state)`);
  expect([await state("camera"), await state("microphone")]).toEqual(["denied", "granted"]);
  // The braces let the same `const` run repeatedly in one document, and the random content would
  // betray a file that was overwritten.
  const save = `{ const link = document.createElement("a"); link.download = "still.png";
    link.href = URL.createObjectURL(new Blob([String(Math.random())])); link.click(); }`;
  await evaluate(view, save);
  // Counts from the start of the ground, so no earlier test may download anything.
  await until(() => ground.desk.state().downloads.length === 1);
  const [first] = ground.desk.state().downloads;
  const kept = readFileSync(first!, "utf8");
  await evaluate(view, save);
  await until(() => ground.desk.state().downloads.length === 2);
  expect(readFileSync(first!, "utf8")).toBe(kept);
  expect(readdirSync(join(ground.folder, "downloads")).sort()).toEqual(["still (2).png", "still.png"]);
  // No disk takes names of 300 bytes.
  await evaluate(view, save.replace("still", "é".repeat(150)));
  await until(() => ground.desk.state().downloads.length === 3);
  // 125 letters of two bytes and ".png" make 254 bytes.
  expect(readdirSync(join(ground.folder, "downloads"))).toContain(`${"é".repeat(125)}.png`);
  view.leave("force");
});

// From here on a page is in front, as in a window.
it("stays where it is, whatever the browser around it makes of a key, a drop or a press", async () => {
  const pane = ground.openPane({ size: { width: 640, height: 400 } });
  const view = await open("frame.html");
  pane.put(view, "top");
  // The presses and drops below aim at 300, 200, which must lie within the page.
  await until(async () => (await evaluate(view, "innerWidth")) === 640);
  await view.bringToFront();
  const wanted: string[] = [];
  view.onWantsPane((address) => wanted.push(address));
  const pages = async () => {
    const { targetInfos } = await ground.store().send("Target.getTargets");
    const open = targetInfos as { type: string; targetId: string }[];
    return open.filter(({ type }) => type === "page").map(({ targetId }) => targetId);
  };
  // Those of earlier tests may still be closing.
  const before = new Set(await pages());

  const { entries } = (await view.protocol("Page.getNavigationHistory")) as { entries: unknown[] };
  // With a single entry there is no earlier page that a key could go back to.
  expect(entries).toHaveLength(1);

  // A browser would by itself go to a link that is dropped on a page.
  const items = [{ mimeType: "text/uri-list", data: "http://site.invalid/dropped" }];
  for (const type of ["dragEnter", "dragOver", "drop"]) {
    const data = { items, files: [], dragOperationsMask: 1 };
    await view.protocol("Input.dispatchDragEvent", { type, x: 300, y: 200, data });
  }
  // The link covers the whole page, so the press can't miss it.
  await evaluate(
    view,
    `document.body.innerHTML = '<a href="http://site.invalid/pressed" style="position:fixed;inset:0">There</a>'; 0`,
  );
  // With Shift held.
  const press = { x: 300, y: 200, button: "left", clickCount: 1, modifiers: 8 };
  for (const type of ["mousePressed", "mouseReleased"]) {
    await view.protocol("Input.dispatchMouseEvent", { type, ...press });
  }
  await until(() => wanted.length);
  // One entry means that the press asked for a pane and the drop for none.
  expect(wanted).toEqual(["http://site.invalid/pressed"]);
  // Pages of earlier tests may vanish meanwhile, so this asks for no new ones instead of the same
  // set.
  await until(async () => (await pages()).every((page) => before.has(page)));
  expect(view.address).toBe(ground.page("frame.html"));
  view.leave("force");
});
