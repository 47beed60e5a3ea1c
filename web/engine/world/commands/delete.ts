/*
 * Deletes the selection as one undo step and then clears away the containers it emptied. Selected
 * keyframes take precedence: while there are any, selected layers stay. Parents are noted first,
 * the targets go next, and the empty tracks or sequences above them last. If the active scene went
 * too, another one is activated before listeners hear of the selection.
 */
import { holdGroups } from "@engine/transforms";
import {
  activateScene,
  ChildOf,
  childrenInOrder,
  deleteEntity,
  type EditorWorld,
  hasComponent,
  isLayer,
  isLive,
  noneOf,
  notifySelectionChanged,
  parentOf,
  queryEntities,
  selectInStep,
} from "../core";

/** Selected keyframes that are not meant themselves. */
let isMarked: (keyframe: number) => boolean = () => false;
export function registerMarkedKeyframes(test: (keyframe: number) => boolean): void {
  isMarked = test;
}

/** Deletes what is selected, and the tracks and sequences that it leaves empty. */
export function deleteSelection(world: EditorWorld): void {
  const { Selected, Deleted, Keyframe, KeyframeTrack, Sequential, Geometry, Scene, Hidden } =
    world.components;
  const selected = queryEntities(world, [Selected, noneOf(Deleted)]);
  const keyframes = selected.filter((eid) => hasComponent(world, eid, Keyframe));
  // When every selected keyframe is marked, nothing is left to delete, and the layers are not
  // taken instead.
  const targets = keyframes.length ? keyframes.filter((keyframe) => !isMarked(keyframe)) : selected;
  if (!targets.length) return;
  const parents = new Set(targets.flatMap((eid) => parentOf(world, eid) ?? []));
  // Called before the transaction, while the targets still exist; the function it returns runs at
  // the end of the same undo step.
  const settleGroups = keyframes.length ? () => {} : holdGroups(world, targets);

  world.history.transaction("Delete", () => {
    if (!keyframes.length) selectInStep(world, []);
    // A target may be gone by its turn, so each is tested just before.
    for (const eid of targets) if (isLive(world, eid)) deleteEntity(world, eid);
    for (const parent of parents) {
      if (hasComponent(world, parent, KeyframeTrack)) {
        const keyed = queryEntities(world, [Keyframe, noneOf(Deleted), ChildOf(parent)]).length > 0;
        if (isLive(world, parent) && !keyed) deleteEntity(world, parent);
        continue;
      }
      let at: number | null = parent;
      // Climbs as long as sequences turn out empty: if the only clip of an inner sequence goes,
      // that sequence goes, and then the outer one if it held nothing else. The first one that
      // still has a layer ends the climb.
      while (at !== null && isLive(world, at) && hasComponent(world, at, Sequential)) {
        if (childrenInOrder(world, at, []).some((child) => isLayer(world, child))) break;
        const above = parentOf(world, at);
        deleteEntity(world, at);
        at = above;
      }
    }
    settleGroups();
  });

  const { scene } = world.selection;
  if (scene !== null && !isLive(world, scene)) {
    // Only a visible scene without a parent can take over; with none left, null is activated.
    const next = queryEntities(world, [Scene, Geometry, noneOf(Deleted, Hidden, ChildOf("*"))])[0];
    activateScene(world, next ?? null);
  }
  notifySelectionChanged(world);
}

/** The selected layers, groups and adjustment layers. */
export const selectedForEdit = (world: EditorWorld): number[] =>
  queryEntities(world, [world.components.Selected, noneOf(world.components.Deleted)]).filter((eid) =>
    isLayer(world, eid),
  );
