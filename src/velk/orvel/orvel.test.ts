/*
 * Runs Orvel's desktop view from end to end: a small tab page and a small Orvel page talk through
 * the bridge, the handlers and the guest pages. The tests share one ground, one tab and the list
 * of guests, and a tab holds one view at a time, so each test ends its view before the next one
 * opens another. Until the last test puts another service in place, each call to the service is
 * answered with 204, which signs the page in.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { MAIN_CHANNELS as C } from "@contracts/channels";
import { ORVEL_DESKTOP_FRAME, type OrvelDesktopView } from "@contracts/orvel-desktop";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import type { Guest, GuestPages, PageView } from "../../ground";
import { evaluate, startTestGround, type TestGround, until } from "../../ground/testing";
import { MainBridge } from "../../main/main-bridge";
import { askElsewhere } from "../../main/service";
import { TAB_BRIDGE_SCRIPT } from "../../preload/tab-bridge";
import { createDesktopOrvel } from "./desktop";
import { orvelPages } from "./pages";

vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 });

const ANN = "11111111-1111-4111-8111-111111111111";

/** The tab's half, as short as can be. */
const TAB = `<!doctype html><title>Tab</title><body><script>
  let last = 0;
  const waiting = new Map();
  const told = [];
  desktop.on("main:response", ({ id, ok, data, error }) => waiting.get(id)(ok ? data : { error }));
  desktop.on("main:event", ({ channel, data }) => told.push([channel, data]));
  const ask = (channel, data) => new Promise((done) => {
    const id = String(++last);
    waiting.set(id, done);
    desktop.send("main:request", { id, channel, data });
  });
  async function show(data) {
    const view = await ask("orvel-desktop:open", data);
    if (view.error) return view;
    const frame = Object.assign(document.createElement("iframe"), ${JSON.stringify(ORVEL_DESKTOP_FRAME)});
    frame.src = view.src;
    document.body.replaceChildren(frame);
    return view;
  }
</script>`;

/** The page's half: it takes whatever comes. */
const PAGE = `<!doctype html><title>Orvel</title><script src="/page.js"></script>`;
/**
 * `say` posts to the page's own window, so this listener hears the page's own messages too; the
 * pattern lets through only what comes from outside. Each packet is acknowledged at once, which is
 * what lets the tab's next one go. An entry in `heard` keeps the type and one telling value: the
 * byte length of a chunk, the kind of another packet, or else the avatar, status or message.
 */
const PAGE_SCRIPT = `
  const heard = [];
  const say = (message) => postMessage({ channel: "velk-orvel-desktop-v1", ...message }, location.origin);
  addEventListener("message", ({ data }) => {
    if (!/packet|result|organise-in/.test(data.type)) return;
    const { type, packet, request, ...rest } = data;
    heard.push([type, packet?.bytes?.byteLength ?? packet?.kind ?? rest.viewer?.avatarUrl ?? rest.status ?? rest.message]);
    if (packet) say({ type: "library-ack", request, sequence: packet.sequence, ok: true });
  });
`;

let ground: TestGround;
let tab: PageView;
const guests: Guest[] = [];
let passToService: GuestPages = (_, response) => response.writeHead(204).end();

beforeAll(async () => {
  ground = await startTestGround({
    "index.html": TAB,
    "orvel-desktop.html": PAGE,
    "page.js": PAGE_SCRIPT,
  });
  const bridge = new MainBridge(ground.store());
  const web = join(ground.folder, "app", "web");
  // The arrow function looks up `passToService` at each request, so a test can change the service
  // after the pages have been built.
  const orvel = createDesktopOrvel(bridge, {
    pages: orvelPages(web, (request, response) => passToService(request, response)),
    gate: {
      isDocument: (address) => address.startsWith("https://gate.example/"),
      authorize: async () => ({ token: "pass", expires: Date.now() / 1000 + 60 }),
    },
    openExternal: (address) => ground.desk.openOutside(address),
  });
  bridge.handleAll(orvel.handlers);
  tab = ground.store().openView({ bridgeScript: TAB_BRIDGE_SCRIPT });
  // Bound before it is replaced, as the replacement calls it. Each guest is noted once it has
  // come, so `guests.at(-1)` is the page of the newest view.
  const awaitGuest = tab.awaitGuest.bind(tab);
  tab.awaitGuest = async (look) => {
    guests.push(await awaitGuest(look));
    return guests.at(-1)!;
  };
  orvel.onTab(tab);
  await tab.open(ground.page("index.html"));
});
afterAll(() => ground.finish());

