import { sceneFocus } from "@canvas/scene-focus";
import { selectEntitiesOnly } from "@document/clips";
import { selectedForEdit } from "@document/commands/delete";
import {
  activateScene,
  type EditorWorld,
  hasComponent,
  parentOf,
  refreshInteractive,
  sceneOf,
  stackingOrderOf,
} from "@document/world/core";
import { templates } from "@document/world/templates";
import { isOverTimeline } from "./hold-space";
import { cameraOf } from "./keyboard";

/**
 * Selects everything beside the selected layer; without one, what the open frame holds, or else the canvas. Where one
 * frame is shown alone, only what is in it.
 */
export function selectAllLayers(world: EditorWorld): void {
  const { Hidden } = world.components;
  const alone = sceneFocus.focusedScene(world);
  // A click on the timeline's ground leaves its scene selected. Who then selects all means the clips.
  const isGround = (eid: number) => isOverTimeline() && hasComponent(world, eid, world.components.Scene);
  const [first] = selectedForEdit(world).filter(
    (eid) => !isGround(eid) && (alone === null || (eid !== alone && sceneOf(world, eid) === alone)),
  );
  const scene = alone ?? world.selection.scene;
  const holds = (parent: number | null) =>
    stackingOrderOf(world, parent).filter(
      (eid) =>
        !hasComponent(world, eid, Hidden) &&
        (parent === null || templates.getTemplateDrawingSurface(world, parent) !== eid),
    );
  const inside = first === undefined && scene !== null ? holds(scene) : [];
  const isDone = inside.length > 0 || (alone !== null && first === undefined);
  selectEntitiesOnly(world, isDone ? inside : holds(first === undefined ? null : parentOf(world, first)));
  refreshInteractive(world);
}

/** Selects an entity, opens its frame and brings it into view. */
export function selectAndReveal(world: EditorWorld, eid: number): void {
  selectEntitiesOnly(world, [eid]);
  const scene = sceneOf(world, eid);
  if (scene !== null) activateScene(world, scene);
  cameraOf(world)?.fitToSelection();
}

export function selectParentLayer(world: EditorWorld): void {
  const parents = new Set(selectedForEdit(world).flatMap((eid) => parentOf(world, eid) ?? []));
  if (parents.size) selectEntitiesOnly(world, parents);
}
