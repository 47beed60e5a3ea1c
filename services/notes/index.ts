import type { Blank, ReadBytes } from "./blank";
import { findFilmNotes } from "./films";
import { brokenPicture, notesInGif, notesInItems, notesInJpeg, notesInPng, notesInWebp } from "./pictures";

export { type Blank, leaveBlank, type ReadBytes } from "./blank";

const HEAD_BYTES = 64;
/** No page could show a larger one. */
const MOST_PICTURE_BYTES = 256 * 2 ** 20;
const MATROSKA = "1a45dfa3";
const ITEMS = /avi[fs]|hei[cxms]|hev[cxms]|mif1|msf1/;

/** Before music: titles, names and pictures. Whoever plays it goes past what is empty. */
function* notesInSound(head: Buffer): Generator<Blank> {
  const length = [6, 7, 8, 9].reduce((sum, at) => sum * 128 + (head[at]! & 127), 0);
  yield { start: 5, end: 10 + length, head: Buffer.concat([Buffer.alloc(1), head.subarray(6, 10)]) };
}

function picturesNotes(head: Buffer): ((bytes: Buffer) => Iterable<Blank>) | null {
  const text = head.toString("latin1");
  if (text.startsWith("\xff\xd8\xff")) return notesInJpeg;
  if (text.startsWith("\x89PNG")) return notesInPng;
  if (text.startsWith("GIF8")) return notesInGif;
  if (/^RIFF.{4}WEBP/s.test(text)) return notesInWebp;
  return text.slice(4, 8) === "ftyp" && ITEMS.test(text.slice(8, 40)) ? notesInItems : null;
}

/**
 * What a camera or program has written into a file besides what is seen and heard, such as the place where it was taken
 * and whose phone it was, in the order of the file. It runs in a process of its own.
 */
export async function findNotes(size: number, read: ReadBytes): Promise<Blank[]> {
  const head = Buffer.from(await read(0, Math.min(size, HEAD_BYTES)));
  const find = picturesNotes(head);
  if (find) {
    if (size > MOST_PICTURE_BYTES) throw brokenPicture();
    const notes = [...find(Buffer.from(await read(0, size)))].filter(({ start, end }) => start < end);
    return notes.sort((a, b) => a.start - b.start);
  }
  if (/^(ftyp|moov|mdat|wide|free|skip)$/.test(head.toString("latin1", 4, 8)))
    return findFilmNotes(size, read, true);
  if (head.toString("hex").startsWith(MATROSKA)) return findFilmNotes(size, read, false);
  return head.toString("latin1", 0, 3) === "ID3" ? [...notesInSound(head)] : [];
}
