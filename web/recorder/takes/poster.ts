import { fitThumbnailSize } from "@engine/media/posters";
import { openMediaInput } from "@engine/media/source/container";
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
    const input = await openMediaInput(film);
    try {
      const track = await input.getPrimaryVideoTrack();
      if (!track) return null;
      const size = fitThumbnailSize(
        await track.getDisplayWidth(),
        await track.getDisplayHeight(),
        false,
        LONG_SIDE,
      );
      const { CanvasSink } = await import("mediabunny");
      const sink = new CanvasSink(track, { ...size, fit: "fill" });
      const found = await sink.getCanvas((leadMs + AFTER_COUNTDOWN_MS) / 1000);
      if (!found) return null;
      const canvas = new OffscreenCanvas(size.width, size.height);
      canvas.getContext("2d")!.drawImage(found.canvas, 0, 0);
      return await canvas.convertToBlob({ type: "image/webp" });
    } finally {
      input.dispose();
    }
  } catch {
    return null;
  }
}
