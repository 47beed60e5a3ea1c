import { type EditorWorld, perWorld } from "@document/world/core";
import type { LayerWindow } from "../draw";

/** Masked animations show a layer only within its own place, as if it came through a window there. Kept for one frame. */
const windows = perWorld(() => new Map<number, LayerWindow>());

export function registerLayerWindow(world: EditorWorld, layer: number, window: LayerWindow): void {
  const known = windows(world);
  const other = known.get(layer);
  known.set(
    layer,
    other
      ? {
          x: window.x + other.x,
          y: window.y + other.y,
          wayX: Math.max(window.wayX, other.wayX),
          wayY: Math.max(window.wayY, other.wayY),
        }
      : window,
  );
}

export const getLayerWindow = (world: EditorWorld, layer: number): LayerWindow | null =>
  windows(world).get(layer) ?? null;

/** Of one layer, or of all. */
export function clearLayerWindows(world: EditorWorld, layer?: number): void {
  if (layer === undefined) windows(world).clear();
  else windows(world).delete(layer);
}
