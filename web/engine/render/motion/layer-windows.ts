import type { EditorWorld } from "@engine/world/core";
import type { Point } from "@engine/world/geometry";

/**
 * Masked animations show a layer only within its own place, as if it came through a window there. Kept for one frame:
 * how far the layer stands from its window, in its parent's space.
 */
const windows = new WeakMap<EditorWorld, Map<number, Point>>();

export function registerLayerWindow(world: EditorWorld, layer: number, shift: Point): void {
  let known = windows.get(world);
  if (!known) windows.set(world, (known = new Map()));
  const other = known.get(layer);
  known.set(layer, other ? { x: other.x + shift.x, y: other.y + shift.y } : shift);
}

export const layerWindowShift = (world: EditorWorld, layer: number): Point | null =>
  windows.get(world)?.get(layer) ?? null;

export const clearLayerWindows = (world: EditorWorld): void => windows.get(world)?.clear();
