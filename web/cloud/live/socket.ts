import {
  type ClientMessage,
  type Point,
  parseRoomMessage,
  ROOM_CLOSE,
  ROOM_PING_MS,
  ROOM_PROTOCOL,
  ROOM_TOKEN_PREFIX,
  type RoomMessage,
  roomPath,
  type ViewRect,
} from "@contracts/live-room";
import { isSameJson } from "@document/store";
import { serviceOrigin } from "@service/session";

const CURSOR_EVERY_MS = 50;
export const VIEW_EVERY_MS = 100;
/** A pointer that rests trembles a little. */
const CURSOR_MOVES_PX = 0.5;
const LATER_MS = 60_000;
const LONGEST_DELAY_MS = 30_000;
/** Nothing comes from a socket whose network has gone, not even its end. */
const SILENCE_MS = 2 * ROOM_PING_MS + 10_000;

export type PresenceStatus = "connecting" | "open" | "closed";

/** Where a project's room is. */
export function buildPresenceUrl(projectId: string): string {
  const url = new URL(roomPath(projectId), serviceOrigin());
  url.protocol = url.protocol === "http:" ? "ws:" : "wss:";
  return url.href;
}

export const presenceRetryDelay = (attempts: number): number =>
  Math.min(LONGEST_DELAY_MS, 1000 * 2 ** (attempts - 1));

interface Options {
  url: string;
  /** The access token; null while nobody is signed in. */
  token(): Promise<string | null>;
  onMessage(message: RoomMessage): void;
  onStatus(status: PresenceStatus): void;
}

export type PresenceSocket = ReturnType<typeof createPresenceSocket>;

/** A socket to the project's room that comes back whenever it breaks, and says again what the room has to know. */
export function createPresenceSocket({ url, token, onMessage, onStatus }: Options) {
  let socket: WebSocket | null = null;
  let isClosed = false;
  let attempts = 0;
  /** Of attempts to connect; a later one makes the earlier ones void. */
  let turn = 0;
  let retry: ReturnType<typeof setTimeout> | undefined;
  let ping: ReturnType<typeof setInterval> | undefined;
  let heardAt = 0;
  let status: PresenceStatus | null = null;

  let cursor: Point | null = null;
  let selection: readonly string[] = [];
  let view: ViewRect | null = null;
  let sent: { cursor?: Point | null; selection?: readonly string[]; view?: ViewRect | null } = {};
  const timers: Partial<Record<"cursor" | "view", ReturnType<typeof setTimeout>>> = {};
  const isDue = { cursor: false, view: false };

  function setStatus(next: PresenceStatus) {
    if (status === next) return;
    status = next;
    onStatus(next);
  }

  function send(message: ClientMessage): void {
    if (socket?.readyState === WebSocket.OPEN) socket.send(JSON.stringify(message));
  }

  function sendCursorNow() {
    const before = sent.cursor;
    const isSame =
      before && cursor && Math.hypot(cursor.x - before.x, cursor.y - before.y) <= CURSOR_MOVES_PX;
    if (isSame || before === cursor) return;
    sent.cursor = cursor;
    send({ t: "cursor", cursor });
  }
  function sendSelectionNow() {
    if (isSameJson(selection, sent.selection)) return;
    sent.selection = selection;
    send({ t: "select", ids: [...selection] });
  }
  function sendViewNow() {
    if (!view || isSameJson(view, sent.view)) return;
    sent.view = view;
    send({ t: "view", view });
  }
  /** At once, and then no sooner than after the time. */
  function throttle(name: "cursor" | "view", everyMs: number, work: () => void) {
    if (timers[name] !== undefined) {
      isDue[name] = true;
      return;
    }
    work();
    timers[name] = setTimeout(() => {
      delete timers[name];
      if (isDue[name]) throttle(name, everyMs, work);
      isDue[name] = false;
    }, everyMs);
  }

  function letGo(code: number, reason: string) {
    clearTimeout(retry);
    clearInterval(ping);
    const before = socket;
    socket = null;
    turn++;
    if (before && before.readyState <= WebSocket.OPEN) before.close(code, reason);
  }

  function connectIn(delayMs: number) {
    clearTimeout(retry);
    retry = setTimeout(() => void connect(), delayMs);
  }
  function fail(code?: number) {
    letGo(1000, "gone");
    if (isClosed) return;
    attempts++;
    setStatus("closed");
    const isAgain = code === ROOM_CLOSE.again && attempts === 1;
    connectIn(code === ROOM_CLOSE.later ? LATER_MS : isAgain ? 0 : presenceRetryDelay(attempts));
  }

  async function connect() {
    const mine = ++turn;
    setStatus("connecting");
    let opening: WebSocket;
    try {
      const accessToken = await token();
      if (mine !== turn || isClosed) return;
      if (!accessToken) return fail();
      opening = new WebSocket(url, [ROOM_PROTOCOL, ROOM_TOKEN_PREFIX + accessToken]);
    } catch {
      if (mine === turn) fail();
      return;
    }
    socket = opening;
    const isCurrent = () => socket === opening;
    opening.addEventListener("open", () => {
      if (!isCurrent()) return;
      heardAt = Date.now();
      setStatus("open");
      sent = {};
      send({ t: "cursor", cursor });
      sent.cursor = cursor;
      sendSelectionNow();
      sendViewNow();
      ping = setInterval(() => {
        if (Date.now() - heardAt > SILENCE_MS) fail();
        else send({ t: "ping" });
      }, ROOM_PING_MS);
    });
    opening.addEventListener("message", ({ data }) => {
      if (!isCurrent()) return;
      heardAt = Date.now();
      const message = parseRoomMessage(data);
      // A room that only opens its door and closes it again counts as a failed attempt.
      if (message?.t === "welcome") attempts = 0;
      if (message) onMessage(message);
    });
    opening.addEventListener("close", ({ code }) => isCurrent() && fail(code));
  }

  function reconnect(): void {
    if (isClosed) return;
    letGo(1000, "recheck");
    attempts = 0;
    setStatus("closed");
    void connect();
  }
  /** A network that is back needn't wait for the next attempt. */
  const onOnline = () => status === "closed" && reconnect();
  /** What an old socket still holds would come when the network is back, as if it had only just been done. */
  const onOffline = () => fail();
  addEventListener("online", onOnline);
  addEventListener("offline", onOffline);
  void connect();

  return {
    /** In the units of the world. */
    sendCursor(next: Point | null) {
      cursor = next;
      if (next) throttle("cursor", CURSOR_EVERY_MS, sendCursorNow);
      else sendCursorNow();
    },
    /** Durable ids. */
    sendSelection(ids: readonly string[]) {
      selection = ids;
      sendSelectionNow();
    },
    sendView(next: ViewRect) {
      view = next;
      throttle("view", VIEW_EVERY_MS, sendViewNow);
    },
    send,
    reconnect,
    close() {
      isClosed = true;
      removeEventListener("online", onOnline);
      removeEventListener("offline", onOffline);
      for (const timer of Object.values(timers)) clearTimeout(timer);
      letGo(1000, "left");
      setStatus("closed");
    },
  };
}
