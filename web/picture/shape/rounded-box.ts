/*
 * Works out boxes with rounded corners and turns them into outlines, either as calls on a drawing
 * target or as separate pieces that can be measured. Plain corners are quarter ellipses drawn
 * directly. Smoothed corners first pass through budgets and figures to become a list of commands,
 * placed at the origin, which is then traced or cut into pieces. Stroke boxes are derived from a
 * box by widening or narrowing it side by side, after which their radii are fitted again. Outlines
 * run clockwise on a screen whose y axis points down.
 */
import { StrokeAlign } from "@document/world/core";

export interface CornerRadii {
  rx: number;
  ry: number;
}
/** Corners run clockwise from the top left; one with a radius of 0 is square. */
export interface RoundedBox {
  x: number;
  y: number;
  w: number;
  h: number;
  corners: [CornerRadii, CornerRadii, CornerRadii, CornerRadii];
}
/** Values for the top left, top right, bottom right and bottom left corner. */
export type Corners = readonly [number, number, number, number];
/** Values for the top, right, bottom and left side. */
export type Sides = readonly [number, number, number, number];

/**
 * Apart from "Z", a command carries the point where it ends, also for arcs, so a reader can follow
 * the pen without trigonometry. The starting point is wherever the previous command ended.
 */
export type PathCommand =
  | { op: "M" | "L"; x: number; y: number }
  | { op: "C"; x1: number; y1: number; x2: number; y2: number; x: number; y: number }
  | { op: "A"; cx: number; cy: number; r: number; a0: number; a1: number; x: number; y: number }
  | { op: "Z" };

/**
 * Lengths of one smoothed corner. It takes `p` of each side; each transition curve has its controls at `a` and
 * `a + b` and its end at `a + b + c` along the side and `d` across it; between them an arc of radius `r`
 * advances by `arc` along both axes.
 */
export interface CornerFigures {
  /**
   * For a radius of 20, smoothing 0.6 and enough budget: p = 32, a ≈ 11.2, b ≈ 5.6, c ≈ 4.28, d ≈
   * 2.18 and arc ≈ 8.74. The sum a + b + c + arc + d gives p again.
   */
  p: number;
  a: number;
  b: number;
  c: number;
  d: number;
  r: number;
  arc: number;
}

export type OutlinePiece =
  | { kind: "line"; x0: number; y0: number; x1: number; y1: number }
  | { kind: "arc"; cx: number; cy: number; rx: number; ry: number; a0: number; a1: number }
  | { kind: "cmds"; cmds: PathCommand[]; len: number };

/** The part of the 2D canvas that tracing calls; `PathBuilder` offers it too. */
export interface PathTarget {
  translate(dx: number, dy: number): void;
  moveTo(x: number, y: number): void;
  lineTo(x: number, y: number): void;
  bezierCurveTo(c1x: number, c1y: number, c2x: number, c2y: number, x: number, y: number): void;
  ellipse(cx: number, cy: number, rx: number, ry: number, rotation: number, a0: number, a1: number): void;
  arc(cx: number, cy: number, r: number, a0: number, a1: number): void;
  closePath(): void;
}

export type CornerName = "topLeft" | "topRight" | "bottomRight" | "bottomLeft";
/**
 * The same order as in `Corners` and `RoundedBox`; code here destructures by position and relies
 * on it.
 */
const CORNER_NAMES: readonly CornerName[] = ["topLeft", "topRight", "bottomRight", "bottomLeft"];

const EPSILON = 1e-9;
const QUARTER = Math.PI / 2;

/** How much of its sides each corner may use; the largest radius takes its share first. */
export function distributeCornerBudgets(
  width: number,
  height: number,
  radii: Record<CornerName, number>,
): Record<CornerName, { radius: number; budget: number }> {
  // A budget of -1 marks a corner whose share is not settled yet.
  const corners = CORNER_NAMES.map((name) => ({ radius: radii[name], budget: -1 }));
  // Corners 0-1 and 2-3 share a horizontal side, 1-2 and 3-0 a vertical one.
  const neighbours = [
    [1, 3],
    [0, 2],
    [3, 1],
    [2, 0],
  ];
  // Sorts indices rather than corners, since `neighbours` refers to positions.
  const order = [0, 1, 2, 3].sort((a, b) => corners[b].radius - corners[a].radius);
  for (const index of order) {
    const corner = corners[index];
    // The position in the pair picks the side: 0 is the neighbour along the width, 1 the one along
    // the height.
    const limits = neighbours[index].map((other, vertical) => {
      const side = vertical ? height : width;
      const neighbour = corners[other];
      // Two square corners need nothing, and the ratio below would be 0 / 0.
      if (corner.radius === 0 && neighbour.radius === 0) return 0;
      // A settled neighbour leaves the rest of the side. Otherwise the side is split by radius: 30
      // next to 10 on a side of 100 gets 75. Either way the two budgets on a side never exceed it.
      if (neighbour.budget >= 0) return side - neighbour.budget;
      return (corner.radius / (corner.radius + neighbour.radius)) * side;
    });
    // A corner is symmetric, so the tighter of its two sides decides.
    corner.budget = Math.min(...limits);
    corner.radius = Math.min(corner.radius, corner.budget);
  }
  const [topLeft, topRight, bottomRight, bottomLeft] = corners;
  return { topLeft, topRight, bottomRight, bottomLeft };
}

