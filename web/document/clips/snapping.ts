import {
  type EditorWorld,
  entitySubtree,
  hasComponent,
  isLayer,
  noneOf,
  parentOf,
  queryEntities,
} from "@document/world/core";
import { timelinePlayhead, timelineResolution } from "./timeline-metrics";

export interface SnapPoint {
  frame: number;
  /** The clip whose edge it is. */
  clip: number | null;
}

/**
 * The frames to which clips snap while they are moved or trimmed: 0, the playhead, and the edges of the others. The
 * selected ones move along, unless others are given.
 */
export function collectSnapPoints(
  world: EditorWorld,
  moved: Iterable<number> = queryEntities(world, [world.components.Selected]),
): SnapPoint[] {
  const { scene } = world.selection;
  if (scene === null) return [];
  const { ClipDragOrigin, TrimDragOrigin, Deleted, Computed } = world.components;
  const excluded = new Set(moved);
  for (const origin of [ClipDragOrigin, TrimDragOrigin]) {
    for (const clip of queryEntities(world, [origin])) {
      for (const member of entitySubtree(world, clip)) excluded.add(member);
      // A container follows the clips in it.
      for (let at = parentOf(world, clip); at !== null && at !== scene; at = parentOf(world, at))
        excluded.add(at);
    }
  }
  const points = new Map<number, SnapPoint>();
  const add = (frame: number, clip: number | null) => {
    if (!points.has(frame)) points.set(frame, { frame, clip });
  };
  add(0, null);
  add(timelinePlayhead(world), null);
  const visit = (parent: number) => {
    for (const child of world.entities.children[parent] ?? []) {
      if (!isLayer(world, child) || hasComponent(world, child, Deleted)) continue;
      if (!excluded.has(child)) {
        add(Computed.start[child] ?? 0, child);
        add(Computed.end[child] ?? 0, child);
      }
      visit(child);
    }
  };
  visit(scene);
  return [...points.values()];
}

/** Where something new begins that is let go near a snap point: at the nearest one. */
export function snapDropFrame(world: EditorWorld, frame: number, distance: number): number {
  const away = (point: number) => Math.abs(point - frame);
  const points = collectSnapPoints(world, []).map((point) => point.frame);
  const nearest = points.reduce((best, point) => (away(point) < away(best) ? point : best), Infinity);
  return away(nearest) * timelineResolution(world) < distance ? nearest : frame;
}

export interface MoveSnap {
  /** Taken off the offset, so that an edge meets the point. */
  correction: number;
  /** The frame that was met; null when none was near. */
  frame: number | null;
}

/** What puts the nearest edge of the moved clips on a snap point, for a move by `offset` frames. */
export function snapMoveOffset(
  world: EditorWorld,
  offset: number,
  points: readonly SnapPoint[],
  distance: number,
): MoveSnap {
  const { ClipDragOrigin } = world.components;
  const perFrame = timelineResolution(world);
  const edges = queryEntities(world, [ClipDragOrigin, noneOf(world.components.Deleted)]).flatMap((clip) => [
    ClipDragOrigin.start[clip] + offset,
    ClipDragOrigin.end[clip] + offset,
  ]);
  let nearest = distance;
  let snap: MoveSnap = { correction: 0, frame: null };
  for (const { frame } of points) {
    for (const edge of edges) {
      const pixels = Math.floor(Math.abs(edge - frame) * perFrame);
      if (pixels >= nearest) continue;
      nearest = pixels;
      snap = { correction: edge - frame, frame };
    }
  }
  return snap;
}

/** The first snap point near an edge that is being trimmed; null when there is none. */
export function snapTrimFrame(
  world: EditorWorld,
  target: number,
  { min, max }: { min: number; max: number },
  points: readonly SnapPoint[],
  distance: number,
): number | null {
  const perFrame = timelineResolution(world);
  const isNear = (frame: number) => Math.floor(Math.abs(frame - target) * perFrame) < distance;
  return points.find(({ frame }) => frame > min && frame < max && isNear(frame))?.frame ?? null;
}
