import { findKeyframeTrack } from "@document/world/animation";
import {
  type EditorWorld,
  GeometryKind,
  hasComponent,
  StrokeAlign,
  StrokeCap,
  StrokeJoin,
} from "@document/world/core";
import { type SegmentSubpath, type TrimWindow, trimAndDashPath } from "@document/world/geometry";
import { createScratches } from "@ground/page/scratch";
import {
  buildShapeOutline,
  type Corners,
  cornerRadiiOf,
  cornerSmoothingOf,
  dashedSideBorders,
  insetRoundedBox,
  resolveEntityPath,
  type SideBorderPiece,
  type Sides,
  strokeBorderBoxes,
  traceDashedShapeOutline,
  traceRoundedBox,
  traceSegmentSubpaths,
} from "@picture/shape";
import { blendModeOf } from "./fills";
import { paintStyle } from "./gradient";
import { type Outline, outlineOf } from "./outline";
import { startOn, startOutlineAt } from "./path-start";
import { BLEND_OPERATIONS, type DrawContext } from "./style";

const JOINS: Record<number, CanvasLineJoin> = {
  [StrokeJoin.MITER]: "miter",
  [StrokeJoin.ROUND]: "round",
  [StrokeJoin.BEVEL]: "bevel",
};
const CAPS: Record<number, CanvasLineCap> = {
  [StrokeCap.BUTT]: "butt",
  [StrokeCap.ROUND]: "round",
  [StrokeCap.SQUARE]: "square",
};
const FULL = 1e-6;
/** So short a dash draws nothing but its caps. */
const SPECK = 1e-3;

function applyLineStyle(ctx: DrawContext, world: EditorWorld, eid: number, width: number): void {
  const { StrokeStyle } = world.components;
  ctx.lineWidth = width;
  ctx.lineJoin = JOINS[StrokeStyle.join[eid] ?? StrokeJoin.MITER];
  ctx.lineCap = CAPS[StrokeStyle.cap[eid] ?? StrokeCap.BUTT];
  ctx.miterLimit = StrokeStyle.miterLimit[eid] ?? 3;
}

/** How wide a layer's strokes are now, as their keyframes have it. */
export const strokeWidthOf = (world: EditorWorld, eid: number): number =>
  Math.max(0, world.components.Computed.strokeWidth[eid] ?? 1);

/** The weights of a rectangle's sides, where it has some of its own. They grow and shrink with a weight that has keyframes. */
export function strokeSidesOf(world: EditorWorld, eid: number): readonly number[] | undefined {
  const { Geometry, StrokeStyle } = world.components;
  const sides = Geometry[eid] === GeometryKind.RECT ? StrokeStyle.sides[eid] : undefined;
  if (!sides || findKeyframeTrack(world, eid, "stroke.width") === null) return sides;
  const thickest = Math.max(...sides) || 1;
  return sides.map((side) => (side * strokeWidthOf(world, eid)) / thickest);
}

/** The line settings of a text's strokes. Texts know neither alignment nor dashes. */
export function applyTextStrokeStyle(ctx: DrawContext, world: EditorWorld, eid: number): void {
  applyLineStyle(ctx, world, eid, strokeWidthOf(world, eid));
}

/**
 * Dashes and gaps in turn; null for a solid line. A list of up to two lengths follows the animated dash and gap; a
 * longer one is a pattern of its own.
 */
function dashPatternOf(world: EditorWorld, eid: number): readonly number[] | null {
  const { Computed, StrokeStyle } = world.components;
  const dash = StrokeStyle.dash[eid];
  if (!dash) return null;
  const lengths = dash.length > 2 ? dash : [Computed.dash[eid] ?? 0, Computed.dashGap[eid] ?? 0];
  const pattern = lengths.length % 2 ? [...lengths, ...lengths] : lengths;
  const hasGaps = pattern.some((length, at) => at % 2 === 1 && length > 0);
  return hasGaps ? pattern.map((length) => Math.max(SPECK, length || 0)) : null;
}

function trimWindowOf(world: EditorWorld, eid: number): TrimWindow | null {
  const { Computed } = world.components;
  const start = Computed.trimStart[eid] ?? 0;
  const end = Computed.trimEnd[eid] ?? 1;
  return start > FULL || end < 1 - FULL ? { start, end, offset: Computed.trimOffset[eid] ?? 0 } : null;
}

/**
 * What all strokes of a layer share. Without a path, the context's current path is stroked; a ring is filled
 * instead, and pieces are stroked one by one, each with its own width and dashes.
 */
