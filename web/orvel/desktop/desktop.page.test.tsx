/*
 * Exercises the desktop page's side of the messages in a browser window, with the test playing the
 * application's script. What the page says is recorded and passed to the current answer function,
 * which tests replace; replies are posted back into the same window. The library tests cover
 * packets that fit, are refused or stay away, the session test covers who is believed, and the
 * last one mounts the whole entry and changes the person behind it.
 */
import "@ui/theme/theme.css";
import {
  ORVEL_DESKTOP_CHUNK_BYTES,
  ORVEL_DESKTOP_PAGE_CHANNEL,
  type OrvelLibraryPacket,
} from "@contracts/orvel-desktop";
import { show } from "@ui/kit/testing";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { OrvelDesktopEntry } from "./entry";
import { loadDesktopSession, pickFromDesktopLibrary } from "./host-messages";

const ADA = "6f1a3a52-0d1f-4c7e-9b51-1d2c3b4a5f60";
const BO = "7f1a3a52-0d1f-4c7e-9b51-1d2c3b4a5f60";
const address = location.href;
const patience = () => new AbortController().signal;

type Said = { type: string; request: string; [field: string]: unknown };
/** What the page has said to the script that the desktop application puts into it. */
let said: Said[];
let answer: (message: Said) => void;
const say = (type: string, request: string, more = {}) =>
  postMessage({ channel: ORVEL_DESKTOP_PAGE_CHANNEL, type, request, ...more }, location.origin);
const hear = ({ data }: MessageEvent) => {
  // The test's own replies come back through the same window. These endings keep just what the
  // page says, so a library-packet is neither recorded nor answered.
  if (data?.channel !== ORVEL_DESKTOP_PAGE_CHANNEL || !/request$|cancel$|ack$/.test(data.type)) return;
  said.push(data);
  answer(data);
};

beforeEach(() => {
  said = [];
  answer = () => {};
  vi.stubGlobal("velkOrvelDesktop", { solidEnabled: true, libraryVideosEnabled: false });
  addEventListener("message", hear);
});
afterEach(() => {
  removeEventListener("message", hear);
  vi.unstubAllGlobals();
  history.replaceState(null, "", address);
});

/** Sends packets as the application does: the next one after the last was taken. */
function sendFiles(packets: OrvelLibraryPacket[]) {
  // The request brings the first packet and each good acknowledgement the next; once the list is
  // empty the result follows. After a refusal nothing more is sent.
  answer = ({ type, request, ok }) => {
    if (type === "library-cancel" || ok === false) return;
    const packet = packets.shift();
    if (packet) say("library-packet", request, { packet });
    else say("library-result", request, { status: "picked" });
  };
}
const bytes = (size: number, value: number) => new Uint8Array(size).fill(value).buffer;
const file = (name: string, size: number, type = "image/png") => ({ name, type, lastModified: 7, size });
const chunk = (sequence: number, file: number, offset: number, bytes: ArrayBuffer): OrvelLibraryPacket => ({
  kind: "chunk",
  ...{ sequence, file, offset, bytes },
});

it("puts the files together that were chosen in the application", async () => {
  // One byte more than a chunk holds, so the first file needs two. The sequence below counts on
  // over both files, while the offset starts at 0 for each.
  const size = ORVEL_DESKTOP_CHUNK_BYTES + 1;
  const files = [file("a.png", size), file("b.webp", 3, "image/webp")];
  sendFiles([
    { kind: "start", sequence: 0, files },
    chunk(1, 0, 0, bytes(size - 1, 1)),
    chunk(2, 0, size - 1, bytes(1, 2)),
    chunk(3, 1, 0, bytes(3, 3)),
  ]);
  const picked = (await pickFromDesktopLibrary("images-and-videos", patience()))!;
  // The caller wanted videos too, but libraryVideosEnabled is false, so only images are asked for.
  expect(said[0]).toMatchObject({ type: "library-request", media: "images" });
  expect(picked.map(({ name, type, lastModified, size }) => ({ name, type, lastModified, size }))).toEqual(
    files,
  );
  const content = new Uint8Array(await picked[0]!.arrayBuffer());
  // The first chunk ends in a 1 and the second is a single 2, which shows that they were joined in
  // order.
  expect([content[size - 2], content[size - 1]]).toEqual([1, 2]);
});

