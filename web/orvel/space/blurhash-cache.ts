/*
 * Decodes blurhashes into small canvases, keeps them by picture id and limits the work done in one
 * frame. The caller passes the frame's time to get, and a new time resets the counters. A picture
 * put off gives undefined, and deferred tells whether that happened at a given time.
 */
import { decodeBlurhash } from "../pictures/blurhash";
import type { WrappedTile } from "./wrapped-grid";

const [LONG_SIDE, LEAST_SIDE] = [16, 4];
const [DECODES_PER_FRAME, FRAME_BUDGET_MS] = [64, 4];
const KEPT_PREVIEWS = 3000;

/** Of the blurred preview, which is stretched over the tile. */
export function thumbnailSize(width: number, height: number): { width: number; height: number } {
  const ratio = width > 0 && height > 0 ? width / height : 1;
  // 300 by 200 has a ratio of 1.5, and 16 / 1.5 rounds to 11, giving 16 by 11; 1000 by 100 would
  // give 2, which is raised to 4.
  const short = Math.max(LEAST_SIDE, Math.round(LONG_SIDE * Math.min(ratio, 1 / ratio)));
  return ratio >= 1 ? { width: LONG_SIDE, height: short } : { width: short, height: LONG_SIDE };
}

type Paint = (pixels: Uint8ClampedArray<ArrayBuffer>, width: number, height: number) => OffscreenCanvas;
const paintPixels: Paint = (pixels, width, height) => {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext("2d")!.putImageData(new ImageData(pixels, width, height), 0, 0);
  return canvas;
};

/** Blurred previews of pictures that are still on their way, a few more in each frame. */
export function createBlurhashCache({ paint = paintPixels, now = () => performance.now() } = {}) {
  const previews = new Map<string, OffscreenCanvas | null>();
  let [frame, decodes, startedAt, isDeferred] = [Number.NaN, 0, 0, false];
  return {
    /** Null where there is none, undefined when this frame has no time for it. */
    get({ item, w, h }: Pick<WrappedTile, "item" | "w" | "h">, time: number) {
      const { id, blurhash } = item;
      if (!blurhash) return null;
      const known = previews.get(id);
      if (known !== undefined) {
        // Put in again at the end, so that the first key, dropped beyond the limit, is the one
        // unused longest.
        previews.delete(id);
        previews.set(id, known);
        return known;
      }
      if (frame !== time) [frame, decodes, startedAt, isDeferred] = [time, 0, now(), false];
      // The first decode of a frame passes whatever the clock says, so a slow one cannot block all
      // progress. Once set, the flag holds until the time changes.
      isDeferred ||= decodes >= DECODES_PER_FRAME || (decodes > 0 && now() - startedAt >= FRAME_BUDGET_MS);
      if (isDeferred) return undefined;
      decodes++;
      const { width, height } = thumbnailSize(w, h);
      const pixels = decodeBlurhash(blurhash, width, height);
      const preview = pixels && paint(pixels, width, height);
      previews.set(id, preview);
      if (previews.size > KEPT_PREVIEWS) previews.delete(previews.keys().next().value!);
      return preview;
    },
    deferred: (time: number) => frame === time && isDeferred,
    clear: () => previews.clear(),
  };
}
export type BlurhashCache = ReturnType<typeof createBlurhashCache>;
