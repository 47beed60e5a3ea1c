/*
 * Finds the notes in pictures, with one generator for each kind of file. Each walks the file's
 * parts by their lengths and yields the places to empty, together with the bytes that must stand
 * at their start. Lengths stay as they are, so nothing in the file moves and readers step over the
 * emptied parts. A turn told by Exif parts in JPEG, PNG and WebP is kept by writing notes that
 * hold nothing else.
 */
import { crc32 } from "node:zlib";
import type { Blank } from "./blank";
import { type Box, boxesIn, findBox } from "./films";

const NOTHING = new Uint8Array();

export const brokenPicture = () => new Error("The picture's file isn't written as it should be.");

const TURN_TAG = 0x112;
/** How a picture must be turned, from 1 to 8, as its notes say. */
function turnIn(notes: Buffer): number {
  const isLittle = notes.toString("latin1", 0, 2) === "II";
  // Zero past the end, so a directory that is cut off has no further entries instead of throwing.
  const short = (at: number) => {
    if (at + 2 > notes.length) return 0;
    return isLittle ? notes.readUInt16LE(at) : notes.readUInt16BE(at);
  };
  if (notes.length < 14) return 1;
  const first = isLittle ? notes.readUInt32LE(4) : notes.readUInt32BE(4);
  for (let entry = 0; entry < short(first); entry++) {
    // Two bytes count the entries, of 12 bytes each, with the value 8 bytes in. With the directory
    // at 8, the first entry is at 10 and its value at 18.
    const at = first + 2 + 12 * entry;
    if (short(at) === TURN_TAG) return Math.min(8, Math.max(1, short(at + 8)));
  }
  return 1;
}

const EXIF_HEAD = "Exif\0\0";
/** Notes that say how the picture must be turned, and nothing else; null where that needs no word. */
function onlyTurn(notes: Buffer): Buffer | null {
  // In some files these letters stand before them.
  const head = notes.toString("latin1", 0, EXIF_HEAD.length) === EXIF_HEAD ? EXIF_HEAD : "";
  const turn = turnIn(notes.subarray(head.length));
  // Big-endian notes with a single entry, laid out as `turnIn` reads them. The turn must stay one
  // digit, which its limit of 8 ensures; a second digit would shift all that follows.
  const said = `4d4d002a0000000800010112000300000001000${turn}000000000000`;
  return turn === 1 ? null : Buffer.concat([Buffer.from(head), Buffer.from(said, "hex")]);
}

const [START, END, SCAN, EXIF, COMMENT] = [0xd8, 0xd9, 0xda, 0xe1, 0xfe];

/** What a picture needs to be shown: its own data, its colours' profile, and how those are written. */
function isNeeded(marker: number, content: Buffer): boolean {
  if (marker === 0xe2) return content.toString("latin1", 0, 11) === "ICC_PROFILE";
  // 0xee stays, as it tells how the colours are written, and so does 0xe0, which lies below this
  // range.
  const isNote = marker >= 0xe1 && marker <= 0xef && marker !== 0xee;
  return !isNote && marker !== COMMENT;
}

/** Further pictures behind it are notes, too: some hold a film of the moment. */
export function* notesInJpeg(bytes: Buffer): Generator<Blank> {
  for (let at = 2; at + 4 <= bytes.length; ) {
    const marker = bytes[at + 1]!;
    if (bytes[at] !== 0xff || marker === START) throw brokenPicture();
    // Any number of these may stand before it.
    if (marker === 0xff) {
      at++;
      continue;
    }
    // The length counts its own two bytes but not the marker: 100 ends the part 102 bytes after
    // `at`.
    const end = at + 2 + bytes.readUInt16BE(at + 2);
    const content = bytes.subarray(at + 4, end);
    if (!isNeeded(marker, content)) {
      const turn = marker === EXIF ? onlyTurn(content) : null;
      // What isn't kept becomes a comment of the same length, its content zeros.
      const head = Buffer.from([0xff, turn ? EXIF : COMMENT, bytes[at + 2]!, bytes[at + 3]!]);
      yield { start: at, end, head: turn ? Buffer.concat([head, turn]) : head };
    }
    at = end;
    if (marker === SCAN) {
      // In a picture's data, these are no markers.
      const isData = (byte: number | undefined) => byte === 0 || (byte! >= 0xd0 && byte! <= 0xd7);
      at = bytes.indexOf(0xff, at);
      // In the data, 0xff is followed by 0 or by a restart marker. Anything else begins the next
      // part, which may be a further scan and goes through the loop again.
      while (at !== -1 && isData(bytes[at + 1])) at = bytes.indexOf(0xff, at + 2);
      if (at === -1) return;
    }
    if (bytes[at + 1] === END) return yield { start: at + 2, end: bytes.length, head: NOTHING };
  }
}

