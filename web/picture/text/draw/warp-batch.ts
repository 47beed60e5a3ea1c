import type { TextContext } from "@document/fonts/run-font";
import { type Box, createSlots } from "@ground/basics";
import type { AnimatedRun, GlyphTilt, GlyphTransform } from "../glyph-animation/glyph-state";
import { copyTextDrawState, createTextCanvas, type TextCanvas } from "./raster-cache";

/**
 * Runs that are tilted in space. A 2D canvas can't draw them, so each is drawn flat into one shared picture, and all
 * of them are then put on the canvas together, each through a projection of its own.
 */

/** Row by row; takes (x, y, 1) to a point that is divided by its third number. */
export type Projection = readonly number[];

/** A part of the picture and where it goes. */
export interface WarpQuad {
  sx: number;
  sy: number;
  sw: number;
  sh: number;
  m: Projection;
  alpha: number;
}

/** The renderer of tilted layers, which draws the pictures. Without it tilted runs are drawn flat. */
export interface TextWarpRenderer {
  /** The canvas that holds the result, or null when it can't be drawn. */
  drawWarpedLayer(
    source: TextCanvas,
    quads: readonly WarpQuad[],
    width: number,
    height: number,
    region: Box,
  ): CanvasImageSource | null;
  /** The projection of a tilt about a pivot; null for a tilt that shows nothing. */
  tiltProjection(tilt: GlyphTilt, pivotX: number, pivotY: number): Projection | null;
}

export const textWarp = createSlots<{ renderer: TextWarpRenderer | null }>("text warp", { renderer: null });

const ATLAS_LIMIT = 4096;
const MAX_CELL = 2048;
/** Words that are shown small are smoothed over this many pixels beyond their edge. */
const GAP = 8;

const STATE = [
  "globalAlpha",
  "globalCompositeOperation",
  "filter",
  "shadowColor",
  "shadowBlur",
  "shadowOffsetX",
  "shadowOffsetY",
] as const;
type DrawState = Pick<TextContext, (typeof STATE)[number]>;

const stateOf = (context: TextContext): DrawState =>
  Object.fromEntries(STATE.map((key) => [key, context[key]])) as unknown as DrawState;

let atlas: TextCanvas | null = null;
let batching = false;

/** The runs that are gathered. */
interface TextWarpBatch extends Record<"left" | "top" | "right" | "bottom", number> {
  quads: WarpQuad[];
  /** Draw them flat, one by one. */
  fallbacks: (() => void)[];
  /** How all of them are drawn. */
  state: DrawState | null;
  /** Cells of the atlas stand in rows, one beside the other. */
  row: { x: number; y: number; height: number };
  usedWidth: number;
  usedHeight: number;
}

const emptyBatch = (): TextWarpBatch => ({
  quads: [],
  fallbacks: [],
  state: null,
  left: Number.POSITIVE_INFINITY,
  top: Number.POSITIVE_INFINITY,
  right: Number.NEGATIVE_INFINITY,
  bottom: Number.NEGATIVE_INFINITY,
  row: { x: 0, y: 0, height: 0 },
  usedWidth: 0,
  usedHeight: 0,
});
let batch = emptyBatch();

export const isWarpedRun = (run: AnimatedRun): boolean =>
  textWarp.renderer !== null && run.transforms.some(({ tilt }) => tilt !== undefined);

/** Between `begin` and `end` tilted runs are gathered; outside, every word is drawn at its own end. */
export function beginTextWarpBatch(): void {
  batching = true;
}

export function endTextWarpBatch(context: TextContext): void {
  batching = false;
  flushTextWarpBatch(context);
}

export const isTextWarpBatchOpen = (): boolean => batching;

const multiply = (m: Projection, n: Projection): Projection =>
  [0, 3, 6].flatMap((row) =>
    [0, 1, 2].map((column) => m[row] * n[column] + m[row + 1] * n[column + 3] + m[row + 2] * n[column + 6]),
  );
