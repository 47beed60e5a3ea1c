import { screenToCanvasPoint } from "@document/camera";
import { readMatrix, refreshShown } from "@document/transforms";
import { anyOf, ChildOf, type EditorWorld, noneOf, queryEntities } from "@document/world/core";
import { type Bounds, boundsOverlap, type Point } from "@document/world/geometry";
import { layerBoxBounds } from "@picture/render/extent";

function boundsOf(points: readonly Point[]): Bounds {
  const xs = points.map(({ x }) => x);
  const ys = points.map(({ y }) => y);
  return { minX: Math.min(...xs), minY: Math.min(...ys), maxX: Math.max(...xs), maxY: Math.max(...ys) };
}

const centreOf = ({ minX, minY, maxX, maxY }: Bounds): Point => ({
  x: (minX + maxX) / 2,
  y: (minY + maxY) / 2,
});

/** What the person sees of the canvas, in world units; null without a canvas on the page. */
export function getVisibleCanvasRect(world: EditorWorld): Bounds | null {
  const box = world.canvas?.getBoundingClientRect?.();
  if (!box) return null;
  const corners = [0, box.width].flatMap((x) => [0, box.height].map((y) => screenToCanvasPoint(world, x, y)));
  return boundsOf(corners);
}

/** The boxes of all layers that are seen on the canvas itself. */
export function topLevelBounds(world: EditorWorld): Map<number, Bounds> {
  const { Computed, Deleted, Generating, Geometry, Group, Hidden, LocalTransform } = world.components;
  const layers = queryEntities(world, [
    anyOf(Geometry, Group),
    noneOf(Deleted, Hidden, Generating, ChildOf("*")),
  ]).filter((eid) => Computed.width[eid] && Computed.height[eid]);
  return new Map(
    layers.map((eid) => {
      // One that was just moved may not have been drawn since.
      refreshShown(world, eid);
      return [eid, layerBoxBounds(world, eid, readMatrix(LocalTransform, eid))];
    }),
  );
}

/**
 * The middle of a free place for something of this size: beside what is on the canvas already, as near to the middle of the view
 * as there is room, and right of everything where there is none nearer. `extra` are places that are taken though nothing
 * stands there yet.
 */
export function findFreeSpot(
  world: EditorWorld,
  width: number,
  height: number,
  gap: number,
  extra: readonly Bounds[] = [],
): Point {
  const view = getVisibleCanvasRect(world);
  const middle = view ? centreOf(view) : { x: 0, y: 0 };
  const taken = [...extra, ...topLevelBounds(world).values()];
  if (!taken.length) return middle;
  const distance = (bounds: Bounds) => {
    const { x, y } = centreOf(bounds);
    return Math.hypot(x - middle.x, y - middle.y);
  };
  const isBeside = (bounds: Bounds) => (view && boundsOverlap(bounds, view) ? 0 : 1);
  const nearest = taken.toSorted((a, b) => isBeside(a) - isBeside(b) || distance(a) - distance(b));
  for (const neighbour of nearest) {
    const { y } = centreOf(neighbour);
    for (const minX of [neighbour.maxX + gap, neighbour.minX - gap - width]) {
      const place = { minX, maxX: minX + width, minY: y - height / 2, maxY: y + height / 2 };
      if (!taken.some((bounds) => boundsOverlap(bounds, place))) return centreOf(place);
    }
  }
  return { x: Math.max(...taken.map(({ maxX }) => maxX)) + gap + width / 2, y: middle.y };
}

/** The top left corner of a free place for something of this size. */
export function findFreePlacement(world: EditorWorld, width: number, height: number, gap: number): Point {
  const { x, y } = findFreeSpot(world, width, height, gap);
  return { x: x - width / 2, y: y - height / 2 };
}