/** Smoothing gives way where the budget does not hold the longer transition. */
export function cornerFiguresFor(radius: number, smoothing: number, budget: number): CornerFigures {
  // The radius must be above 0. A corner needs (1 + s) × radius of each side, so a radius of 20
  // with a budget of 25 can have at most s = 0.25. When the budget equals the radius, s is 0 and
  // the corner is a plain quarter circle.
  const s = Math.min(smoothing, Math.max(0, budget / radius - 1));
  const p = Math.min((1 + smoothing) * radius, budget);
  // The middle arc keeps what smoothing leaves of the quarter turn.
  const arc = Math.sin((QUARTER * (1 - s)) / 2) * radius * Math.SQRT2;
  // Angle by which each of the two transition curves turns; with the arc between them they make up
  // the quarter turn.
  const turn = (QUARTER * s) / 2;
  const c = radius * Math.tan(turn / 2) * Math.cos(turn);
  const d = c * Math.tan(turn);
  // What remains of `p` is split 2 : 1 between `a` and `b`, which places the two controls on the
  // straight side.
  const b = (p - arc - c - d) / 3;
  return { p, a: 2 * b, b, c, d, r: radius, arc };
}

const SQUARE_CORNER: CornerFigures = { p: 0, a: 0, b: 0, c: 0, d: 0, r: 0, arc: 0 };

/** The arc that runs clockwise on screen and bulges outward. */
function arcCommand(x0: number, y0: number, dx: number, dy: number, r: number): PathCommand {
  // The chord must not be 0, since the centre is found by dividing by it; the caller leaves out
  // such arcs.
  const chord = Math.hypot(dx, dy);
  // Distance from the middle of the chord to the centre. Rounding could push the difference just
  // below 0, hence the floor.
  const height = Math.sqrt(Math.max(0, r * r - (chord * chord) / 4));
  // (-dy, dx) points to the right of the direction of travel on screen, which is the inner side of
  // a clockwise outline.
  const cx = x0 + dx / 2 - (dy / chord) * height;
  const cy = y0 + dy / 2 + (dx / chord) * height;
  const a0 = Math.atan2(y0 - cy, x0 - cx);
  let a1 = Math.atan2(y0 + dy - cy, x0 + dx - cx);
  // `atan2` jumps at half a turn. A top left arc from π that ends at -π/2 becomes π to 3π/2, so
  // the sweep stays a forward quarter.
  if (a1 < a0) a1 += 2 * Math.PI;
  return { op: "A", cx, cy, r, a0, a1, x: x0 + dx, y: y0 + dy };
}

/**
 * Builds the outline with its top left at the origin, starting where the top right corner begins.
 * The pen (x, y) is shared by the inner helpers, so they have to be called in the order of the
 * outline.
 */
