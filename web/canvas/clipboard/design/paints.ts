/*
 * Turns the design tool's own paints into those that layers are built from, or null for one that
 * is hidden or has no counterpart. A paint's transform leads from parts of the layer's box to the
 * gradient's unit square or to the picture, so gradients need its inverse to find their places on
 * the layer, while crops use it as it is. Sizes come in where lengths must be compared in pixels,
 * since equal parts of a wide box are longer across than down.
 */
import { type Affine, applyAffine, invertAffine } from "@document/world/geometry";
import type { DesignPaint, GradientStop, Pair } from "./nodes";
import type { RawMatrix, RawPaint } from "./raw";

type Colour = NonNullable<RawPaint["color"]>;
/**
 * Parts are clamped first so that none spills into its neighbour's bits: 1, 0.5 and 0 give 255,
 * 128 and 0, or 0xFF8000. Alpha is left out; readPaint passes it on as opacity.
 */
export function colourNumber({ r, g, b }: Colour): number {
  const [red, green, blue] = [r, g, b].map((part) => Math.round(255 * Math.min(1, Math.max(0, part))));
  return (red! << 16) | (green! << 8) | blue!;
}

export const affineOf = (m: RawMatrix): Affine => ({
  a: m.m00,
  b: m.m10,
  c: m.m01,
  d: m.m11,
  e: m.m02,
  f: m.m12,
});

export const blendName = (mode: string | undefined): string | undefined =>
  mode === undefined || mode === "PASS_THROUGH" ? undefined : mode.toLowerCase().replaceAll("_", "-");

interface Size {
  w: number;
  h: number;
}

/** Where the parts of the unit square lie on which a gradient is described, as parts of the layer's box. */
function gradientPlace(paint: RawPaint): ((x: number, y: number) => Pair) | null {
  const placed = paint.transform ? affineOf(paint.transform) : { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 };
  // A flattened transform has no inverse. Null makes readPaint drop the paint, which also keeps
  // linearEnds from dividing by a steepness of 0.
  if (Math.abs(placed.a * placed.d - placed.b * placed.c) < 1e-9) return null;
  const back = invertAffine(placed);
  return (x, y) => {
    const point = applyAffine(back, x, y);
    return [point.x, point.y];
  };
}

function linearEnds(paint: RawPaint, from: Pair, { w, h }: Size): { from: Pair; to: Pair } {
  // Colours run square to the line between the ends, which on the unit square they needn't.
  const { m00, m01 } = paint.transform ?? { m00: 1, m01: 0 };
  // The step is found in pixels, then turned back into parts. With m00 and m01 both 1 in a box of
  // 200 by 100, it is 40 by 80 pixels, so the end lies 0.2 and 0.8 from the start.
  const [across, down] = [m00 / Math.max(1, w), m01 / Math.max(1, h)];
  const steepness = across ** 2 + down ** 2;
  const [x, y] = [across / steepness / Math.max(1, w), down / steepness / Math.max(1, h)];
  return { from, to: [from[0] + x, from[1] + y] };
}

/** Quarter turns, zooms and focus, as the document stores how a picture lies in its layer. */
function cropOf({ transform, originalImageWidth, originalImageHeight }: RawPaint, { w, h }: Size) {
  const [width, height] = [originalImageWidth ?? 0, originalImageHeight ?? 0];
  if (!(width > 0 && height > 0 && w > 0 && h > 0)) return undefined;
  const { a, b, c, d, e, f } = transform ? affineOf(transform) : { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 };
  const isSideways = Math.abs(a) < Math.abs(c);
  const turns = isSideways ? (c > 0 ? 1 : 3) : a < 0 ? 2 : 0;
  const cover = isSideways ? Math.max(w / height, h / width) : Math.max(w / width, h / height);
  // Zoom 1 is where the picture just covers the layer. A 400 by 400 picture in a 200 by 100 layer,
  // with a 0.5 and d 0.25, is drawn at scale 1 where 0.5 would cover, so both zooms are 2.
  const [zoomX, zoomY] = isSideways
    ? [w / (Math.abs(b) * height), h / (Math.abs(c) * width)]
    : [w / (Math.abs(a) * width), h / (Math.abs(d) * height)];
  return [turns, zoomX / cover, zoomY / cover, (a + c) / 2 + e, (b + d) / 2 + f];
}

const hex = (bytes: Uint8Array) => Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");
export const pictureId = ({ image }: RawPaint): string =>
  image?.hash?.length ? hex(image.hash) : image?.name || `blob-${image?.dataBlob}`;

export function readPaint(paint: RawPaint, size: Size): DesignPaint | null {
  if (paint.visible === false) return null;
  const { type = "", color } = paint;
  const look = { opacity: paint.opacity ?? 1, blend: blendName(paint.blendMode) };
  if (type === "SOLID") {
    if (!color) return null;
    return { type: "solid", ...look, color: colourNumber(color), opacity: look.opacity * color.a };
  }
  if (type === "IMAGE") {
    const mode = paint.imageScaleMode;
    const crop = mode === "STRETCH" ? cropOf(paint, size) : undefined;
    const scale = mode === "FIT" ? "fit" : crop ? "crop" : "cover";
    return { type: "image", ...look, image: pictureId(paint), scale, crop };
  }
  const place = type.startsWith("GRADIENT_") ? gradientPlace(paint) : null;
  if (!place) return null;
  const stops: GradientStop[] = (paint.stops ?? []).map(({ color, position }) => ({
    offset: position,
    color: colourNumber(color),
    opacity: color.a,
  }));
  if (type === "GRADIENT_LINEAR") {
    return { type: "linear", ...look, ...linearEnds(paint, place(0, 0.5), size), stops };
  }
  const [centre, rxEnd, ryEnd] = [place(0.5, 0.5), place(1, 0.5), place(0.5, 1)];
  if (type === "GRADIENT_ANGULAR") return { type: "angular", ...look, centre, rxEnd, ryEnd, stops };
  // Takes the geometric mean of the two half axes in pixels: reaches of 40 and 90 give a radius of
  // 60.
  const reach = ([x, y]: Pair) => Math.hypot((x - centre[0]) * size.w, (y - centre[1]) * size.h);
  // The document's radial gradients are round.
  return { type: "radial", ...look, centre, radius: Math.sqrt(reach(rxEnd) * reach(ryEnd)), stops };
}
