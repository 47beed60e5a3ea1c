import { type EditorWorld, GeometryKind, hasComponent, type PathStartValue } from "@document/world/core";
import { type PathSegment, reverseSegmentSubpath, type SegmentSubpath } from "@document/world/geometry";
import { segmentVertices } from "@picture/shape";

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
 * From these numbers on the first point of a rectangle is a corner, clockwise from the top left, however many vertices that
 * has: where its curve begins, or where it ends. Smaller ones count vertices.
 */
const [CORNERS_FROM, ENDS_FROM] = [8, 16];

/** The vertices of each corner of a rectangle, clockwise from the top left: one, or where the corner's curve begins and ends. */
function rectangleCorners(subpath: SegmentSubpath): number[][] {
  const vertices = segmentVertices(subpath);
  const [xs, ys] = [vertices.map(({ x }) => x), vertices.map(({ y }) => y)];
  const [left, right, top, bottom] = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)];
  const corners = [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
  ];
  const nearest = vertices.map(({ x, y }) => {
    const distances = corners.map((corner) => Math.hypot(corner[0] - x, corner[1] - y));
    return distances.indexOf(Math.min(...distances));
  });
  return corners.map((_, corner) => {
    const own = nearest.flatMap((at, vertex) => (at === corner ? [vertex] : []));
    const begins = own.findIndex((vertex) => nearest.at(vertex - 1) !== corner);
    return [...own.slice(begins), ...own.slice(0, begins)];
  });
}

/** What is stored for a vertex of a rectangle: rounder corners have more vertices, and the first point stays at its own. */
export function rectangleStart(subpath: SegmentSubpath, vertex: number): number {
  const corners = rectangleCorners(subpath);
  const corner = corners.findIndex((vertices) => vertices.includes(vertex));
  const isEnd = corners[corner]!.length > 1 && corners[corner]!.at(-1) === vertex;
  return (isEnd ? ENDS_FROM : CORNERS_FROM) + corner;
}

/** The choices on the outline of a layer as they are on it now. */
export function startOn(
  world: EditorWorld,
  eid: number,
  outline: readonly SegmentSubpath[],
): PathStartValue | undefined {
  const { Geometry, PathStart } = world.components;
  const start = hasComponent(world, eid, PathStart) ? PathStart[eid] : undefined;
  if (!start || Geometry[eid] !== GeometryKind.RECT) return start;
  const first = start.first.map((stored, index) => {
    if (stored < CORNERS_FROM || !outline[index]) return stored;
    const vertices = rectangleCorners(outline[index])[stored % 4];
    return (stored < ENDS_FROM ? vertices?.[0] : vertices?.at(-1)) ?? 0;
  });
  return { ...start, first };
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
