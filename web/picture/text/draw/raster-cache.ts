import { fontLoadGeneration } from "@document/fonts";
import type { TextContext } from "@document/fonts/run-font";
import { velkPerfCount } from "@document/loop";
import { type Box, LruMap, type Size } from "@ground/basics";

/** Pictures of text runs that hold still, each drawn once at the scale at which it is shown. */

/** Draw `canvas` into the box in the caller's space. */
export interface RasterImage extends Box {
  canvas: TextCanvas;
}

export type TextCanvas = HTMLCanvasElement | OffscreenCanvas;

const MAX_SIDE = 8192;
export const KEPT_RUNS = 96;
const pictures = new LruMap<string, { canvas: TextCanvas; dx: number; dy: number; size: Size }>(KEPT_RUNS);
let picturedFonts = 0;
let scratch: TextCanvas | null = null;

export function createTextCanvas(width: number, height: number): TextCanvas | null {
  if (typeof OffscreenCanvas !== "undefined") return new OffscreenCanvas(width, height);
  if (typeof document === "undefined") return null;
  return Object.assign(document.createElement("canvas"), { width, height });
}

const STATE = [
  "font",
  "textBaseline",
  "textAlign",
  "direction",
  "fillStyle",
  "strokeStyle",
  "lineWidth",
  "lineCap",
  "lineJoin",
  "miterLimit",
  "letterSpacing",
  "wordSpacing",
  "fontKerning",
  "fontVariantCaps",
  "fontStretch",
  "textRendering",
] as const;

/** Chromium answers nothing instead of "0px" on some canvases. */
const spacingOf = (context: TextContext) => context.letterSpacing || "0px";

/** Makes a context draw text as another one does. */
export function copyTextDrawState(from: TextContext, to: TextContext): void {
  for (const key of STATE) {
    if (from[key] !== undefined) (to as unknown as Record<string, unknown>)[key] = from[key];
  }
}

function textRasterCacheKey(
  context: TextContext,
  text: string,
  x: number,
  y: number,
  box: Box,
  scale: number,
  mode: string,
): string | null {
  if (typeof context.fillStyle !== "string" || typeof context.strokeStyle !== "string") return null;
  const sixtyFourth = (value: number) => Math.round(value * 64);
  return [
    mode,
    text,
    sixtyFourth(x - box.x),
    sixtyFourth(y - box.y),
    scale.toFixed(4),
    Math.ceil(box.width * scale),
    Math.ceil(box.height * scale),
    context.font,
    context.textBaseline,
    context.textAlign,
    context.direction,
    context.fillStyle,
    context.strokeStyle,
    context.lineWidth,
    context.lineJoin,
    context.letterSpacing ?? "",
    context.wordSpacing ?? "",
    context.fontKerning ?? "",
    context.fontVariantCaps ?? "",
  ].join("\u0001");
}

/**
 * A picture of a run inside `box`, or null when the caller has to draw the run itself. `draw` draws it in
 * coordinates equal to the caller's. `boost` sharpens runs that are enlarged afterwards.
 */
export function drawTextViaRasterCache(
  context: TextContext,
  text: string,
  x: number,
  y: number,
  box: Box,
  boost: number,
  mode: string,
  draw: (text: string, x: number, y: number, raster: TextContext) => void,
): RasterImage | null {
  if (!(box.width > 0 && box.height > 0) || typeof context.getTransform !== "function") return null;
  const { a, b, c, d, e, f } = context.getTransform();
  // A picture that is turned loses its sharpness, and takes longer than the letters.
  if (Math.abs(b) > 1e-6 || Math.abs(c) > 1e-6) return null;
  const deviceScale = Math.max(Math.abs(a), Math.abs(d));
  if (!(Number.isFinite(deviceScale) && deviceScale > 0)) return null;
  const scale = deviceScale * Math.max(1, boost);
  let area = box;
  if (boost <= 1) {
    // On whole device pixels the picture is copied without blurring.
    area = {
      x: (Math.floor(a * box.x + e) - e) / a,
      y: (Math.floor(d * box.y + f) - f) / d,
      width: box.width + 1 / scale,
      height: box.height + 1 / scale,
    };
  }
  const width = Math.min(MAX_SIDE, Math.ceil(area.width * scale));
  const height = Math.min(MAX_SIDE, Math.ceil(area.height * scale));
  if (width < 1 || height < 1) return null;

  if (picturedFonts !== fontLoadGeneration()) {
    picturedFonts = fontLoadGeneration();
    pictures.clear();
  }
  const key = textRasterCacheKey(context, text, x, y, area, scale, mode);
  const known = key === null ? undefined : pictures.get(key);
  if (known) return { canvas: known.canvas, x: x + known.dx, y: y + known.dy, ...known.size };

  const canvas = key === null ? growScratch(width, height) : createTextCanvas(width, height);
  const raster = canvas?.getContext("2d") as TextContext | null;
  if (!canvas || !raster) return null;
  raster.setTransform(1, 0, 0, 1, 0, 0);
  raster.clearRect(0, 0, canvas.width, canvas.height);
  raster.setTransform(scale, 0, 0, scale, -area.x * scale, -area.y * scale);
  copyTextDrawState(context, raster);
  if (spacingOf(raster) !== spacingOf(context)) return null;
  velkPerfCount("raster");
  draw(text, x, y, raster);
  if (spacingOf(raster) !== spacingOf(context)) return null;
  // The whole canvas is drawn, which may be larger than this run's box.
  const size = { width: canvas.width / scale, height: canvas.height / scale };
  if (key !== null) pictures.set(key, { canvas, dx: area.x - x, dy: area.y - y, size });
  return { canvas, x: area.x, y: area.y, ...size };
}

function growScratch(width: number, height: number): TextCanvas | null {
  scratch ??= createTextCanvas(width, height);
  if (scratch && scratch.width < width) scratch.width = width;
  if (scratch && scratch.height < height) scratch.height = height;
  return scratch;
}
