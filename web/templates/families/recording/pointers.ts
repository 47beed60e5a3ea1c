/*
 * Holds the pointers that are drawn rather than recorded, as vector strokes for each theme and
 * kind, and turns them into pictures. The same strokes feed two outputs: an SVG data URL for the
 * page and a cached canvas for painting. Everything is laid out in one square box, so a path, a
 * line width and a tip must be changed in the same units.
 */
import type { PointerTheme } from "./edit";
import type { ShownKind } from "./pointer-motion";

interface Stroke {
  path: string;
  fill?: string;
  fillOpacity?: number;
  stroke?: string;
  strokeOpacity?: number;
  strokeWidth?: number;
}

/** A drawn pointer in a box of 64 by 64, with the place that it points with. */
export interface CursorSprite {
  strokes: readonly Stroke[];
  /** As shares of the box. */
  tip: { x: number; y: number };
}

export const BOX = 64;
const ARROW = "M14 6 L14 50 L25.5 39.5 L33 56 L41 52.5 L33.5 36 L49 36 Z";
const HAND =
  "M22 12a4 4 0 0 1 8 0v16h2v-7a4 4 0 0 1 8 0v7h2v-5a4 4 0 0 1 8 0v5h2v-2a4 4 0 0 1 8 0v14c0 10-6 17-16 17h-8c-6 0-10-3-13-8l-9-14a4 4 0 0 1 7-4l5 7Z";
const BEAM = "M24 8h5a3 3 0 0 1 3 3a3 3 0 0 1 3-3h5M32 11v42M24 56h5a3 3 0 0 0 3-3a3 3 0 0 0 3 3h5";
/**
 * Two half arcs, since one arc cannot end where it began. Radius 18 starts at x 14, runs 36 to the
 * right and comes back.
 */
const circle = (radius: number) =>
  `M${32 - radius} 32a${radius} ${radius} 0 1 1 ${2 * radius} 0a${radius} ${radius} 0 1 1 ${-2 * radius} 0Z`;

/**
 * Must match the point at which the arrow path starts, or clicks would seem to land beside the
 * tip.
 */
const ARROW_TIP = { x: 14 / BOX, y: 6 / BOX };
const HAND_TIP = { x: 26 / BOX, y: 9 / BOX };
const MIDDLE = { x: 0.5, y: 0.5 };

/**
 * The beam is an open line with nothing to fill, so its outline is a wider line beneath: 7 under 3
 * leaves 2 units on either side.
 */
const drawn = (inside: string, outside: string): Record<ShownKind, CursorSprite> => {
  const solid = (path: string) => [{ path, fill: inside, stroke: outside, strokeWidth: 3.5 }];
  return {
    arrow: { strokes: solid(ARROW), tip: ARROW_TIP },
    pointer: { strokes: solid(HAND), tip: HAND_TIP },
    text: {
      strokes: [
        { path: BEAM, stroke: outside, strokeWidth: 7 },
        { path: BEAM, stroke: inside, strokeWidth: 3 },
      ],
      tip: MIDDLE,
    },
  };
};
/**
 * One shape serves all three kinds, so these themes do not show what the pointer is over.
 */
const same = (...strokes: Stroke[]): Record<ShownKind, CursorSprite> => {
  const shape = { strokes, tip: MIDDLE };
  return { arrow: shape, pointer: shape, text: shape };
};

export const CURSOR_GLYPH_SETS: Readonly<Record<PointerTheme, Record<ShownKind, CursorSprite>>> = {
  classic: drawn("#ffffff", "#000000"),
  mono: drawn("#1c1c1e", "#ffffff"),
  dot: same(
    { path: circle(21), fill: "#000000", fillOpacity: 0.35 },
    { path: circle(18), fill: "#ffffff", fillOpacity: 0.95 },
  ),
  ring: same(
    { path: circle(22), stroke: "#000000", strokeOpacity: 0.4, strokeWidth: 10 },
    { path: circle(22), stroke: "#ffffff", strokeWidth: 6 },
  ),
};

/** The shape as a picture for the page, such as a button shows. */
export function svgIconFromPaths({ strokes }: CursorSprite): string {
  const paths = strokes.map(({ path, fill = "none", fillOpacity, stroke, strokeOpacity, strokeWidth }) => {
    const line =
      stroke &&
      `stroke="${stroke}" stroke-width="${strokeWidth}" stroke-linecap="round" stroke-linejoin="round" stroke-opacity="${strokeOpacity ?? 1}"`;
    return `<path d="${path}" fill="${fill}" fill-opacity="${fillOpacity ?? 1}" ${line ?? ""}/>`;
  });
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="${BOX}" height="${BOX}" viewBox="0 0 ${BOX} ${BOX}">${paths.join("")}</svg>`;
  // The colours contain "#", which would otherwise begin a fragment and cut the picture off.
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(picture)}`;
}

const SMALLEST = 64;
const LARGEST = 1024;
/**
 * Holds at most 60 pictures: four themes, three kinds and five sides from 64 to 1024. Callers
 * share them, so nobody may draw on one.
 */
const pictures = new Map<string, OffscreenCanvas>();

/** The pointer as a picture of about the height at which it shows, in pixels. */
export function cursorBitmapFor(theme: PointerTheme, kind: ShownKind, height: number): OffscreenCanvas {
  let side = SMALLEST;
  // Doubling keeps the number of sizes small while a pointer grows: a height of 100 gives 128, and
  // 1500 stops at 1024.
  while (side < height && side < LARGEST) side *= 2;
  const key = `${theme} ${kind} ${side}`;
  let picture = pictures.get(key);
  if (!picture) pictures.set(key, (picture = rasterizePathIcon(CURSOR_GLYPH_SETS[theme][kind], side)));
  return picture;
}

function rasterizePathIcon({ strokes }: CursorSprite, side: number): OffscreenCanvas {
  const picture = new OffscreenCanvas(side, side);
  const context = picture.getContext("2d")!;
  // From here on paths and line widths are in units of the box, whatever the side.
  context.scale(side / BOX, side / BOX);
  context.lineJoin = context.lineCap = "round";
  for (const stroke of strokes) {
    const path = new Path2D(stroke.path);
    // The fill goes first so that the inner half of the outline lies over it. Alpha is set anew
    // each time because the context keeps the last one.
    if (stroke.fill) {
      context.globalAlpha = stroke.fillOpacity ?? 1;
      context.fillStyle = stroke.fill;
      context.fill(path);
    }
    if (stroke.stroke) {
      context.globalAlpha = stroke.strokeOpacity ?? 1;
      context.strokeStyle = stroke.stroke;
      context.lineWidth = stroke.strokeWidth ?? 1;
      context.stroke(path);
    }
  }
  return picture;
}
