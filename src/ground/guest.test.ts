/*
 * Puts guests into a frame of a tab and checks from outside what their pages can reach, hear and
 * do. One ground and one tab serve all the tests, so storage kept under a guest's name lasts from
 * one test to the next. Each test starts with `openGuest`, whose new frame replaces the one before
 * it. Expressions then run inside the guest's page, and `until` polls for effects that arrive
 * later.
 */
import { randomBytes } from "node:crypto";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import type { Guest, GuestGround, PageView } from "./index";
import { evaluate, startTestGround, type TestGround, until } from "./testing";

vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 });

let ground: TestGround;
let tab: PageView;

/**
 * Handed over as text through `String(bridge)`, so it can use nothing from this module's scope.
 * The `source` check drops messages that an inner frame posts to the page.
 */
function bridge(guest: GuestGround) {
  guest.on("bytes", (place, bytes) => postMessage({ place, bytes }, location.origin));
  addEventListener("message", ({ source, data }) => source === window && guest.send("said", data));
}

const inGuest = <T>(guest: Guest, expression: string) => evaluate<T>(guest, expression);

/** Shows the page of a member in the tab's frame. */
async function openGuest(name: string) {
  const guest = await tab.awaitGuest({
    name,
    pages(request, response) {
      const type = request.url?.endsWith(".js") ? "text/javascript" : "text/html";
      response.setHeader("Content-Type", type).end(`<!doctype html><title>${name}</title><input>`);
    },
    bridgeScript: String(bridge),
    facts: { shown: { inTab: true } },
    longestMessage: 1000,
  });
  const heard: unknown[] = [];
  guest.onMessage(({ data }) => heard.push(data));
  // Replacing the body's children removes the previous guest's frame. `allow-modals` lets a page
  // object to leaving, and `allow-popups` lets `window.open` get as far as the guest's handler.
  await evaluate(
    tab,
    `{ const frame = document.createElement("iframe"); frame.src = "${guest.origin}/a";
      frame.sandbox = "allow-scripts allow-same-origin allow-modals allow-popups";
      frame.allow = "clipboard-write; camera"; document.body.replaceChildren(frame); }`,
  );
  // The address is "" until the first document has come; asking for `readyState` sooner could get
  // the answer of the frame's initial empty document.
  await until(() => guest.address);
  await until(() => evaluate(guest, `document.readyState === "complete"`));
  return { guest, heard };
}

beforeAll(async () => {
  ground = await startTestGround({ "index.html": "<!doctype html><title>Tab</title><body>" });
  tab = ground.store().openView({ bridgeScript: "() => {}" });
  await tab.open(ground.page("index.html"));
});
afterAll(() => ground.finish());

it("keeps members apart, and hears only the page itself", async () => {
  const ann = await openGuest("ann");
  expect(await inGuest(ann.guest, "[shown.inTab, typeof __guest]")).toEqual([true, "undefined"]);
  // The frame's `allow` names both, so the denied camera shows that the attribute alone doesn't
  // grant it.
  const may = `Promise.all(["clipboard-write", "camera"].map(async (name) =>
    (await navigator.permissions.query({ name })).state))`;
  expect(await inGuest(ann.guest, may)).toEqual(["granted", "denied"]);
  // The second cookie asks for the parent domain. Ben must see neither, and ann finds only
  // `own=ann` on her return.
  const leave = `localStorage.trace = "ann"; document.cookie = "own=ann; max-age=999";
    document.cookie = "shared=ann; domain=velk.localhost; max-age=999";`;
  await inGuest(ann.guest, leave);
  const worker = `navigator.serviceWorker.register("/worker.js").then(() => "registered", () => "refused")`;
  expect(await inGuest(ann.guest, worker)).toBe("refused");

  const ben = await openGuest("ben");
  expect(ann.guest.gone).toBe(true);
  expect(await inGuest(ben.guest, "[localStorage.trace ?? null, document.cookie]")).toEqual([null, ""]);
  // With `no-cors` a missing CORS header wouldn't reject the fetch, so "refused" means that the
  // request itself failed.
  const reached = `Promise.all(["${ann.guest.origin}", "http://disk.velk.localhost"].map((origin) =>
    fetch(origin, { mode: "no-cors" }).then(() => "reached", () => "refused")))`;
  expect(await inGuest(ben.guest, reached)).toEqual(["refused", "refused"]);

  await inGuest(
    ben.guest,
    `new Promise((done) => {
      const inner = document.createElement("iframe");
      inner.srcdoc = "<script>parent.postMessage('from a frame', '*'); postMessage('in a frame', '*')</scr" + "ipt>";
      addEventListener("message", () => done(), { once: true });
      document.body.append(inner);
    })`,
  );
  // JSON has no form for `10n`; the string has 2000 letters; the array has 1000 items but takes
  // 2001 letters as JSON. With a limit of 1000, only "last" gets through, and being posted last it
  // shows that the others were dropped.
  const messages = `[10n, "x".repeat(2000), new Array(1000).fill(7), "last"]`;
  await inGuest(ben.guest, `for (const message of ${messages}) postMessage(message, "/")`);
  await until(() => ben.heard.length);
  expect(ben.heard).toEqual(["last"]);

  const again = await openGuest("ann");
  expect(await inGuest(again.guest, "[localStorage.trace, document.cookie]")).toEqual(["ann", "own=ann"]);
});

