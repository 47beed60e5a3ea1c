import { clipRate } from "@engine/world/animation";
import { type EditorWorld, hasComponent } from "@engine/world/core";

/** The part of its media that a clip uses, in frames of the world at the media's own speed. */
export function clipSourceRange(world: EditorWorld, clip: number): [start: number, end: number] {
  const { Computed, Trim } = world.components;
  const whole = (Computed.duration[clip] ?? 0) * clipRate(world, clip);
  return hasComponent(world, clip, Trim) ? [Trim.start[clip] ?? 0, Trim.end[clip] ?? whole] : [0, whole];
}