interface StrokeGeometry {
  path?: Path2D;
  ring?: boolean;
  pieces?: SideBorderPiece[];
}

/** The lines of an outline that lie alike to it. */
interface StrokedLines {
  outline: Outline;
  align: StrokeAlign;
  /** Which of a free-form shape's lines these are; all without it. */
  takes?: (line: SegmentSubpath) => boolean;
}

/** Whether a line has an inside: it is closed, or ends where it begins. */
function isLoop({ x, y, segs, closed }: SegmentSubpath): boolean {
  const end = segs.at(-1);
  return closed || (segs.length > 1 && Math.hypot(end!.x - x, end!.y - y) < FULL);
}

/** Whether the strokes of a layer can lie inside or outside: an open line has no sides. */
export function hasStrokeSides(world: EditorWorld, eid: number): boolean {
  const { Geometry, VectorPath } = world.components;
  const path = Geometry[eid] === GeometryKind.PATH ? VectorPath[eid] : undefined;
  return !path || resolveEntityPath(world, eid, path).stroke.some(isLoop);
}

/** Parts the open lines, whose strokes always lie in their middle, from those that have sides. */
function partStrokedLines(world: EditorWorld, eid: number, outline: Outline): StrokedLines[] {
  const { Geometry, StrokeStyle, VectorPath } = world.components;
  const align = StrokeStyle.align[eid] ?? StrokeAlign.CENTER;
  const path = Geometry[eid] === GeometryKind.PATH ? VectorPath[eid] : undefined;
  if (!path || align === StrokeAlign.CENTER || !resolveEntityPath(world, eid, path).open) {
    return [{ outline, align }];
  }
  const lines = buildShapeOutline(world, eid) ?? [];
  if (lines.every(isLoop)) return [{ outline, align }];
  // Trimming takes all lines for one, which can't be parted.
  if (!lines.some(isLoop) || trimWindowOf(world, eid)) return [{ outline, align: StrokeAlign.CENTER }];
  const only = (takes: (line: SegmentSubpath) => boolean): Outline => {
    const traced = new Path2D();
    traceSegmentSubpaths(traced, lines.filter(takes));
    return { path: traced, rule: outline.rule };
  };
  const isOpen = (line: SegmentSubpath) => !isLoop(line);
  return [
    { outline: only(isLoop), align, takes: isLoop },
    { outline: only(isOpen), align: StrokeAlign.CENTER, takes: isOpen },
  ];
}

/** Draws the layer's strokes, the first one lowest. */
export function drawStrokes(world: EditorWorld, eid: number): void {
  const { Cache, Hidden } = world.components;
  const strokes = Cache.strokes[eid];
  const outline = strokes?.length ? outlineOf(world, eid) : null;
  if (!outline || strokes.every((stroke) => hasComponent(world, stroke, Hidden))) return;
  const hasOwnSides = strokeSidesOf(world, eid)?.some((side) => side > 0);
  // The context would ignore a width of nothing and draw with the one it has.
  if (!hasOwnSides && strokeWidthOf(world, eid) === 0) return;
  for (const lines of partStrokedLines(world, eid, outline)) strokeLines(world, eid, strokes, lines);
}

/**
 * Over what a layer's gradients go along one side. A straight line has no extent to the other one, where nothing at all
 * would be seen of it: there they go over its thickness.
 */
const gradientReach = (size: number, lineWidth: number) =>
  size > 0 ? { from: 0, size } : { from: -lineWidth / 2, size: lineWidth };

/** How fine a copy of an outline tells whether some of it lies over itself. */
const COVER_SIDE = 96;
const coveredTwice = new WeakMap<Path2D, boolean>();

/** Whether an outline that is filled whole has places that lie within it more than once. */
function coversItself({ path, rule }: Outline, width: number, height: number): boolean {
  if (rule !== "nonzero") return false;
  let known = coveredTwice.get(path);
  if (known === undefined) {
    const sample = coverCanvas(0, COVER_SIDE, COVER_SIDE)!;
    const room = 0.1 * Math.max(width, height, 1);
    sample.scale(COVER_SIDE / (width + 2 * room), COVER_SIDE / (height + 2 * room));
    sample.translate(room, room);
    sample.fill(path, "nonzero");
    sample.globalCompositeOperation = "destination-out";
    sample.fill(path, "evenodd");
    const { data } = sample.getImageData(0, 0, COVER_SIDE, COVER_SIDE);
    known = data.some((value, at) => at % 4 === 3 && value > 200);
    coveredTwice.set(path, known);
  }
  return known;
}

