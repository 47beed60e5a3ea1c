/*
 * Plays the room's side against the presence socket, the list of people and the choice of who
 * saves. A fake socket stands in for the global WebSocket, and fake timers let waits of up to two
 * minutes pass at once. The socket tests open, close and silence that fake and look at what was
 * sent or built anew. The other tests hand room messages straight to the presence store, without a
 * socket. That store and the live state belong to their modules, so each test has to leave them
 * reset.
 */
import { type PresencePeer, ROOM_CLOSE, ROOM_PROTOCOL, type RoomMessage } from "@contracts/live-room";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { applyPresenceMessage, presenceFaces, resetPresence } from "./presence";
import { createPresenceSocket, type PresenceSocket } from "./socket";
import {
  endLiveState,
  isLiveSessionActive,
  isReadOnlyHere,
  setLiveRoomInStep,
  setTeamReadOnly,
  settleWhoSaves,
} from "./state";

const [ada, ben, cleo] = ["a", "b", "c"].map((letter) => letter.repeat(36)) as [string, string, string];
/**
 * The session comes from the first letter, so Ben is on "page-b1" unless told otherwise; a second
 * page of the same person needs its own `sid`.
 */
const peer = (userId: string, sid = `page-${userId[0]}1`, name = "Ben"): PresencePeer => ({
  ...{ sid, userId, name, avatarUrl: null, cursor: null, selection: [], view: null },
});
/**
 * The page under test is Ada's "page-a1" throughout.
 */
const welcome = (...peers: PresencePeer[]): RoomMessage => ({
  ...{ t: "welcome", you: peer(ada), peers, edits: true, canEdit: true, room: 1 },
});

/**
 * Nothing happens by itself here: it stays unopened and silent until a test calls `open` or
 * `close`, and both dispatch their events before they return.
 */
class FakeSocket extends EventTarget {
  static readonly OPEN = 1;
  static all: FakeSocket[] = [];
  static get last() {
    return FakeSocket.all.at(-1)!;
  }
  readyState = 0;
  sent: { t: string }[] = [];
  constructor(
    readonly url: string,
    readonly protocols: string[],
  ) {
    super();
    FakeSocket.all.push(this);
  }
  open() {
    this.readyState = 1;
    this.dispatchEvent(new Event("open"));
    this.dispatchEvent(new MessageEvent("message", { data: JSON.stringify(welcome()) }));
  }
  send(text: string) {
    this.sent.push(JSON.parse(text));
  }
  close(code: number) {
    this.readyState = 3;
    this.dispatchEvent(new CloseEvent("close", { code }));
  }
}

let socket: PresenceSocket | null = null;
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("WebSocket", FakeSocket);
  FakeSocket.all = [];
});
afterEach(() => {
  socket?.close();
  socket = null;
  vi.useRealTimers();
  vi.unstubAllGlobals();
  setTeamReadOnly(null);
  endLiveState();
  resetPresence();
});

async function openSocket() {
  const statuses: string[] = [];
  const token = async () => "secret";
  const onStatus = (status: string) => statuses.push(status);
  socket = createPresenceSocket({ url: "ws://localhost/room", token, onMessage() {}, onStatus });
  // Lets the promise of the token settle; only then is there a `FakeSocket.last` to work with.
  await vi.advanceTimersByTimeAsync(0);
  return { socket, statuses };
}

it("gives nothing to a socket whose network has gone, and comes back with the network", async () => {
  const { socket, statuses } = await openSocket();
  const first = FakeSocket.last;
  first.open();
  // Counted after opening, so that what the socket sends by itself at that point doesn't matter.
  const { length } = first.sent;
  dispatchEvent(new Event("offline"));
  socket.sendSelection(["a"]);
  expect([statuses.at(-1), first.sent.length]).toEqual(["closed", length]);
  dispatchEvent(new Event("online"));
  await vi.advanceTimersByTimeAsync(0);
  expect(FakeSocket.last).not.toBe(first);
});

it.each([
  ["at once when the room asks for it", ROOM_CLOSE.again, 0],
  ["after a minute when the room has no place", ROOM_CLOSE.later, 60_000],
  ["after a second when it just broke", 1006, 1000],
])("comes back %s", async (_when, code, delayMs) => {
  await openSocket();
  expect(FakeSocket.last.protocols).toEqual([ROOM_PROTOCOL, "velk-token.secret"]);
  FakeSocket.last.open();
  FakeSocket.last.close(code);
  // One millisecond before its time there must still be one socket. Without a delay this is
  // skipped, yet closing alone must not build the next one in the same call.
  if (delayMs) await vi.advanceTimersByTimeAsync(delayMs - 1);
  expect(FakeSocket.all).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(FakeSocket.all).toHaveLength(2);
});

