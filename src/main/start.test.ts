/*
 * Starts the whole desktop once and drives it from inside its pages, through the same bridge that
 * the application uses. `TAB_PAGE` turns requests and answers into promises, records events and
 * answers the question whether it may leave; `evaluate` runs scripts in it from here. All tests
 * share one ground and one home view, so tabs that a test opens are closed again before the next
 * one counts on them. The last test ends the application and therefore has to stay last.
 */
import { randomUUID } from "node:crypto";
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { MAIN_CHANNELS, MAIN_EVENTS } from "@contracts/channels";
import type { DesktopTabsState } from "@contracts/tabs";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import type { PageView } from "../ground";
import { Life } from "../ground/life";
import { evaluate, startTestGround, type TestGround, until } from "../ground/testing";
import { MainBridge } from "./main-bridge";
import { startDesktop } from "./start";

vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 });

/** A page that behaves like the application's tabs. */
const TAB_PAGE = `<!doctype html><title>Tab</title><iframe src="/frame.html"></iframe><script>
  const waiting = new Map();
  window.events = [];
  desktop.on("main:response", (answer) => waiting.get(answer.id)?.(answer));
  window.ask = (channel, data) => new Promise((done) => {
    const id = crypto.randomUUID();
    waiting.set(id, done);
    desktop.send("main:request", { id, channel, data });
  });
  window.call = async (channel, data) => {
    const { ok, data: answer, error } = await ask(channel, data);
    if (!ok) throw new Error(error);
    return answer;
  };
  window.leave = { ok: true };
  desktop.on("main:event", ({ channel, data }) => {
    events.push({ channel, data });
    if (channel === "tabs:prepare-leave" && leave) call("tabs:leave-result", { requestId: data.requestId, result: leave });
  });
  window.first = call("tabs:state").then(async (state) => { await call("tabs:did-paint"); return state; });
</script>`;
/**
 * Sends a request from within a frame. If an answer ever reached it, it would leave a mark on the
 * parent, which a later test looks for.
 */
const FRAME_PAGE = `<script>
  desktop.on("main:response", () => { parent.frameWasAnswered = true; });
  desktop.send("main:request", { id: "f", channel: "tabs:state" });
</script>`;

let ground: TestGround;
/**
 * Set on the prototype before `startDesktop` makes its bridge, so that it sees each registration.
 * The spy still calls the real method.
 */
const handle = vi.spyOn(MainBridge.prototype, "handle");
const home = () => ground.views[0]!;
/**
 * Without data, `JSON.stringify` yields undefined, which lands in the script as the word
 * `undefined` and so as a valid argument.
 */
const call = <T>(view: PageView, channel: string, data?: unknown) =>
  evaluate<T>(view, `call(${JSON.stringify(channel)}, ${JSON.stringify(data)})`);
const state = (view: PageView) => call<DesktopTabsState>(view, "tabs:state");
/** Opens a tab and waits until it stands on top. */
async function openTab(route: string): Promise<PageView> {
  const id = await call<number>(home(), "tabs:create", { route });
  const view = ground.views.find((one) => one.id === id)!;
  // `first` exists only once the page's own script has run, so the address and the loading are
  // waited for before it is asked.
  await until(() => !view.loading && view.address.includes("#"));
  // `first` settles after `tabs:did-paint` has been answered, and a tab comes to the top only when
  // it has painted.
  await evaluate(view, "first");
  return view;
}

beforeAll(async () => {
  ground = await startTestGround(
    { "index.html": TAB_PAGE, "frame.html": FRAME_PAGE },
    { command: ["touch"] },
  );
  // True means that no other run held this data folder.
  expect(await startDesktop(ground)).toBe(true);
  await until(() => ground.panes[0]?.visible);
});
afterAll(() => ground.finish());

it("has a handler for every channel on which pages ask, and for no other", () => {
  const asked = Object.values(MAIN_CHANNELS).filter(
    (channel) => !MAIN_EVENTS.some((told) => told === channel),
  );
  // Both lists are sorted but not freed of duplicates, so a channel registered twice fails here as
  // well as one forgotten.
  expect(handle.mock.calls.map(([channel]) => channel).sort()).toEqual(asked.sort());
});

it("opens one window with the home view, which may restore the last route once", async () => {
  // The page asked for this state while loading, and that first answer alone carries `restore:
  // true`. Asking again below gives false, so a reload can't restore the route a second time.
  const first = await evaluate<DesktopTabsState>(home(), "first");
  expect(first).toMatchObject({ restore: true, activeId: home().id, ownId: home().id });
  expect(first.tabs).toEqual([
    { id: home().id, route: "/", closing: false, pinned: true, title: "Dashboard", kind: "home" },
  ]);
  expect((await state(home())).restore).toBe(false);
  expect(await evaluate(home(), "[desktop.tabs, Object.keys(desktop).sort()]")).toEqual([
    true,
    ["getPathForFile", "on", "platform", "send", "tabs"],
  ]);
});

