import type { Point, SegmentSubpath } from "@document/world/geometry";

const TOLERANCE = 1e-6;

const returnsToStart = ({ x, y, segs }: SegmentSubpath) => {
  const end = segs.at(-1);
  return !!end && Math.abs(end.x - x) <= TOLERANCE && Math.abs(end.y - y) <= TOLERANCE;
};

/** Numbers the vertices: for each segment the one at its end. The start is `first`. */
export function segmentEndVertices(subpath: SegmentSubpath, first = 0): number[] {
  const ends = subpath.segs.map((_, i) => first + i + 1);
  if (subpath.closed && returnsToStart(subpath)) ends[ends.length - 1] = first;
  return ends;
}

/** The positions of a subpath's vertices, each once. */
export function segmentVertices(subpath: SegmentSubpath): Point[] {
  const ends = subpath.closed && returnsToStart(subpath) ? subpath.segs.slice(0, -1) : subpath.segs;
  return [subpath, ...ends].map(({ x, y }) => ({ x, y }));
}
