import { readMatrix } from "@document/transforms";
import { ancestorsOf, type EditorWorld, hasComponent } from "@document/world/core";
import type { Bounds } from "@document/world/geometry";
import { adjustments } from "@picture/paint";
import { drawHooks } from "@picture/render/draw";
import { drawnBounds } from "@picture/render/extent";

/** With more changed layers, drawing everything is cheaper. */
const FEW_LAYERS = 20;

/** Whether what a layer shows is seen nowhere but where it lies: no mask, and in nothing that blurs, throws a shadow or turns. */
function standsAlone(world: EditorWorld, layer: number): boolean {
  const { Cache, Computed, Group, IsMask } = world.components;
  const carriesOn = (eid: number) =>
    hasComponent(world, eid, Group) ||
    Boolean(Cache.shadows[eid]?.length) ||
    (Computed.blur[eid] ?? 0) > 0 ||
    adjustments.effectsWithAdjustments(world, eid).length > 0;
  return !hasComponent(world, layer, IsMask) && !ancestorsOf(world, layer).some(carriesOn);
}

/** How far each of these layers is drawn now, in canvas pixels; null when that can't be told of all. */
export function extentsOf(world: EditorWorld, layers: readonly number[]): Map<number, Bounds> | null {
  const { WorldTransform } = world.components;
  // A layer that is carried out of its frame is drawn elsewhere.
  if (layers.length > FEW_LAYERS || drawHooks.lifted(world)) return null;
  const extents = new Map<number, Bounds>();
  for (const layer of layers) {
    const extent = standsAlone(world, layer)
      ? drawnBounds(world, layer, readMatrix(WorldTransform, layer))
      : null;
    if (!extent) return null;
    extents.set(layer, extent);
  }
  return extents;
}