/**
 * `more` comes last and so overrides the defaults. A refusal comes back as an object with `error`,
 * not as a rejection, and then no frame is made.
 */
const open = (more = {}) =>
  evaluate<OrvelDesktopView & { error?: string }>(
    tab,
    `show(${JSON.stringify({ userId: ANN, accessToken: "a", theme: "light", ...more })})`,
  );
const ask = (channel: string, data: object) =>
  evaluate(tab, `ask(${JSON.stringify(channel)}, ${JSON.stringify(data)})`);
/** The tab has heard this since the last time. */
const hears = (channel: string, data: object) =>
  until(async () => {
    const told = await evaluate<unknown[]>(tab, "told");
    // Compared as JSON text, so the order of the keys in `data` counts.
    const found = told.findIndex((one) => JSON.stringify(one) === JSON.stringify([channel, data]));
    // Whatever came before the match goes with it: a match at index 2 removes three events. So a
    // test has to wait for events in the order in which they come.
    if (found !== -1) await evaluate(tab, `told.splice(0, ${found + 1})`);
    return found !== -1;
  });

it("opens Orvel where it was left, signed in, once in a tab", async () => {
  const view = await open({ returnTo: "/orvel/boards" });
  const page = guests.at(-1)!;
  await hears(C.ORVEL_DESKTOP_STATE, { id: view.id, phase: "ready" });
  // The returnTo "/orvel/boards" has become the same place below the desktop's own base.
  expect(page.address).toBe(`http://${ANN}.orvel.velk.localhost/orvel-solid-desktop/boards`);
  expect(
    await evaluate(page, "[document.documentElement.dataset.kbTheme, velkOrvelDesktop.solidEnabled]"),
  ).toEqual(["light", true]);
  // The first view is still there, so this one is refused and the first stays as it was.
  expect(await open()).toEqual({ error: "Close the existing Orvel view before opening another." });

  // From here on the page objects to being left. Closing respects that and answers false, while
  // clearing the owner further down takes the page away regardless.
  await evaluate(page, `onbeforeunload = (event) => event.preventDefault()`);
  expect(await ask(C.ORVEL_DESKTOP_CLOSE, { id: view.id })).toBe(false);
  // `&& 0` keeps the window object from being the result, as it couldn't be handed over. The trace
  // is left to see whether clearing the owner empties the page's storage.
  await evaluate(page, `localStorage.trace = "a"; window.open("https://site.example/") && 0`);
  await until(() => ground.desk.state().opened.length);
  await ask(C.ORVEL_DESKTOP_CLEAR_OWNER, { userId: ANN });
  expect(page.gone).toBe(true);

  const again = await open();
  await hears(C.ORVEL_DESKTOP_STATE, { id: again.id, phase: "ready" });
  // Nothing follows the base: after the owner was cleared, the boards opened earlier aren't
  // returned to.
  expect(again.src).toMatch(/\/orvel-solid-desktop$/);
  expect(await evaluate(guests.at(-1)!, "localStorage.trace ?? null")).toBe(null);
  expect(await ask(C.ORVEL_DESKTOP_CLOSE, { id: again.id })).toBe(true);
  await hears(C.ORVEL_DESKTOP_STATE, { id: again.id, phase: "closed" });
});

