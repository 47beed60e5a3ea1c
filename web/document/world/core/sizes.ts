import { GeometryKind } from "./codes";
import { documentSlots } from "./document-slots";
import { hasComponent } from "./entities";
import type { EditorWorld } from "./world";

/** The size that an entity's `Size` asks for, in whole pixels; what it has now where that says nothing. */
function getRequestedSize(world: EditorWorld, eid: number): { width: number; height: number } {
  const { Computed, Size } = world.components;
  const has = hasComponent(world, eid, Size);
  return {
    width: Math.round((has ? Size.width[eid] : undefined) ?? Computed.width[eid] ?? 0),
    height: Math.round((has ? Size.height[eid] : undefined) ?? Computed.height[eid] ?? 0),
  };
}

/** Gives an entity the size that is set for it, until its keyframes say otherwise at the playhead. */
export function resetComputedSize(world: EditorWorld, eid: number): void {
  const { width, height } = getRequestedSize(world, eid);
  world.components.Computed.width[eid] = width;
  world.components.Computed.height[eid] = height;
}

/** Works out an entity's computed size. A text's comes from its layout, a group's from its content. */
export function refreshComputedSize(world: EditorWorld, eid: number): void {
  const { Geometry, Group } = world.components;
  if (hasComponent(world, eid, Group)) return;
  if (hasComponent(world, eid, Geometry) && Geometry[eid] === GeometryKind.TEXT) {
    documentSlots.layoutText(world, eid);
    return;
  }
  resetComputedSize(world, eid);
}
