import { type EditorWorld, parentOf, setComponent, stackingOrderOf } from "@engine/world/core";
import { nestFrame } from "@templates/programs";
import { entityKindOf } from "./kind";
import { besidePerson } from "./selection";

export interface ShotTime {
  /** The frame of the film at which the shot begins. */
  start: number;
  length: number;
  /** Frames of the shot that are skipped. */
  from: number;
}

/** Says which shots a longer one now plays into: they cover what was won, until they are moved along. */
export function shotsInTheWay(world: EditorWorld, shot: number, length: number): string | undefined {
  const film = parentOf(world, shot);
  const isShot = (eid: number) => entityKindOf(world, eid) === "frame";
  if (film === null || !isShot(shot)) return undefined;
  const { start } = world.components.Computed;
  const from = start[shot] ?? 0;
  const next = stackingOrderOf(world, film).filter(
    (other) => isShot(other) && start[other]! > from && start[other]! < from + length,
  );
  if (!next.length) return undefined;
  return `It now plays into ${next.join(" and ")}: give all shots behind it a later start, and ${film} a longer duration`;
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
