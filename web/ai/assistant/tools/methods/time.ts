import {
  clipEdgeBounds,
  clipRate,
  cutClipEnd,
  playWithinMedia,
  resolveClipOverlaps,
  setClipEnd,
} from "@document/clips";
import { type EditorWorld, hasComponent, parentOf, setComponent } from "@document/world/core";
import { changeLength, isShotOfFilm } from "./shots";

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

const endsWithMedia = (frames: number) => `its media ends after ${frames} frames, and so does it`;

/**
 * Ends a new clip with its film or sound, as it would stand still or be silent from there on. Answers what there is to say
 * of one that was to last longer.
 */
export function endWithMedia(
  world: EditorWorld,
  layer: number,
  asked: number | undefined,
): { note?: string } {
  const { duration } = world.components.Computed;
  playWithinMedia(world, layer);
  const isShort = asked !== undefined && (duration[layer] ?? 0) < Math.round(asked);
  return isShort ? { note: endsWithMedia(duration[layer]!) } : {};
}

/**
 * Has a clip last so many frames, or until its media ends, which is what it answers then. A cut one ends there as on the
 * timeline, and so does its Out; else what belongs to it follows.
 */
export function setLength(
  world: EditorWorld,
  layer: number,
  asked: number,
  { isCut }: { isCut: boolean },
): string | undefined {
  const { duration, start: starts } = world.components.Computed;
  const start = starts[layer] ?? 0;
  const parent = parentOf(world, layer);
  // Without a length of its own it is as long as what it holds.
  const film = parent !== null && hasComponent(world, parent, world.components.Trim) ? parent : null;
  const filmBefore = film === null ? 0 : duration[film];
  const length = Math.min(Math.round(asked), clipEdgeBounds(world, layer, "end").max - start);
  const move = () => setClipEnd(world, layer, start + length);
  if (isCut) cutClipEnd(world, layer, move);
  else changeLength(world, layer, move);
  // Shots have made room.
  if (isCut || !isShotOfFilm(world, layer)) resolveClipOverlaps(world, [layer]);
  const said = length < Math.round(asked) ? [endsWithMedia(length)] : [];
  if (film !== null && duration[film] !== filmBefore) said.push(`${film} lasts ${duration[film]} frames now`);
  return said.join(". ") || undefined;
}
