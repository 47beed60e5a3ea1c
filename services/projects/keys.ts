import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { createGunzip } from "node:zlib";
import { doAside } from "../aside";
import { readFile } from "../objects";
import { LIMITS, type Service } from "../server";

/** As uploads are named; documents hold them alone and inside addresses. */
export const KEY = /users\/[\da-f-]{36}\/[\da-f]{32}\w*(?:\.\w+)?/g;
export const KEY_LENGTH = 100;
/** Each piece of text is a turn of its own: with half as many, reading takes a fifth less. Longer ones need more memory. */
const PIECE_BYTES = 32 * 1024;
/** No page could open a longer text. */
const MAX_TEXT_BYTES = 2 ** 30;
/** What another process gets at a time. */
const PART_BYTES = 4 * 2 ** 20;

/** A stored document from its beginning, and whether it is packed. */
export async function peekAtText(body: Readable): Promise<{ text: Readable; isPacked: boolean }> {
  const pieces = body[Symbol.asyncIterator]();
  const { value: first = Buffer.alloc(0) } = await pieces.next();
  const text = Readable.from(
    (async function* () {
      yield first;
      yield* pieces;
    })(),
  );
  return { text, isPacked: first[0] === 0x1f && first[1] === 0x8b };
}

/** The keys that a document names, and whether that is all of it: a text of more than `mostBytes` isn't read to its end. */
async function findKeys(body: Readable, mostBytes: number): Promise<{ keys: string[]; isWhole: boolean }> {
  const keys = new Set<string>();
  let size = 0;
  const isEnough = () => size > mostBytes || keys.size > LIMITS.documentKeys;
  const collect = async (text: AsyncIterable<Buffer>) => {
    let rest = "";
    for await (const piece of text) {
      const known = rest + piece.toString("latin1");
      // A key that is cut off here names nothing, and comes whole with the next piece.
      for (const [key] of known.matchAll(KEY)) keys.add(key);
      rest = known.slice(-KEY_LENGTH);
      size += piece.length;
      if (isEnough()) return;
    }
  };
  const { text, isPacked } = await peekAtText(body);
  if (!isPacked) await collect(text);
  else {
    await pipeline(text, createGunzip({ chunkSize: PIECE_BYTES }), collect).catch((error) => {
      // Unpacking fails when nobody wants the rest. Nobody can open a document that doesn't unpack, so it needs no media.
      if (!isEnough() && !/^Z_/.test(error?.code)) throw error;
    });
  }
  return { keys: [...keys].slice(0, LIMITS.documentKeys), isWhole: size <= mostBytes };
}

/** The same for a text of any length, in a process of its own. */
export async function findAllKeys(
  size: number,
  read: (start: number, end: number) => Promise<Uint8Array>,
): Promise<string[]> {
  async function* parts() {
    for (let at = 0; at < size; at += PART_BYTES)
      yield Buffer.from(await read(at, Math.min(size, at + PART_BYTES)));
  }
  return (await findKeys(Readable.from(parts()), MAX_TEXT_BYTES)).keys;
}

export interface StoredDocument {
  file: string;
  bytes: number;
}

/**
 * The media that a stored document names, whether there are such or not. Pages pack it as they like best, plainly or by
 * gzip: a megabyte may hold a thousand.
 */
export async function readKeys(service: Service, { file, bytes }: StoredDocument): Promise<string[]> {
  const body = await readFile(service, file, null);
  const { keys, isWhole } = await findKeys(body, LIMITS.documentHereBytes).finally(() => body.destroy());
  if (isWhole || keys.length === LIMITS.documentKeys) return keys;
  return doAside("findAllKeys", bytes, async (start, end) => {
    const pieces: Buffer[] = [];
    for await (const piece of await readFile(service, file, { start, end: end - 1 })) pieces.push(piece);
    return Buffer.concat(pieces);
  });
}
