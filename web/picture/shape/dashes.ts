/*
 * Fits a dash pattern to the outline of an ellipse or rounded box, so that the pattern is worked
 * out for each side and corner instead of running on blindly. An outline is first cut into lines,
 * arcs and command lists, each piece is measured, and dashRunsForLength turns each length into
 * dashes and gaps. From there two routes part: a whole outline is traced as one path with one dash
 * list and an offset, while a border with differing sides becomes separate pieces, each with its
 * own width and dash. On the first route the path and the list of lengths must keep the same piece
 * order.
 */
import type { StrokeAlign } from "@document/world/core";
import { dashRunsForLength } from "@document/world/geometry";
import {
  boxOutlinePieces,
  type Corners,
  fitCornerRadii,
  type OutlinePiece,
  type PathTarget,
  type RoundedBox,
  type Sides,
  smoothedBoxOutlinePieces,
  strokeSideExtents,
  tracePathCommands,
} from "./rounded-box";

export type DashedShape =
  | { kind: "ellipse"; cx: number; cy: number; rx: number; ry: number }
  | { kind: "box"; box: RoundedBox; smoothing: number };

/** A line dash for the canvas; the layer's own dash offset is added to `offset`. */
export interface DashAlignment {
  dash: number[];
  offset: number;
}

/** One side or corner of a border, to be stroked alone. */
export interface SideBorderPiece {
  width: number;
  seg: Exclude<OutlinePiece, { kind: "cmds" }>;
  /**
   * Starts at the beginning of `seg`, so no offset goes with it.
   */
  dash: number[];
}

const QUARTER = Math.PI / 2;

function ellipseArcLength(rx: number, ry: number, a0: number, a1: number): number {
  // On a circle the speed is constant, so radius times angle is exact.
  if (rx === ry) return Math.abs(a1 - a0) * rx;
  // Simpson's rule over the speed; an arc here is a quarter turn.
  const steps = 32;
  const step = (a1 - a0) / steps;
  let sum = 0;
  for (let i = 0; i <= steps; i++) {
    const angle = a0 + i * step;
    // The weights run 1, 4, 2, 4, …, 4, 1, which needs an even number of steps.
    const weight = i === 0 || i === steps ? 1 : i % 2 ? 4 : 2;
    sum += weight * Math.hypot(rx * Math.sin(angle), ry * Math.cos(angle));
  }
  return (Math.abs(step) * sum) / 3;
}

function outlinePieceLength(piece: OutlinePiece): number {
  if (piece.kind === "line") return Math.hypot(piece.x1 - piece.x0, piece.y1 - piece.y0);
  if (piece.kind === "arc") return ellipseArcLength(piece.rx, piece.ry, piece.a0, piece.a1);
  return piece.len;
}

/** Clockwise from the right. */
function ellipseOutlinePieces(cx: number, cy: number, rx: number, ry: number): OutlinePiece[] {
  // Written as a negation so that NaN is turned away too; the caller then traces nothing.
  if (!(rx > 0 && ry > 0)) return [];
  return [0, 1, 2, 3].map((i) => ({ kind: "arc", cx, cy, rx, ry, a0: i * QUARTER, a1: (i + 1) * QUARTER }));
}

function shapePieces(shape: DashedShape): OutlinePiece[] {
  if (shape.kind === "ellipse") return ellipseOutlinePieces(shape.cx, shape.cy, shape.rx, shape.ry);
  // Without a rounded corner there is nothing to smooth, so the plain pieces do.
  return shape.smoothing > 0 && shape.box.corners.some(({ rx }) => rx > 0)
    ? smoothedBoxOutlinePieces(shape.box, shape.smoothing)
    : boxOutlinePieces(shape.box);
}

