import type { GestureEvent } from "@canvas/input";
import type { EditorWorld } from "@document/world/core";
import type { Point } from "@document/world/geometry";
import { createSlots, NEEDED } from "@ground/basics";

/**
 * Where other features take part in presses and drags. Each registers what it has to say; the gestures ask
 * in turn and know none of them.
 */

/** Answers true when it used the event. */
type Taker<T extends unknown[]> = (world: EditorWorld, ...about: T) => boolean;
/** Answers true when a rule holds. */
type Test = (world: EditorWorld, eid: number) => boolean;

function registry<T>() {
  const members = new Set<T>();
  const register = (member: T): (() => void) => {
    members.add(member);
    return () => members.delete(member);
  };
  return { members, register };
}

const holds =
  <T extends unknown[]>(tests: Set<Taker<T>>): Taker<T> =>
  (world, ...about) => {
    for (const test of tests) if (test(world, ...about)) return true;
    return false;
  };

const doubleClicks = registry<Taker<[eid: number, event: GestureEvent]>>();
/** A layer was double-clicked; asked before its children are. */
export const registerDoubleClick = doubleClicks.register;
export const takesDoubleClick = holds(doubleClicks.members);

const parentPicks = registry<Taker<[layer: number, parent: number]>>();
/** A layer that stands for its parent, such as the surface a template draws on, is picked as the parent. */
export const registerPickAsParent = parentPicks.register;
export const isPickedAsParent = holds(parentPicks.members);

const pins = registry<Test>();
/** A pinned layer keeps its parent wherever it is dragged. */
export const registerPin = pins.register;
export const isPinned = holds(pins.members);

const lifts = registry<Test>();
/** A lifted layer keeps its parent too, but is drawn above everything while it moves. */
export const registerLift = lifts.register;
export const isLiftedByMoves = holds(lifts.members);

/** Something inside a layer that can be dragged by itself. */
export interface InnerDrag {
  press(world: EditorWorld, event: GestureEvent): void;
  /** Answers true while the drag is its own; the layer then stays. */
  drag(world: EditorWorld, event: GestureEvent): boolean;
}
const innerDrags = registry<InnerDrag>();
export const registerInnerDrag = innerDrags.register;

export function pressInnerDrags(world: EditorWorld, event: GestureEvent): void {
  for (const inner of innerDrags.members) inner.press(world, event);
}

export function dragsInside(world: EditorWorld, event: GestureEvent): boolean {
  for (const inner of innerDrags.members) if (inner.drag(world, event)) return true;
  return false;
}

const innerPicks = registry<Taker<[eid: number, event: GestureEvent]>>();
/** A press with Shift was for something inside a layer, which then stays selected. */
export const registerInnerPick = innerPicks.register;
export const isPickInside = holds(innerPicks.members);

const drops = registry<(world: EditorWorld, scenes: readonly number[]) => void>();
/** Called after layers were dropped, with the scenes under the pointer. */
export const registerDrop = drops.register;

export function notifyDrop(world: EditorWorld, scenes: readonly number[]): void {
  for (const drop of drops.members) drop(world, scenes);
}

const deselections = registry<(world: EditorWorld) => void>();
/** Selections kept beside the layers' own; a click on the empty canvas clears them too. */
export const registerDeselect = deselections.register;

export function clearSecondarySelections(world: EditorWorld): void {
  for (const clear of deselections.members) clear(world);
}

/** Texts answer to the handles in their own way. */
export interface TextResizing {
  /** A handle of the selection was double-clicked; answers true when there was text to let grow. */
  grow(world: EditorWorld): boolean;
  begin(world: EditorWorld, handle: string): void;
  /** With the Scale tool a text's type grows instead of its box; answers whether that was so. */
  scaleType(world: EditorWorld, text: number, factor: number): boolean;
}

/** Operations of other rooms that a gesture calls. */
export interface GestureServices {
  /** Puts copies exactly on the selected layers and selects them. */
  duplicateInPlace(world: EditorWorld): void;
  togglePlayback(world: EditorWorld, eid: number): void;
  textResizing: TextResizing | null;
  /**
   * Frames whose content is set anew for each size. Answers what takes the sizes of one drag; null for all other layers.
   */
  beginContentScale(
    world: EditorWorld,
    frame: number,
  ): ((size: { width: number; height: number }) => void) | null;
  /** Notes the pose in space under which a drag starts; null forgets it. */
  setDragTargetPose(world: EditorWorld, eid: number | null): void;
  /** Brings a device-pixel point into the flat space of what is dragged. */
  mapPointThroughTargetPose(
    world: EditorWorld,
    mode: "above" | "above-now" | "live" | "full",
    x: number,
    y: number,
  ): Point;
}

export const gestureServices = createSlots<GestureServices>("gestures", {
  duplicateInPlace: NEEDED,
  togglePlayback: NEEDED,
  textResizing: null,
  beginContentScale: () => null,
  setDragTargetPose: () => {},
  mapPointThroughTargetPose: (_world, _mode, x, y) => ({ x, y }),
});
