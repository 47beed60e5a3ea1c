import type { Blank, ReadBytes } from "./blank";

const WINDOW = 64 * 1024;
/** The index of the longest film that may come, many times over. */
const MOST_INDEX_BYTES = 64 * 2 ** 20;
const MOST_BLANKS = 100_000;
const NOTHING = new Uint8Array();

const brokenFilm = () => new Error("The film's file isn't written as it should be.");

/** Small parts of a large file, read in larger ones. */
function headReader(size: number, read: ReadBytes) {
  let [start, kept] = [0, Buffer.alloc(0)];
  return async (from: number, bytes: number): Promise<Buffer> => {
    const end = Math.min(size, from + bytes);
    if (from < start || end > start + kept.length) {
      [start, kept] = [from, Buffer.from(await read(from, Math.min(size, from + WINDOW)))];
    }
    return kept.subarray(from - start, end - start);
  };
}

export interface Box {
  type: string;
  start: number;
  /** Of what stands in it. */
  content: number;
  end: number;
}

/** Null where no box begins. */
function readBox(head: Buffer, start: number, limit: number): Box | null {
  if (head.length < 8) return null;
  const told = head.readUInt32BE(0);
  const content = start + (told === 1 ? 16 : 8);
  let end = told === 0 ? limit : start + told;
  if (told === 1) end = head.length < 16 ? start : start + Number(head.readBigUInt64BE(8));
  return end < content ? null : { type: head.toString("latin1", 4, 8), start, content, end };
}

/** Whoever plays the film goes past it, and nothing in the file moves. */
function freeBox({ start, content, end }: Box): Blank {
  const head = Buffer.alloc(content - start);
  const isLong = head.length === 16;
  head.writeUInt32BE(isLong ? 1 : end - start);
  head.write("free", 4, "latin1");
  if (isLong) head.writeBigUInt64BE(BigInt(end - start), 8);
  return { start, end, head };
}

const PLAYED = /^(ftyp|styp|moov|mdat|moof|mfra|sidx|ssix|wide)$/;
/** Of the index as a whole and of each track. What is free may hold what once was something. */
const NOTES = /^(udta|meta|uuid|free|skip|tref)$/;

/** The boxes that lie in a part of the index. */
export function* boxesIn(index: Buffer, from: number, to: number): Generator<Box> {
  for (let at = from; at + 8 <= to; ) {
    const box = readBox(index.subarray(at, at + 16), at, to);
    if (!box || box.end > to) throw brokenFilm();
    yield box;
    at = box.end;
  }
}
export function findBox(index: Buffer, { content, end }: Box, ...path: string[]): Box | null {
  const [type, ...rest] = path;
  for (const box of boxesIn(index, content, end)) {
    if (box.type === type) return rest.length > 0 ? findBox(index, box, ...rest) : box;
  }
  return null;
}

/** Where the data of a track lies in the file, piece by piece. */
function* samplesOf(index: Buffer, track: Box): Generator<Blank> {
  const table = findBox(index, track, "mdia", "minf", "stbl");
  const [sizes, runs] = ["stsz", "stsc"].map((type) => table && findBox(index, table, type));
  const offsets = table && (findBox(index, table, "stco") ?? findBox(index, table, "co64"));
  if (!sizes || !runs || !offsets) return;
  const number = (box: Box, at: number) => {
    if (box.content + at + 4 > box.end) throw brokenFilm();
    return index.readUInt32BE(box.content + at);
  };
  const sameSize = number(sizes, 4);
  const isLong = offsets.type === "co64";
  let [sample, run] = [0, 0];
  for (let chunk = 0; chunk < number(offsets, 4); chunk++) {
    while (run + 1 < number(runs, 4) && number(runs, 8 + 12 * (run + 1)) <= chunk + 1) run++;
    const count = number(runs, 12 + 12 * run);
    let length = 0;
    if (sameSize) length = sameSize * count;
    else for (let at = 0; at < count; at++) length += number(sizes, 12 + 4 * sample++);
    const start = isLong
      ? number(offsets, 8 + 8 * chunk) * 2 ** 32 + number(offsets, 12 + 8 * chunk)
      : number(offsets, 8 + 4 * chunk);
    yield { start, end: start + length, head: NOTHING };
  }
}

