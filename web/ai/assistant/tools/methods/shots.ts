import { type EditorWorld, setComponent, stackingOrderOf } from "@engine/world/core";
import { nestFrame } from "@templates/programs";
import { besidePerson } from "./selection";

export interface ShotTime {
  /** The frame of the film at which the shot begins. */
  start: number;
  length: number;
  /** Frames of the shot that are skipped. */
  from: number;
}

/** Moves a frame into another one, where it becomes a layer that plays for a while. Answers the layer. */
export function nestShot(
  world: EditorWorld,
  frame: number,
  film: number,
  { start, length, from }: ShotTime,
): number {
  const { Delay, Position, Trim } = world.components;
  const before = new Set(stackingOrderOf(world, film));
  besidePerson(world, () => nestFrame(world, frame, film, 0));
  const shot = stackingOrderOf(world, film).find((layer) => !before.has(layer));
  if (shot === undefined) throw new Error(`${frame} can't go into ${film}`);
  setComponent(world, shot, Position, { x: 0, y: 0 });
  setComponent(world, shot, Delay, start - from);
  setComponent(world, shot, Trim, { start: from, end: from + length });
  return shot;
}
