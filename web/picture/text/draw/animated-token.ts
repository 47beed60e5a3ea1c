import type { TextContext } from "@document/fonts/run-font";
import type { Box } from "@ground/basics";
import { canvasScaleOf } from "@picture/paint";
import type { AnimatedRun, AnimatedTextState, ClipBox, GlyphTransform } from "../glyph-animation/glyph-state";
import type { TextSlice } from "../glyphs/outline-text";
import type { TextToken } from "../layout/token";
import {
  copyTextDrawState,
  createTextCanvas,
  drawTextViaRasterCache,
  type RasterImage,
  type TextCanvas,
} from "./raster-cache";
import { flushTextWarpBatch, isTextWarpBatchOpen, isWarpedRun, queueWarpedTextRun } from "./warp-batch";

export type TextDrawMode = "fill" | "stroke" | "shadow";

/** Draws a piece of a token's text in the current pass, on `target` when one is given. */
export type DrawPiece = (
  chars: string,
  x: number,
  y: number,
  target: TextContext | null,
  slice: TextSlice,
) => void;

const LEAST_ALPHA = 5e-4;
const LEAST_BLUR = 0.05;
const MAX_FEATHERED_SIDE = 8192;
const degrees = Math.PI / 180;

function applyGlyphTransform(context: TextContext, transform: GlyphTransform): void {
  const { px, py, dx, dy, scale, rotation, sx, sy, skewX, skewY } = transform;
  context.translate(px + dx, py + dy);
  if (rotation !== 0) context.rotate(rotation * degrees);
  if (scale * sx !== 1 || scale * sy !== 1) context.scale(scale * sx, scale * sy);
  if (skewX !== 0 || skewY !== 0) {
    context.transform(1, Math.tan(skewY * degrees), Math.tan(skewX * degrees), 1, 0, 0);
  }
  context.translate(-px, -py);
}

function clipTo(context: TextContext, { x, y, width, height }: ClipBox): void {
  context.beginPath();
  context.rect(x, y, Math.max(0, width), Math.max(0, height));
  context.clip();
}

/** Canvas filters follow no transformation: `scale` gives the device pixels of one unit. */
function addBlur(context: TextContext, blur: number, scale: number): void {
  const before = context.filter && context.filter !== "none" ? `${context.filter} ` : "";
  context.filter = `${before}blur(${(blur * scale).toFixed(2)}px)`;
}

/** Draws one laid-out word as its animation has it at the moment, with its baseline at `y`. */
export function drawAnimatedTextToken(
  context: TextContext,
  state: AnimatedTextState | null,
  token: TextToken,
  y: number,
  draw: DrawPiece,
  mode: TextDrawMode = "fill",
  noRasterCache = false,
): void {
  const animated = state?.tokens.get(token);
  if (!animated) {
    const { chars, joined } = token;
    draw(joined, token.x, y, null, { text: chars, from: 0, to: chars.length });
    return;
  }
  for (const run of animated.runs) {
    if (run.chars === "" || run.alpha <= LEAST_ALPHA) continue;
    drawRun(context, run, token, y, draw, mode, noRasterCache);
  }
  if (!isTextWarpBatchOpen()) flushTextWarpBatch(context);
}

function drawRun(
  context: TextContext,
  run: AnimatedRun,
  token: TextToken,
  y: number,
  draw: DrawPiece,
  mode: TextDrawMode,
  noRasterCache: boolean,
): void {
  const { from, seat, transforms } = run;
  const chars = run.chars === token.chars ? token.joined : run.chars;
  const x = token.x + run.x0;
  const box = runBox(run, token, y);
  const slice = { text: token.chars, from, to: from + chars.length };
  const space = seat ? context.getTransform() : null;
  if (seat) applyGlyphTransform(context, seat);
  let image: RasterImage | null = null;
  if (!noRasterCache && !isWarpedRun(run)) {
    const boost = transforms.reduce((most, { scale, sx, sy }) => Math.max(most, scale * sx, scale * sy), 1);
    image = drawTextViaRasterCache(context, chars, x, y, box, boost, mode, (_, dx, dy, raster) =>
      draw(chars, dx, dy, raster, slice),
    );
  }
  drawMoved(context, run, box, (target) => {
    if (image) target.drawImage(image.canvas, image.x, image.y, image.width, image.height);
    else draw(chars, x, y, target === context ? null : target, slice);
  });
  if (space) context.setTransform(space);
}

/** All that a run may ink in its own place. */
function runBox(run: AnimatedRun, token: TextToken, y: number): Box {
  const room = token.height;
  return { x: token.x + run.x0 - room, y: y - 1.25 * room, width: run.width + 2 * room, height: 3.5 * room };
}

