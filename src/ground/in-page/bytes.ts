/**
 * In the page's own world: byte arrays leave and reach it directly on a socket, because each crossing between worlds
 * copies them. The message that crosses holds a ticket in their place.
 */
export function pageBytes(wantRoad: () => void) {
  // The page may replace any of these later.
  const { entries, fromEntries, getPrototypeOf, prototype } = Object;
  const SocketType = WebSocket;

  let socket: WebSocket | null = null;
  let roadAsked = false;
  let unsent: (string | ArrayBufferView<ArrayBuffer>)[] = [];
  const arrived = new Map<number, Uint8Array>();
  const awaited = new Map<number, (bytes: Uint8Array) => void>();

  const askRoad = () => {
    if (roadAsked) return;
    roadAsked = true;
    wantRoad();
  };
  const openRoad = (address: string) => {
    roadAsked = true;
    const opening = new SocketType(address);
    opening.binaryType = "arraybuffer";
    let ticket = 0;
    opening.onopen = () => {
      socket = opening;
      for (const part of unsent) opening.send(part);
      unsent = [];
    };
    opening.onmessage = ({ data }) => {
      if (typeof data === "string") {
        ticket = Number(data);
        return;
      }
      const bytes = new Uint8Array(data);
      const take = awaited.get(ticket);
      awaited.delete(ticket);
      if (take) take(bytes);
      else arrived.set(ticket, bytes);
    };
    opening.onclose = () => {
      socket = null;
      roadAsked = false;
    };
  };
  const post = (part: string | ArrayBufferView<ArrayBuffer>) => {
    if (socket) {
      socket.send(part);
      return;
    }
    // The caller may reuse its buffer before the road is open.
    unsent.push(
      typeof part === "string" ? part : new Uint8Array(part.buffer, part.byteOffset, part.byteLength).slice(),
    );
    askRoad();
  };

  let lastTicket = 0;
  /** The same data with tickets in place of its byte arrays. */
  const pack = (value: unknown): unknown => {
    if (value instanceof ArrayBuffer) return pack(new Uint8Array(value));
    if (ArrayBuffer.isView(value)) {
      post(String(++lastTicket));
      post(value as ArrayBufferView<ArrayBuffer>);
      return { $ticket: lastTicket };
    }
    if (Array.isArray(value)) return value.map(pack);
    if (value && typeof value === "object" && getPrototypeOf(value) === prototype) {
      return fromEntries(entries(value).map(([key, part]) => [key, pack(part)]));
    }
    return value;
  };
  /** Puts the byte arrays back; a promise only while some are still on their way. */
  const unpack = (value: unknown): unknown => {
    const late: Promise<void>[] = [];
    const fill = (holder: Record<string, unknown>, key: string) => {
      const part = holder[key] as { $ticket?: number } | null;
      if (!part || typeof part !== "object" || part instanceof Uint8Array) return;
      const ticket = part.$ticket;
      if (typeof ticket !== "number") {
        for (const inner of Object.keys(part)) fill(part as Record<string, unknown>, inner);
        return;
      }
      const bytes = arrived.get(ticket);
      arrived.delete(ticket);
      if (bytes) holder[key] = bytes;
      else {
        late.push(
          new Promise((done) =>
            awaited.set(ticket, (found) => {
              holder[key] = found;
              done();
            }),
          ),
        );
      }
    };
    const whole = { value };
    fill(whole, "value");
    return late.length ? Promise.all(late).then(() => whole.value) : whole.value;
  };
  return { openRoad, pack, unpack };
}