export function smoothedRoundedRectCommands(
  width: number,
  height: number,
  radii: Corners,
  smoothing: number,
): PathCommand[] {
  const s = Math.min(Math.max(smoothing, 0), 1);
  const [topLeft, topRight, bottomRight, bottomLeft] = radii.map((radius) => Math.max(0, radius));
  const budgets = distributeCornerBudgets(width, height, { topLeft, topRight, bottomRight, bottomLeft });
  const [tl, tr, br, bl] = CORNER_NAMES.map((name) => {
    const { radius, budget } = budgets[name];
    // `cornerFiguresFor` divides by the radius, so square corners take fixed figures instead.
    return radius > 0 ? cornerFiguresFor(radius, s, budget) : SQUARE_CORNER;
  });

  const commands: PathCommand[] = [];
  let x = width - tr.p;
  let y = 0;
  const lineTo = (toX: number, toY: number) => {
    x = toX;
    y = toY;
    commands.push({ op: "L", x, y });
  };
  /** One corner, told by the direction (ux, uy) in which the outline arrives and (vx, vy) in which it leaves. */
  const corner = (
    { p, a, b, c, d, r, arc }: CornerFigures,
    ux: number,
    uy: number,
    vx: number,
    vy: number,
  ) => {
    // The line before has already reached the corner point, so a square corner needs no command.
    if (!p) return;
    const curve = (offsets: [along: number, across: number][]) => {
      // All three points are measured from the pen as it stood before this curve; it moves only
      // afterwards.
      const [[x1, y1], [x2, y2], [endX, endY]] = offsets.map(([u, v]) => [
        x + ux * u + vx * v,
        y + uy * u + vy * v,
      ]);
      x = endX;
      y = endY;
      commands.push({ op: "C", x1, y1, x2, y2, x, y });
    };
    // Both controls lie on the incoming side, so the curve leaves it without a kink.
    curve([
      [a, 0],
      [a + b, 0],
      [a + b + c, d],
    ]);
    const dx = (ux + vx) * arc;
    const dy = (uy + vy) * arc;
    // With full smoothing the two curves meet and the arc has no length; `arcCommand` could not
    // find a centre for it.
    if (Math.hypot(dx, dy) >= EPSILON) {
      commands.push(arcCommand(x, y, dx, dy, r));
      x += dx;
      y += dy;
    }
    // The first curve mirrored, with along and across swapped, so that it ends on the outgoing
    // side.
    curve([
      [d, c],
      [d, b + c],
      [d, a + b + c],
    ]);
  };

  commands.push({ op: "M", x, y });
  corner(tr, 1, 0, 0, 1);
  lineTo(width, height - br.p);
  corner(br, 0, 1, -1, 0);
  lineTo(bl.p, height);
  corner(bl, -1, 0, 0, -1);
  lineTo(0, tl.p);
  corner(tl, 0, -1, 1, 0);
  // Closing draws the top side, from the end of the top left corner back to the start.
  commands.push({ op: "Z" });
  return commands;
}

export function tracePathCommands(target: PathTarget, commands: readonly PathCommand[]): void {
  for (const command of commands) {
    if (command.op === "M") target.moveTo(command.x, command.y);
    else if (command.op === "L") target.lineTo(command.x, command.y);
    else if (command.op === "C")
      target.bezierCurveTo(command.x1, command.y1, command.x2, command.y2, command.x, command.y);
    else if (command.op === "A") target.arc(command.cx, command.cy, command.r, command.a0, command.a1);
    else target.closePath();
  }
}

/**
 * A corner with only one radius above 0 counts as square, since its ellipse would be flat.
 */
const isRound = ({ rx, ry }: CornerRadii) => rx > 0 && ry > 0;
/**
 * Smoothing works with one radius per corner, so an elliptical one is averaged: 4 and 2 become 3.
 */
const meanRadii = ({ corners }: RoundedBox) =>
  corners.map(({ rx, ry }) => (rx + ry) / 2) as unknown as Corners;

/** One closed outline, clockwise from the top side. */
export function traceRoundedBox(target: PathTarget, box: RoundedBox, smoothing = 0): void {
  const { x, y, w, h, corners } = box;
  if (smoothing > 0 && corners.some(({ rx, ry }) => rx > 0 || ry > 0)) {
    // The commands start at the origin, so the target is shifted for them. The opposite shift
    // afterwards restores it, which every user of `PathTarget` can rely on without saving state.
    target.translate(x, y);
    tracePathCommands(target, smoothedRoundedRectCommands(w, h, meanRadii(box), smoothing));
    target.translate(-x, -y);
    return;
  }
  const [tl, tr, br, bl] = corners;
  const turn = (
    corner: CornerRadii,
    cx: number,
    cy: number,
    cornerX: number,
    cornerY: number,
    a0: number,
  ) => {
    // The angle 0 points right and grows clockwise on screen, so the quarter starts exactly where
    // the line before it ended.
    if (isRound(corner)) target.ellipse(cx, cy, corner.rx, corner.ry, 0, a0, a0 + QUARTER);
    else target.lineTo(cornerX, cornerY);
  };
  target.moveTo(x + tl.rx, y);
  target.lineTo(x + w - tr.rx, y);
  turn(tr, x + w - tr.rx, y + tr.ry, x + w, y, -QUARTER);
  target.lineTo(x + w, y + h - br.ry);
  turn(br, x + w - br.rx, y + h - br.ry, x + w, y + h, 0);
  target.lineTo(x + bl.rx, y + h);
  turn(bl, x + bl.rx, y + h - bl.ry, x, y + h, QUARTER);
  target.lineTo(x, y + tl.ry);
  turn(tl, x + tl.rx, y + tl.ry, x, y, Math.PI);
  target.closePath();
}

