import { type KeyPress, keyboard } from "./keyboard";

/** What the bridge script of a guest works with. */
export interface GuestGround {
  send(wire: string, data?: unknown): void;
  /** Bytes come beside the data. */
  on(wire: string, hear: (data: unknown, bytes?: ArrayBuffer) => void): void;
}

/** What the process tells a guest's document. */
export type ToGuest =
  { wire: string; data?: unknown; hasBytes?: true } | { road: string } | { keys: readonly KeyPress[] };

/** What a guest's document tells the process, which believes none of it. */
type FromGuest = { wire: string; data?: unknown } | { key: KeyPress } | { focus: boolean };

/** In an isolated world of every document in a guest's frame, before the page's scripts. */
function guestRuntime(
  script: (ground: GuestGround) => void,
  watchKeyboard: typeof keyboard,
  longestMessage: number,
) {
  const world = globalThis as unknown as {
    __guest?: (text: string) => void;
    __fromProcess(text: string): void;
  };
  const call = world.__guest!;
  delete world.__guest;
  // A frame inside the guest's page speaks for nobody.
  if (top === window || parent !== top) return;
  const tell = (message: FromGuest) => {
    let room = longestMessage;
    // What is far too long is given up before it has been written.
    const weigh = (_: string, value: unknown) => {
      room -= typeof value === "string" ? value.length : 1;
      if (room < 0 || ArrayBuffer.isView(value)) throw new RangeError();
      return value;
    };
    try {
      const text = JSON.stringify(message, weigh);
      if (text.length <= longestMessage) call(text);
    } catch {
      // The page said what can't be written down.
    }
  };
  const claim = watchKeyboard(tell);
  const heard = new Map<string, (data: unknown, bytes?: ArrayBuffer) => void>();
  // Bytes come in the order of their messages.
  const arrived: ArrayBuffer[] = [];
  const awaited: ((bytes: ArrayBuffer) => void)[] = [];
  const openRoad = (address: string) => {
    const { pathname, search } = new URL(address);
    // The page's policy holds for this world, too, and allows sockets to the page's own host only.
    const socket = new WebSocket(`ws://${location.host}${pathname}${search}`);
    socket.binaryType = "arraybuffer";
    socket.onmessage = ({ data }) => {
      if (typeof data === "string") return;
      const take = awaited.shift();
      if (take) take(data);
      else arrived.push(data);
    };
  };
  world.__fromProcess = async (text) => {
    const told: ToGuest = JSON.parse(text);
    if ("road" in told) openRoad(told.road);
    else if ("keys" in told) claim(told.keys);
    else {
      const { wire, data, hasBytes } = told;
      const bytes =
        hasBytes && (arrived.shift() ?? (await new Promise<ArrayBuffer>((take) => awaited.push(take))));
      heard.get(wire)?.(data, bytes || undefined);
    }
  };
  script({ send: (wire, data) => tell({ wire, data }), on: (wire, hear) => heard.set(wire, hear) });
}

/** The script for the bridge's world in a guest; `script` is the text of a function that takes a `GuestGround`. */
export const guestScript = (script: string, longestMessage: number): string =>
  `(${guestRuntime})(${script}, ${keyboard}, ${longestMessage})`;
