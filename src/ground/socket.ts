/*
 * Answers a page's WebSocket upgrade on the raw stream, then carries messages both ways. Arriving
 * bytes run through one loop that gathers a frame's head, copies the payload into a buffer of the
 * frame's own, unmasks it there and joins the parts of a message until the last one hands it on.
 * What is unfinished stays in the closure between chunks, so a chunk may end anywhere in a frame
 * or hold several.
 */
import { createHash } from "node:crypto";
import type { IncomingMessage } from "node:http";
import type { Duplex } from "node:stream";

/** The largest frame of an 8K film is 133 MB. */
const MAX_MESSAGE_BYTES = 512 * 1024 * 1024;
/**
 * A public constant of the WebSocket standard: a browser drops the connection unless the answer
 * hashes its key together with exactly this.
 */
const HANDSHAKE_SECRET = "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";

const TEXT = 1;
const BINARY = 2;
const CLOSE = 8;
const PING = 9;
const PONG = 10;

export interface Socket {
  send(message: string | Uint8Array): void;
  close(): void;
}

interface Frame {
  isLast: boolean;
  kind: number;
  length: number;
  mask: Buffer;
  body: Buffer;
  arrived: number;
}

/**
 * This process's end of a page's WebSocket. It takes films apart from a page at several times the speed of a
 * general one: each frame is gathered in one buffer and unmasked four bytes at a time.
 */
export function acceptSocket(
  request: IncomingMessage,
  stream: Duplex,
  hear: { message(data: Buffer, isBinary: boolean): void; closed(): void },
): Socket {
  const accept = createHash("sha1")
    .update(request.headers["sec-websocket-key"] + HANDSHAKE_SECRET)
    .digest("base64");
  stream.write(
    `HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Accept: ${accept}\r\n\r\n`,
  );

  const sendFrame = (kind: number, body: Uint8Array) => {
    // Lengths up to 125 fit the second byte; 126 and 127 there announce two or eight length bytes.
    // A body of 300 gets a head of 4: 126, then 300 in 16 bits.
    const head = Buffer.alloc(body.length < 126 ? 2 : body.length < 65536 ? 4 : 10);
    head[0] = 0x80 | kind;
    if (head.length === 2) head[1] = body.length;
    else if (head.length === 4) {
      head[1] = 126;
      head.writeUInt16BE(body.length, 2);
    } else {
      head[1] = 127;
      head.writeBigUInt64BE(BigInt(body.length), 2);
    }
    stream.cork();
    stream.write(head);
    stream.write(body);
    stream.uncork();
  };

  let head: Buffer = Buffer.alloc(0);
  let frame: Frame | null = null;
  let parts: Buffer[] = [];
  let kind = 0;

  const finish = ({ isLast, kind: given, length, mask, body }: Frame) => {
    unmask(body, length, mask);
    const data = body.subarray(0, length);
    if (given === CLOSE) stream.end();
    else if (given === PING) sendFrame(PONG, data);
    // Control frames may come between the parts of a message, so they must leave kind and parts
    // untouched.
    if (given >= CLOSE) return;
    // A continuation has kind 0 and keeps the kind of the first part.
    kind = given || kind;
    parts.push(data);
    if (!isLast) return;
    const message = parts.length === 1 ? data : Buffer.concat(parts);
    parts = [];
    hear.message(message, kind === BINARY);
  };

  stream.on("data", (chunk: Buffer) => {
    while (chunk.length) {
      if (!frame) {
        head = head.length ? Buffer.concat([head, chunk]) : chunk;
        const begun = readHead(head);
        if (begun === "more") return;
        if (begun === "refused") {
          stream.destroy();
          return;
        }
        frame = begun.frame;
        chunk = head.subarray(begun.size);
        head = Buffer.alloc(0);
      }
      const taken = Math.min(chunk.length, frame.length - frame.arrived);
      chunk.copy(frame.body, frame.arrived, 0, taken);
      frame.arrived += taken;
      chunk = chunk.subarray(taken);
      // An empty frame passes at once, since 0 is not below 0.
      if (frame.arrived < frame.length) return;
      const whole = frame;
      frame = null;
      finish(whole);
    }
  });
  stream.on("error", () => {});
  stream.on("close", hear.closed);
  return {
    send: (message) =>
      typeof message === "string" ? sendFrame(TEXT, Buffer.from(message)) : sendFrame(BINARY, message),
    close: () => stream.destroy(),
  };
}

/** The frame that begins here, and the size of its head. A page masks every frame. */
function readHead(head: Buffer): { frame: Frame; size: number } | "more" | "refused" {
  if (head.length < 2) return "more";
  const short = head[1]! & 127;
  const size = 2 + (short === 126 ? 2 : short === 127 ? 8 : 0) + 4;
  if (head.length < size) return "more";
  const length =
    short === 126 ? head.readUInt16BE(2) : short === 127 ? Number(head.readBigUInt64BE(2)) : short;
  // Refusing before the body is allocated keeps an announced length from reserving that much
  // memory.
  if (!(head[1]! & 128) || length > MAX_MESSAGE_BYTES) return "refused";
  const frame = {
    isLast: (head[0]! & 128) !== 0,
    kind: head[0]! & 15,
    length,
    mask: Buffer.from(head.subarray(size - 4, size)),
    // Whole words, at a word's place in memory.
    body: Buffer.allocUnsafeSlow((length + 3) & ~3),
    arrived: 0,
  };
  return { frame, size };
}

function unmask(body: Buffer, length: number, mask: Buffer) {
  const word = new Uint32Array(new Uint8Array(mask).buffer)[0]!;
  // Starting at 0 is right only because the body has a memory block of its own, rounded up to
  // whole words: 5 bytes take 8, so two words.
  const words = new Uint32Array(body.buffer, 0, (length + 3) >> 2);
  for (let at = 0; at < words.length; at++) words[at]! ^= word;
}
