import { makeThumbnail } from "@picture/media/posters";
import { takeFiles } from "./directory";
import { readPieces, readRawTake } from "./files";

const LONG_SIDE = 224;
/** The last number of the countdown has gone from the screen. */
const AFTER_COUNTDOWN_MS = 300;
/** Each lasts half a second at least. An interrupted recording may have thousands, and is slow to read as a whole. */
const FIRST_PIECES = 10;

/** A small picture of how a recording begins, also of one that was cut off; null when none can be had. */
export async function takePoster(takeId: string, leadMs = 0): Promise<Blob | null> {
  try {
    const pieces = (number: number) => takeFiles.chunk(takeId, number);
    const film = (await readRawTake(takeId)) ?? new Blob(await readPieces(pieces, FIRST_PIECES));
    const { signal } = new AbortController();
    return await makeThumbnail(film, true, signal, LONG_SIDE, (leadMs + AFTER_COUNTDOWN_MS) / 1000);
  } catch {
    return null;
  }
}
