import { entityScreenTransform } from "@engine/canvas/camera";
import { hitTestEntity } from "@engine/render/hit";
import { beginSceneIn } from "@engine/world/animation";
import {
  activateScene,
  ancestorsOf,
  type EditorWorld,
  hasComponent,
  moveToParent,
  noneOf,
  parentOf,
  queryEntities,
  stackingOrderOf,
} from "@engine/world/core";
import { type Affine, invertAffine, multiplyAffine, type Point } from "@engine/world/geometry";
import { setLift } from "./lift";
import { isLiftedByMoves, isPinned } from "./rules";

/** The scenes that a drag could drop its layers into. The topmost comes first and is the target. */
export function scenesUnderPointer(world: EditorWorld, point: Point): readonly number[] {
  const { Scene, Selected, Dragging, Culled, Hidden } = world.components;
  const open = new Set(queryEntities(world, [Scene, noneOf(Selected, Dragging, Culled, Hidden)]));
  return stackingOrderOf(world, null)
    .toReversed()
    .filter((scene) => open.has(scene) && hitTestEntity(world, scene, point));
}

/** The top-level scene that a layer lies in. */
function homeScene(world: EditorWorld, eid: number): number | null {
  const top = ancestorsOf(world, eid).at(-1);
  return top !== undefined && hasComponent(world, top, world.components.Scene) ? top : null;
}

function hasPositionKeyframes(world: EditorWorld, eid: number): boolean {
  const { Cache, KeyframeTrack } = world.components;
  return (Cache.keyframeTracks[eid] ?? []).some((track) => {
    const property = KeyframeTrack.property[track];
    const isPosition = property === "position.x" || property === "position.y";
    return isPosition && KeyframeTrack.target[track] === eid && (Cache.keyframes[track]?.length ?? 0) > 0;
  });
}

function moveTo(world: EditorWorld, eid: number, parent: number | null): Affine | null {
  const before = parentOf(world, eid);
  const old = entityScreenTransform(world, before);
  try {
    moveToParent(world, eid, parent);
  } catch {
    // A layer that cannot go there stays where it is.
  }
  const now = parentOf(world, eid);
  if (now === before) return null;
  if (hasComponent(world, eid, world.components.Scene)) {
    beginSceneIn(world, eid, now);
    activateScene(world, now ?? eid);
  } else if (now !== null) activateScene(world, now);
  return multiplyAffine(invertAffine(entityScreenTransform(world, now)), old);
}

/** Whether a layer was dragged out of its scene and yet stays there, because its keyframes are measured in it. */
export const isKeptByKeyframes = (world: EditorWorld, eid: number, scenes: readonly number[]): boolean => {
  const home = homeScene(world, eid);
  return (
    home !== null &&
    !scenes.includes(home) &&
    !hasComponent(world, home, world.components.Selected) &&
    !isLiftedByMoves(world, eid) &&
    !isPinned(world, eid) &&
    hasPositionKeyframes(world, eid)
  );
};

/**
 * Hands a dragged layer over to the scene under the pointer, or out to the canvas. Returns what maps points
 * of the old parent's space into the new one's, or null when the parent stayed.
 */
export function reparentDragged(world: EditorWorld, eid: number, scenes: readonly number[]): Affine | null {
  const target = scenes[0] ?? null;
  const home = homeScene(world, eid);
  if (isLiftedByMoves(world, eid)) {
    setLift(world, target === home ? null : { eid, clip: target });
    return null;
  }
  const parent = parentOf(world, eid);
  if (parent === null) return target === null ? null : moveTo(world, eid, target);
  if (home === null || home === target || scenes.includes(home)) return null;
  if (hasComponent(world, home, world.components.Selected)) return null;
  if (isPinned(world, eid) || hasPositionKeyframes(world, eid)) return null;
  return moveTo(world, eid, target);
}