const PNG_PARTS =
  /^(IHDR|PLTE|IDAT|IEND|tRNS|acTL|fcTL|fdAT|gAMA|cHRM|sRGB|iCCP|cICP|mDCV|cLLI|sBIT|bKGD|pHYs|hIST|sPLT)$/;
/** Nobody knows this part, and whoever doesn't may go past it. */
const PNG_FREE = Buffer.from("frEe");

export function* notesInPng(bytes: Buffer): Generator<Blank> {
  for (let at = 8; at + 12 <= bytes.length; ) {
    // Only the data is counted; length, kind and checksum take 12 bytes more.
    const length = bytes.readUInt32BE(at);
    const end = at + 12 + length;
    const kind = bytes.toString("latin1", at + 4, at + 8);
    if (end > bytes.length) return;
    if (!PNG_PARTS.test(kind)) {
      const turn = kind === "eXIf" ? onlyTurn(bytes.subarray(at + 8, end - 4)) : null;
      // The checksum covers kind and data, so it is taken over just what will stand there: the new
      // head, then zeros.
      const part = Buffer.alloc(4 + length);
      part.set(turn ? Buffer.concat([Buffer.from(kind), turn]) : PNG_FREE);
      const sum = Buffer.alloc(4);
      sum.writeUInt32BE(crc32(part));
      yield { start: at + 4, end: end - 4, head: turn ? Buffer.concat([Buffer.from(kind), turn]) : PNG_FREE };
      // The checksum has a blank of its own because zeros lie between it and the head. With 10
      // bytes of data, the blanks go from 4 to 18 and from 18 to 22, counted from `at`.
      yield { start: end - 4, end, head: sum };
    }
    if (kind === "IEND") return yield { start: end, end: bytes.length, head: NOTHING };
    at = end;
  }
}

const WEBP_PARTS = /^(VP8X|VP8 |VP8L|ALPH|ANIM|ANMF|ICCP)$/;
/** Of the first part, which tells what else there is. */
const HAS_EXIF = 0b1000;
const HAS_XMP = 0b100;

export function* notesInWebp(bytes: Buffer): Generator<Blank> {
  let flagsAt = 0;
  let told = 0;
  const whole = Math.min(bytes.length, 8 + bytes.readUInt32LE(4));
  for (let at = 12; at + 8 <= whole; ) {
    const length = bytes.readUInt32LE(at + 4);
    // Parts are filled up to an even length: 5 bytes of content take 8 + 5 + 1.
    const end = Math.min(whole, at + 8 + length + (length % 2));
    const kind = bytes.toString("latin1", at, at + 4);
    if (kind === "VP8X") flagsAt = at + 8;
    if (!WEBP_PARTS.test(kind)) {
      const turn = kind === "EXIF" ? onlyTurn(bytes.subarray(at + 8, end)) : null;
      if (turn) told = HAS_EXIF;
      // Keeps kind and length; below, only the kind is overwritten unless a turn follows.
      const head = Buffer.from(bytes.subarray(at, at + 8));
      if (!turn) head.write("free", "latin1");
      yield { start: at, end, head: turn ? Buffer.concat([head, turn]) : head };
    }
    at = end;
  }
  // Both flags go, and the one for Exif returns only if a turn was kept: 0b1100 becomes 0b1000 or
  // 0. That is known only after the last part, so this place comes out of order and `findNotes`
  // has to sort.
  const flags = bytes[flagsAt]! & ~HAS_EXIF & ~HAS_XMP;
  if (flagsAt > 0) yield { start: flagsAt, end: flagsAt + 1, head: Buffer.from([flags | told]) };
  yield { start: whole, end: bytes.length, head: NOTHING };
}

