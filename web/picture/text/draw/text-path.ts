/*
 * Seats the first line of a text on a vector path and converts points between the straight line
 * and that path. A walker, cached for each path object and box size, turns a distance along the
 * path into a point and an angle. The mapping step measures glyphs in the flat line, picks the
 * starting distance from offset and alignment, and gives each glyph that fits a seat transform. It
 * also stores the numbers it used per world and text, so the point mapper works only after that
 * step has run, while the hit test needs just the walker.
 */
import { applyRunFont, runFontSize, runStyleValue, textMeasureContext } from "@document/fonts/run-font";
import { type EditorWorld, perWorld, TextAlign, TextBaseline } from "@document/world/core";
import {
  createPathMeasure,
  type PathMeasure,
  type PathSegment,
  parseSvgPathSegments,
  type SegmentSubpath,
} from "@document/world/geometry";
import { segsOf, splitGraphemes } from "@ground/basics";
import {
  type AnimatedRun,
  type AnimatedTextState,
  type GlyphTransform,
  NO_CLIPS,
} from "../glyph-animation/glyph-state";
import { runCapHeight } from "../glyphs/outline-text";
import { charSpan } from "../layout/bidi";
import { hasTextPath } from "../layout/layout";
import { measurePlainText } from "../layout/measure";
import { type TextLines, type TextToken, textLinesOf } from "../layout/token";

/** The first line of a text along a vector path: each glyph gets a seat on it and turns with it. */

interface PathMapping {
  walker: PathMeasure;
  /** x of the line's first token. */
  lineX: number;
  /** Distance along the path at which the line starts. */
  begin: number;
  /** How far the visible glyphs reach from there. */
  reach: number;
  /** y of the glyphs' baseline in the straight line. */
  baseline: number;
}

/** Takes points of the straight line to the path and back, for the caret and the selection. */
export interface TextPathMapper {
  toPath(x: number, y: number): { x: number; y: number; angle: number };
  toFlat(x: number, y: number): { x: number; y: number };
}

interface Glyph {
  chars: string;
  from: number;
  /** Right edge and left edge from the start of the line. */
  x0: number;
  width: number;
  /**
   * Distance along the path of the glyph's middle. It stays null until the line's start is known,
   * and afterwards for a glyph that doesn't fit.
   */
  seat: number | null;
}

const MAX_SIZES = 16;
const EPSILON = 1e-6;

/**
 * Keyed by the identity of the path object, so a path changed in place would keep its old walkers.
 * A stored null records a path that can't be walked and saves parsing it again.
 */
const walkers = new WeakMap<object, Map<string, PathMeasure | null>>();
const mappings = perWorld(() => new Map<number, PathMapping>());

/**
 * Control points are scaled along with end points, otherwise curves would change shape. Whatever
 * is neither "L" nor "Q" is treated as a cubic with two control points.
 */
function scaleSubpath(path: SegmentSubpath, sx: number, sy: number): SegmentSubpath {
  const segs = path.segs.map<PathSegment>((seg) => {
    const end = { x: seg.x * sx, y: seg.y * sy };
    if (seg.k === "L") return { ...seg, ...end };
    const first = { x1: seg.x1 * sx, y1: seg.y1 * sy };
    if (seg.k === "Q") return { ...seg, ...first, ...end };
    return { ...seg, ...first, x2: seg.x2 * sx, y2: seg.y2 * sy, ...end };
  });
  return { ...path, x: path.x * sx, y: path.y * sy, segs };
}

/** The path that a text follows, in the size of the text's box. */
export function getTextPathWalker(world: EditorWorld, text: number): PathMeasure | null {
  if (!hasTextPath(world, text)) return null;
  const { TextPath, Computed } = world.components;
  const path = TextPath.path[text];
  // A computed size of zero or none falls back to the path's own size, which makes the scale 1.
  const width = Computed.width[text] || path.w;
  const height = Computed.height[text] || path.h;
  let sizes = walkers.get(path);
  if (!sizes) {
    sizes = new Map();
    walkers.set(path, sizes);
  }
  const key = `${width}x${height}`;
  const known = sizes.get(key);
  if (known !== undefined) return known;
  if (sizes.size > MAX_SIZES) sizes.clear();
  // Only the first subpath of the first path carries text.
  const subpath = parseSvgPathSegments(path.paths[0]?.d ?? "")[0];
  let walker: PathMeasure | null = null;
  if (subpath && subpath.segs.length > 0) {
    // Scaling comes before measuring, because uneven scaling changes the length of each stretch
    // differently. A path 100 wide in a box 250 wide gets a factor of 2.5; a path without width
    // keeps 1 instead of dividing by zero.
    const scaled = scaleSubpath(subpath, path.w ? width / path.w : 1, path.h ? height / path.h : 1);
    walker = createPathMeasure(scaled);
    if (!(walker.length > 0)) walker = null;
  }
  sizes.set(key, walker);
  return walker;
}

