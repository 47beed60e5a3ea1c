/*
 * Runs the tab host against a hand-made desktop bridge. What the application sends is recorded in
 * `asked` and answered from `answers`, while `tell` plays the events that the desktop process
 * would raise. The sign-in lives in localStorage, where signIn changes it and the fetch stub
 * renews it. These variables are shared and set anew before each test, so a test changes them only
 * after that, mostly around open(). The last tests need no page and call the file functions
 * directly.
 */
import "@ui/theme/theme.css";
import { MAIN_CHANNELS as C, type DesktopBridge, type MainRequestEnvelope } from "@contracts/channels";
import { ORVEL_DESKTOP_CHUNK_BYTES, type OrvelLibraryPacket } from "@contracts/orvel-desktop";
import { prepareTabLeave } from "@ground/page";
import { createMemoryHistory, MemoryRouter, Route } from "@solidjs/router";
import { AuthContext, type AuthContextValue } from "@ui/controls";
import { show } from "@ui/kit/testing";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { describeFiles, sendFilesToOrvel } from "./send-files";
import { OrvelTabHost } from "./tab-host";

const ADA = "6f1a3a52-0d1f-4c7e-9b51-1d2c3b4a5f60";
const SESSION = "velk.session";

/** What the tab has asked of the desktop process, and what that answers. */
let asked: [channel: string, data: Record<string, unknown>][];
/**
 * Answers by channel. One without an entry still succeeds, with undefined as its data.
 */
let answers: Record<string, (data: Record<string, unknown>) => unknown>;
let tell: (channel: string, data: object) => void;
let page: ReturnType<typeof show> | undefined;
let token: string;

function signIn(accessToken: string | null): void {
  token = accessToken ?? "";
  const user = { id: ADA, email: "ada@example.com", app_metadata: {}, user_metadata: { first_name: "Ada" } };
  const session = { accessToken, refreshToken: `r-${accessToken}`, expiresAt: Date.now() + 1e7, user };
  if (accessToken) localStorage.setItem(SESSION, JSON.stringify(session));
  else localStorage.removeItem(SESSION);
  // Browsers send a storage event only to other documents, so this one has to be raised by hand.
  dispatchEvent(new StorageEvent("storage", { key: SESSION }));
}

/**
 * Holds one callback for each wire, and outlives the single test: nothing clears it, and the
 * unsubscribe function below does nothing.
 */
const listeners = new Map<string, (payload: never) => void>();
const desktop: DesktopBridge = {
  platform: "linux",
  tabs: true,
  getPathForFile: () => "",
  on(wire, callback) {
    listeners.set(wire, callback);
    return () => {};
  },
  async send(_, payload) {
    const { id, channel, data } = payload as MainRequestEnvelope;
    asked.push([channel, data as Record<string, unknown>]);
    // Awaiting the answer lets a test hold a request open by answering with a promise.
    const answer = { id, ok: true, data: await answers[channel]?.(data as Record<string, unknown>) };
    listeners.get("main:response")!(answer as never);
  },
};

beforeEach(() => {
  asked = [];
  // Counted from zero for each test, so the first view opened is "view-1" in all of them.
  let views = 0;
  answers = { [C.ORVEL_DESKTOP_OPEN]: () => ({ id: `view-${++views}`, src: "about:blank" }) };
  tell = (channel, data) => listeners.get("main:event")?.({ channel, data } as never);
  vi.stubGlobal("desktop", desktop);
  vi.stubGlobal("fetch", async (url: string) => {
    if (!url.endsWith("/auth/refresh")) return new Response("{}");
    const user = { id: ADA, email: null, app_metadata: {}, user_metadata: {} };
    // The renewed token is the last one with a plus sign, so "one" becomes "one+" and a test can
    // tell that a renewal took place.
    const session = { access_token: `${token}+`, refresh_token: "new", expires_in: 3600, user };
    return new Response(JSON.stringify({ session }));
  });
  signIn("one");
});
afterEach(() => {
  page?.dispose();
  page = undefined;
  signIn(null);
  vi.unstubAllGlobals();
});

