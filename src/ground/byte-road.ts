/*
 * Sends byte arrays over a WebSocket while the data that held them travels another way, with
 * numbered tickets in their places. `pack` takes the arrays out and posts them; `accept` files
 * incoming bytes by ticket, and `unpack` puts them back, whichever of data and bytes comes first.
 * Arrays packed before there is a socket wait in a queue and leave once one is accepted.
 * `createByteRoads` gives out addresses with a token and leads an upgrade request to the road of
 * that token.
 */
import { randomBytes } from "node:crypto";
import type { IncomingMessage } from "node:http";
import type { Duplex } from "node:stream";
import { urlOfRequest } from "./page-server";
import { acceptSocket, type Socket } from "./socket";

const ticketOf = (value: unknown) => {
  const ticket = (value as { $ticket?: unknown } | null)?.$ticket;
  return typeof ticket === "number" ? ticket : null;
};

/** The byte arrays of one document's messages, which travel beside them. */
export class ByteRoad {
  private socket: Socket | null = null;
  private readonly unsent: [number, Uint8Array][] = [];
  private readonly arrived = new Map<number, Uint8Array>();
  private readonly awaited = new Map<number, (bytes: Uint8Array) => void>();
  private lastTicket = 0;

  /** `ask` has the page open its end. On a road out nothing can come back. */
  constructor(
    private readonly ask: () => void,
    private readonly direction: "both" | "out" = "both",
  ) {}

  accept(request: IncomingMessage, stream: Duplex): void {
    // A byte message does not name its ticket: it belongs to the number in the last text message,
    // which this variable keeps. Both ends must therefore send the number first and its bytes
    // right after, as `post` does.
    let ticket = 0;
    const socket = acceptSocket(request, stream, {
      message: (data, isBinary) => {
        if (this.direction === "out") return;
        if (!isBinary) {
          ticket = Number(data.toString());
          return;
        }
        const take = this.awaited.get(ticket);
        this.awaited.delete(ticket);
        if (take) take(data);
        else this.arrived.set(ticket, data);
      },
      closed: () => {
        // A newer socket may have taken the place by the time an old one closes, and it must stay.
        if (this.socket === socket) this.socket = null;
      },
    });
    // Set before the queue is emptied: without a socket, `post` would put the arrays back into
    // `unsent` and ask again.
    this.socket = socket;
    for (const [number, bytes] of this.unsent.splice(0)) this.post(number, bytes);
  }

  /** The same data with tickets in place of its byte arrays, which go ahead on the road. */
  pack(value: unknown): unknown {
    if (value instanceof Uint8Array) {
      this.post(++this.lastTicket, value);
      return { $ticket: this.lastTicket };
    }
    if (Array.isArray(value)) return value.map((part) => this.pack(part));
    if (value && typeof value === "object") {
      return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, this.pack(part)]));
    }
    return value;
  }

  /** Puts the byte arrays back into parsed data; a promise only while some are still on their way. */
  unpack(value: unknown): unknown {
    const late: Promise<void>[] = [];
    // A holder around the value lets a ticket at the very top be replaced like one further in.
    const whole: Record<string, unknown> = { value };
    const fill = (holder: Record<string, unknown>, key: string) => {
      const part = holder[key];
      if (!part || typeof part !== "object") return;
      const ticket = ticketOf(part);
      if (ticket === null) {
        for (const inner of Object.keys(part)) fill(part as Record<string, unknown>, inner);
        return;
      }
      const bytes = this.arrived.get(ticket);
      this.arrived.delete(ticket);
      if (bytes) holder[key] = bytes;
      else {
        late.push(
          new Promise((done) =>
            this.awaited.set(ticket, (found) => {
              holder[key] = found;
              done();
            }),
          ),
        );
      }
    };
    fill(whole, "value");
    return late.length ? Promise.all(late).then(() => whole.value) : whole.value;
  }

  close(): void {
    this.socket?.close();
    this.arrived.clear();
    this.awaited.clear();
    this.unsent.length = 0;
  }

  private post(ticket: number, bytes: Uint8Array) {
    if (!this.socket) {
      this.unsent.push([ticket, bytes]);
      // Only the first array in an empty queue asks; when three wait, one socket takes them all.
      if (this.unsent.length === 1) this.ask();
      return;
    }
    this.socket.send(String(ticket));
    this.socket.send(bytes);
  }
}

export interface ByteRoads {
  /** An address that opens the road once, for the document that gets it. */
  addressFor(road: ByteRoad): string;
  upgrade(request: IncomingMessage, stream: Duplex): void;
}

export function createByteRoads(port: number): ByteRoads {
  const passes = new Map<string, ByteRoad>();
  return {
    addressFor(road) {
      const token = randomBytes(24).toString("base64url");
      passes.set(token, road);
      return `ws://127.0.0.1:${port}/~road?token=${token}`;
    },
    upgrade(request, stream) {
      const token = urlOfRequest(request)?.searchParams.get("token") ?? "";
      const road = passes.get(token);
      // Removed before use, so a second request with this token finds no road and its stream is
      // destroyed.
      passes.delete(token);
      if (road) road.accept(request, stream);
      else stream.destroy();
    },
  };
}
