/*
 * Turns canvas-style drawing calls into subpaths made of segments, and plays such subpaths back
 * onto a drawing target. The drawing methods share a pen position and a running offset: the offset
 * is added as points come in, so recorded points are absolute and a later `translate` leaves them
 * alone. A subpath takes segments from its first point until `closePath`; what is drawn after that
 * begins a new one.
 */
import type { PathSegment, SegmentSubpath } from "@document/world/geometry";
import type { PathTarget } from "./rounded-box";

const EPSILON = 1e-9;

/** Records the calls that would draw on a canvas as geometry. */
export class PathBuilder implements PathTarget {
  subs: SegmentSubpath[] = [];
  cur: SegmentSubpath | null = null;
  ox = 0;
  oy = 0;
  x = 0;
  y = 0;

  translate(dx: number, dy: number): void {
    this.ox += dx;
    this.oy += dy;
  }

  moveTo(x: number, y: number): void {
    this.#start(x + this.ox, y + this.oy);
  }

  lineTo(x: number, y: number): void {
    const toX = x + this.ox;
    const toY = y + this.oy;
    // Without an open subpath the target itself becomes the start, as on a canvas. A line no
    // longer than EPSILON is dropped, because it would have no usable direction.
    if (!this.cur) this.#start(toX, toY);
    else if (Math.hypot(toX - this.x, toY - this.y) > EPSILON) this.#add({ k: "L", x: toX, y: toY });
  }

  bezierCurveTo(c1x: number, c1y: number, c2x: number, c2y: number, x: number, y: number): void {
    const { ox, oy } = this;
    if (!this.cur) this.#start(c1x + ox, c1y + oy);
    this.#add({ k: "C", x1: c1x + ox, y1: c1y + oy, x2: c2x + ox, y2: c2y + oy, x: x + ox, y: y + oy });
  }

  /** The ellipse's own rotation is not supported: no shape here has one. */
  ellipse(cx: number, cy: number, rx: number, ry: number, _rotation: number, a0: number, a1: number): void {
    // Joins the ellipse to an open subpath with a line, or begins a subpath at its first point.
    this.lineTo(cx + rx * Math.cos(a0), cy + ry * Math.sin(a0));
    // One cubic spans at most a quarter turn, so a full turn gives 4 parts. Taking EPSILON off
    // keeps a rounding error from adding a fifth.
    const parts = Math.max(1, Math.ceil(Math.abs(a1 - a0) / (Math.PI / 2) - EPSILON));
    const part = (a1 - a0) / parts;
    // Handle length on a unit circle, about 0.552 for a quarter turn. A backward sweep makes
    // `part` and `k` negative, which turns the handles round as well.
    const k = (4 / 3) * Math.tan(part / 4);
    for (let i = 0; i < parts; i++) {
      const from = a0 + i * part;
      const to = from + part;
      const x = cx + rx * Math.cos(to);
      const y = cy + ry * Math.sin(to);
      this.bezierCurveTo(
        cx + rx * Math.cos(from) - k * rx * Math.sin(from),
        cy + ry * Math.sin(from) + k * ry * Math.cos(from),
        x + k * rx * Math.sin(to),
        y - k * ry * Math.cos(to),
        x,
        y,
      );
    }
  }

  arc(cx: number, cy: number, r: number, a0: number, a1: number): void {
    this.ellipse(cx, cy, r, r, 0, a0, a1);
  }

  closePath(): void {
    // `cur` is the same object as the last entry of `subs`, so the mark reaches the recorded
    // result.
    if (this.cur) this.cur.closed = true;
    this.cur = null;
  }

  #start(x: number, y: number): void {
    this.cur = { x, y, segs: [], closed: false };
    this.subs.push(this.cur);
    this.x = x;
    this.y = y;
  }

  #add(segment: PathSegment): void {
    // Callers must have an open subpath by now; `lineTo` and `bezierCurveTo` see to that.
    this.cur!.segs.push(segment);
    this.x = segment.x;
    this.y = segment.y;
  }
}

/** Draws segment-form subpaths on a canvas, scaled on the way. */
export function traceSegmentSubpaths(
  target: Pick<PathTarget, "moveTo" | "lineTo" | "bezierCurveTo" | "closePath"> & {
    quadraticCurveTo(cx: number, cy: number, x: number, y: number): void;
  },
  subpaths: readonly SegmentSubpath[],
  sx = 1,
  sy = 1,
): void {
  for (const { x, y, segs, closed } of subpaths) {
    target.moveTo(x * sx, y * sy);
    for (const seg of segs) {
      if (seg.k === "L") target.lineTo(seg.x * sx, seg.y * sy);
      else if (seg.k === "Q") target.quadraticCurveTo(seg.x1 * sx, seg.y1 * sy, seg.x * sx, seg.y * sy);
      else target.bezierCurveTo(seg.x1 * sx, seg.y1 * sy, seg.x2 * sx, seg.y2 * sy, seg.x * sx, seg.y * sy);
    }
    if (closed) target.closePath();
  }
}
