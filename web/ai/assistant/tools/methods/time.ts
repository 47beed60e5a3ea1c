import { clipRate } from "@engine/clips";
import { type EditorWorld, hasComponent, setComponent } from "@engine/world/core";

/**
 * Lets a layer begin at a frame of what it lies in: also one that was cut at its beginning, and a group whose first
 * layer begins late.
 */
export function moveInTime(world: EditorWorld, layer: number, start: number): void {
  const { Computed, Delay, Trim } = world.components;
  const cut = hasComponent(world, layer, Trim)
    ? (Trim.start[layer] ?? 0) / clipRate(world, layer)
    : (Computed.start[layer] ?? 0) - (Computed.delay[layer] ?? 0);
  setComponent(world, layer, Delay, Math.round(start - cut));
}