const dataOf = (channel: string) => asked.filter(([name]) => name === channel).map(([, data]) => data);
const text = () => page!.textContent;
const button = (label: string) =>
  [...page!.querySelectorAll("button")].find(({ textContent }) => textContent === label)!;
const frame = () => page!.querySelector("iframe");

async function open(): Promise<void> {
  // Needs a stored session: without one JSON.parse gives null, and reading its user throws.
  const user = () => JSON.parse(localStorage.getItem(SESSION)!).user;
  const history = createMemoryHistory();
  // The return parameter decodes to "/orvel/feed", which must arrive as returnTo.
  history.set({ value: "/orvel?return=%2Forvel%2Ffeed" });
  page = show(() => (
    <AuthContext.Provider value={{ user } as unknown as AuthContextValue}>
      <div style={{ position: "relative", height: "500px" }}>
        <MemoryRouter history={history}>
          <Route path="/orvel" component={OrvelTabHost} />
        </MemoryRouter>
      </div>
    </AuthContext.Provider>
  ));
  // The frame appears only after the open request was answered, so open() stays pending for as
  // long as a test holds that answer back.
  await vi.waitFor(() => expect(frame()).toBeTruthy());
}

it("opens Orvel for whoever is signed in, shows it when it is ready, and follows their sign-in", async () => {
  await open();
  expect(dataOf(C.ORVEL_DESKTOP_OPEN)).toMatchObject([
    { userId: ADA, accessToken: "one", returnTo: "/orvel/feed", viewer: { displayName: "Ada" } },
  ]);
  const visibility = () => getComputedStyle(frame()!).visibility;
  expect(visibility()).toBe("hidden");
  // No view with this id is open, so the host has to drop the event.
  tell(C.ORVEL_DESKTOP_STATE, { id: "view-0", phase: "error" });
  tell(C.ORVEL_DESKTOP_STATE, { id: "view-1", phase: "ready" });
  await vi.waitFor(() => expect(visibility()).toBe("visible"));
  // The person stays the same and only the token changes, so the open view is synced and not
  // opened again.
  signIn("two");
  await vi.waitFor(() =>
    expect(dataOf(C.ORVEL_DESKTOP_SYNC)).toEqual([
      {
        id: "view-1",
        identity: { userId: ADA, accessToken: "two" },
        viewer: expect.objectContaining({ id: ADA }),
      },
    ]),
  );
  page!.dispose();
  await vi.waitFor(() => expect(dataOf(C.ORVEL_DESKTOP_DISPOSE)).toEqual([{ id: "view-1" }]));
});

it("renews a refused sign-in once, and reopens Orvel when the person asks", async () => {
  await open();
  const refuse = () => tell(C.ORVEL_DESKTOP_STATE, { id: "view-1", phase: "unauthorized" });
  refuse();
  // The first refusal fetches a new token, and the change of token is what syncs the view.
  await vi.waitFor(() => expect(dataOf(C.ORVEL_DESKTOP_SYNC)).toHaveLength(1));
  expect(dataOf(C.ORVEL_DESKTOP_SYNC)[0]).toMatchObject({ identity: { accessToken: "one+" } });
  // No "ready" came in between, so the view still counts as renewed and the second refusal goes
  // straight to the message.
  refuse();
  await vi.waitFor(() => expect(text()).toContain("Sign out and sign in again to open Orvel."));
  button("Reopen Orvel").click();
  await vi.waitFor(() => expect(dataOf(C.ORVEL_DESKTOP_OPEN)).toHaveLength(2));
  // Reopening gets rid of the old view exactly once, before it asks for the next.
  expect(dataOf(C.ORVEL_DESKTOP_DISPOSE)).toEqual([{ id: "view-1" }]);
  expect(text()).not.toContain("could not");
});

