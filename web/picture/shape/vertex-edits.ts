/*
 * Computes how far the vertices of a path are displaced at a given time and applies this to its
 * subpaths. A seed decides which vertices take part and where they go, so the same settings and
 * time give the same picture. The offsets are keyed by a vertex number that runs on through all
 * subpaths, and both finding smooth vertices and applying offsets take it from
 * `segmentEndVertices`. Tangents from `findSmoothVertices` are needed only for the "tension"
 * style. Displacement is strongest at the start and fades to nothing.
 */
import type { Point, SegmentSubpath } from "@document/world/geometry";
import { seededRandom } from "@ground/basics";
import { segmentEndVertices } from "./vertices";

/** How the vertices of a path start displaced and settle into place. */
export interface VertexEditSettings {
  /** Percent of the vertices that move. */
  points: number;
  /** In path units. */
  amount: number;
  /** Seconds that one vertex takes to settle, and between two of them. */
  length: number;
  pause: number;
  move: "both" | "points" | "handles";
  order: "together" | "random" | "forward" | "reverse";
  seed: number;
  ease?: "snap" | "smooth" | "in" | "out" | "linear";
  style: "tension" | "free";
  /** Exponent of the "in" and "out" eases. */
  curve: number;
}

/** What is done to a vertex, and to its handles (turned by radians, scaled) around it. */
export interface VertexOffset {
  dx: number;
  dy: number;
  rot: number;
  scale: number;
}

/** A smooth vertex has a tangent; that of a corner is (0, 0). */
export interface SmoothVertex {
  smooth: boolean;
  tx: number;
  ty: number;
}

const TOLERANCE = 1e-6;

/** Vertices are counted through all subpaths. */
export function findSmoothVertices(subpaths: readonly SegmentSubpath[]): SmoothVertex[] {
  const vertices: { at: Point; incoming?: Point; outgoing?: Point }[] = [];
  for (const subpath of subpaths) {
    let from = vertices.length;
    const ends = segmentEndVertices(subpath, from);
    vertices.push({ at: subpath });
    subpath.segs.forEach((seg, i) => {
      const end = ends[i];
      // If the segment ends at a vertex that is already listed, that entry stays and only gains
      // its incoming handle.
      vertices[end] ??= { at: seg };
      // Lines set no handles, so a vertex that touches one counts as a corner.
      if (seg.k !== "L") {
        vertices[from].outgoing = { x: seg.x1, y: seg.y1 };
        // The single control of a quadratic serves as the handle of both ends.
        vertices[end].incoming = seg.k === "C" ? { x: seg.x2, y: seg.y2 } : { x: seg.x1, y: seg.y1 };
      }
      from = end;
    });
  }
  return vertices.map(({ at, incoming, outgoing }) => {
    const corner = { smooth: false, tx: 0, ty: 0 };
    if (!incoming || !outgoing) return corner;
    const ix = at.x - incoming.x;
    const iy = at.y - incoming.y;
    const ox = outgoing.x - at.x;
    const oy = outgoing.y - at.y;
    const inLength = Math.hypot(ix, iy);
    const outLength = Math.hypot(ox, oy);
    // A handle that lies on its vertex has no direction to compare.
    if (inLength <= TOLERANCE || outLength <= TOLERANCE) return corner;
    const sine = (ix * oy - iy * ox) / (inLength * outLength);
    const cosine = (ix * ox + iy * oy) / (inLength * outLength);
    // 0.03 allows a bend of about 1.7 degrees. The cosine rules out handles that fold back on
    // themselves, whose sine is near 0 too.
    return Math.abs(sine) < 0.03 && cosine > 0
      ? { smooth: true, tx: ox / outLength, ty: oy / outLength }
      : corner;
  });
}

/** The edited vertices in the order in which they settle. */
function chooseEditedVertices(count: number, { points, order, seed }: VertexEditSettings): number[] {
  // The whole list is shuffled before a part is taken, so raising `points` with the same seed
  // keeps the vertices already chosen and adds more.
  const shuffled = Array.from({ length: count }, (_, i) => i);
  const random = seededRandom(seed);
  for (let i = count - 1; i > 0; i--) {
    const j = Math.floor(random() * (i + 1));
    [shuffled[i], shuffled[j]] = [shuffled[j], shuffled[i]];
  }
  const share = Math.min(Math.max(points, 0), 100) / 100;
  // Any share above 0 moves at least one vertex: 1 percent of 10 rounds to 0 but still gives 1.
  const chosen = shuffled.slice(0, share > 0 ? Math.max(1, Math.round(count * share)) : 0);
  if (order === "random") return chosen;
  chosen.sort((a, b) => a - b);
  return order === "reverse" ? chosen.reverse() : chosen;
}

function editEaseCurve(ease: VertexEditSettings["ease"], curve: number): (t: number) => number {
  // An exponent of 0 would make 0 ** 0 = 1, so an "in" ease would be finished at its start.
  const power = Math.max(curve, 0.01);
  if (ease === "snap") return (t) => 1 - (1 - t) ** 4;
  if (ease === "in") return (t) => t ** power;
  if (ease === "out") return (t) => 1 - (1 - t) ** power;
  if (ease === "linear") return (t) => t;
  return (t) => t * t * (3 - 2 * t);
}