/**
 * The remainder in JavaScript keeps the sign, hence the second round: -30 on a length of 200 gives
 * 170.
 */
const wrap = (distance: number, length: number) => ((distance % length) + length) % length;

/** Where the middle of a glyph sits on the path; null when it doesn't fit. */
function seatOf(walker: PathMeasure, start: number, x0: number, width: number): number | null {
  // On a closed path only the line's own extent counts, so text may cross the seam but not go
  // round twice: with length 200 and start 190, a first glyph 30 wide sits at 205, wrapped to 5.
  // On an open path both edges must lie on it; a glyph from 190 to 210 gets no seat.
  const { length, closed } = walker;
  if (closed) {
    return x0 + width > length + EPSILON ? null : wrap(start + x0 + width / 2, length);
  }
  const left = start + x0;
  return left < -EPSILON || left + width > length + EPSILON ? null : left + width / 2;
}

/** How far glyphs are lowered so that the path runs along their middle or their top. */
function baselineLift(world: EditorWorld, text: number, token: TextToken): number {
  const baseline = runStyleValue(world, text, token.ranges, "textBaseline");
  const share = baseline === TextBaseline.MIDDLE ? 0.5 : baseline === TextBaseline.BOTTOM ? 1 : 0;
  if (share === 0) return 0;
  let height = runCapHeight(world, text, token.ranges);
  if (height === null) {
    const context = textMeasureContext();
    applyRunFont(context, world, text, token.ranges);
    // The ascent is measured from the current baseline, so it equals the height of the "H" only
    // with the alphabetic one.
    context.textBaseline = "alphabetic";
    height = measurePlainText(context, "H").actualBoundingBoxAscent;
  }
  return Math.round(height * share);
}

const finite = (value: number) => (Number.isFinite(value) ? value : 0);

/**
 * Moves a text's glyph states onto its path. `prefixWidth` gives the width of a token's first characters.
 */
export function mapTextOntoPath(
  world: EditorWorld,
  text: number,
  lines: TextLines,
  state: AnimatedTextState | null,
  prefixWidth: (token: TextToken, length: number) => number,
): AnimatedTextState | null {
  const walker = getTextPathWalker(world, text);
  if (!walker) return state;
  const result: AnimatedTextState = { tokens: new Map(), caret: null };
  // Later lines get empty entries, so that they show nothing on the path.
  for (const token of lines.slice(1).flat()) result.tokens.set(token, { chars: "", runs: [] });
  const line = lines[0] ?? [];
  if (line.length === 0) return result;

  const lineX = Math.min(...line.map(({ x }) => x));
  let inkEnd = 0;
  const glyphs = new Map<TextToken, Glyph[]>();
  for (const token of line) {
    const start = token.x - lineX;
    let from = 0;
    const ofToken = segsOf(token).map<Glyph>((chars) => {
      const to = from + chars.length;
      const span = charSpan(token, from, to, (length) => prefixWidth(token, length));
      const glyph = { chars, from, x0: start + span.x0, width: Math.max(0, span.width), seat: null };
      // Blanks at the end don't count for alignment: a word ending at 80 with a space up to 85
      // leaves 80.
      if (chars.trim() !== "") inkEnd = Math.max(inkEnd, glyph.x0 + glyph.width);
      from = to;
      return glyph;
    });
    glyphs.set(token, ofToken);
  }

  const { TextPath, TextStyle, Computed } = world.components;
  const offset = Computed.textPathOffset[text] ?? TextPath.offset[text] ?? 0;
  // Start and offset are shares of the length: 0.5 and 0.1 on a length of 200 put the anchor at
  // 120. Centred text reaching 80 then begins at 80, right-aligned text at 40.
  const anchor = ((TextPath.start[text] ?? 0) + offset) * walker.length;
  const align = TextStyle.textAlign[text];
  let begin = anchor;
  if (align === TextAlign.CENTER) begin -= inkEnd / 2;
  else if (align === TextAlign.RIGHT) begin -= inkEnd;

  for (const token of line) {
    const ofToken = glyphs.get(token) ?? [];
    // The height in the flat line that will lie on the path. Subtracting the lift picks a point
    // higher up in the letters, which lowers them once that point is moved onto the path.
    const flatY = token.y - finite(token.metrics.alphabeticBaseline) - baselineLift(world, text, token);
    const start = token.x - lineX;
    for (const glyph of ofToken) glyph.seat = seatOf(walker, begin, glyph.x0, glyph.width);
    const place = ({ x0, width, seat }: Glyph): GlyphTransform => {
      // The pivot is the glyph's middle, matching the seat, so the glyph turns about the point
      // that touches the path.
      const px = lineX + x0 + width / 2;
      const onPath = walker.at(seat!);
      return {
        px,
        py: flatY,
        dx: onPath.x - px,
        dy: onPath.y - flatY,
        scale: 1,
        rotation: (onPath.angle * 180) / Math.PI,
        sx: 1,
        sy: 1,
        skewX: 0,
        skewY: 0,
      };
    };
    const runs: AnimatedRun[] = [];
    const put = (glyph: Glyph | undefined, chars: string, animated?: AnimatedRun) => {
      // This check has to precede `place`, which relies on a seat being there.
      if (!glyph || glyph.seat === null || chars.trim() === "") return;
      // The order of the spreads matters: an animated run replaces the default alpha, blur and
      // clips, but its text, position and width give way to those of the single glyph.
      runs.push({
        alpha: 1,
        blur: 0,
        clips: NO_CLIPS,
        ...animated,
        chars,
        from: glyph.from,
        x0: glyph.x0 - start,
        width: glyph.width,
        transforms: animated?.transforms ?? [],
        seat: place(glyph),
      });
    };
    const animated = state?.tokens.get(token);
    if (!animated) {
      for (const glyph of ofToken) put(glyph, glyph.chars);
    } else {
      for (const run of animated.runs) {
        // Runs are matched by character offset. A run "cd" from 2 in "abcd" is split over the
        // third and fourth glyphs; pieces beyond the last glyph are dropped by `put`.
        const first = ofToken.findIndex((glyph) => glyph.from === run.from);
        if (first < 0) continue;
        // A token that is one single glyph keeps the run's text whole, since there is just one
        // seat for it.
        const pieces = ofToken.length === 1 ? [run.chars] : splitGraphemes(run.chars);
        pieces.forEach((chars, index) => {
          put(ofToken[first + index], chars, run);
        });
      }
    }
    result.tokens.set(token, { chars: runs.map(({ chars }) => chars).join(""), runs });
    // The first token's baseline stands for the whole line when points are converted later.
    if (token === line[0])
      rememberMapping(world, text, { walker, lineX, begin, reach: inkEnd, baseline: flatY });
  }
  return result;
}