const coverCanvas = createScratches({ willReadFrequently: true });
const outsideCanvas = createScratches();

/**
 * A canvas for strokes outside of a shape that lies over itself. A clip would take those places for outside; what the shape
 * fills is taken out of the strokes instead.
 */
function outsideLayer(world: EditorWorld, eid: number, { outline, align }: StrokedLines): DrawContext | null {
  const { Computed, Geometry } = world.components;
  if (align !== StrokeAlign.OUTSIDE || Geometry[eid] !== GeometryKind.PATH) return null;
  if (!coversItself(outline, Computed.width[eid] ?? 0, Computed.height[eid] ?? 0)) return null;
  const target = world.ctx!;
  const own = outsideCanvas(0, target.canvas.width, target.canvas.height);
  own?.setTransform(target.getTransform());
  return own;
}

function layOutsideDown(target: DrawContext, own: DrawContext, { outline }: StrokedLines): void {
  own.globalCompositeOperation = "destination-out";
  own.fillStyle = "#000000";
  own.fill(outline.path, outline.rule);
  own.globalCompositeOperation = "source-over";
  const space = target.getTransform();
  target.resetTransform();
  target.drawImage(own.canvas, 0, 0);
  target.setTransform(space);
  own.resetTransform();
  own.clearRect(0, 0, own.canvas.width, own.canvas.height);
  own.setTransform(space);
}

function strokeLines(world: EditorWorld, eid: number, strokes: readonly number[], lines: StrokedLines): void {
  const { Computed, Hidden } = world.components;
  const ctx = world.ctx!;
  const outside = outsideLayer(world, eid, lines);
  const pen = outside ?? ctx;
  const across = gradientReach(Computed.width[eid] ?? 0, strokeWidthOf(world, eid));
  const down = gradientReach(Computed.height[eid] ?? 0, strokeWidthOf(world, eid));
  ctx.save();
  try {
    applyLineStyle(pen, world, eid, strokeWidthOf(world, eid));
    const geometry = buildStrokeGeometry(world, pen, eid, lines, outside !== null);
    for (const stroke of strokes) {
      if (hasComponent(world, stroke, Hidden)) continue;
      const alpha = ctx.globalAlpha;
      const operation = ctx.globalCompositeOperation;
      const opacity = Computed.opacity[stroke] ?? 1;
      const blendMode = blendModeOf(world, stroke);
      if (opacity !== 1) ctx.globalAlpha = alpha * opacity;
      if (blendMode) ctx.globalCompositeOperation = BLEND_OPERATIONS[blendMode];
      const style = paintStyle(world, stroke, pen, across.size, down.size, across.from, down.from);
      strokeGeometry(pen, geometry, style, Computed.dashOffset[eid] ?? 0);
      if (outside) layOutsideDown(ctx, outside, lines);
      if (opacity !== 1) ctx.globalAlpha = alpha;
      if (blendMode) ctx.globalCompositeOperation = operation;
    }
  } finally {
    ctx.restore();
  }
}

function strokeGeometry(
  ctx: DrawContext,
  { path, ring, pieces }: StrokeGeometry,
  style: string | CanvasGradient | CanvasPattern,
  dashOffset: number,
): void {
  if (ring) {
    ctx.fillStyle = style;
    ctx.fill("evenodd");
    return;
  }
  ctx.strokeStyle = style;
  if (path) ctx.stroke(path);
  else if (!pieces) ctx.stroke();
  else {
    for (const { seg, width, dash } of pieces) {
      ctx.beginPath();
      if (seg.kind === "line") {
        ctx.moveTo(seg.x0, seg.y0);
        ctx.lineTo(seg.x1, seg.y1);
      } else {
        ctx.ellipse(seg.cx, seg.cy, seg.rx, seg.ry, 0, seg.a0, seg.a1);
      }
      ctx.lineWidth = width;
      ctx.setLineDash(dash);
      ctx.lineDashOffset = dashOffset;
      ctx.stroke();
    }
  }
}

