import { addRows, rowsOf } from "@document/keyframes";
import { addColorStop, gradientStops } from "@document/paints";
import { findKeyframeTrack, keyframesOf } from "@document/world/animation";
import { parseColorValue } from "@document/world/colour";
import { deleteEntity, type EditorWorld, PaintKind, setComponent, suspend } from "@document/world/core";
import { clamp01 } from "@ground/basics";
import type { SavedGradient } from "@ui/controls";
import { besideOthers } from "./beside";
import { readStops } from "./live-stops";

/**
 * Edits of a gradient's colour stops. Each reads the stops as they are at the playhead, in the order of their
 * offsets, and is one undo step.
 */

const WHITE = { color: 0xffffff, opacity: 1 };

/** Angles are kept from 0 to 360. */
export const wrapAngle = (degrees: number): number => ((degrees % 360) + 360) % 360;

const setOffset = (world: EditorWorld, stop: number, offset: number) =>
  setComponent(world, stop, world.components.ColorStop, { offset });

/** Moves a stop; one that meets another stays on its side. */
export function moveStop(world: EditorWorld, fill: number, stop: number, offset: number): void {
  const next = besideOthers(readStops(world, fill), stop, offset);
  if (next !== world.components.ColorStop.offset[stop]) setOffset(world, stop, next);
}

/** Adds a stop at a place, in the look of the nearest one. */
export function insertStop(world: EditorWorld, fill: number, offset: number): number {
  const stops = readStops(world, fill);
  const distance = (at: number) => Math.abs(at - offset);
  const nearest = stops.reduce(
    (best, stop) => (best && distance(best.offset) <= distance(stop.offset) ? best : stop),
    stops[0],
  );
  const { color, opacity } = nearest ?? WHITE;
  return world.history.transaction("Insert gradient stop", () =>
    addColorStop(world, fill, { offset, color, opacity }),
  );
}

/** Adds a stop at the start; the first one moves on to make room. */
export function addStop(world: EditorWorld, fill: number): number {
  const [first, second] = readStops(world, fill);
  return world.history.transaction("Add gradient stop", () => {
    if (first) setOffset(world, first.id, clamp01((second ?? first).offset / 2));
    const { color, opacity } = first ?? WHITE;
    return addColorStop(world, fill, { offset: 0, color, opacity });
  });
}

/** Adds a copy halfway to the next stop, or to the one before the last. Its colour changes as that of the first one does. */
export function duplicateStop(world: EditorWorld, fill: number, stop: number): number | null {
  const stops = readStops(world, fill);
  const at = stops.findIndex(({ id }) => id === stop);
  const source = stops[at];
  if (!source) return null;
  const own = clamp01(source.offset);
  const neighbour = stops[at + 1] ?? stops[at - 1];
  let offset = neighbour ? (own + clamp01(neighbour.offset)) / 2 : own;
  if (offset === own) offset = clamp01(own + 0.01);
  const { color, opacity } = source;
  return world.history.transaction("Duplicate gradient stop", () => {
    const copy = addColorStop(world, fill, { offset, color, opacity });
    for (const channel of ["stop.color", "stop.opacity"]) {
      const track = findKeyframeTrack(world, stop, channel);
      if (track !== null) addRows(world, rowsOf(world, track), copy);
    }
    return copy;
  });
}

/** A gradient needs two colours, so its last two stops stay. */
export function deleteStop(world: EditorWorld, fill: number, stop: number): boolean {
  if (gradientStops(world, fill).length <= 2) return false;
  deleteEntity(world, stop);
  return true;
}

export function deleteAllStops(world: EditorWorld, fill: number): void {
  world.history.transaction("Remove all gradient stops", () => {
    for (const stop of gradientStops(world, fill)) deleteEntity(world, stop);
  });
}

export function spreadStops(world: EditorWorld, fill: number): void {
  const stops = readStops(world, fill);
  if (stops.length < 2) return;
  world.history.transaction("Redistribute gradient stops", () => {
    for (const [at, { id }] of stops.entries()) setOffset(world, id, at / (stops.length - 1));
  });
}

/** Turns a gradient over. Stops that move over time go the other way at each moment. */
export function flipGradient(world: EditorWorld, fill: number): void {
  const { Keyframe } = world.components;
  world.history.transaction("Flip gradient", () => {
    for (const { id, offset } of readStops(world, fill)) {
      const track = findKeyframeTrack(world, id, "stop.offset");
      for (const key of track === null ? [] : keyframesOf(world, track))
        setComponent(world, key, Keyframe, { value: 1 - (Keyframe.value[key] ?? 0) });
      suspend(world, ["autoKeyframes"], () => setOffset(world, id, 1 - offset));
    }
  });
}

const SAVED_KINDS = {
  linear: PaintKind.LINEAR_GRADIENT,
  radial: PaintKind.RADIAL_GRADIENT,
  angular: PaintKind.ANGULAR_GRADIENT,
} as const;

export const savedTypeOf = (kind: PaintKind): SavedGradient["type"] =>
  kind === PaintKind.RADIAL_GRADIENT ? "radial" : kind === PaintKind.ANGULAR_GRADIENT ? "angular" : "linear";

export function applySavedGradient(world: EditorWorld, fill: number, saved: SavedGradient): void {
  const { Paint, Rotation } = world.components;
  world.history.transaction("Apply saved gradient", () => {
    setComponent(world, fill, Paint, SAVED_KINDS[saved.type] ?? PaintKind.LINEAR_GRADIENT);
    setComponent(world, fill, Rotation, wrapAngle(saved.rotation));
    for (const stop of gradientStops(world, fill)) deleteEntity(world, stop);
    for (const { offset, color, opacity } of saved.stops) {
      addColorStop(world, fill, { offset, color: parseColorValue(color) ?? 0xffffff, opacity });
    }
  });
}
