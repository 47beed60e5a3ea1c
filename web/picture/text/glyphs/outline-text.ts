import {
  type FeatureSettings,
  layoutGlyphRun,
  mergeFeatureTexts,
  onFontsLoaded,
  outlineGeneration,
  parseOpenTypeFeatures,
  type ResolvedFace,
  resolveLocalFontFace,
  type ShapedText,
} from "@document/fonts";
import {
  measureExactHeight,
  resolveRunFont,
  type StyleRanges,
  type TextContext,
  textMeasureContext,
} from "@document/fonts/run-font";
import type { EditorWorld } from "@document/world/core";
import {
  type Bounds,
  multiplyAffine,
  type Point,
  type SegmentSubpath,
  transformedRectBounds,
  translationAffine,
} from "@document/world/geometry";
import { LruMap } from "@ground/basics";
import { createScratches } from "@ground/page/scratch";
import type { Font, Glyph } from "fontkit";
import { hasCounterAnimator } from "../glyph-animation/digits";
import { type ContourPoint, commandsToSubpaths, contourToSubpath } from "./subpaths";

/**
 * Text drawn from the outlines of the loaded font files. Every function here answers null or false while a
 * run's face isn't there; its caller then draws and measures with the page's own text.
 */

export interface ShapingRun {
  /** Tells runs apart that shape or draw a text differently. */
  key: string;
  face: ResolvedFace;
  size: number;
  spacingPx: number;
  tabular: boolean;
  features: string;
}

/** The longer text that a drawn piece is a part of, so that shaping sees its neighbours. */
export interface TextSlice {
  text: string;
  from: number;
  to: number;
}

const SEPARATOR = "\u0001";
const ITALIC_SHEAR = 0.25;

const shapings = new LruMap<string, ShapedText>(8192);
const runPaths = new LruMap<string, Path2D>(2048);
const baselineShifts = new LruMap<string, number>(512);
const pageHeights = new Map<string, { ascent: number; descent: number }>();
const glyphPaths = new WeakMap<Font, Map<number, Path2D | null>>();

// A layout makes a list of ranges for each of its runs, so the list stands for the run until the next layout.
const runs = new WeakMap<StyleRanges, { text: number; generation: number; run: ShapingRun | null }>();

// Reading a context's font back takes longer than drawing a letter.
let runShifts = new WeakMap<ShapingRun, { baseline: string; shift: number | null }>();

onFontsLoaded(() => {
  pageHeights.clear();
  baselineShifts.clear();
  runShifts = new WeakMap();
});

export function resolveShapingRun(
  world: EditorWorld,
  text: number,
  ranges: StyleRanges,
  extraFeatures?: FeatureSettings,
): ShapingRun | null {
  const { size, family, weight, italic, spacing, smallCaps } = resolveRunFont(world, text, ranges);
  if (smallCaps || !(size > 0)) return null;
  const face = resolveLocalFontFace(family, Number(weight) || 400, italic, size);
  if (!face) return null;
  const counts =
    hasCounterAnimator(world, text) && face.font.availableFeatures.includes("tnum") ? '"tnum" 1' : "";
  const { openType } = world.components.TextStyle;
  const features = mergeFeatureTexts([
    counts,
    openType[text],
    ...ranges.map((range) => openType[range]),
    extraFeatures,
  ]);
  const tabular = features !== "" && parseOpenTypeFeatures(features).tnum === true;
  const spacingPx = spacing * size;
  const key = [face.key, size, spacingPx, features].join(SEPARATOR);
  return { key, face, size, spacingPx, tabular, features };
}

/** The shaping of a laid-out run, worked out once for each layout. */
export function shapingRunOf(world: EditorWorld, text: number, ranges: StyleRanges): ShapingRun | null {
  const generation = outlineGeneration();
  const known = runs.get(ranges);
  if (known?.text === text && known.generation === generation) return known.run;
  const run = resolveShapingRun(world, text, ranges);
  runs.set(ranges, { text, generation, run });
  return run;
}

function shapeRun(run: ShapingRun, text: string): ShapedText {
  const key = run.key + SEPARATOR + text;
  let shaped = shapings.get(key);
  if (!shaped) {
    shaped = layoutGlyphRun(run.face.font, text, run.size, run.spacingPx, run.features || false);
    shapings.set(key, shaped);
  }
  return shaped;
}

