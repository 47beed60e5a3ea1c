import { getEntityPixelSize } from "@document/commands";
import { playbackClockFrame } from "@document/world/animation";
import {
  appendChild,
  type EditorWorld,
  hasComponent,
  parentOf,
  sceneOf,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import type { Point } from "@document/world/geometry";

export interface NewPlace {
  /** The frame of its parent's own time at which it begins; else that of the playhead. */
  begin?: number;
  /** Its upper left corner in the parent; else it comes to lie in the middle. */
  position?: Point;
}

/** The playhead in the time of a layer that holds others. */
export const playheadIn = (world: EditorWorld, parent: number): number =>
  Math.round(
    playbackClockFrame(world, sceneOf(world, parent) ?? parent) -
      (world.components.Computed.delay[parent] ?? 0),
  );

/** Where a layer lies in the middle of another one. */
export function middleOf(world: EditorWorld, parent: number, layer: number): Point {
  const { Computed } = world.components;
  const { width, height } = getEntityPixelSize(world, parent);
  return {
    x: Math.round((width - (Computed.width[layer] ?? 0)) / 2),
    y: Math.round((height - (Computed.height[layer] ?? 0)) / 2),
  };
}

/** Brings a layer before all others of its parent, wherever it stood in an earlier one. */
export function bringToFront(world: EditorWorld, layer: number): void {
  const { ItemIndex } = world.components;
  const hasPlace = (eid: number) => hasComponent(world, eid, ItemIndex);
  const parent = parentOf(world, layer);
  let front = -1;
  for (const eid of stackingOrderOf(world, parent)) {
    if (eid === layer) continue;
    if (hasPlace(eid)) front = Math.max(front, ItemIndex[eid]);
    // On the canvas itself those without a place would stay in front.
    else if (parent === null) setComponent(world, eid, ItemIndex, ++front);
  }
  if (hasPlace(layer) && ItemIndex[layer] <= front) setComponent(world, layer, ItemIndex, front + 1);
}

/**
 * Puts a new layer where all new things go, whatever brings them: before what is seen, from the playhead on, and in the
 * middle. Call it inside a step.
 */
export function addNewLayer(
  world: EditorWorld,
  layer: number,
  parent: number,
  { begin = playheadIn(world, parent), position = middleOf(world, parent, layer) }: NewPlace = {},
): void {
  const { Delay, Position } = world.components;
  setComponent(world, layer, Position, { x: Math.round(position.x), y: Math.round(position.y) });
  setComponent(world, layer, Delay, Math.round(begin));
  appendChild(world, layer, parent);
  bringToFront(world, layer);
}
