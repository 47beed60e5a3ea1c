/*
 * Turns a run of equally sized frames, given as palette indices, into the bytes of an animated
 * GIF, piece by piece. How long a picture shows is known only once a different one begins, so one
 * frame stays pending and its bytes come out of a later call. The pieces form a file when header,
 * the answers of frame in order, and finish are joined. Opaque films keep the last screen and
 * store the rectangle that changed; films with alpha store each new picture whole.
 */
import { encodeGifLzw } from "./lzw";

interface GifFrame {
  start: number;
  left: number;
  top: number;
  width: number;
  height: number;
  indices: Uint8Array;
  disposal: number;
  hasClear: boolean;
}

export interface GifWriter {
  header(): Uint8Array<ArrayBuffer>;
  /** Takes a frame as palette indices. Answers the bytes of an earlier one, once it is known how long it shows. */
  frame(indices: Uint8Array): Uint8Array<ArrayBuffer> | null;
  finish(): Uint8Array<ArrayBuffer>;
  stats: { frames: number; written: number };
}

/** Hundredths of a second, of which a frame has 16 bits. */
const LONGEST_DELAY = 65_535;

/**
 * Low byte first, as GIF stores its numbers: 300 becomes 44, 1.
 */
const word = (value: number) => [value & 255, (value >> 8) & 255];
const ascii = (text: string) => [...text].map((letter) => letter.charCodeAt(0));

function joined(...parts: ArrayLike<number>[]): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(parts.reduce((size, part) => size + part.length, 0));
  let at = 0;
  for (const part of parts) {
    bytes.set(part, at);
    at += part.length;
  }
  return bytes;
}

function isSame(a: Uint8Array, b: Uint8Array): boolean {
  for (let at = 0; at < a.length; at++) if (a[at] !== b[at]) return false;
  return true;
}

/** Lays out a looping GIF89a. Frames that repeat are held; an opaque GIF stores only what changed. */
export function createGifWriter(film: {
  width: number;
  height: number;
  fps: number;
  palette: Uint8Array;
  alpha: boolean;
}): GifWriter {
  const { width, height, fps, palette, alpha } = film;
  // The first index after the palette stands for a transparent pixel, so the colour table needs
  // room for one more entry. With 100 colours it is 100, tableBits grows to 7, and the header
  // fills the other 28 of 128 entries with zeroes.
  const clearIndex = palette.length / 3;
  let tableBits = 2;
  while (1 << tableBits < clearIndex + 1) tableBits++;
  const stats = { frames: 0, written: 0 };
  let pending: GifFrame | null = null;
  /** What is on screen. */
  let shown: Uint8Array | null = null;

  // Times are counted from the start, so that rounding never adds up.
  const startOf = (frame: number) => Math.round((frame * 100) / fps);

  function complete(frame: GifFrame, end: number): Uint8Array<ArrayBuffer> {
    stats.written++;
    const flags = (frame.disposal << 2) | (frame.hasClear ? 1 : 0);
    const image = joined(
      [0x2c, ...word(frame.left), ...word(frame.top), ...word(frame.width), ...word(frame.height), 0],
      encodeGifLzw(frame.indices, tableBits),
    );
    const showFor = (delay: number) =>
      joined([0x21, 0xf9, 4, flags, ...word(delay), frame.hasClear ? clearIndex : 0, 0], image);
    // What lasts longer than a frame can tell is shown again.
    const parts: Uint8Array[] = [];
    // No picture shows for less than 2 hundredths, and the last slice below is raised to that as
    // well. A hold of 70,000 is written as 65,535 and then 4,465, with the same image data twice.
    let left = Math.max(2, end - frame.start);
    for (; left > LONGEST_DELAY; left -= LONGEST_DELAY) parts.push(showFor(LONGEST_DELAY));
    return joined(...parts, showFor(Math.max(2, left)));
  }

  // The indices are copied because the frame is written only in a later call, when the caller may
  // have filled its array anew. With alpha, disposal 2 clears the area afterwards, so the old
  // picture doesn't show through the holes of the next.
  const wholeFrame = (start: number, indices: Uint8Array): GifFrame => ({
    start,
    left: 0,
    top: 0,
    width,
    height,
    indices: indices.slice(),
    disposal: alpha ? 2 : 1,
    hasClear: alpha,
  });

  /** The smallest part that holds every change; null when there is none. Brings `before` up to date. */
  function changedPart(start: number, before: Uint8Array, indices: Uint8Array): GifFrame | null {
    let [left, right, top, bottom] = [width, -1, -1, -1];
    for (let y = 0; y < height; y++) {
      const row = y * width;
      let first = 0;
      while (first < width && before[row + first] === indices[row + first]) first++;
      if (first === width) continue;
      let last = width - 1;
      // Needs no lower bound: this row has a difference at first, where the search stops at the
      // latest.
      while (before[row + last] === indices[row + last]) last--;
      if (top < 0) top = y;
      bottom = y;
      if (first < left) left = first;
      if (last > right) right = last;
    }
    if (top < 0) return null;
    const part = new Uint8Array((right - left + 1) * (bottom - top + 1));
    let at = 0;
    for (let y = top; y <= bottom; y++) {
      for (let from = y * width + left, to = y * width + right; from <= to; from++) {
        const index = indices[from]!;
        // Pixels inside the rectangle that didn't change become transparent and let the screen
        // below show through.
        part[at++] = before[from] === index ? clearIndex : index;
        before[from] = index;
      }
    }
    return {
      start,
      left,
      top,
      width: right - left + 1,
      height: bottom - top + 1,
      indices: part,
      disposal: 1,
      hasClear: true,
    };
  }

  return {
    stats,
    header: () =>
      joined(
        ascii("GIF89a"),
        [...word(width), ...word(height), 0xf0 | (tableBits - 1), alpha ? clearIndex : 0, 0],
        palette,
        new Uint8Array(3 * (1 << tableBits) - palette.length),
        [0x21, 0xff, 0x0b, ...ascii("NETSCAPE2.0"), 3, 1, 0, 0, 0],
      ),
    frame(indices) {
      // Checked before the frame is counted, so a refused one leaves the writer as it was.
      if (indices.length !== width * height) {
        throw new Error(`GIF frame has ${indices.length} pixels, expected ${width * height}`);
      }
      // At 30 fps the starts are 0, 3, 7 and 10, which gives delays of 3, 4 and 3.
      const start = startOf(stats.frames++);
      let next: GifFrame | null;
      if (shown && !alpha) next = changedPart(start, shown, indices);
      else {
        next = shown && isSame(shown, indices) ? null : wholeFrame(start, indices);
        if (next) shown = indices.slice();
      }
      // A repeat still counts in stats.frames, so the pending picture simply lasts longer.
      if (!next) return null;
      const bytes = pending && complete(pending, start);
      pending = next;
      return bytes;
    },
    finish() {
      // The last picture ends where one more frame would have begun.
      const last = pending ? complete(pending, startOf(stats.frames)) : [];
      pending = null;
      return joined(last, [0x3b]);
    },
  };
}
