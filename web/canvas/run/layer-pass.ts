import { moveLayer } from "@document/loop/motion-pass";
import { updateLocalTimes } from "@document/time";
import {
  keepTurnedGroups,
  placeSubtree,
  settleSubtree,
  updateContainerSize,
  updateLocalTransform,
} from "@document/transforms";
import { type EditorWorld, hasComponent, notePictureChange, parentOf, rootOf } from "@document/world/core";
import { reachesCanvas } from "@picture/render/extent";
import { measureTexts } from "./text-pass";

/** Brings single layers up to date whose own values changed, and the groups around them, whose size may follow. */
export function settleLayers(world: EditorWorld, layers: readonly number[]): void {
  const { Culled, Deleted, Group } = world.components;
  const living = layers.filter((layer) => !hasComponent(world, layer, Deleted));
  const away = living.filter((layer) => hasComponent(world, layer, Culled));
  for (const layer of living) {
    updateLocalTimes(world, rootOf(world, layer), layer);
    moveLayer(world, layer);
  }
  measureTexts(world, living);
  keepTurnedGroups(world);
  for (const layer of living) {
    settleSubtree(world, layer);
    let outermost = layer;
    let parent = parentOf(world, layer);
    while (parent !== null && hasComponent(world, parent, Group)) {
      updateContainerSize(world, parent);
      updateLocalTransform(world, parent);
      outermost = parent;
      parent = parentOf(world, parent);
    }
    placeSubtree(world, outermost, parent);
    if (parent !== null) showAgain(world, rootOf(world, parent));
  }
  // Out of view, films don't follow the playhead: the next frame brings them to it.
  if (away.some((layer) => !hasComponent(world, layer, Culled))) notePictureChange();
}

/** A frame beside the view is left out with all in it, until something in it reaches into the view. */
function showAgain(world: EditorWorld, frame: number): void {
  const { canvas, components } = world;
  if (!canvas || !hasComponent(world, frame, components.Culled)) return;
  if (reachesCanvas(world, frame, canvas.width, canvas.height)) placeSubtree(world, frame, null);
}
