import { reparentInPlace, type ShownMoment } from "@document/clips";
import {
  activateScene,
  ancestorsOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  parentOf,
  queryEntities,
  sceneOf,
  stackingOrderOf,
} from "@document/world/core";
import type { Point } from "@document/world/geometry";
import { findScenesAt, hitTestEntity } from "@picture/render/hit";
import { setLift } from "./lift";
import { isLiftedByMoves, isPinned } from "./rules";

/** What a running drag copies: dropped on its original, a copy doesn't become a part of it. */
let originals: ReadonlySet<number> = new Set();
export function noteOriginals(eids: Iterable<number>): void {
  originals = new Set(eids);
}

/** The scenes on the canvas itself that a drag could drop its layers into. The topmost comes first and is the target. */
export function scenesUnderPointer(world: EditorWorld, point: Point): readonly number[] {
  const { Scene, Selected, Dragging, Culled, Hidden } = world.components;
  const open = new Set(queryEntities(world, [Scene, noneOf(Selected, Dragging, Culled, Hidden)]));
  return stackingOrderOf(world, null)
    .toReversed()
    .filter((scene) => open.has(scene) && !originals.has(scene) && hitTestEntity(world, scene, point));
}

/** The scenes that lie under a point. */
export interface DropPlace {
  /** Those on the canvas itself, the topmost first. */
  scenes: readonly number[];
  /** The topmost one and those in it, from the outermost in. The last one takes what is dropped. */
  path: readonly number[];
}

export function dropPlaceAt(world: EditorWorld, point: Point): DropPlace {
  const scenes = scenesUnderPointer(world, point);
  const { Selected, Dragging } = world.components;
  const isOpen = (scene: number) =>
    !originals.has(scene) && !hasComponent(world, scene, Selected) && !hasComponent(world, scene, Dragging);
  return { scenes, path: scenes.length ? findScenesAt(world, scenes[0], point, isOpen) : [] };
}

/** The scene that a layer lies in, the innermost one; null on the canvas itself and in groups there. */
export const homeScene = (world: EditorWorld, eid: number): number | null =>
  ancestorsOf(world, eid).find((above) => hasComponent(world, above, world.components.Scene)) ?? null;

function hasPositionKeyframes(world: EditorWorld, eid: number): boolean {
  const { Cache, KeyframeTrack } = world.components;
  return (Cache.keyframeTracks[eid] ?? []).some((track) => {
    const property = KeyframeTrack.property[track];
    const isPosition = property === "position.x" || property === "position.y";
    return isPosition && KeyframeTrack.target[track] === eid && (Cache.keyframes[track]?.length ?? 0) > 0;
  });
}

const isOver = ({ scenes, path }: DropPlace, scene: number) => path.includes(scene) || scenes.includes(scene);

/**
 * The scene into which a layer is dragged, null for the canvas itself, undefined where it stays in its own. `beneath` are
 * scenes over which it lay when the drag began: a title over a scene in its own one doesn't fall into that.
 */
function destinationOf(
  world: EditorWorld,
  eid: number,
  place: DropPlace,
  beneath: readonly number[],
): number | null | undefined {
  const { path } = place;
  const target = path.findLast((scene) => scene === path[0] || !beneath.includes(scene)) ?? null;
  if (parentOf(world, eid) === null) return target ?? undefined;
  const home = homeScene(world, eid);
  if (home === null || home === target || hasComponent(world, home, world.components.Selected))
    return undefined;
  const goesInside = target !== null && ancestorsOf(world, target).includes(home);
  return isOver(place, home) && !goesInside ? undefined : target;
}

/** Whether a layer was dragged out of its scene and yet stays there, because its keyframes are measured in it. */
export const isKeptByKeyframes = (world: EditorWorld, eid: number, place: DropPlace): boolean => {
  const home = homeScene(world, eid);
  return (
    home !== null &&
    !isOver(place, home) &&
    !hasComponent(world, home, world.components.Selected) &&
    !isLiftedByMoves(world, eid) &&
    !isPinned(world, eid) &&
    hasPositionKeyframes(world, eid)
  );
};

/**
 * Hands a dragged layer over to the innermost scene at a place, or out to the canvas. It goes on showing the moment that it
 * showed when the drag began. Whether it changed its parent.
 */
export function reparentDragged(
  world: EditorWorld,
  eid: number,
  place: DropPlace,
  { beneath, moment }: { beneath: readonly number[]; moment: ShownMoment },
): boolean {
  if (isLiftedByMoves(world, eid)) {
    const [target = null] = place.scenes;
    setLift(world, target === sceneOf(world, eid) ? null : { eid, clip: target });
    return false;
  }
  const before = parentOf(world, eid);
  const to = destinationOf(world, eid, place, beneath);
  if (to === undefined || isPinned(world, eid)) return false;
  if (before !== null && hasPositionKeyframes(world, eid)) return false;
  try {
    reparentInPlace(world, eid, to, moment);
  } catch {
    // A layer that cannot go there stays where it is.
  }
  const now = parentOf(world, eid);
  if (now === before) return false;
  const open = now ?? (hasComponent(world, eid, world.components.Scene) ? eid : null);
  if (open !== null) activateScene(world, sceneOf(world, open));
  return true;
}