it("brings bytes, and claimed keys back to the tab", async () => {
  const { guest, heard } = await openGuest("ann");
  const pieces = [randomBytes(70_000), randomBytes(3)];
  await inGuest(
    guest,
    `window.got = []; addEventListener("message", ({ data }) => data.bytes && got.push([data.place, ...new Uint8Array(data.bytes)]))`,
  );
  for (const [place, bytes] of pieces.entries()) guest.tell("bytes", place, bytes);
  await until(() => inGuest(guest, "got.length === 2"));
  expect(await inGuest(guest, "got")).toEqual(pieces.map((bytes, place) => [place, ...bytes]));

  const pressed: string[] = [];
  tab.onKey(({ key }) => pressed.push(key));
  tab.claimKeys([{ key: "w", ctrl: true, meta: false, alt: false, shift: false }]);
  await inGuest(guest, `window.keys = []; addEventListener("keydown", ({ key }) => keys.push(key))`);
  // A key event made by the page reaches the page but not the tab. Of the real presses with Ctrl
  // (modifier 2), the claimed "w" goes to the tab alone and "y" to the page, hence `["w"]` and
  // `["w", "y"]`.
  await inGuest(guest, `dispatchEvent(new KeyboardEvent("keydown", { key: "w", ctrlKey: true }))`);
  for (const key of ["w", "y"])
    await guest.protocol("Input.dispatchKeyEvent", { type: "keyDown", key, modifiers: 2 });
  await until(async () => (await inGuest<string[]>(guest, "keys")).includes("y"));
  expect([pressed, await inGuest(guest, "keys")]).toEqual([["w"], ["w", "y"]]);
  expect(heard).not.toContain("w");
});

it("goes only where it may, and leads new windows to whoever opened it", async () => {
  const { guest } = await openGuest("ann");
  const asked: string[] = [];
  // Set after the first document has loaded, so `/a` isn't among the addresses asked.
  guest.mayGo = (address) => {
    asked.push(address);
    return address.startsWith(guest.origin);
  };
  guest.onWantsPane((address) => asked.push(`window ${address}`));
  // Not awaited, since a navigation can cut the evaluation off. Waiting for each entry before the
  // next step fixes the order in `asked`.
  inGuest(guest, `location.href = "https://site.invalid/x#y"`).catch(() => {});
  await until(() => asked.length === 1);
  inGuest(guest, `window.open("https://site.invalid/z") && 0`).catch(() => {});
  await until(() => asked.length === 2);
  inGuest(guest, `location.href = "/b"`).catch(() => {});
  await until(() => guest.address === `${guest.origin}/b`);
  expect(asked).toEqual(["https://site.invalid/x#y", "window https://site.invalid/z", `${guest.origin}/b`]);
});

it("stays when it refuses to leave, and goes when it is busy or has crashed", async () => {
  const first = await openGuest("ann");
  await inGuest(first.guest, `onbeforeunload = (event) => event.preventDefault()`);
  // The long limit keeps a slow answer from turning into null, so false can only be the page's
  // refusal.
  expect(await first.guest.leave(60_000)).toBe(false);
  expect(await inGuest(first.guest, "document.title")).toBe("ann");
  await inGuest(first.guest, "onbeforeunload = null");
  expect(await first.guest.leave(60_000)).toBe(true);
  await until(() => first.guest.gone);

  const busy = await openGuest("ann");
  // This evaluation never finishes, so `leave` runs into its 500 ms and gives null, while the tab
  // must still answer. `dismiss` crashes the page if it hasn't gone within a second.
  inGuest(busy.guest, "for (;;);").catch(() => {});
  expect(await busy.guest.leave(500)).toBe(null);
  expect(await evaluate(tab, "document.title")).toBe("Tab");
  await busy.guest.dismiss();

  const crashing = await openGuest("ann");
  crashing.guest.protocol("Page.crash").catch(() => {});
  await until(() => crashing.guest.crashed);
  // A crashed page isn't asked; `leave` returns true at once.
  expect(await crashing.guest.leave(60_000)).toBe(true);
  expect((await openGuest("ann")).guest.crashed).toBe(false);
});
