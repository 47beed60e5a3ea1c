import type { DropPlace } from "@editor/canvas/drops";
import { hitTestEntity } from "@engine/render/hit";
import { type EditorWorld, hasComponent, stackingOrderOf } from "@engine/world/core";
import { templates } from "@engine/world/templates";

/** A point of a drop in canvas pixels. */
export const onScreen = ({ resolution }: EditorWorld, { x, y }: DropPlace["onCanvas"]) => ({
  x: x * resolution,
  y: y * resolution,
});

/** The template under the pointer: a layer of the frame there, or the frame itself. */
export function templateAt(world: EditorWorld, { onCanvas, scene }: DropPlace): number | null {
  if (scene === null) return null;
  const { Computed, Hidden } = world.components;
  const point = onScreen(world, onCanvas);
  const layers = stackingOrderOf(world, scene).toReversed();
  const layer = layers.find(
    (eid) =>
      templates.hostKind(world, eid) === "layer" &&
      Computed.visibility[eid] !== 0 &&
      !hasComponent(world, eid, Hidden) &&
      hitTestEntity(world, eid, point),
  );
  return layer ?? (templates.hostKind(world, scene) === "scene" ? scene : null);
}

/** The template of the frame under the pointer where it is the only one there: a dock is much smaller than its frame. */
export function templateAround(world: EditorWorld, { scene }: DropPlace): number | null {
  const layers = scene === null ? [] : stackingOrderOf(world, scene);
  const found = layers.filter((eid) => templates.hostKind(world, eid) === "layer");
  return found.length === 1 ? found[0]! : null;
}