export function computeVertexEditOffsets(
  count: number,
  settings: VertexEditSettings,
  seconds: number,
  smoothness: readonly SmoothVertex[] | null = null,
): Map<number, VertexOffset> {
  const { amount, length, pause, move, order, seed, curve } = settings;
  // With a length of 0.5 and a pause of 0.1, the third vertex starts to settle after 1.2 seconds.
  // Until its turn it stays fully displaced.
  const stagger = order === "together" ? 0 : length + pause;
  const ease = editEaseCurve(settings.ease ?? (order === "together" ? "snap" : "smooth"), curve);
  // One sign for all vertices, so that in the "tension" style handles lengthen together or shorten
  // together.
  const globalSign = seededRandom(seed * 31 + 7)() < 0.5 ? -1 : 1;
  const movesPoints = move !== "handles";
  const movesHandles = move !== "points";
  const offsets = new Map<number, VertexOffset>();

  chooseEditedVertices(count, settings).forEach((vertex, position) => {
    const elapsed = seconds - position * stagger;
    // With no length a vertex jumps into place the moment its turn comes.
    const progress = length > 0 ? Math.min(Math.max(elapsed / length, 0), 1) : elapsed >= 0 ? 1 : 0;
    const strength = 1 - ease(progress);
    // A settled vertex gets no entry; once all have settled, the map is empty and the path passes
    // through unchanged.
    if (strength <= 0) return;

    // The order in which the values are drawn decides the picture.
    const random = seededRandom(seed * 7919 + vertex * 104729 + 1);
    const sign = () => (random() < 0.5 ? -1 : 1);
    if (settings.style === "tension" && smoothness) {
      const { smooth, tx, ty } = smoothness[vertex] ?? { smooth: false, tx: 0, ty: 0 };
      // Smooth vertices slide along their tangent by half to all of `amount`; corners stay where
      // they are.
      const shift = smooth ? sign() * amount * (0.5 + 0.5 * random()) : 0;
      const change = globalSign * (0.2 + 0.15 * random());
      offsets.set(vertex, {
        dx: movesPoints ? tx * shift * strength : 0,
        dy: movesPoints ? ty * shift * strength : 0,
        rot: 0,
        scale: movesHandles ? 1 + change * strength : 1,
      });
    } else {
      // All four values are drawn even if `move` discards some, so changing `move` does not alter
      // the ones that remain.
      const direction = random() * 2 * Math.PI;
      const size = amount * (0.55 + 0.45 * random());
      const rot = sign() * (0.12 + 0.22 * random());
      const change = sign() * (0.12 + 0.18 * random());
      offsets.set(vertex, {
        dx: movesPoints ? Math.cos(direction) * size * strength : 0,
        dy: movesPoints ? Math.sin(direction) * size * strength : 0,
        rot: movesHandles ? rot * strength : 0,
        scale: movesHandles ? 1 + change * strength : 1,
      });
    }
  });
  return offsets;
}

/** Moves a point with the vertex it belongs to. */
function offsetPoint(point: Point, vertex: Point, offset: VertexOffset | undefined): Point {
  if (!offset) return { x: point.x, y: point.y };
  // Rotation and scale are combined and act around the original vertex; the shift comes on top.
  // The vertex itself is only shifted.
  const cos = Math.cos(offset.rot) * offset.scale;
  const sin = Math.sin(offset.rot) * offset.scale;
  const x = point.x - vertex.x;
  const y = point.y - vertex.y;
  return { x: vertex.x + offset.dx + x * cos - y * sin, y: vertex.y + offset.dy + x * sin + y * cos };
}

export function applyVertexEditOffsets(
  subpaths: SegmentSubpath[],
  offsets: ReadonlyMap<number, VertexOffset>,
): SegmentSubpath[] {
  if (!offsets.size) return subpaths;
  let next = 0;
  return subpaths.map((subpath): SegmentSubpath => {
    const first = next;
    const ends = segmentEndVertices(subpath, first);
    // A subpath without segments still uses up one number, as in `findSmoothVertices`.
    next = Math.max(first, ...ends) + 1;
    // `from` stays an original position, because handles are measured from the vertex before it
    // moved.
    let from: Point = subpath;
    let fromOffset = offsets.get(first);
    const start = offsetPoint(subpath, subpath, fromOffset);
    const segs = subpath.segs.map((seg, i) => {
      const offset = offsets.get(ends[i]);
      const end = offsetPoint(seg, seg, offset);
      let moved = { ...seg, ...end };
      if (moved.k === "C") {
        // Only `x` and `y` have been replaced so far, so the controls in `moved` are still the
        // original ones. The first follows the start vertex, the second the end vertex.
        const a = offsetPoint({ x: moved.x1, y: moved.y1 }, from, fromOffset);
        const b = offsetPoint({ x: moved.x2, y: moved.y2 }, seg, offset);
        moved = { ...moved, x1: a.x, y1: a.y, x2: b.x, y2: b.y };
      } else if (moved.k === "Q") {
        const control = { x: moved.x1, y: moved.y1 };
        const a = offsetPoint(control, from, fromOffset);
        const b = offsetPoint(control, seg, offset);
        // The shared control would follow both ends, so it takes the middle: if one end pulls it
        // by 4 and the other by 0, it moves by 2.
        moved = { ...moved, x1: (a.x + b.x) / 2, y1: (a.y + b.y) / 2 };
      }
      from = seg;
      fromOffset = offset;
      return moved;
    });
    return { ...start, segs, closed: subpath.closed };
  });
}
