import { isSequence } from "@canvas/edit/kinds";
import { clipEdgeBounds, playableFrames, setClipEnd, shiftClip } from "@document/clips";
import { lastsToEnd } from "@document/world/animation";
import {
  ancestorsOf,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  parentOf,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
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

/** Seconds by which a sound or a title may begin before the shot that it belongs to. */
const LEAD_IN = 0.5;
/** Seconds for which shots may lie over each other where one fades into the next. */
const MOST_OVERLAP = 1;

const isFrame = (world: EditorWorld, layer: number): boolean =>
  ["frame", "scene"].includes(entityKindOf(world, layer));

/** Whether a layer is a picture of its own in a film: a frame, or whatever else covers all of it. */
function isShot(world: EditorWorld, layer: number, film: number): boolean {
  const { Computed, Geometry } = world.components;
  if (isFrame(world, layer) || isSequence(world, layer)) return true;
  const covers = (["width", "height"] as const).every(
    (side) => Computed[side][layer]! >= Computed[side][film]! - 1,
  );
  return covers && Geometry[layer] === GeometryKind.RECT && hasComponent(world, layer, Geometry);
}

/** Ends a layer that has an end of its own at a frame of the timeline, or with its media. */
function endAt(world: EditorWorld, layer: number, end: number): void {
  if (!hasComponent(world, layer, world.components.Trim) || lastsToEnd(world, layer)) return;
  setClipEnd(world, layer, Math.min(end, clipEdgeBounds(world, layer, "end").max));
}

/** Has the layers of a frame that ended with it do so again. */
function endTogether(world: EditorWorld, frame: number, before: number, now: number): void {
  const { end, start } = world.components.Computed;
  for (const layer of stackingOrderOf(world, frame)) {
    if (Math.abs(end[layer]! - before) > 1 || start[layer]! >= now) continue;
    endTogether(world, layer, before, now);
    endAt(world, layer, now);
  }
}

/**
 * What stands over a shot that ends at another frame now ends with it, what comes later moves along, and so does the end of
 * the film.
 */
function moveLater(world: EditorWorld, shot: number, ends: ReadonlyMap<number, number>): void {
  const { end, start } = world.components.Computed;
  const film = parentOf(world, shot);
  if (film === null) return;
  const [before, now, filmEnd] = [ends.get(shot)!, end[shot]!, ends.get(film)!];
  const others = stackingOrderOf(world, film).filter((layer) => layer !== shot);
  const shots = others.filter((layer) => isShot(world, layer, film));
  // A frame is more than a single film or photo in it, and may go on without that.
  if (now < before && !shots.length && !isSequence(world, shot)) return;
  // What begins in the middle of it is an insert that belongs to it.
  const overlap = Math.min(MOST_OVERLAP * world.frameRate, (before - start[shot]!) / 2);
  const later = shots.filter((layer) => start[layer]! >= before - overlap);
  const next = Math.min(filmEnd, ...later.map((layer) => start[layer]!));
  const free = Math.max(0, next - before);
  // A pause before the next shot is used up by a longer one, and gets longer by a shorter one.
  const by = now > before ? Math.max(0, now - before - free) : free ? 0 : now - before;
  const lead = LEAD_IN * world.frameRate;
  const goesAlong = (layer: number) =>
    later.includes(layer) ||
    (end[layer]! > before && start[layer]! > start[shot]! && start[layer]! >= before - lead);
  // Music and films that are heard over a cut go on as they are.
  const playsOn = (layer: number) =>
    end[layer]! >= filmEnd || (end[layer]! > before && playableFrames(world, layer) === null);
  for (const layer of others) {
    if (goesAlong(layer)) shiftClip(world, layer, by);
    else if (Math.abs(end[layer]! - before) <= 1 && start[layer]! < now) endAt(world, layer, now);
    else if (playsOn(layer)) endAt(world, layer, end[layer]! + by);
  }
  if (!by) return;
  // A sequence is as long as its clips.
  endAt(world, film, filmEnd + by);
  moveLater(world, film, ends);
}

/** Whether a layer is one of several pictures that play one after another. */
export const isShotOfFilm = (world: EditorWorld, layer: number): boolean => {
  const film = parentOf(world, layer);
  return film !== null && isShot(world, layer, film);
};

/**
 * Gives a shot or frame another length, with all that this means for its film: the layers in it last as long as it does,
 * later shots move along with their sounds and titles, and the film ends later.
 */
export function changeLength<T>(world: EditorWorld, shot: number, change: () => T): T {
  const { end } = world.components.Computed;
  const ends = new Map([shot, ...ancestorsOf(world, shot)].map((eid) => [eid, end[eid]!]));
  const said = change();
  const [before, now] = [ends.get(shot)!, end[shot]!];
  if (now === before) return said;
  if (isFrame(world, shot)) endTogether(world, shot, before, now);
  if (isShotOfFilm(world, shot)) moveLater(world, shot, ends);
  return said;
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