it("answers unknown channels with an error, and frames and other wires not at all", async () => {
  // `__proto__` and `constructor` exist on every plain object. The handlers lie in a `Map`, where
  // such names find nothing, and so they end in the ordinary error.
  for (const channel of ["nope:x", "__proto__", "constructor", "main:event"]) {
    const answer = { ok: false, error: `No handler for request "${channel}"` };
    expect(await evaluate(home(), `ask(${JSON.stringify(channel)})`)).toMatchObject(answer);
  }
  // Here the channel names are used as wires of their own, past `main:request`. The single tab
  // counted below shows that nothing was created.
  await evaluate(home(), `desktop.send("tabs:create", {}); desktop.send("main:event", {}); 0`);
  expect(await evaluate(home(), `typeof desktop.on("tabs:changed", () => { window.leaked = true; })`)).toBe(
    "function",
  );
  expect((await state(home())).tabs).toHaveLength(1);
  // Neither mark was ever set; undefined comes back from the page as null.
  expect(await evaluate(home(), "[window.frameWasAnswered, window.leaked]")).toEqual([null, null]);
});

it("keeps a tab behind the old one until it has painted, and never opens a project twice", async () => {
  const tab = await openTab("/?project=a");
  // The route is stored in its full form: `/?project=a` has become `/studio?project=a`.
  expect(await state(tab)).toMatchObject({ activeId: tab.id, tabs: [{}, { route: "/studio?project=a" }] });
  // The same project with a further parameter leads to the tab that is already open, so its id
  // comes back instead of a new one.
  expect(await call(home(), "tabs:create", { route: "/studio?project=a&x=1" })).toBe(tab.id);
  await expect(call(home(), "tabs:create", { route: "/view/x" })).rejects.toThrow("cannot be opened");
  await call(home(), "tabs:close", { id: tab.id });
  await until(() => tab.gone);
  expect((await state(home())).activeId).toBe(home().id);
});

it("streams a file to disk and shows its name only when it is whole", async () => {
  const folder = ground.folder;
  const path = join(folder, "greeting.txt");
  // Writes the second half first: "World" at position 5, then "Hello" at 0. A size of 10 and
  // "HelloWorld" prove that positions count and not the order of arrival.
  const write = `(async (path, how) => {
    const { id } = await call("file:write-open", { path, atomic: true });
    const bytes = (text) => new TextEncoder().encode(text);
    await call("file:write-chunk", { id, data: bytes("World"), position: 5 });
    await call("file:write-chunk", { id, data: bytes("Hello"), position: 0 });
    return call("file:write-" + how, { id });
  })`;
  const run = (how: string) => evaluate(home(), `${write}(${JSON.stringify(path)}, "${how}")`);
  const choose = async () => {
    // Not awaited here, because the call settles only when the question on the desk has been
    // answered below.
    const chosen = call(home(), "velk:export-video-save-dialog", { suggestedName: "x", format: "png" });
    await until(() => ground.desk.openQuestions.length);
    ground.desk.answer(path);
    expect(await chosen).toEqual({ path });
  };
  await expect(run("close")).rejects.toThrow(`Refusing to create ${path}`);
  await choose();
  expect(await run("close")).toEqual({ size: 10 });
  expect(readFileSync(path, "utf8")).toBe("HelloWorld");
  // The earlier choice was used up by the first write, and now the file exists, so the message
  // speaks of overwriting instead of creating.
  await expect(run("close")).rejects.toThrow(
    `Refusing to overwrite ${path}: replacing an existing file needs`,
  );
  // Chosen in the save dialog, it may be replaced once.
  writeFileSync(path, "old");
  await choose();
  // Both chunks were written by now, yet the old content must stand: an atomic write takes the
  // final name only on close.
  await run("abort");
  expect(readFileSync(path, "utf8")).toBe("old");
  await choose();
  await run("close");
  expect(readFileSync(path, "utf8")).toBe("HelloWorld");
  await expect(run("close")).rejects.toThrow("Refusing to overwrite");
  // Neither the closed nor the aborted nor the refused writes may leave their partial files
  // behind.
  expect(readdirSync(folder).filter((name) => name.includes("velk-partial"))).toEqual([]);
});

