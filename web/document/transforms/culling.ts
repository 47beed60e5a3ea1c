import { attachComponent, detachComponent, type EditorWorld, hasComponent } from "@document/world/core";
import { createSlots } from "@ground/basics";

/** For whoever knows how far layers draw: whether one whose flat bounds miss the canvas is still seen on it. */
export const seenBeyondBox = createSlots<{
  isSeen: (world: EditorWorld, eid: number, width: number, height: number) => boolean;
}>("seen beyond box", { isSeen: () => false });

/** Whether the flat bounds of a layer that was placed reach onto the canvas. */
export function touchesCanvas({ canvas, components }: EditorWorld, eid: number): boolean {
  const { minX, minY, maxX, maxY } = components.WorldBounds;
  if (!canvas) return true;
  return maxX[eid] >= 0 && minX[eid] <= canvas.width && maxY[eid] >= 0 && minY[eid] <= canvas.height;
}

function isTopLevelVisible(world: EditorWorld, eid: number): boolean {
  const { canvas } = world;
  if (!canvas) return true;
  return touchesCanvas(world, eid) || seenBeyondBox.isSeen(world, eid, canvas.width, canvas.height);
}

export function updateCulling(world: EditorWorld, eid: number, parent: number | null): void {
  const { Culled } = world.components;
  const visible = parent === null ? isTopLevelVisible(world, eid) : !hasComponent(world, parent, Culled);
  if (visible !== hasComponent(world, eid, Culled)) return;
  if (visible) detachComponent(world, eid, Culled, false);
  else attachComponent(world, eid, Culled, false);
}