function buildStrokeGeometry(
  world: EditorWorld,
  ctx: DrawContext,
  eid: number,
  { outline, align, takes }: StrokedLines,
  hasOwnCanvas: boolean,
): StrokeGeometry {
  const { Computed, Geometry } = world.components;
  const kind = Geometry[eid];
  const width = Computed.width[eid] ?? 0;
  const height = Computed.height[eid] ?? 0;
  const lineWidth = strokeWidthOf(world, eid);
  const dash = dashPatternOf(world, eid);
  const trim = trimWindowOf(world, eid);
  const dashOffset = Computed.dashOffset[eid] ?? 0;
  const sides = strokeSidesOf(world, eid);

  if (kind === GeometryKind.PATH) {
    if (align !== StrokeAlign.CENTER) {
      if (!hasOwnCanvas) clipToStrokeSide(ctx, outline, align, width, height, lineWidth);
      // Only the half on the chosen side is left.
      ctx.lineWidth = lineWidth * 2;
    }
    if (!trim && !dash) return { path: outline.path };
    tracePartialOutline(world, ctx, eid, 0, trim, dash, takes);
    return {};
  }

  if (trim && !sides) {
    tracePartialOutline(world, ctx, eid, insetOf(align, lineWidth), trim, dash);
    return {};
  }

  const radii = kind === GeometryKind.RECT ? cornerRadiiOf(world, eid) : ([0, 0, 0, 0] as Corners);
  const smoothing = kind === GeometryKind.RECT ? cornerSmoothingOf(world, eid) : 0;
  if (sides) {
    const widths = sides as unknown as Sides;
    if (dash) return { pieces: dashedSideBorders(width, height, radii, widths, align, dash) };
    const { outer, inner } = strokeBorderBoxes(width, height, radii, widths, align);
    ctx.beginPath();
    traceRoundedBox(ctx, outer, smoothing);
    if (inner) traceRoundedBox(ctx, inner, smoothing);
    return { ring: true };
  }
  if (align === StrokeAlign.CENTER && !dash) return { path: outline.path };

  const inset = insetOf(align, lineWidth);
  ctx.beginPath();
  if (kind === GeometryKind.ELLIPSE) {
    const cx = width / 2;
    const cy = height / 2;
    const rx = Math.max(0, cx - inset);
    const ry = Math.max(0, cy - inset);
    if (dash) applyFittedDash(ctx, { kind: "ellipse", cx, cy, rx, ry }, dash, dashOffset);
    else {
      ctx.ellipse(cx, cy, rx, ry, 0, 0, 2 * Math.PI);
      ctx.closePath();
    }
  } else {
    const box = insetRoundedBox(width, height, radii, inset);
    if (dash) applyFittedDash(ctx, { kind: "box", box, smoothing }, dash, dashOffset);
    else traceRoundedBox(ctx, box, smoothing);
  }
  return {};
}

function insetOf(align: number, lineWidth: number): number {
  if (align === StrokeAlign.CENTER) return 0;
  return align === StrokeAlign.INSIDE ? lineWidth / 2 : -lineWidth / 2;
}

function applyFittedDash(
  ctx: DrawContext,
  shape: Parameters<typeof traceDashedShapeOutline>[1],
  pattern: readonly number[],
  dashOffset: number,
): void {
  const { dash, offset } = traceDashedShapeOutline(ctx, shape, pattern);
  ctx.setLineDash(dash);
  ctx.lineDashOffset = offset + dashOffset;
}

function clipToStrokeSide(
  ctx: DrawContext,
  outline: Outline,
  align: number,
  width: number,
  height: number,
  lineWidth: number,
): void {
  if (align === StrokeAlign.INSIDE) {
    ctx.clip(outline.path, outline.rule);
    return;
  }
  // As far as the tip of a pointed corner.
  const reach = lineWidth * Math.max(2, ctx.miterLimit) + 2;
  const outside = new Path2D(outline.path);
  outside.rect(-reach, -reach, width + 2 * reach, height + 2 * reach);
  ctx.clip(outside, "evenodd");
}

/** What trimming and dashes leave of the outline. */
function tracePartialOutline(
  world: EditorWorld,
  ctx: DrawContext,
  eid: number,
  inset: number,
  trim: TrimWindow | null,
  dash: readonly number[] | null,
  takes: (line: SegmentSubpath) => boolean = () => true,
): void {
  const { Computed, PathStart, PathTrim } = world.components;
  const dashOffset = Computed.dashOffset[eid] ?? 0;
  const stroked = buildShapeOutline(world, eid, inset) ?? [];
  const chosenOn = inset && PathStart[eid] ? buildShapeOutline(world, eid) : null;
  const own = chosenOn ?? stroked;
  const outline = startOutlineAt(stroked, startOn(world, eid, own), own).filter(takes);
  // Each subpath may be trimmed by itself instead of all as one line.
  const lines = trim && PathTrim.mode[eid] === 1 ? outline.map((subpath) => [subpath]) : [outline];
  ctx.beginPath();
  for (const line of lines) traceSegmentSubpaths(ctx, trimAndDashPath(line, trim, dash, dashOffset));
}
