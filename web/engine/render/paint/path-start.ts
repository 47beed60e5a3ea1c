import { segmentVertices } from "@engine/render/shape";
import type { PathStartValue } from "@engine/world/core";
import { type PathSegment, reverseSegmentSubpath, type SegmentSubpath } from "@engine/world/geometry";

const TOUCHING = 1e-6;

/** Lets a closed outline begin at another of its vertices. */
function startSubpathAt({ x, y, segs }: SegmentSubpath, vertex: number): SegmentSubpath {
  const last = segs[segs.length - 1];
  // The closing line is listed from here on: it may now lie anywhere.
  const around: PathSegment[] =
    Math.hypot(last.x - x, last.y - y) > TOUCHING ? [...segs, { k: "L", x, y }] : segs;
  const first = ((Math.round(vertex) % around.length) + around.length) % around.length;
  const start = first ? around[first - 1] : { x, y };
  return { x: start.x, y: start.y, segs: [...around.slice(first), ...around.slice(0, first)], closed: true };
}

/** The vertex that lies nearest to one of another outline, which runs beside this one and may have more of them. */
function vertexBeside(subpath: SegmentSubpath, other: SegmentSubpath | undefined, vertex: number): number {
  const vertices = segmentVertices(subpath);
  const others = other ? segmentVertices(other) : vertices;
  if (!vertex || others.length === vertices.length) return vertex;
  const { x, y } = others[vertex % others.length];
  const distances = vertices.map((point) => Math.hypot(point.x - x, point.y - y));
  return distances.indexOf(Math.min(...distances));
}

/**
 * The outline as trimming sees it: each closed subpath begins at its chosen vertex, and a reversed one runs
 * backwards from there. The choices stand in the order of the subpaths. They were made on the layer's own outline,
 * `chosenOn`, where that is another one.
 */
export function startOutlineAt(
  subpaths: SegmentSubpath[],
  start: PathStartValue | undefined,
  chosenOn = subpaths,
): SegmentSubpath[] {
  if (!start) return subpaths;
  return subpaths.map((subpath, i) => {
    const first = vertexBeside(subpath, chosenOn[i], start.first[i] ?? 0);
    const reverse = Boolean(start.reverse[i]);
    if (!first && !reverse) return subpath;
    const started = subpath.closed && subpath.segs.length ? startSubpathAt(subpath, first) : subpath;
    return reverse ? reverseSegmentSubpath(started) : started;
  });
}
