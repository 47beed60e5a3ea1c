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

const heldKeys = new WeakMap<EditorWorld, Map<string, number>>();

/** Keeps top-level layers with this key awake while they are out of view; returns the release. */
export function holdKeyVisible(world: EditorWorld, key: string): () => void {
  const held = heldKeys.get(world) ?? new Map<string, number>();
  heldKeys.set(world, held);
  held.set(key, (held.get(key) ?? 0) + 1);
  let released = false;
  return () => {
    if (released) return;
    released = true;
    const count = (held.get(key) ?? 0) - 1;
    if (count > 0) held.set(key, count);
    else held.delete(key);
  };
}

function isTopLevelVisible(world: EditorWorld, eid: number): boolean {
  const { Key, WorldBounds } = world.components;
  const { canvas } = world;
  if (!canvas) return true;
  if (heldKeys.get(world)?.has(Key[eid] ?? "")) return true;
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
  if (visible !== hasComponent(world, eid, Culled)) return;
  if (visible) detachComponent(world, eid, Culled, false);
  else attachComponent(world, eid, Culled, false);
}
