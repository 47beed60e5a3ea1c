import {
  type PathGeometry,
  type PathSubpath,
  type Point,
  segmentCount,
  vertexCount,
} from "@document/world/geometry";

/** What of a vertex can be dragged: its point, or one of its two handles. */
export type VertexPart = "anchor" | "in" | "out";

const ON_ANCHOR = 1e-6;

/** The index of a part's x in the points; the y follows it. Null for a handle that the vertex does not have. */
function partIndex(subpath: PathSubpath, vertex: number, part: VertexPart): number | null {
  const segments = segmentCount(subpath);
  if (part === "anchor") return vertex * 6;
  if (part === "out") return vertex < segments ? vertex * 6 + 2 : null;
  if (vertex > 0) return vertex * 6 - 2;
  return subpath.closed && segments > 0 ? segments * 6 - 2 : null;
}

export function vertexPart(subpath: PathSubpath, vertex: number, part: VertexPart): Point | null {
  const index = partIndex(subpath, vertex, part);
  return index === null ? null : { x: subpath.points[index], y: subpath.points[index + 1] };
}

export const anchorOf = (subpath: PathSubpath, vertex: number): Point =>
  vertexPart(subpath, vertex, "anchor")!;

function putPart(subpath: PathSubpath, vertex: number, part: VertexPart, { x, y }: Point): void {
  const index = partIndex(subpath, vertex, part);
  if (index === null) return;
  const { points, closed } = subpath;
  points[index] = x;
  points[index + 1] = y;
  // A closed subpath ends on its start: both move together.
  if (part === "anchor" && vertex === 0 && closed && segmentCount(subpath) > 0) points.splice(-2, 2, x, y);
}

/** The vertices before and after one; null beyond the ends of an open subpath. */
export function neighboursOf(subpath: PathSubpath, vertex: number): [number | null, number | null] {
  const count = vertexCount(subpath);
  if (subpath.closed) return [(vertex - 1 + count) % count, (vertex + 1) % count];
  return [vertex > 0 ? vertex - 1 : null, vertex + 1 < count ? vertex + 1 : null];
}

function isSmooth(subpath: PathSubpath, vertex: number): boolean {
  const anchor = anchorOf(subpath, vertex);
  const [a, b] = (["in", "out"] as const).map((part) => {
    const handle = vertexPart(subpath, vertex, part);
    return handle && { x: handle.x - anchor.x, y: handle.y - anchor.y };
  });
  if (!a || !b) return false;
  const lengths = Math.hypot(a.x, a.y) * Math.hypot(b.x, b.y);
  if (Math.hypot(a.x, a.y) < ON_ANCHOR || Math.hypot(b.x, b.y) < ON_ANCHOR) return false;
  return Math.abs(a.x * b.y - a.y * b.x) / lengths < 0.02 && a.x * b.x + a.y * b.y < 0;
}

/** The path with another subpath in one place; the path itself when there is no such place. */
export function editSubpath(
  path: PathGeometry,
  index: number,
  edit: (subpath: PathSubpath) => PathSubpath,
): PathGeometry {
  const subpath = path.subpaths[index];
  return subpath ? { subpaths: path.subpaths.with(index, edit(subpath)) } : path;
}

const copyOf = ({ closed, points }: PathSubpath): PathSubpath => ({ closed, points: [...points] });

export interface PathPart {
  subpath: number;
  vertex: number;
  part: VertexPart;
}

/** Moves a vertex with its handles, or one handle. The other handle of a smooth vertex turns with it. */
export function movePathPart(
  path: PathGeometry,
  { subpath: index, vertex, part }: PathPart,
  dx: number,
  dy: number,
  breaksMirror: boolean,
): PathGeometry {
  return editSubpath(path, index, (original) => {
    const subpath = copyOf(original);
    const shift = (moved: VertexPart) => {
      const point = vertexPart(subpath, vertex, moved);
      if (point) putPart(subpath, vertex, moved, { x: point.x + dx, y: point.y + dy });
    };
    if (part === "anchor") {
      for (const moved of ["in", "out", "anchor"] as const) shift(moved);
      return subpath;
    }
    const other = part === "in" ? "out" : "in";
    const opposite = !breaksMirror && isSmooth(subpath, vertex) ? vertexPart(subpath, vertex, other) : null;
    shift(part);
    const anchor = anchorOf(subpath, vertex);
    const handle = vertexPart(subpath, vertex, part);
    if (!opposite || !handle) return subpath;
    const reach = Math.hypot(handle.x - anchor.x, handle.y - anchor.y);
    if (reach <= ON_ANCHOR) return subpath;
    const length = Math.hypot(opposite.x - anchor.x, opposite.y - anchor.y) / reach;
    putPart(subpath, vertex, other, {
      x: anchor.x - (handle.x - anchor.x) * length,
      y: anchor.y - (handle.y - anchor.y) * length,
    });
    return subpath;
  });
}

/** Moves one place of a segment by moving its two handles, the nearer one more. The vertices stay. */
export function bendSegment(
  path: PathGeometry,
  { subpath: index, segment, t }: { subpath: number; segment: number; t: number },
  dx: number,
  dy: number,
): PathGeometry {
  // At the very end of a segment no handle could follow.
  const at = Math.min(0.9, Math.max(0.1, t));
  const first = 3 * (1 - at) ** 2 * at;
  const second = 3 * (1 - at) * at ** 2;
  const both = first ** 2 + second ** 2;
  return editSubpath(path, index, (original) => {
    const subpath = copyOf(original);
    const { points } = subpath;
    for (const [handle, share] of [first / both, second / both].entries()) {
      const x = segment * 6 + 2 + handle * 2;
      points[x] += dx * share;
      points[x + 1] += dy * share;
    }
    return subpath;
  });
}

/** Makes a corner of a vertex with handles, and a smooth vertex of a corner. */
export function toggleSmoothVertex(path: PathGeometry, index: number, vertex: number): PathGeometry {
  return editSubpath(path, index, (original) => {
    const subpath = copyOf(original);
    const anchor = anchorOf(subpath, vertex);
    const hasHandles = (["in", "out"] as const).some((part) => {
      const handle = vertexPart(subpath, vertex, part);
      return handle && (handle.x !== anchor.x || handle.y !== anchor.y);
    });
    let reach = { x: 0, y: 0 };
    if (!hasHandles) {
      const [previous, next] = neighboursOf(subpath, vertex).map((neighbour) =>
        neighbour === null ? anchor : anchorOf(subpath, neighbour),
      );
      reach = { x: (next.x - previous.x) * 0.25, y: (next.y - previous.y) * 0.25 };
    }
    putPart(subpath, vertex, "in", { x: anchor.x - reach.x, y: anchor.y - reach.y });
    putPart(subpath, vertex, "out", { x: anchor.x + reach.x, y: anchor.y + reach.y });
    return subpath;
  });
}