it("leads back to where somebody was when the tab is loaded anew, and no other way", async () => {
  const first = await open();
  await hears(C.ORVEL_DESKTOP_STATE, { id: first.id, phase: "ready" });
  // Moves the page without loading it. The address known on this side follows a little later,
  // hence the wait before the reload.
  await evaluate(guests.at(-1)!, `history.pushState(0, "", "/orvel-solid-desktop/feed") ?? 0`);
  await until(() => guests.at(-1)!.address.endsWith("/feed"));
  await tab.reload();
  // The reload of the tab takes its guest along, so no view is in the way of the next open.
  await until(() => guests.at(-1)!.gone);
  const again = await open();
  expect(again.src).toMatch(/\/orvel-solid-desktop\/feed$/);
  await hears(C.ORVEL_DESKTOP_STATE, { id: again.id, phase: "ready" });
  await ask(C.ORVEL_DESKTOP_DISPOSE, { id: again.id });
  await evaluate(tab, `history.pushState(0, "", "#/orvel?return=/orvel/boards") ?? 0`);
  await until(() => tab.address.endsWith("/boards"));
  // This open names a place, and that one is expected instead of the feed visited before.
  const named = await open({ returnTo: "/orvel/boards" });
  expect(named.src).toMatch(/\/orvel-solid-desktop\/boards$/);
  await hears(C.ORVEL_DESKTOP_STATE, { id: named.id, phase: "ready" });
  await ask(C.ORVEL_DESKTOP_DISPOSE, { id: named.id });
});

it("brings what its page asks for", async () => {
  // The photo's address is at another host here. The page is expected to get it at its own origin,
  // where `orvelPages` hands such paths to the service.
  const viewer = { id: ANN, avatarUrl: "http://disk.velk.localhost/backend/photos/a/1.png" };
  const { id } = await open({ viewer });
  const page = guests.at(-1)!;
  await hears(C.ORVEL_DESKTOP_STATE, { id, phase: "ready" });
  const request = "33333333-3333-4333-8333-333333333333";
  // Without `refresh` the sign-in that is already there still counts. The same id serves for the
  // library below, since session and library requests are kept apart.
  await evaluate(page, `say({ type: "session-request", request: "${request}", refresh: false })`);
  await evaluate(page, `say({ type: "library-request", request: "${request}", media: "images" })`);
  await hears(C.ORVEL_DESKTOP_LIBRARY_REQUEST, { id, request, media: "images" });
  // The file has 1,048,577 bytes and so goes as a start packet, a chunk of 1,048,576 bytes at
  // offset 0 and a chunk of one byte at offset 1,048,576. Each `await` matters: a packet sent
  // before the last one is acknowledged would end the transfer.
  const sent = await evaluate(
    tab,
    `(async () => {
      const send = (packet) => ask("orvel-desktop:library-packet", { id: "${id}", request: "${request}", packet });
      const files = [{ name: "a.png", type: "image/png", lastModified: 0, size: 2 ** 20 + 1 }];
      return [
        await send({ kind: "start", sequence: 0, files }),
        await send({ kind: "chunk", sequence: 1, file: 0, offset: 0, bytes: new ArrayBuffer(2 ** 20) }),
        await send({ kind: "chunk", sequence: 2, file: 0, offset: 2 ** 20, bytes: new ArrayBuffer(1) }),
      ];
    })()`,
  );
  expect(sent).toEqual([true, true, true]);
  await ask(C.ORVEL_DESKTOP_LIBRARY_RESULT, { id, request, status: "picked" });
  const message = { kind: "request", id: "12345678", op: "library" };
  expect(await ask(C.ORVEL_ORGANISE_SEND, { id, message })).toBe(true);
  // One session result, three packets, one library result and one organise message make six.
  await until(() => evaluate(page, "heard.length === 6"));
  expect(await evaluate(page, "heard")).toEqual([
    ["session-result", `${page.origin}/backend/photos/a/1.png`],
    ["library-packet", "start"],
    ["library-packet", 2 ** 20],
    ["library-packet", 1],
    ["library-result", "picked"],
    ["organise-in", message],
  ]);
  await evaluate(page, `say({ type: "organise-out", message: { kind: "dock", rect: null } })`);
  await hears(C.ORVEL_ORGANISE, { id, message: { kind: "dock", rect: null } });
  await ask(C.ORVEL_DESKTOP_DISPOSE, { id });
});

