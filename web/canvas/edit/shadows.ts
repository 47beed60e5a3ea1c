/*
 * Creates a drop shadow as a child entity of a layer, with defaults for whatever the caller leaves
 * out. Creation, styling and attachment share one transaction, which returns the new entity.
 */
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  setComponent,
} from "@document/world/core";

export const NEW_SHADOW = { color: 0, opacity: 0.25, blur: 4, offset: { x: 0, y: 4 } };

/** Adds a drop shadow in front of those that a layer has. */
export function addShadow(world: EditorWorld, layer: number, look: Partial<typeof NEW_SHADOW> = {}): number {
  const { Appearance, Blur, Color, Offset, Shadow } = world.components;
  // The merge is shallow: a given `offset` replaces the default whole, so it needs both x and y.
  const { color, opacity, blur, offset } = { ...NEW_SHADOW, ...look };
  return world.history.transaction("Add shadow", () => {
    const shadow = createEntity(world);
    attachComponent(world, shadow, Shadow);
    setComponent(world, shadow, Color, color);
    setComponent(world, shadow, Appearance, { opacity });
    setComponent(world, shadow, Blur, blur);
    setComponent(world, shadow, Offset, offset);
    appendChild(world, shadow, layer);
    return shadow;
  });
}