it("waits longer each time that nobody answers, and comes back when the network has gone in silence", async () => {
  const { statuses } = await openSocket();
  // None of these sockets opens before it closes, so the wait doubles each time, up to 30 seconds.
  for (const delayMs of [1000, 2000, 4000, 8000, 16_000, 30_000, 30_000]) {
    const count = FakeSocket.all.length;
    FakeSocket.last.close(1006);
    await vi.advanceTimersByTimeAsync(delayMs - 1);
    expect(FakeSocket.all).toHaveLength(count);
    await vi.advanceTimersByTimeAsync(1);
    expect(FakeSocket.all).toHaveLength(count + 1);
  }
  FakeSocket.last.open();
  const count = FakeSocket.all.length;
  // The opened socket gets no close event, only silence, and has to be replaced within two
  // minutes.
  await vi.advanceTimersByTimeAsync(120_000);
  expect(FakeSocket.all.length).toBeGreaterThan(count);
  expect(statuses).toContain("closed");
});

it("says where the person is no more often than anybody sees, and again to a new room", async () => {
  const { socket } = await openSocket();
  FakeSocket.last.open();
  const countOf = (kind: string) => FakeSocket.last.sent.filter(({ t }) => t === kind).length;
  // A hundred moves 5 ms apart take half a second; 6 to 13 messages for them mean one in roughly
  // 40 to 80 ms.
  for (let x = 0; x < 100; x++) {
    socket.sendCursor({ x: 3 * x, y: 0 });
    await vi.advanceTimersByTimeAsync(5);
  }
  expect(countOf("cursor")).toBeGreaterThan(5);
  expect(countOf("cursor")).toBeLessThan(14);
  expect(FakeSocket.last.sent.at(-1)).toMatchObject({ cursor: { x: expect.any(Number) } });
  socket.sendSelection(["layer"]);
  socket.sendSelection(["layer"]);
  expect(countOf("select")).toBe(2);
  socket.reconnect();
  await vi.advanceTimersByTimeAsync(0);
  FakeSocket.last.open();
  // The new socket gets the last position, 3 * 99 = 297, and the selection, although nobody sent
  // them again.
  expect(FakeSocket.last.sent).toEqual([
    { t: "cursor", cursor: { x: 297, y: 0 } },
    { t: "select", ids: ["layer"] },
  ]);
});

it("shows one face for each of the others", () => {
  // Ada's other page gives no face, Ben's two pages give one, and Cleo's blank name becomes
  // "Someone".
  applyPresenceMessage(
    welcome(peer(ada, "page-a2"), peer(ben), peer(ben, "page-b2"), peer(cleo, "page-c1", " ")),
  );
  expect(presenceFaces().map(({ name }) => name)).toEqual(["Ben", "Someone"]);
  applyPresenceMessage({ t: "leave", sid: "page-b1" });
  expect(presenceFaces()).toHaveLength(2);
  applyPresenceMessage({ t: "leave", sid: "page-b2" });
  expect(presenceFaces()).toHaveLength(1);
});

it("has one page save for everybody in the room", () => {
  const enter = (...others: PresencePeer[]) => {
    applyPresenceMessage(welcome(...others));
    setLiveRoomInStep(true);
    settleWhoSaves();
  };
  enter(peer(ben));
  expect(isLiveSessionActive()).toBe(false);
  // The person's other page was here before.
  enter(peer(ada, "page-a2"));
  expect(isLiveSessionActive()).toBe(true);
  // A page that joins later doesn't count as earlier, so with "page-a2" gone the saving falls to
  // this page.
  applyPresenceMessage({ t: "leave", sid: "page-a2" });
  applyPresenceMessage({ t: "join", peer: peer(ada, "page-a3") });
  settleWhoSaves();
  expect(isLiveSessionActive()).toBe(false);

  // Cleo has the lock of a team's project.
  setTeamReadOnly({ kind: "teammate", editor: { id: cleo } });
  settleWhoSaves();
  expect(isReadOnlyHere()).toBe(true);
  // With Cleo in the room her page saves, and the others may edit along with her.
  enter(peer(cleo));
  expect([isLiveSessionActive(), isReadOnlyHere()]).toEqual([true, false]);
  // A short break changes nothing, a long one leaves the project to Cleo alone.
  setLiveRoomInStep(false);
  expect(isReadOnlyHere()).toBe(false);
  vi.advanceTimersByTime(10_000);
  expect(isReadOnlyHere()).toBe(true);

  // A viewer stays read-only, whoever else is in the room.
  setTeamReadOnly({ kind: "viewer" });
  enter(peer(ben));
  expect([isLiveSessionActive(), isReadOnlyHere()]).toEqual([true, true]);
});