it("passes on nothing that its page may not say", async () => {
  const { id } = await open();
  const page = guests.at(-1)!;
  await hears(C.ORVEL_DESKTOP_STATE, { id, phase: "ready" });
  const request = "33333333-3333-4333-8333-333333333333";
  const asked = { type: "library-request", request, media: "images" };
  // Each of the first four spoils one field of a request that would otherwise pass. "constructor"
  // is a name that plain objects inherit, so a careless lookup by type would find something.
  const refused = [
    { ...asked, request: "3" },
    { ...asked, media: "sounds" },
    { ...asked, channel: "velk-orvel-desktop-v2" },
    { ...asked, type: "constructor" },
    { type: "organise-out", message: { kind: "open", more: 1 } },
    { type: "organise-out", message: { kind: "dock", rect: { x: 0, y: 0, width: -1, height: 1 } } },
  ];
  await evaluate(page, `for (const message of ${JSON.stringify(refused)}) say(message)`);
  // The id is a byte array of 16 MiB here, where a short string belongs.
  await evaluate(page, `say({ type: "library-request", request: new Uint8Array(2 ** 24), media: "images" })`);
  // What looks canonical to a person isn't always.
  await evaluate(page, `history.pushState(0, "", "?velk-workspace=1"); say(${JSON.stringify(asked)})`);
  // Lets the posted messages be heard while the address still has its query; going back sooner
  // would test them under the wrong address.
  await evaluate(page, `new Promise((heard) => setTimeout(heard))`);
  await evaluate(page, `history.back()`);
  await until(() => !page.address.includes("?"));
  // This one is allowed and comes last. Once the tab has it, anything let through earlier would
  // stand before it in `told`.
  await evaluate(page, `say({ type: "organise-out", message: { kind: "open" } })`);
  await until(() => evaluate(tab, "told.length"));
  expect(await evaluate(tab, "told")).toEqual([[C.ORVEL_ORGANISE, { id, message: { kind: "open" } }]]);
  await ask(C.ORVEL_DESKTOP_DISPOSE, { id });
});

// The first call meets a redirect to the gateway, which puts the view in phase "access".
// Authorizing yields the token, the service then answers 204, and the page is signed in.
it("passes the gateway in front of a service elsewhere", async () => {
  const seen: unknown[] = [];
  const service = createServer(({ headers: { host, origin, cookie = "" } }, response) => {
    // Notes whether the Origin that the service sees fits the Host that it sees, and which cookies
    // came along.
    seen.push([origin === `http://${host}`, cookie]);
    if (!cookie.includes("CF_Authorization=pass")) {
      return response.writeHead(302, { Location: "https://gate.example/cdn-cgi/access/login/x" }).end();
    }
    // Marked Secure although the member's host is plain http; the third entry of `seen` shows that
    // the cookie is kept and sent all the same.
    response.writeHead(204, { "Set-Cookie": "orvel=ann; Path=/orvel; HttpOnly; SameSite=Lax; Secure" }).end();
  });
  await new Promise<void>((listening) => service.listen(0, "127.0.0.1", listening));
  passToService = askElsewhere(`http://127.0.0.1:${(service.address() as AddressInfo).port}`);
  try {
    const { id } = await open();
    await hears(C.ORVEL_DESKTOP_STATE, { id, phase: "access" });
    await ask(C.ORVEL_DESKTOP_AUTHORIZE, { id });
    await hears(C.ORVEL_DESKTOP_STATE, { id, phase: "ready" });
    await evaluate(guests.at(-1)!, `fetch("/orvel/api/feed", { method: "POST" }).then(() => 0)`);
    // Signing in without the pass, signing in with it, and the page's own fetch, which carries the
    // service's cookie as well.
    expect(seen).toEqual([
      [true, ""],
      [true, "CF_Authorization=pass"],
      [true, "orvel=ann; CF_Authorization=pass"],
    ]);
    await ask(C.ORVEL_DESKTOP_DISPOSE, { id });
  } finally {
    service.close();
  }
});