function getGlyphPath(font: Font, id: number): Path2D | null {
  let paths = glyphPaths.get(font);
  if (!paths) {
    paths = new Map();
    glyphPaths.set(font, paths);
  }
  const known = paths.get(id);
  if (known !== undefined) return known;
  let path: Path2D | null = null;
  try {
    const { commands } = font.getGlyph(id).path;
    if (commands.length > 0) {
      path = new Path2D();
      for (const { command, args } of commands) {
        (path[command] as (...numbers: number[]) => void)(...args);
      }
    }
  } catch {
    path = null;
  }
  paths.set(id, path);
  return path;
}

const shearOf = ({ face }: ShapingRun): number => (face.fakeItalic ? ITALIC_SHEAR : 0);

/** The outlines of the glyphs that stand for characters `from` to `to`, with the text's pen start at (x, y). */
function buildRunPath(
  run: ShapingRun,
  shaped: ShapedText,
  from: number,
  to: number,
  x: number,
  y: number,
): Path2D | null {
  const { face, size } = run;
  const key = [run.key, shaped.text, from, to, x, y].join(SEPARATOR);
  const known = runPaths.get(key);
  if (known) return known;
  const scale = size / face.font.unitsPerEm;
  const path = new Path2D();
  let drawn = false;
  for (const glyph of shaped.glyphs) {
    if (glyph.from < from || glyph.from >= to) continue;
    const outline = getGlyphPath(face.font, glyph.id);
    if (!outline) continue;
    drawn = true;
    path.addPath(outline, {
      a: scale,
      b: 0,
      c: shearOf(run) * scale,
      d: -scale,
      e: x + glyph.x + glyph.dx,
      f: y + glyph.dy,
    });
  }
  if (!drawn) return null;
  runPaths.set(key, path);
  return path;
}

const splitsLigature = ({ glyphs }: ShapedText, { from, to }: TextSlice): boolean =>
  glyphs.some((glyph) => [from, to].some((end) => glyph.from < end && end < glyph.to));

/** How far the alphabetic baseline lies below the baseline that a context draws text at. */
export function measureBaselineShift(context: TextContext): number | null {
  const key = context.font + SEPARATOR + context.textBaseline;
  const known = baselineShifts.get(key);
  if (known !== undefined) return Number.isNaN(known) ? null : known;
  const measure = textMeasureContext();
  measure.save();
  measure.font = context.font;
  measure.textBaseline = "alphabetic";
  const alphabetic = measure.measureText("H").fontBoundingBoxAscent;
  measure.textBaseline = context.textBaseline;
  const shift = alphabetic - measure.measureText("H").fontBoundingBoxAscent;
  measure.restore();
  baselineShifts.set(key, Number.isFinite(shift) ? shift : Number.NaN);
  return Number.isFinite(shift) ? shift : null;
}

function baselineShiftOf(context: TextContext, run: ShapingRun): number | null {
  const baseline = context.textBaseline;
  let known = runShifts.get(run);
  if (known?.baseline !== baseline) {
    known = { baseline, shift: measureBaselineShift(context) };
    runShifts.set(run, known);
  }
  return known.shift;
}

/** A heavier look for a face without bold: large text needs relatively less of it. */
function fakeBoldWidth(size: number): number {
  const large = Math.min(1, Math.max(0, (size - 9) / 27));
  return size * (1 / 24 + large * (1 / 32 - 1 / 24));
}

/** A string's outlines, ready to be painted. `path` is null where there is nothing to see. */
export interface OutlinedText {
  path: Path2D | null;
  /** Width of the line around the letters that makes them look bold; 0 for a face that is what it should be. */
  boldWidth: number;
  /** Within this box lies all that is painted. */
  box: Bounds;
}

const NO_BOX: Bounds = { minX: 0, minY: 0, maxX: 0, maxY: 0 };

/**
 * A string's outlines at (x, y) for a context whose font is set; null when the caller has to draw the string as
 * text.
 */