function* notesInIndex(index: Buffer, start: number): Generator<Blank> {
  const inFile = ({ start: from, end, head }: Blank) => ({ start: start + from, end: start + end, head });
  const whole = readBox(index.subarray(0, 16), 0, index.length)!;
  for (const box of boxesIn(index, whole.content, index.length)) {
    if (NOTES.test(box.type)) yield inFile(freeBox(box));
    if (box.type !== "trak") continue;
    const handler = findBox(index, box, "mdia", "hdlr");
    const kind = handler && index.toString("latin1", handler.content + 8, handler.content + 12);
    if (kind === "vide" || kind === "soun") {
      for (const part of boxesIn(index, box.content, box.end)) {
        if (NOTES.test(part.type)) yield inFile(freeBox(part));
      }
    } else {
      // Where a camera was at each moment, for one.
      yield* samplesOf(index, box);
      yield inFile(freeBox(box));
    }
  }
}

async function* notesInBoxes(size: number, read: ReadBytes): AsyncGenerator<Blank> {
  const headAt = headReader(size, read);
  for (let at = 0; at + 8 <= size; ) {
    const box = readBox(await headAt(at, 16), at, size);
    // Nothing plays what stands here, up to the end.
    if (!box) return yield { start: at, end: size, head: NOTHING };
    const end = Math.min(box.end, size);
    if (!PLAYED.test(box.type)) yield freeBox({ ...box, end });
    if (box.type === "moov") {
      if (end - at > MOST_INDEX_BYTES) throw brokenFilm();
      yield* notesInIndex(Buffer.from(await read(at, end)), at);
    }
    at = end;
  }
}

const SEGMENT = 0x18538067;
/** Tags, attached files and chapters. */
const SAID_BESIDE: readonly number[] = [0x1254c367, 0x1941a469, 0x1043a770];
/** The shortest that can be left out: its own head takes so many bytes. */
const VOID_BYTES = 9;

/** A number as Matroska writes it, its length told by the first bit that is set. */
function readLength(bytes: Buffer, at: number, keepsMark: boolean): { value: number; bytes: number } {
  const length = Math.clz32(bytes[at] ?? 0) - 23;
  if (length > 8 || at + length > bytes.length) throw brokenFilm();
  let value = keepsMark ? bytes[at]! : bytes[at]! & (0xff >> length);
  let isUnknown = value === 0xff >> length;
  for (const byte of bytes.subarray(at + 1, at + length)) {
    value = value * 256 + byte;
    isUnknown &&= byte === 0xff;
  }
  return { value: isUnknown && !keepsMark ? Number.NaN : value, bytes: length };
}

async function* notesInElements(size: number, read: ReadBytes): AsyncGenerator<Blank> {
  const headAt = headReader(size, read);
  for (let at = 0; at + 2 <= size; ) {
    const head = await headAt(at, 12);
    const id = readLength(head, 0, true);
    const length = readLength(head, id.bytes, false);
    const content = at + id.bytes + length.bytes;
    // What doesn't tell its length ends where the next one begins that can't be in it.
    const isOpened = id.value === SEGMENT || Number.isNaN(length.value);
    const end = isOpened ? content : content + length.value;
    if (SAID_BESIDE.includes(id.value) && !isOpened && end - at >= VOID_BYTES) {
      const head = Buffer.alloc(VOID_BYTES);
      head.writeUInt16BE(0xec01);
      head.writeUIntBE(end - at - VOID_BYTES, 3, 6);
      yield { start: at, end: Math.min(end, size), head };
    }
    at = end;
  }
}

/**
 * What a camera or program has written into a film besides what is seen and heard, such as the place where it was taken,
 * in the order of the file.
 */
export async function findFilmNotes(size: number, read: ReadBytes, isIsoFile: boolean): Promise<Blank[]> {
  const found: Blank[] = [];
  for await (const blank of isIsoFile ? notesInBoxes(size, read) : notesInElements(size, read)) {
    if (blank.end - blank.start > blank.head.length) found.push(blank);
    if (found.length > MOST_BLANKS) throw brokenFilm();
  }
  return found.sort((a, b) => a.start - b.start);
}
