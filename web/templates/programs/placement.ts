import {
  detachComponent,
  type EditorWorld,
  hasComponent,
  parentOf,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { AMONG_CARDS_KEY, isTemplateLayer } from "@document/world/templates";
import { FAMILIES } from "../families/index";
import { currentTemplate } from "./settings";
import { getTemplateDrawingSurface, hostKind } from "./surfaces";

/** Where a layer stands in a frame whose template is a scene in space: before it, among its cards or behind it. */
export type LayerPlacement = "front" | "middle" | "back";

const isMarked = (world: EditorWorld, layer: number): boolean =>
  world.components.Key[layer] === AMONG_CARDS_KEY && hasComponent(world, layer, world.components.Key);

/**
 * The template beside which the members of a frame or layer stand: that of the frame, or the only one in a layer that
 * was a frame itself. One that is a layer of an ordinary frame has nothing beside it.
 */
function templateBeside(world: EditorWorld, parent: number): { host: number; surface: number } | null {
  const { Deleted, Scene } = world.components;
  if (hostKind(world, parent) === "scene") {
    const surface = getTemplateDrawingSurface(world, parent);
    return surface === null ? null : { host: parent, surface };
  }
  if (hasComponent(world, parent, Scene) || hostKind(world, parent) !== null) return null;
  const within = (world.entities.children[parent] ?? []).filter(
    (child) => isTemplateLayer(world, child) && !hasComponent(world, child, Deleted),
  );
  return within.length === 1 ? { host: within[0], surface: within[0] } : null;
}

function spaceOf(world: EditorWorld, parent: number) {
  const beside = templateBeside(world, parent);
  return beside ? FAMILIES.get(currentTemplate(world, beside.host)?.template ?? "")?.space : undefined;
}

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
  if (!space || templateBeside(world, host!)?.surface === layer) return [];
  return space.hasMiddle ? ["front", "middle", "back"] : ["front", "back"];
}

export function placementOf(world: EditorWorld, layer: number): LayerPlacement {
  if (isAmongCards(world, layer)) return "middle";
  const host = parentOf(world, layer);
  const surface = host === null ? undefined : templateBeside(world, host)?.surface;
  if (host === null || surface === undefined) return "front";
  const order = stackingOrderOf(world, host);
  return order.indexOf(layer) < order.indexOf(surface) ? "back" : "front";
}

/** Moves a layer before, among or behind the cards of its frame's template, in one step. */
export function placeLayer(world: EditorWorld, layer: number, placement: LayerPlacement): void {
  const host = parentOf(world, layer);
  const surface = host === null ? undefined : templateBeside(world, host)?.surface;
  if (host === null || surface === undefined || placementOf(world, layer) === placement) return;
  const { ItemIndex, Key } = world.components;
  world.history.transaction("Placement", () => {
    if (placement === "middle") {
      setComponent(world, layer, Key, AMONG_CARDS_KEY);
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