it("opens one view at a time, however often somebody asks", async () => {
  const settle: ((view: object) => void)[] = [];
  await open();
  tell(C.ORVEL_DESKTOP_STATE, { id: "view-1", phase: "closed" });
  // From here each opening hangs until the test calls its resolver in `settle`.
  answers[C.ORVEL_DESKTOP_OPEN] = () => new Promise((resolve) => settle.push(resolve));
  await vi.waitFor(() => expect(button("Reopen Orvel")).toBeTruthy());
  button("Reopen Orvel").click();
  await vi.waitFor(() => expect(settle).toHaveLength(1));
  // Leaves while the second view is still being opened. Nobody owns that view when it arrives, and
  // the new page has to wait for it.
  page!.dispose();
  const opening = open();
  settle[0]!({ id: "late", src: "about:blank" });
  await vi.waitFor(() => expect(settle).toHaveLength(2));
  // The order matters here: the late view must be gone before another one is requested.
  expect(asked.slice(-2)).toMatchObject([
    [C.ORVEL_DESKTOP_DISPOSE, { id: "late" }],
    [C.ORVEL_DESKTOP_OPEN, {}],
  ]);
  settle[1]!({ id: "next", src: "about:blank" });
  await opening;
});

it("keeps the tab while Orvel's page wants to stay", async () => {
  await open();
  // The answer to the close request decides: false keeps the tab, true lets it go.
  answers[C.ORVEL_DESKTOP_CLOSE] = () => false;
  const reason = "Finish or cancel your Orvel upload before leaving this tab.";
  expect(await prepareTabLeave()).toEqual({ ok: false, reason });
  answers[C.ORVEL_DESKTOP_CLOSE] = () => true;
  expect(await prepareTabLeave()).toEqual({ ok: true });
});

it("sends files in pieces, each when the last one has arrived", async () => {
  // One byte more than a chunk holds, so the first file takes two chunks. The second file is a
  // byte shorter and fits into one.
  const bytes = new Uint8Array(ORVEL_DESKTOP_CHUNK_BYTES + 1).map((_, at) => at % 251);
  const files = [
    new File([bytes], "Sea/sky.png", { type: "image/png", lastModified: 5 }),
    new File([bytes.slice(0, -1)], "b.webp", { type: "image/webp", lastModified: 6 }),
  ];
  const described = describeFiles(files, "images");
  expect(described[0]).toEqual({
    name: "Sea-sky.png",
    type: "image/png",
    lastModified: 5,
    size: bytes.length,
  });
  const packets: OrvelLibraryPacket[] = [];
  // push returns the new length, so three packets are taken and the fourth, with length 4, is
  // refused.
  const take = async (packet: OrvelLibraryPacket) => packets.push(packet) < 4;
  expect(await sendFilesToOrvel(files, described, take, () => true)).toBe(false);
  const places = packets.map((packet) =>
    packet.kind === "start"
      ? packet.sequence
      : [packet.sequence, packet.file, packet.offset, packet.bytes.byteLength],
  );
  // A chunk reads as sequence, file, offset and length. The sequence runs on across files while
  // the offset begins again at 0, and the refused packet is listed too.
  expect(places).toEqual([0, [1, 0, 0, 2 ** 20], [2, 0, 2 ** 20, 1], [3, 1, 0, 2 ** 20]]);
  expect(
    await sendFilesToOrvel(
      files,
      described,
      async () => true,
      () => true,
    ),
  ).toBe(true);
  // Nobody wants the files any more, so sending ends after the start packet, before a chunk is
  // read.
  expect(
    await sendFilesToOrvel(
      files,
      described,
      async () => true,
      () => false,
    ),
  ).toBe(false);
});

const picture = (size = 1) => new File([new Uint8Array(size)], "a.png", { type: "image/png" });
// The rows are no file at all, too many, an empty one, a video where only images may come, and too
// many bytes: 20 pictures of 11 MiB make 220 MiB.
it.each<[string, File[], "images" | "images-and-videos"]>([
  ["images", [], "images"],
  ["images", Array(21).fill(picture()), "images"],
  ["images", [picture(0)], "images"],
  ["images", [new File(["x"], "a.mp4", { type: "video/mp4" })], "images"],
  ["images or videos", Array(20).fill(picture(11 * 2 ** 20)), "images-and-videos"],
])("refuses what Orvel can't have: %s", (kinds, files, media) => {
  expect(() => describeFiles(files, media)).toThrow(`Choose supported ${kinds}, up to 200 MB at a time.`);
});