export function outlineText(
  context: TextContext,
  run: ShapingRun | null,
  chars: string,
  x: number,
  y: number,
  slice?: TextSlice | null,
): OutlinedText | null {
  if (chars.trim() === "") return { path: null, boldWidth: 0, box: NO_BOX };
  if (!run || typeof Path2D === "undefined") return null;
  const shift = baselineShiftOf(context, run);
  if (shift === null) return null;
  const isPart = slice && slice.text.slice(slice.from, slice.to) === chars;
  // A letter that comes or goes by itself can't show a part of a ligature.
  const whole = isPart && !splitsLigature(shapeRun(run, slice.text), slice) ? slice : null;
  const shaped = shapeRun(run, whole ? whole.text : chars);
  if (!shaped.complete) return null;
  const from = whole ? whole.from : 0;
  const to = whole ? whole.to : chars.length;
  const path = buildRunPath(run, shaped, from, to, x - shaped.charX[from], y + shift);
  if (!path) return null;
  const [start, end] = [shaped.charX[from], shaped.charX[to] ?? shaped.charX.at(-1)!].map(
    (at) => at - shaped.charX[from],
  );
  const room = 2 * run.size;
  const box = {
    minX: x + Math.min(start, end) - room,
    maxX: x + Math.max(start, end) + room,
    minY: y + shift - room,
    maxY: y + shift + room,
  };
  return { path, boldWidth: run.face.fakeBold ? fakeBoldWidth(run.size) : 0, box };
}

/** Whether what is painted twice would look denser than what is painted once. */
const isSeeThrough = ({ fillStyle, globalAlpha }: TextContext): boolean =>
  globalAlpha < 1 || typeof fillStyle !== "string" || !fillStyle.startsWith("#");

export function paintOutlinedText(
  context: TextContext,
  outlined: OutlinedText,
  mode: "fill" | "stroke",
): void {
  const { path, boldWidth } = outlined;
  if (!path) return;
  if (mode === "stroke") {
    context.stroke(path);
    return;
  }
  if (boldWidth === 0) {
    context.fill(path);
    return;
  }
  if (isSeeThrough(context) && paintBoldOnce(context, outlined)) return;
  context.fill(path);
  const { strokeStyle } = context;
  context.strokeStyle = context.fillStyle;
  strokeBold(context, outlined);
  context.strokeStyle = strokeStyle;
}

function strokeBold(context: TextContext, { path, boldWidth }: OutlinedText): void {
  const { lineWidth, lineJoin } = context;
  context.lineWidth = boldWidth;
  context.lineJoin = "round";
  context.stroke(path!);
  Object.assign(context, { lineWidth, lineJoin });
}

const boldCanvas = createScratches();
/** Letters of nearly one size share a canvas. */
const CANVAS_STEP = 128;

/** Lays letters and the line around them down as one. */
function paintBoldOnce(context: TextContext, outlined: OutlinedText): boolean {
  const { box } = outlined;
  const space = context.getTransform();
  const corner = multiplyAffine(space, translationAffine(box.minX, box.minY));
  const seen = transformedRectBounds(corner, box.maxX - box.minX, box.maxY - box.minY);
  const x = Math.max(0, Math.floor(seen.minX));
  const y = Math.max(0, Math.floor(seen.minY));
  const width = Math.min(context.canvas.width, Math.ceil(seen.maxX)) - x;
  const height = Math.min(context.canvas.height, Math.ceil(seen.maxY)) - y;
  // Beside the canvas, only a shadow of it may be seen.
  if (!(width > 0 && height > 0)) return false;
  const inSteps = (side: number) => CANVAS_STEP * Math.ceil(side / CANVAS_STEP);
  const own = boldCanvas(0, inSteps(width), inSteps(height));
  if (!own) return false;
  own.translate(-x, -y);
  own.transform(space.a, space.b, space.c, space.d, space.e, space.f);
  own.fill(outlined.path!);
  strokeBold(own, outlined);
  own.globalCompositeOperation = "source-in";
  own.fillStyle = context.fillStyle;
  own.fillRect(box.minX, box.minY, box.maxX - box.minX, box.maxY - box.minY);
  context.resetTransform();
  context.drawImage(own.canvas, 0, 0, width, height, x, y, width, height);
  context.setTransform(space);
  return true;
}

/** Draws a string's outlines at (x, y) in the context's style; false when the caller has to draw it. */
export function drawGlyphOutlines(
  context: TextContext,
  world: EditorWorld,
  text: number,
  ranges: StyleRanges,
  chars: string,
  x: number,
  y: number,
  mode: "fill" | "stroke",
  slice?: TextSlice | null,
  extraFeatures?: FeatureSettings,
): boolean {
  const run = resolveShapingRun(world, text, ranges, extraFeatures);
  const outlined = outlineText(context, run, chars, x, y, slice);
  if (outlined) paintOutlinedText(context, outlined, mode);
  return outlined !== null;
}