it("writes into a folder that the person picked, under names that are free there", async () => {
  const { folder } = ground;
  const wanted = { folder, stem: "Frame", ext: "png", style: "paren" };
  await expect(call(home(), "velk:export-free-name", wanted)).rejects.toThrow("Pick the export folder first");
  const picked = call(home(), "velk:export-folder-dialog");
  await until(() => ground.desk.openQuestions.length);
  ground.desk.answer(folder);
  await picked;
  await expect(call(home(), "velk:export-free-name", { ...wanted, stem: "", ext: "bashrc" })).rejects.toThrow(
    "Invalid export file name",
  );
  // Opening and closing without a chunk creates an empty file. So `Frame.png` is free in the first
  // round and taken in the second, which gets `Frame (2).png`. No save dialog is needed for these
  // paths, since the folder was picked.
  for (const name of ["Frame.png", "Frame (2).png"]) {
    const free = (await call(home(), "velk:export-free-name", wanted)) as { path: string };
    expect(free).toEqual({ name, path: join(folder, name) });
    const { id } = (await call(home(), "file:write-open", { path: free.path, atomic: true })) as {
      id: string;
    };
    expect(await call(home(), "file:write-close", { id })).toEqual({ size: 0 });
  }
});

it("gives a file on disk to the page's own input", async () => {
  const path = join(ground.folder, `${randomUUID()}.txt`);
  writeFileSync(path, "clip");
  await evaluate(
    home(),
    `document.body.append(Object.assign(document.createElement("input"), { type: "file" })); 0`,
  );
  await call(home(), "file:transfer", { selector: "input", absolutePath: path });
  // Reading the text inside the page shows that the input holds the real file and not just its
  // name.
  expect(await evaluate(home(), `document.querySelector("input").files[0].text()`)).toBe("clip");
  await expect(call(home(), "file:transfer", { selector: "#no", absolutePath: path })).rejects.toThrow(
    "Selector not found: #no",
  );
});

it("reloads a crashed tab once", async () => {
  const tab = await openTab("/stock");
  let gone = 0;
  tab.onProcessGone(() => gone++);
  const crash = async () => {
    const before = gone;
    // The page dies while handling this command, so its promise may reject; only the event counted
    // above tells that the crash has happened.
    tab.protocol("Page.crash").catch(() => {});
    await until(() => gone > before);
  };
  await crash();
  // While the tab reloads, evaluating may throw, which counts as not yet. Success means that a new
  // page has run its script and painted.
  await until(() => evaluate(tab, "first.then(() => true)").catch(() => false));
  await crash();
  // Leaves time for a second reload that must not come; without the pause the check could pass too
  // early.
  await new Promise((later) => setTimeout(later, 300));
  expect(tab.crashed).toBe(true);
  await call(home(), "tabs:close", { id: tab.id });
  await until(() => tab.gone);
});

it("opens outside links outside, and only such", async () => {
  await evaluate(home(), `location.href = "https://site.example/a"; 0`);
  await until(() => ground.desk.state().opened.length === 1);
  // Not an error for the page, but the list below shows that it was never opened. Only an address
  // that can't be parsed rejects.
  await call(home(), "app:open-external", { url: "file:///etc/passwd" });
  await call(home(), "app:open-external", { url: "mailto:a@b.example" });
  await expect(call(home(), "app:open-external", { url: "no address" })).rejects.toThrow("Invalid URL");
  expect(ground.desk.state().opened).toEqual(["https://site.example/a", "mailto:a@b.example"]);
  expect(home().address).toBe(ground.page("index.html#/"));
});

it("lets one tab keep the window open, but not the application", async () => {
  // Opened one after the other, so `/orvel` lies on top. That `one` becomes active below is
  // therefore the work of its refusal, which brings it forward.
  const [one, two] = [await openTab("/stock"), await openTab("/orvel")];
  await evaluate(one, `leave = { ok: false, reason: "Busy" }; 0`);
  ground.panes[0]!.close();
  await until(async () => (await state(one)).activeId === one.id);
  const notices = `events.filter(({ channel }) => channel === "tabs:notice").map(({ data }) => data.message)`;
  await until(async () => (await evaluate<string[]>(one, notices)).length);
  expect(await evaluate(one, notices)).toEqual(["Busy"]);
  expect([one.gone, two.gone, home().gone]).toEqual([false, false, false]);
  const started = Date.now();
  // `one` still answers "Busy", but a quit of the whole application goes ahead all the same, and
  // within eight seconds.
  ground.life.askToQuit();
  // Whoever starts it in this moment gets it, once all is saved.
  const again = join(ground.folder, "started-again");
  const other = new Life(
    () => ground.facts.dataFolder,
    async () => {},
    () => {},
  );
  expect(await other.claimPlace([again])).toBe(false);
  await until(() => ground.exits.length);
  expect(Date.now() - started).toBeLessThan(8000);
  await until(() => existsSync(again));
  expect([one.gone, two.gone, home().gone, ground.exits]).toEqual([true, true, true, [0]]);
  // The socket has to go with its run, or the next launch would find the trace of one that has
  // ended.
  expect(existsSync(join(ground.facts.dataFolder, "running.sock"))).toBe(false);
});