function rememberMapping(world: EditorWorld, text: number, mapping: PathMapping): void {
  const ofWorld = mappings(world);
  ofWorld.set(text, mapping);
}

/** Null for a text without a path, and before it has been drawn once. */
export function getTextPathMapper(world: EditorWorld, text: number): TextPathMapper | null {
  const mapping = hasTextPath(world, text) ? mappings(world).get(text) : undefined;
  if (!mapping) return null;
  const { walker, lineX, begin, reach, baseline } = mapping;
  // Beyond the ends, an open path holds a point at its nearest end, while a closed one carries on
  // round.
  const distanceAt = (x: number) => {
    const distance = begin + x - lineX;
    return walker.closed ? wrap(distance, walker.length) : Math.min(walker.length, Math.max(0, distance));
  };
  return {
    toPath(x, y) {
      const place = walker.at(distanceAt(x));
      // The distance from the baseline is laid off at right angles to the path; at angle 0 this is
      // a plain shift downwards.
      const below = y - baseline;
      return {
        x: place.x - Math.sin(place.angle) * below,
        y: place.y + Math.cos(place.angle) * below,
        angle: place.angle,
      };
    },
    toFlat(x, y) {
      const distance = walker.nearest(x, y);
      const place = walker.at(distance);
      // Projecting onto the same perpendicular reverses `toPath`.
      const below = -Math.sin(place.angle) * (x - place.x) + Math.cos(place.angle) * (y - place.y);
      let along = distance - begin;
      if (walker.closed) {
        // With length 200 and reach 120 the limit is 160: a point at 150 stays behind the line's
        // end, one at 180 becomes -20, just before its start.
        along = wrap(along, walker.length);
        // The gap of a closed path belongs to the nearer end of the line.
        if (along > (reach + walker.length) / 2) along -= walker.length;
      }
      return { x: lineX + along, y: baseline + below };
    },
  };
}

/** How far from its path a text still counts as hit. */
export function textPathHitSlack(world: EditorWorld, text: number): number {
  const heights = (textLinesOf(world, text)?.[0] ?? []).map((token) => token.height);
  // Without any finite height the maximum is minus infinity, and the font size steps in: 16 gives
  // 20, plus 4 makes 24.
  const tallest = Math.max(...heights.filter(Number.isFinite));
  return (Number.isFinite(tallest) ? tallest : 1.25 * runFontSize(world, text, [])) + 4;
}

export function isNearTextPath(world: EditorWorld, text: number, x: number, y: number): boolean {
  const walker = getTextPathWalker(world, text);
  // Without a usable path there is no distance to judge by, so no point is ruled out here.
  if (!walker) return true;
  const nearest = walker.at(walker.nearest(x, y));
  return Math.hypot(x - nearest.x, y - nearest.y) <= textPathHitSlack(world, text);
}
