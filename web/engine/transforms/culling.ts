/*
 * Keeps the Culled mark of entities in step with what can be seen on the canvas. Only an entity
 * without a parent is tested against the canvas; the others take over their parent's mark, so a
 * parent has to be updated before its children. Two slots can keep an entity whose flat bounds
 * miss the canvas, and both answer no until they are filled.
 */
import { createSlots } from "@engine/basics";
import { attachComponent, detachComponent, type EditorWorld, hasComponent } from "@engine/world/core";

/** Tells whether a layer whose flat bounds miss the canvas is still seen on it, tilted in space. */
type ProjectedVisibility = (world: EditorWorld, eid: number, width: number, height: number) => boolean;

export const projectedVisibility = createSlots<{ isSeen: ProjectedVisibility }>("projected visibility", {
  isSeen: () => false,
});

/** Tells of layers that leave copies of themselves outside their bounds. */
export const copiedLayers = createSlots<{ isCopied: (world: EditorWorld, eid: number) => boolean }>(
  "copied layers",
  { isCopied: () => false },
);

function isTopLevelVisible(world: EditorWorld, eid: number): boolean {
  const { WorldBounds } = world.components;
  const { canvas } = world;
  // With no canvas to measure against, everything counts as visible.
  if (!canvas) return true;
  // Edges count as touching: on a canvas 800 wide, a minX of 800 is still visible and 801 is not.
  const touchesCanvas =
    WorldBounds.maxX[eid] >= 0 &&
    WorldBounds.minX[eid] <= canvas.width &&
    WorldBounds.maxY[eid] >= 0 &&
    WorldBounds.minY[eid] <= canvas.height;
  return (
    touchesCanvas ||
    projectedVisibility.isSeen(world, eid, canvas.width, canvas.height) ||
    copiedLayers.isCopied(world, eid)
  );
}

export function updateCulling(world: EditorWorld, eid: number, parent: number | null): void {
  const { Culled } = world.components;
  const visible = parent === null ? isTopLevelVisible(world, eid) : !hasComponent(world, parent, Culled);
  // Visible and Culled are opposites, so when the two values differ the mark is already right and
  // nothing is written.
  if (visible !== hasComponent(world, eid, Culled)) return;
  if (visible) detachComponent(world, eid, Culled, false);
  else attachComponent(world, eid, Culled, false);
}
