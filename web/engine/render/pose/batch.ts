import { createLayerCanvas } from "@engine/page";
import { drawWarpedLayer, type WarpQuad } from "@engine/render/warp";
import type { Affine, Bounds } from "@engine/world/geometry";
import { multiply3x3, type Projection } from "./homography";

/**
 * Tilted layers that follow each other are drawn flat into one picture and put on the canvas together: handing a
 * picture to the graphics card and taking one back costs more than drawing it.
 */

export type TargetContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

const SIDE = 2048;
/** Smaller pictures of the atlas must not run into each other. */
const GAP = 8;

interface Item {
  quad: WarpQuad;
  flat: Bounds;
}

const emptyBatch = () => ({
  ctx: null as TargetContext | null,
  items: [] as Item[],
  seen: { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity },
  /** Slots stand in rows, one beside the other. */
  row: { x: 0, y: 0, height: 0 },
  used: { w: 0, h: 0 },
});
let batch = emptyBatch();
let atlas: OffscreenCanvasRenderingContext2D | null = null;

export interface Slot {
  context: OffscreenCanvasRenderingContext2D;
  x: number;
  y: number;
}

function allocate(width: number, height: number): { x: number; y: number } | null {
  const { row, used } = batch;
  if (width + GAP > SIDE || height + GAP > SIDE) return null;
  if (row.x + width + GAP > SIDE) {
    row.y += row.height + GAP;
    row.x = 0;
    row.height = 0;
  }
  if (row.y + height + GAP > SIDE) return null;
  const slot = { x: row.x, y: row.y };
  row.x += width + GAP;
  row.height = Math.max(row.height, height);
  used.w = Math.max(used.w, slot.x + width + GAP);
  used.h = Math.max(used.h, slot.y + height + GAP);
  return slot;
}

/** An empty place for a picture that will be put on `ctx`; null when it has to go there by itself. */
export function takeBatchSlot(ctx: TargetContext, width: number, height: number): Slot | null {
  if (batch.ctx && batch.ctx !== ctx) flushCompositeBatch();
  let place = allocate(width, height);
  if (!place && batch.items.length > 0) {
    flushCompositeBatch();
    place = allocate(width, height);
  }
  atlas ??= createLayerCanvas(SIDE, SIDE).getContext("2d");
  if (!place || !atlas) return null;
  // Emptied as a whole, the canvas needn't keep what the graphics card was given.
  if (!batch.ctx) atlas.reset();
  batch.ctx = ctx;
  atlas.save();
  atlas.beginPath();
  atlas.rect(place.x, place.y, width, height);
  atlas.clip();
  return { context: atlas, ...place };
}

export function addToBatch(quad: WarpQuad, flat: Bounds, seen: Bounds): void {
  const { seen: all } = batch;
  batch.items.push({ quad, flat });
  all.minX = Math.min(all.minX, seen.minX);
  all.minY = Math.min(all.minY, seen.minY);
  all.maxX = Math.max(all.maxX, seen.maxX);
  all.maxY = Math.max(all.maxY, seen.maxY);
}

/** Puts what was gathered on its canvas; with a context only what is meant for that one. */
export function flushCompositeBatch(only?: TargetContext): void {
  const { ctx, items, seen, used } = batch;
  if (!ctx || !atlas || (only && only !== ctx)) return;
  batch = emptyBatch();
  if (items.length === 0) return;
  const { width, height } = ctx.canvas;
  const quads = items.map(({ quad }) => quad);
  const region = { x: seen.minX, y: seen.minY, w: seen.maxX - seen.minX, h: seen.maxY - seen.minY };
  const warped = drawWarpedLayer(atlas.canvas, quads, width, height, region, used);
  ctx.save();
  ctx.resetTransform();
  ctx.globalAlpha = 1;
  if (warped) copyRegion(ctx, warped, seen);
  else {
    for (const { quad, flat } of items) {
      ctx.globalAlpha = quad.alpha;
      const { sx, sy, sw, sh } = quad;
      const [w, h] = [flat.maxX - flat.minX, flat.maxY - flat.minY];
      ctx.drawImage(atlas.canvas, sx, sy, sw, sh, flat.minX, flat.minY, w, h);
    }
  }
  ctx.restore();
}

/** Copies a part of one canvas to the same place of another. */
export function copyRegion(
  ctx: TargetContext,
  from: OffscreenCanvas,
  { minX, minY, maxX, maxY }: Bounds,
): void {
  const [w, h] = [maxX - minX, maxY - minY];
  ctx.drawImage(from, minX, minY, w, h, minX, minY, w, h);
}

/** A projection of the flat canvas, for a picture that `place` puts there. */
export const projectPicture = (m: Projection, { a, d, e, f }: Affine): Projection =>
  multiply3x3(m, [1 / a, 0, -e / a, 0, 1 / d, -f / d, 0, 0, 1]);