const isSettled = ({ alpha, blur, transforms, clips }: AnimatedRun): boolean =>
  alpha >= 1 && blur <= 0 && transforms.length === 0 && clips.length === 0;

/** Draws something as a run's animation has it at the moment. `drawPlain` draws it within `box`. */
function drawMoved(
  context: TextContext,
  run: AnimatedRun,
  box: Box,
  drawPlain: (target: TextContext) => void,
): void {
  const { alpha, blur, transforms, clips, feather = 0 } = run;
  if (isSettled(run)) {
    drawPlain(context);
    return;
  }
  const isBlurred = blur > LEAST_BLUR;
  const drawTransformed = (target: TextContext) => {
    const scale = isBlurred ? canvasScaleOf(target) : 1;
    for (const clip of clips) clipTo(target, clip);
    for (const transform of transforms) applyGlyphTransform(target, transform);
    if (isBlurred) addBlur(target, blur, scale);
    drawPlain(target);
  };
  const drawFlat = () => {
    const { globalAlpha } = context;
    // Saving everything costs more than drawing a letter.
    const needsAll = clips.length > 0 || isBlurred;
    const space = needsAll || transforms.length === 0 ? null : context.getTransform();
    if (needsAll) context.save();
    if (alpha < 1) context.globalAlpha = globalAlpha * alpha;
    drawTransformed(context);
    if (needsAll) context.restore();
    if (space) context.setTransform(space);
    context.globalAlpha = globalAlpha;
  };
  if (isWarpedRun(run) && drawWarped(context, run, box, drawPlain, drawFlat)) return;
  const window = clips[0];
  if (feather > 0 && window && drawFeatheredRun(context, window, feather, alpha, drawTransformed)) {
    return;
  }
  drawFlat();
}

/** What stands beside a rolling digit keeps still. */
function withoutRolling(run: AnimatedRun): AnimatedRun {
  return {
    ...run,
    transforms: run.transforms.filter(({ rolls }) => !rolls),
    clips: run.clips.filter(({ kind }) => kind !== "roll"),
    feather: undefined,
  };
}

/** Stretches a window that letters come out of down to the line under them, which comes out of it, too. */
const downTo = (clip: ClipBox, bottom: number): ClipBox =>
  clip.kind === "window" ? { ...clip, height: Math.max(clip.height, bottom - clip.y) } : clip;

/** Where a line under or through a word begins and ends, from the word's left edge. */
export interface LineReach {
  from: number;
  to: number;
}

/** Draws a line under or through a word in the current fill style. It goes along with the letters. */
export function drawAnimatedTextLine(
  context: TextContext,
  state: AnimatedTextState | null,
  token: TextToken,
  top: number,
  thickness: number,
  reach?: LineReach,
): void {
  const animated = state?.tokens.get(token);
  const { from: left, to: right } = reach ?? { from: 0, to: token.width };
  if (!animated) {
    context.fillRect(token.x + left, top, right - left, thickness);
    return;
  }
  const pieces: AnimatedRun[] = [];
  let from = -1;
  for (const run of animated.runs) {
    // A digit that rolls in stands in the place of the one before.
    if (run.from === from || run.alpha <= LEAST_ALPHA) continue;
    from = run.from;
    const piece = withoutRolling(run);
    const last = pieces.at(-1);
    // Pieces that stand still are one line: there must be no seams in it.
    if (last && isSettled(last) && isSettled(piece)) {
      const end = Math.max(last.x0 + last.width, piece.x0 + piece.width);
      last.x0 = Math.min(last.x0, piece.x0);
      last.width = end - last.x0;
    } else pieces.push(piece);
  }
  for (const piece of pieces) {
    if (reach) {
      const end = piece.x0 + piece.width;
      piece.x0 = Math.min(Math.max(piece.x0, left), end);
      piece.width = (end >= token.width - 0.5 ? right : end) - piece.x0;
    }
    const clips = piece.clips.map((clip) => downTo(clip, top + thickness));
    drawMoved(context, { ...piece, clips }, runBox(piece, token, top), (target) =>
      target.fillRect(token.x + piece.x0, top, piece.width, thickness),
    );
  }
  if (!isTextWarpBatchOpen()) flushTextWarpBatch(context);
}