const [GIF_EXTENSION, GIF_IMAGE, GIF_END] = [0x21, 0x2c, 0x3b];
const [GIF_APPLICATION, GIF_TIMING] = [0xff, 0xf9];

export function* notesInGif(bytes: Buffer): Generator<Blank> {
  // The highest bit says whether there is a table, the lowest three how large it is: 0x81 gives 3
  // * 2 ** 2, so 12 bytes.
  const tableBytes = (flags: number) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0);
  let at = 13 + tableBytes(bytes[10]!);
  while (at < bytes.length && bytes[at] !== GIF_END) {
    const [start, kind, label] = [at, bytes[at], bytes[at + 1]];
    // Goes to the first block of data: past kind and label here, and for an image past its 10
    // bytes, its own table and one byte before the data.
    if (kind === GIF_EXTENSION) at += 2;
    else if (kind === GIF_IMAGE) at += 11 + tableBytes(bytes[at + 9]!);
    else throw brokenPicture();
    // How often it plays, and its colours' profile.
    const isPlayed = /^(NETSCAPE|ANIMEXTS|ICCRGBG1)/.test(bytes.toString("latin1", start + 3, start + 14));
    const isNote = kind !== GIF_IMAGE && label !== GIF_TIMING && !(label === GIF_APPLICATION && isPlayed);
    // Each block has its length in front, and a length of 0 ends them. Only contents are emptied:
    // without the lengths, a reader would lose its way.
    for (; bytes[at]; at += 1 + bytes[at]!) {
      if (isNote) yield { start: at + 1, end: at + 1 + bytes[at]!, head: NOTHING };
    }
    at++;
  }
  yield { start: at + 1, end: bytes.length, head: NOTHING };
}

/** Numbers of any length, one after the other. */
function numbersIn(bytes: Buffer, from: number) {
  let at = from;
  // A length of 0 gives 0 and doesn't move on, which the list of places relies on for fields that
  // it leaves out.
  return (length: number): number => {
    at += length;
    if (at > bytes.length) throw brokenPicture();
    let value = 0;
    for (const byte of bytes.subarray(at - length, at)) value = value * 256 + byte;
    return value;
  };
}

/** In AVIF files and their like, notes are items beside the picture. */
export function* notesInItems(bytes: Buffer): Generator<Blank> {
  const whole: Box = { type: "", start: 0, content: 0, end: bytes.length };
  const found = findBox(bytes, whole, "meta");
  if (!found) return;
  // Four bytes of version and flags come before the boxes in it.
  const meta = { ...found, content: found.content + 4 };
  const [items, places, inside] = ["iinf", "iloc", "idat"].map((type) => findBox(bytes, meta, type));
  if (!items || !places) return;
  const notes = new Set<number>();
  const first = items.content + (bytes[items.content] ? 8 : 6);
  for (const { content } of boxesIn(bytes, first, items.end)) {
    // Version 3 has numbers of four bytes instead of two, which moves the type by two.
    const isLong = bytes[content] === 3;
    const type = bytes.toString("latin1", content + (isLong ? 10 : 8), content + (isLong ? 14 : 12));
    if (/^(Exif|mime|uri )$/.test(type)) notes.add(bytes.readUIntBE(content + 4, isLong ? 4 : 2));
  }
  const version = bytes[places.content]!;
  const next = numbersIn(bytes, places.content + 4);
  // Each half of these bytes is the width of a field: 0x44 in the first means four bytes for a
  // start and four for a length.
  const [sizes, moreSizes] = [next(1), next(1)];
  for (let count = next(version < 2 ? 2 : 4); count > 0; count--) {
    const id = next(version < 2 ? 2 : 4);
    // Such an item counts its places from the content of `idat`, not from the start of the file.
    const isInside = version > 0 && (next(2) & 15) === 1;
    next(2);
    const base = next(moreSizes >> 4) + (isInside && inside ? inside.content : 0);
    // The pieces of all items are read, also of those that are no notes, since each read moves on
    // to the next field. For the same reason the order of reads must stay.
    for (let pieces = next(2); pieces > 0; pieces--) {
      if (version > 0) next(moreSizes & 15);
      const start = base + next(sizes >> 4);
      const end = Math.min(bytes.length, start + next(sizes & 15));
      if (notes.has(id) && start < end) yield { start, end, head: NOTHING };
    }
  }
}
