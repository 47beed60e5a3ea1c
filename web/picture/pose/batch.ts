import type { Affine, Bounds } from "@document/world/geometry";
import { createScratches, type ScratchContext } from "@ground/page/scratch";
import { drawDepthSortedLayers, type WarpPolygon } from "@picture/render/warp";
import { multiply3x3, type Projection } from "./homography";

/**
 * Tilted layers that follow each other are put on the canvas together, as taking a picture back from the graphics
 * card costs more than drawing it. Each hands over a small picture of its own: a large one of all takes the browser
 * many times as long.
 */

export type TargetContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** A layer drawn flat, with what is needed to show it in space. */
export interface FlatPicture {
  canvas: OffscreenCanvas;
  w: number;
  h: number;
  /** From the picture to where it is seen. */
  m: Projection;
  alpha: number;
  /** Where it lies on the canvas, and where it is seen there. */
  flat: Bounds;
  seen: Bounds;
}

/** So many pixels may wait. */
const MAX_PIXELS = 1 << 23;

let batch = { ctx: null as TargetContext | null, pictures: [] as FlatPicture[], pixels: 0 };
const scratchCanvas = createScratches();

/** An empty canvas for the next picture that will be put on `ctx`. */
export function takeBatchCanvas(ctx: TargetContext, width: number, height: number): ScratchContext | null {
  const pixels = width * height;
  if (batch.ctx && (batch.ctx !== ctx || batch.pixels + pixels > MAX_PIXELS)) flushCompositeBatch();
  batch.ctx = ctx;
  batch.pixels += pixels;
  return scratchCanvas(batch.pictures.length, width, height);
}

export const addToBatch = (picture: FlatPicture): void => void batch.pictures.push(picture);

/** Puts what was gathered on its canvas; with a context only what is meant for that one. */
export function flushCompositeBatch(only?: TargetContext): void {
  const { ctx, pictures } = batch;
  if (!ctx || (only && only !== ctx)) return;
  batch = { ctx: null, pictures: [], pixels: 0 };
  if (pictures.length === 0) return;
  showPictures(ctx, pictures, pictures.map(wholePicture));
}

export const wholePicture = ({ w, h, m, alpha }: FlatPicture, source: number): WarpPolygon => ({
  source,
  m,
  alpha,
  poly: [
    { u: 0, v: 0 },
    { u: w, v: 0 },
    { u: w, v: h },
    { u: 0, v: h },
  ],
});

/** Draws polygons of pictures in their order; the pictures as they lie where nothing can be drawn in space. */
export function showPictures(
  ctx: TargetContext,
  pictures: readonly FlatPicture[],
  polygons: readonly WarpPolygon[],
  operation?: GlobalCompositeOperation,
): void {
  const seen = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity };
  for (const { seen: one } of pictures) {
    seen.minX = Math.min(seen.minX, one.minX);
    seen.minY = Math.min(seen.minY, one.minY);
    seen.maxX = Math.max(seen.maxX, one.maxX);
    seen.maxY = Math.max(seen.maxY, one.maxY);
  }
  const { width, height } = ctx.canvas;
  const [x, y] = [seen.minX, seen.minY];
  const region = { x, y, width: seen.maxX - x, height: seen.maxY - y };
  const warped = drawDepthSortedLayers(pictures, polygons, width, height, region);
  ctx.save();
  ctx.resetTransform();
  ctx.globalAlpha = 1;
  if (operation) ctx.globalCompositeOperation = operation;
  if (warped) copyRegion(ctx, warped, seen);
  else {
    for (const { canvas, w, h, alpha, flat } of pictures) {
      ctx.globalAlpha = alpha;
      const [across, down] = [flat.maxX - flat.minX, flat.maxY - flat.minY];
      ctx.drawImage(canvas, 0, 0, w, h, flat.minX, flat.minY, across, down);
    }
  }
  ctx.restore();
}

/** Copies a part of one canvas to the same place of another. */
function copyRegion(ctx: TargetContext, from: OffscreenCanvas, { minX, minY, maxX, maxY }: Bounds): void {
  const [w, h] = [maxX - minX, maxY - minY];
  ctx.drawImage(from, minX, minY, w, h, minX, minY, w, h);
}

/** A projection of the flat canvas, for a picture that `place` puts there. */
export const projectPicture = (m: Projection, { a, d, e, f }: Affine): Projection =>
  multiply3x3(m, [1 / a, 0, -e / a, 0, 1 / d, -f / d, 0, 0, 1]);
