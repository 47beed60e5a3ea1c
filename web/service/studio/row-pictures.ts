import { saveLibraryPeaks, saveLibraryThumb } from "@contracts/library";
import type { AssetRecord } from "@document/sources";
import { makePoster, makeWaveform, type Poster } from "@picture/media/posters";
import { ask } from "./ask";
import { announceLibraryChange } from "./library-changes";

// What the account's library shows of a file before the file itself is there.

/** A WebP picture of at most 256 KiB. */
export async function uploadRowThumbnail(
  id: string,
  picture: Blob,
  meta: Partial<Poster["meta"]> = {},
): Promise<void> {
  await ask(saveLibraryThumb, { path: { id }, query: meta, body: picture });
}

/** At most 2048 values. */
export async function uploadRowPeaks(
  id: string,
  peaks: Uint8Array,
  meta: { duration?: number } = {},
): Promise<void> {
  const body = new Blob([peaks as Uint8Array<ArrayBuffer>]);
  await ask(saveLibraryPeaks, { path: { id }, query: meta, body });
}

/** Nobody waits for the waveform of a longer sound. */
export const MAX_SOUND_BYTES = 40 * 2 ** 20;
/** The longer side, in pixels. */
export const LIBRARY_POSTER_BOX = 480;

const never = new AbortController().signal;

async function describeRow(id: string, asset: AssetRecord, file: Blob): Promise<void> {
  const { type, mimeType, duration = 0 } = asset;
  await (await import("@picture/media/decode/film-pictures")).playheadServed();
  const length = duration > 0 ? { duration } : {};
  if (type === "IMAGE" || type === "VIDEO") {
    const { picture, meta } = await makePoster(file, mimeType, never, LIBRARY_POSTER_BOX);
    await uploadRowThumbnail(id, picture, { ...meta, ...length });
  } else if (type === "AUDIO" && file.size <= MAX_SOUND_BYTES) {
    const { peaks } = await makeWaveform(file, never);
    await uploadRowPeaks(id, peaks, length);
  }
}

let last: Promise<void> = Promise.resolve();
let waiting = 0;

/**
 * Gives a file that was just uploaded its picture or waveform, one file after another and never while the playhead waits.
 * What fails here is made up for when somebody sees the file.
 */
export function describeRowSoon(id: string, asset: AssetRecord, file: Blob): void {
  waiting++;
  last = last
    .then(() => describeRow(id, asset, file))
    .catch((error) => console.info("[velk/media] no preview yet of", asset.name, error))
    .then(() => {
      if (--waiting === 0) announceLibraryChange();
    });
}