/** Shrinks all radii by one factor until every side holds the two on it. */
export function fitCornerRadii(box: RoundedBox): RoundedBox {
  const [tl, tr, br, bl] = box.corners;
  let factor = 1;
  // Horizontal sides compare `rx`, vertical ones `ry`. The tightest side sets the factor for all
  // corners, which keeps their proportions.
  for (const [side, used] of [
    [box.w, tl.rx + tr.rx],
    [box.w, bl.rx + br.rx],
    [box.h, tl.ry + bl.ry],
    [box.h, tr.ry + br.ry],
  ]) {
    if (used > side) factor = Math.min(factor, Math.max(0, side) / used);
  }
  // A box that fits is returned as it is, not copied.
  if (factor === 1) return box;
  const shrink = ({ rx, ry }: CornerRadii): CornerRadii => ({ rx: rx * factor, ry: ry * factor });
  return { ...box, corners: [shrink(tl), shrink(tr), shrink(br), shrink(bl)] };
}

/** How far a side's stroke reaches into the box and beyond it. */
export function strokeSideExtents(width: number, align: StrokeAlign): { in: number; out: number } {
  if (align === StrokeAlign.INSIDE) return { in: width, out: 0 };
  if (align === StrokeAlign.OUTSIDE) return { in: 0, out: width };
  return { in: width / 2, out: width / 2 };
}

/** The two boxes between which a stroke lies whose sides differ; without an inner one it fills the outer one. */
export function strokeBorderBoxes(
  width: number,
  height: number,
  radii: Corners,
  sides: Sides,
  align: StrokeAlign,
): { outer: RoundedBox; inner: RoundedBox | null } {
  // A missing or NaN width counts as 0, and so does a negative one.
  const [top, right, bottom, left] = sides.map((side) => strokeSideExtents(Math.max(0, side || 0), align));
  const [tl, tr, br, bl] = radii.map((radius) => Math.max(0, radius));

  const grown = (radius: number, a: { out: number }, b: { out: number }): CornerRadii => {
    // The smaller of the two widths is added, which keeps the outer corner circular even where its
    // sides differ. Square corners stay square.
    const r = radius > 0 ? radius + Math.min(a.out, b.out) : 0;
    return { rx: r, ry: r };
  };
  const outer = fitCornerRadii({
    // Never -0, which a comparison of boxes would tell apart.
    x: 0 - left.out,
    y: 0 - top.out,
    w: width + left.out + right.out,
    h: height + top.out + bottom.out,
    corners: [grown(tl, left, top), grown(tr, right, top), grown(br, right, bottom), grown(bl, left, bottom)],
  });

  const w = width - left.in - right.in;
  const h = height - top.in - bottom.in;
  // Written as a negation so that NaN also ends here.
  if (!(w > 0 && h > 0)) return { outer, inner: null };
  // Each axis shrinks by its own side, so the corner may become elliptical: a radius of 20 between
  // a right side of 8 and a top of 4 gives rx 12 and ry 16.
  const shrunk = (radius: number, across: { in: number }, along: { in: number }): CornerRadii => ({
    rx: Math.max(0, radius - across.in),
    ry: Math.max(0, radius - along.in),
  });
  const inner = fitCornerRadii({
    x: left.in,
    y: top.in,
    w,
    h,
    corners: [
      shrunk(tl, left, top),
      shrunk(tr, right, top),
      shrunk(br, right, bottom),
      shrunk(bl, left, bottom),
    ],
  });
  return { outer, inner };
}

/**
 * Needs the starting point because commands hold only their ends. "Z" adds nothing, so a closing
 * line is not counted.
 */
