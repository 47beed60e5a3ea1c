/*
 * Reduces an outline to the places where marks and handles are drawn, and decides in which order
 * they appear. Both results are linked by index: the numbers in the order point into the list of
 * vertices.
 */
import type { Point, SegmentSubpath } from "@document/world/geometry";

export interface PathVertex {
  at: Point;
  handles: Point[];
}

const SAME_PLACE = 0.000001;
const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y);

/** The vertices of an outline with their handles. Points that lie closer than `tolerance` are one vertex. */
export function collectPathVertices(subpaths: readonly SegmentSubpath[], tolerance: number): PathVertex[] {
  const vertices: PathVertex[] = [];
  const vertexAt = (at: Point): PathVertex => {
    // Distance is measured to the first point found at a place, which never moves as others join
    // it.
    const known = vertices.find((vertex) => distance(vertex.at, at) <= tolerance);
    if (known) return known;
    const vertex = { at, handles: [] };
    vertices.push(vertex);
    return vertex;
  };
  const addHandle = ({ at, handles }: PathVertex, x: number, y: number) => {
    if (distance(at, { x, y }) > SAME_PLACE) handles.push({ x, y });
  };
  for (const { x, y, segs, closed } of subpaths) {
    const start = vertexAt({ x, y });
    let current = start;
    for (const [index, segment] of segs.entries()) {
      // A last segment that returns to the start reuses that vertex, even when the tolerance is
      // smaller than the rounding error.
      const closes = closed && index === segs.length - 1 && distance(segment, { x, y }) <= SAME_PLACE;
      const end = closes ? start : vertexAt({ x: segment.x, y: segment.y });
      if (segment.k !== "L") addHandle(current, segment.x1, segment.y1);
      if (segment.k === "C") addHandle(end, segment.x2, segment.y2);
      // A quadratic curve has one control point, which serves as a handle at both of its ends.
      if (segment.k === "Q") addHandle(end, segment.x1, segment.y1);
      current = end;
    }
  }
  return vertices;
}

/** In which order vertices appear; "random" is the same each time for one seed. */
export function revealOrder(count: number, order: string, seed: number): number[] {
  const ranks = Array.from({ length: count }, (_, index) => index);
  if (order === "reverse") return ranks.reverse();
  if (order !== "random") return ranks;
  // The shifts below would keep a state of 0 at 0 forever, so 1 takes its place, as for seed 0.
  let state = Math.imul(seed, 2654435761) >>> 0 || 1;
  for (let last = count - 1; last > 0; last--) {
    state = (state ^ (state << 13)) >>> 0;
    state = (state ^ (state >>> 17)) >>> 0;
    state = (state ^ (state << 5)) >>> 0;
    // The unsigned state divided by 2 ** 32 stays below 1, so the index never exceeds last: a
    // state of 2 ** 31 with last 3 gives 2.
    const other = Math.floor((state / 2 ** 32) * (last + 1));
    [ranks[last], ranks[other]] = [ranks[other], ranks[last]];
  }
  return ranks;
}