const FAILURE = "Media library could not open. Try again.";
const start: OrvelLibraryPacket = { kind: "start", sequence: 0, files: [file("a.png", 2)] };
// The replies are those after the first request. A refused packet brings an acknowledgement and
// then a cancel. In the missing case both packets are accepted, but only one of two bytes has come
// when the result says picked, so the choice fails without a cancel.
it.each<[string, OrvelLibraryPacket[], string[]]>([
  ["out of order", [start, chunk(2, 0, 0, bytes(2, 1))], ["library-ack", "library-ack", "library-cancel"]],
  [
    "of another kind",
    [{ ...start, files: [file("a.mp4", 2, "video/mp4")] }],
    ["library-ack", "library-cancel"],
  ],
  ["missing", [start, chunk(1, 0, 0, bytes(1, 1))], ["library-ack", "library-ack"]],
])("takes no files when something is %s", async (_, packets, replies) => {
  sendFiles(packets);
  await expect(pickFromDesktopLibrary("images", patience())).rejects.toThrow(FAILURE);
  await vi.waitFor(() => expect(said.slice(1).map(({ type }) => type)).toEqual(replies));
});

it("tells the application when nobody waits for files any more", async () => {
  const waiting = new AbortController();
  const picking = pickFromDesktopLibrary("images", waiting.signal);
  // Nothing answers yet, so only the abort can end the wait.
  waiting.abort();
  await expect(picking).rejects.toThrow("Aborted");
  await vi.waitFor(() => expect(said.at(-1)!.type).toBe("library-cancel"));
  answer = ({ type, request }) =>
    type === "library-request" && say("library-result", request, { status: "cancelled" });
  expect(await pickFromDesktopLibrary("images", patience())).toBeNull();
});

it("believes only answers to its own question about who is signed in", async () => {
  answer = ({ request }) => {
    // A foreign request id comes first; were it believed, the result would be BO.
    say("session-result", crypto.randomUUID(), { ok: true, viewer: { id: BO } });
    say("session-result", request, { ok: true, viewer: { id: ADA, displayName: "Ada", role: "admin" } });
  };
  expect(await loadDesktopSession(false, patience())).toEqual({ id: ADA, displayName: "Ada" });
  // An id that hasn't the form of an owner's id counts as nobody.
  answer = ({ request }) => say("session-result", request, { ok: true, viewer: { id: "ada" } });
  expect(await loadDesktopSession(true, patience())).toBeNull();
});

it("shows Orvel to the person, and leaves it when somebody else is signed in", async () => {
  history.replaceState(null, "", "/orvel-solid-desktop");
  let owner: string | null = ADA;
  let status = 200;
  vi.stubGlobal("fetch", async () => new Response(JSON.stringify({ items: [], hasMore: false }), { status }));
  answer = ({ type, request }) =>
    type === "session-request" &&
    owner &&
    say("session-result", request, { ok: true, viewer: { id: owner } });
  const left: string[] = [];
  const page = show(() => (
    <div style={{ position: "relative", height: "600px" }}>
      <OrvelDesktopEntry goTo={(address) => left.push(address)} />
    </div>
  ));
  await vi.waitFor(() => expect(page.querySelector('[aria-label="Media feed"]')).toBeTruthy());
  // News about another person is passed over; only the second message, with the id that is shown,
  // changes the initials.
  say("viewer", "", { viewer: { id: BO, initials: "BO" } });
  say("viewer", "", { viewer: { id: owner, initials: "ZQ" } });
  await vi.waitFor(() => expect(page.querySelector('[data-initials="ZQ"]')).toBeTruthy());
  const link = document.createElement("a");
  page.append(link);
  // Only the https address is led out; the http one and a place in the same page are not.
  for (const href of ["https://example.org/a", "http://example.org/b", "#here"]) {
    link.href = href;
    link.onclick = (event) => event.preventDefault();
    link.click();
  }
  expect(left).toEqual(["https://example.org/a"]);

  // From now on answers are 401, so the page asks who is signed in, hears BO where it shows ADA,
  // and gives way to the failure screen.
  owner = BO;
  status = 401;
  page.querySelector<HTMLElement>('a[href$="/feed"]')!.click();
  await vi.waitFor(() => expect(page.textContent).toContain("Orvel could not finish opening."));
  page.dispose();
});
