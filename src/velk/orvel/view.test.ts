import { MAIN_CHANNELS } from "@contracts/channels";
import { ORVEL_GUEST_WIRE as WIRE } from "@contracts/orvel-desktop";
import { ORVEL_ORGANISE_WIRE } from "@contracts/orvel-organise";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { signalSource } from "../../ground";
import { type OrvelGate, type OrvelGuest, OrvelView } from "./view";

const USER = "11111111-1111-4111-8111-111111111111";
const REQUEST = "33333333-3333-4333-8333-333333333333";
const ORIGIN = "http://ann.orvel.test";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A view whose page says what the test has it say, and a log of what page and tab are told. */
function openView(gate: OrvelGate | null = null) {
  const log: string[] = [];
  const says = signalSource<{ wire: string; data: unknown }>();
  const gone = signalSource();
  const reachable = signalSource();
  const movedWithin = signalSource<string>();
  const newDocument = signalSource();
  const never = signalSource<never>().on as OrvelGuest["onMovedWithin"] & OrvelGuest["onGone"];
  let handshake = "";
  const guest: OrvelGuest = {
    origin: ORIGIN,
    address: `${ORIGIN}/orvel-solid-desktop`,
    gone: false,
    mayGo: null,
    mayRedirect: null,
    async open(address) {
      log.push(`load ${address.slice(ORIGIN.length)}`);
    },
    tell(wire, data) {
      const told = data as {
        id?: string;
        identity?: { accessToken: string };
        displayName?: string;
        ok?: boolean;
        status?: string;
      };
      if (wire === WIRE.connect) {
        handshake = told.id!;
        log.push(`connect ${told.identity!.accessToken}`);
      } else if (wire === WIRE.session) log.push(`session ${told.ok}`);
      else if (wire === WIRE.viewer) log.push(`viewer ${told.displayName}`);
      else if (wire === WIRE.libraryResult) log.push(`library ${told.status}`);
      return true;
    },
    leave: async () => null,
    dismiss: async () => {},
    setCookie: async ({ name, value }) => void log.push(`${name}=${value}`),
    onMessage: says.on,
    onNewDocument: newDocument.on,
    onReachable: reachable.on,
    onMovedWithin: movedWithin.on,
    onLoadFailed: never,
    onWantsPane: never,
    onProcessGone: never,
    onGone: gone.on,
  };
  const view = new OrvelView({
    guest,
    identity: { userId: USER, accessToken: "a" },
    viewer: { id: USER },
    theme: "dark",
    returnTo: "/orvel-solid-desktop",
    gate,
    emit(channel, data) {
      const told = data as { phase?: string; message?: unknown; route?: string };
      if (channel === MAIN_CHANNELS.ORVEL_DESKTOP_STATE)
        log.push([told.phase, told.message].join(" ").trim());
      else if (channel === MAIN_CHANNELS.ORVEL_ORGANISE) log.push(Object.values(told.message!).join(" "));
      else log.push(`${channel} ${told.route ?? ""}`.trim());
    },
    openExternal: (address) => log.push(`outside ${address}`),
    onEnd: () => log.push("end"),
  });
  const say = (wire: string, data?: unknown) => says.tell({ wire, data });
  return {
    view,
    guest,
    gone,
    reachable,
    movedWithin,
    newDocument,
    say,
    answer: (status: number) => say(WIRE.result, { id: handshake, status }),
    /** What has happened since the last look. */
    news: () => log.splice(0),
  };
}

it("signs its page in with the token that holds by then", () => {
  const { view, say, answer, news } = openView();
  say(WIRE.ready);
  view.sync({ userId: USER, accessToken: "b" });
  view.setViewer({ id: USER });
  expect(news()).toEqual(["connect a"]);
  view.setViewer({ id: USER, displayName: "Ada" });
  expect(news()).toEqual(["viewer Ada"]);
  answer(204);
  expect(news()).toEqual(["connect b"]);
  answer(204);
  expect(news()).toEqual(["ready"]);
  say(WIRE.sessionRequest, { request: REQUEST, refresh: false });
  expect(news()).toEqual(["session true", "ready"]);
  say(WIRE.sessionRequest, { request: REQUEST, refresh: true });
  answer(403);
  const barred = "error This Velk account does not have Orvel preview access.";
  expect(news()).toEqual(["connect b", "session false", barred]);
  say(WIRE.ready);
  vi.advanceTimersByTime(22_000);
  answer(204);
  expect(news()).toEqual(["connect b", "error Orvel could not finish opening. Try again."]);
});

it("signs its page in while that loads, and shows it once it is there", () => {
  const { reachable, say, answer, news } = openView();
  reachable.tell();
  answer(204);
  expect(news()).toEqual(["connect a"]);
  say(WIRE.ready);
  expect(news()).toEqual(["ready"]);
});

