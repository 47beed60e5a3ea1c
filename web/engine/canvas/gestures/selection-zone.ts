import { selectedLayers } from "@engine/canvas/camera";
import type { PassThroughTest } from "@engine/canvas/input";
import { hitTestEntity } from "@engine/render/hit";
import { type EditorWorld, entitySubtree, hasComponent } from "@engine/world/core";
import type { Point } from "@engine/world/geometry";

function layerBelow(world: EditorWorld, index: number, point: Point): number | null {
  const { Deleted } = world.components;
  for (let at = index - 1; at >= 0; at -= 1) {
    const { target } = world.hitRegions[at];
    if (target.kind !== "entity" || hasComponent(world, target.id, Deleted)) continue;
    if (hitTestEntity(world, target.id, point)) return target.id;
  }
  return null;
}

/**
 * The selection's frame takes presses in its gaps, and on a selected layer that another one covers. Anywhere
 * else the layer under the pointer hears of them, so that one of many, or a layer inside a selected scene, can
 * be picked.
 */
export const passesSelectionFrame: PassThroughTest = (world, { target }, index, point) => {
  if (target.id !== "selection") return false;
  const below = layerBelow(world, index, point);
  if (below === null) return false;
  if (hasComponent(world, below, world.components.Selected)) return true;
  return !selectedLayers(world).some(
    (eid) => hitTestEntity(world, eid, point) && !entitySubtree(world, eid).includes(below),
  );
};
