import { type EditorWorld, hasComponent, setComponent } from "@engine/world/core";

/** Stands in until layers resize with their constraints. */
export function resizeEntity(
  world: EditorWorld,
  eid: number,
  size: { width?: number; height?: number },
): void {
  if (!hasComponent(world, eid, world.components.Group))
    setComponent(world, eid, world.components.Size, size);
}
