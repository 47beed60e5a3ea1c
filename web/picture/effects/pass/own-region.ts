import { type EditorWorld, type HitRegion, hasComponent } from "@document/world/core";

/**
 * The renderer leaves a layer's region before it asks the passes, and drawing the layer from within one leaves it
 * again: takes that one out of the list, at the place where it would stand.
 */
export function dropOwnRegion(world: EditorWorld, layer: number, regions: HitRegion[], at: number): void {
  const again = regions[at]?.target;
  const isInteractive = hasComponent(world, layer, world.components.Interactive);
  if (isInteractive && again?.kind === "entity" && again.id === layer) regions.splice(at, 1);
}
