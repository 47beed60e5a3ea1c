import { colorIntToHex } from "@document/world/colour";
import type { EditorWorld } from "@document/world/core";
import type { Point } from "@document/world/geometry";

/** Any 2D context that the renderer draws on: the canvas on screen, or an offscreen one. */
export type DrawContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

const MAX_REMEMBERED = 4096;
const hexTexts = new Map<number, string>();

/** The fill or stroke style of a colour. Each colour's text is made once, not once a frame. */
export function colorStyle(color: number | undefined): string {
  const key = color ?? 0;
  let text = hexTexts.get(key);
  if (text === undefined) {
    if (hexTexts.size >= MAX_REMEMBERED) hexTexts.clear();
    hexTexts.set(key, (text = colorIntToHex(key)));
  }
  return text;
}

/** By blend mode code; the first means "as inherited". */
export const BLEND_OPERATIONS: readonly GlobalCompositeOperation[] = [
  "source-over",
  "multiply",
  "screen",
  "overlay",
  "darken",
  "lighten",
  "color-dodge",
  "color-burn",
  "hard-light",
  "soft-light",
  "difference",
  "exclusion",
  "hue",
  "saturation",
  "color",
  "luminosity",
];

/** Device pixels per unit of the context's current space. */
export function canvasScaleOf(ctx: DrawContext): number {
  const { a, b, c, d } = ctx.getTransform();
  return Math.sqrt(Math.abs(a * d - b * c)) || 1;
}

/** Device pixels per unit of the canvas. */
export const measuredZoom = ({ camera, resolution }: EditorWorld): number =>
  Math.hypot(camera.a, camera.b) * resolution;

/**
 * How far a shadow is thrown, in device pixels, at so many pixels to a unit. Where a pass draws a turned layer upright,
 * the light comes from another side.
 */
export function shadowOffset({ camera }: EditorWorld, x: number, y: number, scale: number): Point {
  const by = scale / (Math.hypot(camera.a, camera.b) || 1);
  return { x: (camera.a * x + camera.c * y) * by, y: (camera.b * x + camera.d * y) * by };
}

/** Blur values of the document in the units of a canvas filter; a canvas shadow takes twice that. */
export const FILTER_BLUR = 0.4265;
export const shadowBlurToCanvas = (blur: number) => blur * 2 * FILTER_BLUR;