export function pathCommandsLength(commands: readonly PathCommand[], startX: number, startY: number): number {
  let length = 0;
  let x = startX;
  let y = startY;
  for (const command of commands) {
    if (command.op === "Z") continue;
    if (command.op === "L") length += Math.hypot(command.x - x, command.y - y);
    else if (command.op === "A") length += Math.abs(command.a1 - command.a0) * command.r;
    else if (command.op === "C") {
      const { x1, y1, x2, y2 } = command;
      let fromX = x;
      let fromY = y;
      // A cubic has no simple length formula. It is walked in 64 chords, which come out slightly
      // shorter than the curve.
      for (let i = 1; i <= 64; i++) {
        const t = i / 64;
        const u = 1 - t;
        const toX = u * u * u * x + 3 * u * u * t * x1 + 3 * u * t * t * x2 + t * t * t * command.x;
        const toY = u * u * u * y + 3 * u * u * t * y1 + 3 * u * t * t * y2 + t * t * t * command.y;
        length += Math.hypot(toX - fromX, toY - fromY);
        fromX = toX;
        fromY = toY;
      }
    }
    x = command.x;
    y = command.y;
  }
  return length;
}

/** Sides and corners one by one, beginning with the top side. */
export function boxOutlinePieces({ x, y, w, h, corners }: RoundedBox): OutlinePiece[] {
  const [tl, tr, br, bl] = corners;
  const pieces: OutlinePiece[] = [];
  const line = (x0: number, y0: number, x1: number, y1: number) => {
    // Where two corners use up a side, no line is left and no piece is made.
    if (Math.hypot(x1 - x0, y1 - y0) > EPSILON) pieces.push({ kind: "line", x0, y0, x1, y1 });
  };
  const arc = (corner: CornerRadii, cx: number, cy: number, a0: number) => {
    if (isRound(corner)) pieces.push({ kind: "arc", cx, cy, ...corner, a0, a1: a0 + QUARTER });
  };
  line(x + tl.rx, y, x + w - tr.rx, y);
  arc(tr, x + w - tr.rx, y + tr.ry, -QUARTER);
  line(x + w, y + tr.ry, x + w, y + h - br.ry);
  arc(br, x + w - br.rx, y + h - br.ry, 0);
  line(x + w - br.rx, y + h, x + bl.rx, y + h);
  arc(bl, x + bl.rx, y + h - bl.ry, QUARTER);
  line(x, y + h - bl.ry, x, y + tl.ry);
  arc(tl, x + tl.rx, y + tl.ry, Math.PI);
  return pieces;
}

function moveCommand(command: PathCommand, dx: number, dy: number): PathCommand {
  // Returns shifted copies; radius and angles of an arc do not depend on its place.
  if (command.op === "Z") return command;
  const moved = { ...command, x: command.x + dx, y: command.y + dy };
  if (moved.op === "A") return { ...moved, cx: moved.cx + dx, cy: moved.cy + dy };
  if (moved.op === "C")
    return { ...moved, x1: moved.x1 + dx, y1: moved.y1 + dy, x2: moved.x2 + dx, y2: moved.y2 + dy };
  return moved;
}

export function smoothedBoxOutlinePieces(box: RoundedBox, smoothing: number): OutlinePiece[] {
  const commands = smoothedRoundedRectCommands(box.w, box.h, meanRadii(box), smoothing).map((command) =>
    moveCommand(command, box.x, box.y),
  );
  const pieces: OutlinePiece[] = [];
  // Curves and arcs that follow each other are collected in `run`, so one corner becomes one
  // piece. Its first pen position is kept apart, since its length cannot be worked out from the
  // commands alone.
  let run: PathCommand[] = [];
  let runX = 0;
  let runY = 0;
  let x = 0;
  let y = 0;
  let startX = 0;
  let startY = 0;
  const endRun = () => {
    if (run.length) pieces.push({ kind: "cmds", cmds: run, len: pathCommandsLength(run, runX, runY) });
    run = [];
  };
  for (const command of commands) {
    if (command.op === "C" || command.op === "A") {
      if (!run.length) {
        runX = x;
        runY = y;
      }
      run.push(command);
      x = command.x;
      y = command.y;
      continue;
    }
    endRun();
    // "Z" leads back to the point of the last "M".
    const end = command.op === "Z" ? { x: startX, y: startY } : command;
    if (command.op === "M") {
      startX = end.x;
      startY = end.y;
    } else if (Math.hypot(end.x - x, end.y - y) > EPSILON) {
      pieces.push({ kind: "line", x0: x, y0: y, x1: end.x, y1: end.y });
    }
    x = end.x;
    y = end.y;
  }
  // The outline begins after the top side, which therefore comes last.
  const last = pieces.at(-1);
  // If the top corners use up their whole side, the last piece is a corner and the order stays as
  // it is.
  if (last?.kind === "line") pieces.unshift(pieces.pop()!);
  return pieces;
}