/** Traces the outline and fits the pattern to each of its sides and corners. */
export function traceDashedShapeOutline(
  context: PathTarget,
  shape: DashedShape,
  pattern: readonly number[],
): DashAlignment {
  const pieces = shapePieces(shape);
  if (!pieces.length) return { dash: [], offset: 0 };
  const lengths = pieces.map(outlinePieceLength);
  const [first, ...others] = pieces;
  // Draws a piece from wherever the path stands, so each one has to start where the one before it
  // ended.
  const trace = (piece: OutlinePiece) => {
    if (piece.kind === "line") context.lineTo(piece.x1, piece.y1);
    else if (piece.kind === "arc")
      context.ellipse(piece.cx, piece.cy, piece.rx, piece.ry, 0, piece.a0, piece.a1);
    else tracePathCommands(context, piece.cmds);
  };

  let startOffset = 0;
  if (first.kind === "line") {
    // Begins in the middle of the top side, so that the seam of the pattern never falls on a corner.
    const middleX = (first.x0 + first.x1) / 2;
    const middleY = (first.y0 + first.y1) / 2;
    context.moveTo(middleX, middleY);
    context.lineTo(first.x1, first.y1);
    others.forEach(trace);
    context.lineTo(first.x0, first.y0);
    context.lineTo(middleX, middleY);
    // The path starts half a side into the first piece, while the lengths count from that piece's
    // beginning: a top side of 100 gives 50.
    startOffset = lengths[0] / 2;
  } else {
    if (first.kind === "arc")
      context.moveTo(first.cx + first.rx * Math.cos(first.a0), first.cy + first.ry * Math.sin(first.a0));
    else {
      // Smoothed corners that take up the whole top side: the outline ends where it begins.
      const end = pieces.at(-1)?.kind === "cmds" ? (pieces.at(-1) as typeof first).cmds.at(-1) : undefined;
      if (end && end.op !== "Z") context.moveTo(end.x, end.y);
    }
    pieces.forEach(trace);
  }
  context.closePath();
  return alignDashToOutline(lengths, pattern, startOffset);
}

/**
 * Joins the runs of the pieces into one cyclic dash list and works out where in it the path
 * begins. If two sides of 10 were each fitted as 3, 4, 3, the joined runs are 3, 4, 6, 4, 3;
 * closing the seam gives 6, 4, 6, 4 with `offset` at -3. A path starting at 5 then gets the dash
 * offset 5 + 3 = 8, which is 2 into the first gap, just as 5 is on the side itself.
 */
export function alignDashToOutline(
  lengths: readonly number[],
  pattern: readonly number[],
  startOffset: number,
): DashAlignment {
  const runs: { dash: boolean; length: number }[] = [];
  for (const length of lengths) {
    const fitted = dashRunsForLength(length, pattern);
    for (let i = fitted.length - 1; i >= 0; i--) {
      const dash = i % 2 === 0;
      const last = runs.at(-1);
      // Runs of the same kind merge across a piece boundary, so a dash can go round a corner
      // unbroken and the list keeps alternating.
      if (last?.dash === dash) last.length += fitted[i];
      else runs.push({ dash, length: fitted[i] });
    }
  }
  if (!runs.length) return { dash: [], offset: 0 };

  let offset = 0;
  // The outline is closed, so a last run of the same kind as the first is one with it; the pattern
  // then begins that much before the outline does.
  if (runs.length > 1 && runs[0].dash === runs[runs.length - 1].dash) {
    const { length } = runs.pop()!;
    runs[0].length += length;
    offset = -length;
  }
  // A canvas dash list has to begin with a dash, so a leading gap moves to the end and the
  // pattern's start moves forward past it.
  if (!runs[0].dash) {
    const gap = runs.shift()!;
    runs.push(gap);
    offset += gap.length;
  }
  const total = runs.reduce((sum, { length }) => sum + length, 0);
  return {
    dash: runs.map(({ length }) => length),
    offset: (((startOffset - offset) % total) + total) % total,
  };
}