it.each([
  [19_000, ["session true", "ready"]],
  [21_000, ["load /orvel-solid-desktop"]],
])("answers a page whose sign-in was renewed after %i ms", (afterMs, end) => {
  const { view, say, answer, news } = openView();
  say(WIRE.sessionRequest, { request: REQUEST, refresh: false });
  answer(401);
  expect(news()).toEqual(["connect a", "unauthorized"]);
  vi.advanceTimersByTime(afterMs);
  view.sync({ userId: USER, accessToken: "b" });
  answer(204);
  expect(news()).toEqual(["connect b", ...end]);
});

it("leads addresses to where they belong", () => {
  const { guest, movedWithin, view, news } = openView();
  const ways: [string, boolean, string[]][] = [
    [`${ORIGIN}/orvel-solid-desktop/boards`, true, []],
    ["https://site.example/a", false, ["outside https://site.example/a"]],
    ["https://me:secret@site.example/", false, []],
    ["mailto:a@site.example", false, []],
    [`${ORIGIN}/production?mode=video`, false, ["orvel-desktop:navigate /production?mode=video"]],
    [`${ORIGIN}/elsewhere`, false, []],
    [`${ORIGIN}/orvel-entry?return=/orvel/boards`, false, ["load /orvel-solid-desktop/boards"]],
  ];
  for (const [address, mayGo, told] of ways) {
    expect([guest.mayGo!(address), news()], address).toEqual([mayGo, told]);
  }
  movedWithin.tell(`${ORIGIN}/orvel-solid-desktop/feed?q=a`);
  expect(view.startURL).toBe(`${ORIGIN}/orvel-solid-desktop/feed?q=a`);
});

it("passes a gateway once the person has signed in there", async () => {
  const login = "https://gate.example/cdn-cgi/access/login/x";
  const gate: OrvelGate = {
    isDocument: (address) => address.startsWith("https://gate.example/"),
    authorize: async () => ({ token: "t", expires: 1 }),
  };
  const { view, guest, say, answer, news } = openView(gate);
  expect(() => view.authorize()).toThrow("no longer available");
  say(WIRE.ready);
  answer(204);
  news();
  const address = `${ORIGIN}/orvel/api/feed`;
  expect(guest.mayRedirect!({ address, location: "/orvel/api/other" })).toBe(true);
  expect(guest.mayRedirect!({ address, location: login })).toBe(false);
  say(WIRE.ready);
  expect(news()).toEqual(["access"]);
  const signedIn = view.authorize();
  expect(view.authorize()).toBe(signedIn);
  expect(guest.mayRedirect!({ address, location: login })).toBe(false);
  await signedIn;
  expect(news()).toEqual(["authorizing", "authorizing", "CF_Authorization=t", "opening", "connect a"]);
});

it("ends a transfer that its page doesn't take, and says nothing after its own end", async () => {
  const { view, gone, say, news } = openView();
  say(WIRE.libraryRequest, { request: REQUEST, media: "images" });
  const files = [{ name: "a.png", type: "image/png", lastModified: 0, size: 1 }];
  const sent = view.library.send(REQUEST, { kind: "start", sequence: 0, files });
  vi.advanceTimersByTime(12_000);
  expect(await sent).toBe(false);
  expect(news()).toEqual(["orvel-desktop:library-request", "library failed", "orvel-desktop:library-cancel"]);

  expect(await view.close()).toBe(false);
  expect(news()).toEqual(["error Orvel stopped responding. Reopen it to continue."]);
  expect(await view.close()).toBe(true);
  gone.tell();
  await Promise.resolve();
  say(WIRE.ready);
  expect(news()).toEqual(["closed", "end"]);
});

it("has ended for everybody who ends it only when its page has gone", async () => {
  const { view, guest, gone } = openView();
  guest.dismiss = () => new Promise((done) => void gone.on(done));
  const ended: string[] = [];
  const ends = ["tab", "account"].map((who) => view.dispose().then(() => ended.push(who)));
  await vi.advanceTimersByTimeAsync(1);
  expect(ended).toEqual([]);
  gone.tell();
  await Promise.all(ends);
});

it("tells the chat at once what a page that is loaded anew can't answer any more", () => {
  const { view, newDocument, say, news } = openView();
  const ask = (id: string) => view.organise({ kind: "request", id, op: "library" });
  expect(ask("too-early")).toBe(false);
  say(WIRE.ready);
  news();
  expect([ask("request-1"), ask("request-2")]).toEqual([true, true]);
  say(ORVEL_ORGANISE_WIRE.out, { kind: "result", id: "request-1", ok: true });
  expect(news()).toEqual(["result request-1 true"]);
  newDocument.tell();
  expect(ask("too-early")).toBe(false);
  newDocument.tell();
  const failures = news().filter((text) => text.startsWith("result"));
  expect(failures).toEqual([expect.stringMatching(/^result request-2 false Orvel was loaded anew/)]);
});