/** Draws what stands in front of a word, on either side of it, as the word's first letter comes in. */
export function drawBesideAnimatedToken(
  context: TextContext,
  state: AnimatedTextState | null,
  token: TextToken,
  { x: left, width }: { x: number; width: number },
  draw: (target: TextContext) => void,
): void {
  const animated = state?.tokens.get(token);
  if (!animated) {
    draw(context);
    return;
  }
  const first = animated.runs[0];
  if (first?.from !== 0 || first.alpha <= LEAST_ALPHA) return;
  const run = withoutRolling(first);
  // What wipes over the word from its other end hasn't come so far.
  const isBehind = left > token.x;
  const end = token.x + token.width;
  const hasCome = (clip: ClipBox) => (isBehind ? clip.x + clip.width >= end - 1 : clip.x <= token.x + 1);
  if (run.clips.some((clip) => clip.kind !== "window" && !hasCome(clip))) return;
  const clips = run.clips.map((clip) => {
    const x = isBehind ? clip.x : left - 1;
    return { ...clip, x, width: (isBehind ? left + width + 1 : clip.x + clip.width) - x };
  });
  const room = token.height;
  const from = Math.min(left, end);
  const w = (isBehind ? left + width : token.x) - from + 2 * room;
  const box = { x: from - room, y: token.y - 1.25 * room, width: w, height: 3.5 * room };
  drawMoved(context, { ...run, clips }, box, draw);
  if (!isTextWarpBatchOpen()) flushTextWarpBatch(context);
}

function drawWarped(
  context: TextContext,
  run: AnimatedRun,
  box: Box,
  drawPlain: (target: TextContext) => void,
  drawFlat: () => void,
): boolean {
  const isBlurred = run.blur > LEAST_BLUR;
  if (run.clips.length === 0 && !isBlurred && !run.feather) {
    return queueWarpedTextRun(context, run, box, drawPlain, drawFlat);
  }
  // Clips and blur hold for this run alone, so it goes through the batch by itself.
  flushTextWarpBatch(context);
  context.save();
  for (const clip of run.clips) clipTo(context, clip);
  if (isBlurred) addBlur(context, run.blur, canvasScaleOf(context));
  let drawn = true;
  const queued = queueWarpedTextRun(context, run, box, drawPlain, () => {
    drawn = false;
  });
  if (queued) flushTextWarpBatch(context);
  context.restore();
  return queued && drawn;
}

let scratch: TextCanvas | null = null;

/** Draws a run inside a window that fades at its top and bottom, as rolling digits do. */
export function drawFeatheredRun(
  context: TextContext,
  window: ClipBox,
  feather: number,
  alpha: number,
  drawTransformed: (target: TextContext) => void,
): boolean {
  if (typeof context.getTransform !== "function") return false;
  const transform = context.getTransform();
  const corners = [
    [window.x, window.y],
    [window.x + window.width, window.y],
    [window.x, window.y + window.height],
    [window.x + window.width, window.y + window.height],
  ].map(([x, y]) => transform.transformPoint({ x: x!, y: y! }));
  const left = Math.floor(Math.min(...corners.map(({ x }) => x))) - 1;
  const top = Math.floor(Math.min(...corners.map(({ y }) => y))) - 1;
  const width = Math.ceil(Math.max(...corners.map(({ x }) => x))) + 1 - left;
  const height = Math.ceil(Math.max(...corners.map(({ y }) => y))) + 1 - top;
  if (!(width > 0 && height > 0) || Math.max(width, height) > MAX_FEATHERED_SIDE) return false;
  scratch ??= createTextCanvas(width, height);
  const target = scratch?.getContext("2d") as TextContext | null;
  if (!scratch || !target) return false;
  if (scratch.width < width) scratch.width = width;
  if (scratch.height < height) scratch.height = height;

  const { a, b, c, d, e, f } = transform;
  target.save();
  target.setTransform(1, 0, 0, 1, 0, 0);
  target.clearRect(0, 0, width, height);
  target.setTransform(a, b, c, d, e - left, f - top);
  copyTextDrawState(context, target);
  target.shadowColor = context.shadowColor;
  target.shadowBlur = context.shadowBlur;
  target.shadowOffsetX = context.shadowOffsetX;
  target.shadowOffsetY = context.shadowOffsetY;
  target.filter = context.filter;
  target.save();
  drawTransformed(target);
  target.restore();

  const fade = target.createLinearGradient(0, window.y, 0, window.y + window.height);
  const edge = Math.min(0.5, feather / Math.max(1e-6, window.height));
  fade.addColorStop(0, "transparent");
  fade.addColorStop(edge, "black");
  fade.addColorStop(1 - edge, "black");
  fade.addColorStop(1, "transparent");
  target.filter = "none";
  target.shadowColor = "transparent";
  target.globalCompositeOperation = "destination-in";
  target.fillStyle = fade;
  target.fillRect(window.x - 2, window.y, window.width + 4, window.height);
  target.restore();

  context.save();
  context.setTransform(1, 0, 0, 1, 0, 0);
  if (alpha < 1) context.globalAlpha *= alpha;
  context.filter = "none";
  context.shadowColor = "transparent";
  context.drawImage(scratch, 0, 0, width, height, left, top, width, height);
  context.restore();
  return true;
}