/** The line dash of a piece that is stroked alone. The canvas doubles odd lists, hence the empty gap. */
function sideDashPattern(length: number, pattern: readonly number[]): number[] {
  const runs = dashRunsForLength(length, pattern);
  return runs.length % 2 ? [...runs, 0] : runs;
}

/**
 * Lays each side and corner along the middle of its own stroke, clockwise. Sides without a usable
 * width are left out, and so are pieces for which no dashes result.
 */
export function dashedSideBorders(
  width: number,
  height: number,
  radii: Corners,
  sides: Sides,
  align: StrokeAlign,
  pattern: readonly number[],
): SideBorderPiece[] {
  const [top, right, bottom, left] = sides.map((side) => {
    const stroke = Number.isFinite(side) && side > 0 ? side : 0;
    const extents = strokeSideExtents(stroke, align);
    // `inset` is how far the stroke's middle lies inside the box edge: reaching 10 in and 0 out
    // gives 5, 5 and 5 gives 0, and 0 in and 10 out gives -5.
    return { width: stroke, out: extents.out, inset: (extents.in - extents.out) / 2 };
  });
  const corners = radii.map((radius) => ({ rx: Math.max(0, radius), ry: Math.max(0, radius) }));
  const box = fitCornerRadii({ x: 0, y: 0, w: width, h: height, corners: corners as RoundedBox["corners"] });
  const [tl, tr, br, bl] = box.corners.map(({ rx }) => rx);

  const pieces: SideBorderPiece[] = [];
  const add = (stroke: number, seg: SideBorderPiece["seg"]) => {
    const dash = sideDashPattern(outlinePieceLength(seg), pattern);
    if (dash.length) pieces.push({ width: stroke, seg, dash });
  };
  const line = (stroke: number, x0: number, y0: number, x1: number, y1: number) => {
    if (stroke > 0) add(stroke, { kind: "line", x0, y0, x1, y1 });
  };
  // A side stops where a rounded corner begins; at a square one it runs on through the outer part
  // of the neighbouring stroke, so that the corner is filled. On a width of 100, a radius of 12
  // ends the top side at 88, and a square corner beside a stroke reaching 4 out ends it at 104.
  const fromStart = (radius: number, beyond: number) => (radius > 0 ? radius : 0 - beyond);
  const fromEnd = (length: number, radius: number, beyond: number) => length - fromStart(radius, beyond);

  line(top.width, fromStart(tl, left.out), top.inset, fromEnd(width, tr, right.out), top.inset);
  const rightX = width - right.inset;
  line(right.width, rightX, fromStart(tr, top.out), rightX, fromEnd(height, br, bottom.out));
  const bottomY = height - bottom.inset;
  line(bottom.width, fromEnd(width, br, right.out), bottomY, fromStart(bl, left.out), bottomY);
  line(left.width, left.inset, fromEnd(height, bl, bottom.out), left.inset, fromStart(tl, top.out));

  const corner = (
    radius: number,
    across: typeof top,
    along: typeof top,
    cx: number,
    cy: number,
    a0: number,
  ) => {
    // A corner needs a stroke on both of its sides.
    if (!(radius > 0 && across.width > 0 && along.width > 0)) return;
    // Each radius shrinks by the inset of the side it meets, so the arc's ends land on the two
    // side lines: radius 12 with insets 2 and 3 gives 10 by 9. Insets as large as the radius leave
    // no arc.
    const rx = radius - across.inset;
    const ry = radius - along.inset;
    if (rx > 0 && ry > 0)
      add(Math.min(across.width, along.width), { kind: "arc", cx, cy, rx, ry, a0, a1: a0 + QUARTER });
  };
  // Canvas angles grow clockwise from the right, so the quarter turns start at the top, right,
  // bottom and left in that order.
  corner(tr, right, top, width - tr, tr, -QUARTER);
  corner(br, right, bottom, width - br, height - br, 0);
  corner(bl, left, bottom, bl, height - bl, QUARTER);
  corner(tl, left, top, tl, tl, Math.PI);
  return pieces;
}
