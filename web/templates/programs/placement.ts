import {
  detachComponent,
  type EditorWorld,
  hasComponent,
  parentOf,
  setComponent,
  stackingOrderOf,
} from "@engine/world/core";
import { FAMILIES } from "../registry/families";
import { currentTemplate } from "./settings";
import { getTemplateDrawingSurface, hostKind } from "./surfaces";

/** Where a layer stands in a frame whose template is a scene in space: before it, among its cards or behind it. */
export type LayerPlacement = "front" | "middle" | "back";

/** The key of layers among the cards. */
const MIDDLE_KEY = "velk-middle";

const isMarked = (world: EditorWorld, layer: number): boolean =>
  world.components.Key[layer] === MIDDLE_KEY && hasComponent(world, layer, world.components.Key);

/** Only a frame lays layers beside its template; one that is a layer itself holds none. */
const spaceOf = (world: EditorWorld, host: number) =>
  hostKind(world, host) === "scene"
    ? FAMILIES.get(currentTemplate(world, host)?.template ?? "")?.space
    : undefined;

/** Whether the template of its frame draws a layer among its cards. */
export function isAmongCards(world: EditorWorld, layer: number): boolean {
  if (!isMarked(world, layer)) return false;
  const host = parentOf(world, layer);
  return host !== null && spaceOf(world, host)?.hasMiddle === true;
}

/** Where a layer could stand; nowhere in particular when its frame shows no scene in space. */
export function placementsFor(world: EditorWorld, layer: number): readonly LayerPlacement[] {
  const host = parentOf(world, layer);
  const space = host === null ? undefined : spaceOf(world, host);
  if (!space || getTemplateDrawingSurface(world, host!) === layer) return [];
  return space.hasMiddle ? ["front", "middle", "back"] : ["front", "back"];
}

export function placementOf(world: EditorWorld, layer: number): LayerPlacement {
  if (isAmongCards(world, layer)) return "middle";
  const host = parentOf(world, layer);
  const surface = host === null ? null : getTemplateDrawingSurface(world, host);
  if (surface === null) return "front";
  const order = stackingOrderOf(world, host);
  return order.indexOf(layer) < order.indexOf(surface) ? "back" : "front";
}

/** Moves a layer before, among or behind the cards of its frame's template, in one step. */
export function placeLayer(world: EditorWorld, layer: number, placement: LayerPlacement): void {
  const host = parentOf(world, layer);
  const surface = host === null ? null : getTemplateDrawingSurface(world, host);
  if (surface === null || placementOf(world, layer) === placement) return;
  const { ItemIndex, Key } = world.components;
  world.history.transaction("Placement", () => {
    if (placement === "middle") {
      setComponent(world, layer, Key, MIDDLE_KEY);
      return;
    }
    if (isMarked(world, layer)) detachComponent(world, layer, Key);
    if (placementOf(world, layer) === placement) return;
    const order = stackingOrderOf(world, host).filter((eid) => eid !== layer);
    order.splice(order.indexOf(surface) + (placement === "front" ? 1 : 0), 0, layer);
    for (const [index, eid] of order.entries()) {
      if (ItemIndex[eid] !== index) setComponent(world, eid, ItemIndex, index);
    }
  });
}