const translation = (x: number, y: number): Projection => [1, 0, x, 0, 1, y, 0, 0, 1];

function transformProjection(transform: GlyphTransform): Projection {
  const { px, py, dx, dy, scale, rotation, sx, sy, skewX, skewY, tilt } = transform;
  const angle = (rotation * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  // A tilt foreshortens by itself.
  const [width, height] = tilt ? [scale, scale] : [scale * sx, scale * sy];
  const tan = (degrees: number) => Math.tan((degrees * Math.PI) / 180);
  const flat = [
    translation(px + dx, py + dy),
    [cos, -sin, 0, sin, cos, 0, 0, 0, 1],
    [width, 0, 0, 0, height, 0, 0, 0, 1],
    [1, tan(skewX), 0, tan(skewY), 1, 0, 0, 0, 1],
    translation(-px, -py),
  ].reduce(multiply);
  const tilted = tilt && textWarp.renderer?.tiltProjection(tilt, px, py);
  return tilted ? multiply(flat, tilted) : flat;
}

function allocateBatchAtlasSlot(width: number, height: number): { x: number; y: number } | null {
  const { row } = batch;
  if (row.x + width > ATLAS_LIMIT) {
    row.y += row.height + GAP;
    row.x = 0;
    row.height = 0;
  }
  if (width > ATLAS_LIMIT || row.y + height > ATLAS_LIMIT) return null;
  const cell = { x: row.x, y: row.y };
  row.x += width + GAP;
  row.height = Math.max(row.height, height);
  batch.usedWidth = Math.max(batch.usedWidth, cell.x + width);
  batch.usedHeight = Math.max(batch.usedHeight, cell.y + height);
  return cell;
}

/**
 * Draws a run into the shared picture and notes where it goes; false when the caller has to draw it. `drawInto`
 * draws the run flat in the caller's coordinates, `drawFlat` on the caller's canvas, should the tilt fail.
 */
export function queueWarpedTextRun(
  context: TextContext,
  run: AnimatedRun,
  box: Box,
  drawInto: (target: TextContext) => void,
  drawFlat: () => void,
): boolean {
  if (!textWarp.renderer || !(box.width > 0 && box.height > 0)) return false;
  const space = context.getTransform();
  const { a, b, c, d, e, f } = space;
  const deviceScale = Math.max(Math.hypot(a, b), Math.hypot(c, d));
  if (!(Number.isFinite(deviceScale) && deviceScale > 0)) return false;
  const scale = Math.min(1.5 * deviceScale, MAX_CELL / box.width, MAX_CELL / box.height);
  const width = Math.max(1, Math.ceil(box.width * scale));
  const height = Math.max(1, Math.ceil(box.height * scale));

  const state = stateOf(context);
  const { state: gathered } = batch;
  if (gathered && STATE.some((key) => gathered[key] !== state[key])) flushTextWarpBatch(context);
  let cell = allocateBatchAtlasSlot(width, height);
  if (!cell) {
    flushTextWarpBatch(context);
    cell = allocateBatchAtlasSlot(width, height);
  }
  if (!cell) return false;
  if (atlas && (atlas.width < batch.usedWidth || atlas.height < batch.usedHeight) && batch.quads.length > 0) {
    // A canvas loses its picture when it grows.
    flushTextWarpBatch(context);
    cell = allocateBatchAtlasSlot(width, height);
    if (!cell) return false;
  }
  const target = atlasFor(width, height);
  if (!target) return false;

  target.save();
  target.setTransform(1, 0, 0, 1, 0, 0);
  // Beside it, words of earlier pictures may still stand.
  target.clearRect(cell.x - GAP, cell.y - GAP, width + 2 * GAP, height + 2 * GAP);
  target.beginPath();
  target.rect(cell.x, cell.y, width, height);
  target.clip();
  copyTextDrawState(context, target);
  const [scaleX, scaleY] = [width / box.width, height / box.height];
  target.setTransform(scaleX, 0, 0, scaleY, cell.x - box.x * scaleX, cell.y - box.y * scaleY);
  drawInto(target);
  target.restore();

  const fromCell = [1 / scaleX, 0, box.x - cell.x / scaleX, 0, 1 / scaleY, box.y - cell.y / scaleY, 0, 0, 1];
  const m = [[a, c, e, b, d, f, 0, 0, 1], ...run.transforms.map(transformProjection), fromCell].reduce(
    multiply,
  );
  coverCorners(m, cell.x, cell.y, width, height, context.canvas);
  const alpha = Math.min(1, Math.max(0, run.alpha));
  batch.quads.push({ sx: cell.x, sy: cell.y, sw: width, sh: height, m, alpha });
  batch.fallbacks.push(() => {
    // Letters on a path have a space of their own each.
    const later = context.getTransform();
    context.setTransform(space);
    drawFlat();
    context.setTransform(later);
  });
  batch.state ??= state;
  return true;
}

function atlasFor(width: number, height: number): TextContext | null {
  const needed = {
    width: Math.min(ATLAS_LIMIT, Math.max(batch.usedWidth, 1024, Math.ceil(2 * width))),
    height: Math.min(ATLAS_LIMIT, Math.max(batch.usedHeight, 512, Math.ceil(1.5 * height))),
  };
  atlas ??= createTextCanvas(needed.width, needed.height);
  if (atlas && (atlas.width < batch.usedWidth || atlas.height < batch.usedHeight)) {
    atlas.width = needed.width;
    atlas.height = needed.height;
  }
  return (atlas?.getContext("2d") ?? null) as TextContext | null;
}

/** Widens the region that is copied back by a quad's corners; a corner behind the viewer makes it the whole canvas. */
function coverCorners(
  m: Projection,
  x: number,
  y: number,
  width: number,
  height: number,
  canvas: { width: number; height: number },
): void {
  const corners = [x, x + width].flatMap((cx) =>
    [y, y + height].map((cy) => ({
      x: m[0] * cx + m[1] * cy + m[2],
      y: m[3] * cx + m[4] * cy + m[5],
      w: m[6] * cx + m[7] * cy + m[8],
    })),
  );
  const seen = corners.every(({ w }) => w > 1e-4)
    ? corners.map((corner) => ({ x: corner.x / corner.w, y: corner.y / corner.w }))
    : [
        { x: 0, y: 0 },
        { x: canvas.width, y: canvas.height },
      ];
  batch.left = Math.min(batch.left, ...seen.map((corner) => corner.x));
  batch.top = Math.min(batch.top, ...seen.map((corner) => corner.y));
  batch.right = Math.max(batch.right, ...seen.map((corner) => corner.x));
  batch.bottom = Math.max(batch.bottom, ...seen.map((corner) => corner.y));
}

/** Puts the gathered runs on the canvas. */
export function flushTextWarpBatch(context: TextContext): void {
  if (batch.quads.length === 0 || !atlas || !textWarp.renderer) {
    if (batch.usedWidth > 0) batch = emptyBatch();
    return;
  }
  const { quads, fallbacks, state, left, top, right, bottom } = batch;
  batch = emptyBatch();
  const { width, height } = context.canvas;
  const x = Math.max(0, Math.floor(left) - 2);
  const y = Math.max(0, Math.floor(top) - 2);
  const region = {
    x,
    y,
    width: Math.min(width, Math.ceil(right) + 2) - x,
    height: Math.min(height, Math.ceil(bottom) + 2) - y,
  };
  if (region.width < 1 || region.height < 1) return;
  const warped = textWarp.renderer.drawWarpedLayer(atlas, quads, width, height, region);
  if (!warped) {
    for (const drawFlat of fallbacks) drawFlat();
    return;
  }
  context.save();
  context.setTransform(1, 0, 0, 1, 0, 0);
  Object.assign(context, state);
  context.drawImage(
    warped,
    region.x,
    region.y,
    region.width,
    region.height,
    region.x,
    region.y,
    region.width,
    region.height,
  );
  context.restore();
}
