import { clipRate } from "@engine/clips";
import { type EditorWorld, hasComponent, setComponent } from "@engine/world/core";

/** How late a layer begins after its `Delay`: one that was cut at its beginning, and a group whose first layer begins late. */
function lateBy(world: EditorWorld, layer: number): number {
  const { Computed, Trim } = world.components;
  return hasComponent(world, layer, Trim)
    ? (Trim.start[layer] ?? 0) / clipRate(world, layer)
    : (Computed.start[layer] ?? 0) - (Computed.delay[layer] ?? 0);
}

/** The frame of what it lies in at which a layer begins. */
export function beginningOf(world: EditorWorld, layer: number): number {
  const { Delay } = world.components;
  const delay = hasComponent(world, layer, Delay) ? (Delay[layer] ?? 0) : 0;
  return Math.round(delay + lateBy(world, layer));
}

/** Lets a layer begin at a frame of what it lies in. */
export function moveInTime(world: EditorWorld, layer: number, start: number): void {
  setComponent(world, layer, world.components.Delay, Math.round(start - lateBy(world, layer)));
}