/** A string's outlines as editable subpaths; null when its outlines can't be had. */
export function extractGlyphSubpaths(
  context: TextContext,
  world: EditorWorld,
  text: number,
  ranges: StyleRanges,
  chars: string,
  x: number,
  y: number,
): SegmentSubpath[] | null {
  if (chars === "") return [];
  const run = resolveShapingRun(world, text, ranges);
  const shift = run && measureBaselineShift(context);
  if (!run || shift === null) return null;
  const shaped = shapeRun(run, chars);
  if (!shaped.complete) return null;
  const { font } = run.face;
  const scale = run.size / font.unitsPerEm;
  const shear = shearOf(run) * scale;
  return shaped.glyphs.flatMap((glyph) => {
    const originX = x + glyph.x + glyph.dx;
    const originY = y + shift + glyph.dy;
    const map = (fontX: number, fontY: number): Point => ({
      x: scale * fontX + shear * fontY + originX,
      y: -scale * fontY + originY,
    });
    try {
      const outline = font.getGlyph(glyph.id);
      return (
        contourSubpaths(outline, map, run.size * 0.002) ?? commandsToSubpaths(outline.path.commands, map)
      );
    } catch {
      return [];
    }
  });
}

/** The parser's contours of a TrueType glyph. It has them under a private name, and not for other formats. */
interface ContourGlyph {
  _getContours?: () => (Point & { onCurve: boolean })[][];
}

function contourSubpaths(
  glyph: Glyph,
  map: (x: number, y: number) => Point,
  tolerance: number,
): SegmentSubpath[] | null {
  const contours = (glyph as ContourGlyph)._getContours?.();
  if (!contours) return null;
  const subpaths: SegmentSubpath[] = [];
  for (const contour of contours) {
    const points = contour.map<ContourPoint>(({ x, y, onCurve }) => ({ ...map(x, y), onCurve }));
    const subpath = contourToSubpath(points, tolerance);
    if (!subpath) return null;
    subpaths.push(subpath);
  }
  return subpaths;
}

/** Whether a run is drawn from outlines now. */
export const isOutlineDrawnRun = (world: EditorWorld, text: number, ranges: StyleRanges): boolean =>
  resolveShapingRun(world, text, ranges) !== null;

export const hasTabularFigures = (world: EditorWorld, text: number, ranges: StyleRanges): boolean =>
  resolveShapingRun(world, text, ranges)?.face.font.availableFeatures.includes("tnum") ?? false;

/** x of every character boundary of a string, as its outlines are drawn. */
export function glyphOutlineBoundaries(
  world: EditorWorld,
  text: number,
  ranges: StyleRanges,
  chars: string,
  extraFeatures?: FeatureSettings,
): readonly number[] | null {
  const run = extraFeatures
    ? resolveShapingRun(world, text, ranges, extraFeatures)
    : shapingRunOf(world, text, ranges);
  const shaped = run && shapeRun(run, chars);
  return shaped?.complete ? shaped.charX : null;
}

export const glyphOutlineWidth = (
  world: EditorWorld,
  text: number,
  ranges: StyleRanges,
  chars: string,
  extraFeatures?: FeatureSettings,
): number | null => glyphOutlineBoundaries(world, text, ranges, chars, extraFeatures)?.at(-1) ?? null;

/**
 * Height above and below the baseline as the font's file gives it. The page tells the same until the file has been read:
 * no line moves then.
 */
export function runFontMetrics(
  world: EditorWorld,
  text: number,
  ranges: StyleRanges,
): { ascent: number; descent: number } {
  const run = resolveShapingRun(world, text, ranges);
  if (!run) {
    const font = resolveRunFont(world, text, ranges);
    const key = [font.family, font.weight, font.italic].join(SEPARATOR);
    let height = pageHeights.get(key);
    if (!height) pageHeights.set(key, (height = measureExactHeight(font)));
    return { ascent: height.ascent * font.size, descent: height.descent * font.size };
  }
  const { ascent, descent, unitsPerEm } = run.face.font;
  const scale = run.size / unitsPerEm;
  return { ascent: ascent * scale, descent: Math.abs(descent) * scale };
}

export function runCapHeight(world: EditorWorld, text: number, ranges: StyleRanges): number | null {
  const run = resolveShapingRun(world, text, ranges);
  const height = run ? (run.face.font.capHeight * run.size) / run.face.font.unitsPerEm : 0;
  return height > 0 ? height : null;
}
