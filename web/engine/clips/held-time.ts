import { ancestorsOf, type EditorWorld, hasComponent, parentOf } from "@engine/world/core";
import { shiftClip } from "./overlaps";

/**
 * What comes into a clip of a sequence from another time would stretch it over all that lies between, and the other clips
 * would have to make room for that.
 */

export interface HeldTime {
  start: number;
  end: number;
}

/** When the clip of a sequence plays that a parent is, or lies in; all the time where it is none. */
export function clipTimeAround(world: EditorWorld, parent: number): HeldTime {
  const { Computed, Sequential } = world.components;
  for (const at of [parent, ...ancestorsOf(world, parent)]) {
    const holder = parentOf(world, at);
    if (holder !== null && hasComponent(world, holder, Sequential))
      return { start: Computed.start[at] ?? 0, end: Computed.end[at] ?? Infinity };
  }
  return { start: -Infinity, end: Infinity };
}

/** When something can be seen that lies in a parent: not before the scenes around that begin. */
export function seenTimeIn(world: EditorWorld, parent: number): HeldTime {
  const { Computed, Scene, Trim } = world.components;
  const times = [parent, ...ancestorsOf(world, parent)]
    .filter((at) => hasComponent(world, at, Scene) && parentOf(world, at) !== null)
    .map((at) => (hasComponent(world, at, Trim) ? Computed.start[at] : Computed.delay[at]) ?? 0);
  const { start, end } = clipTimeAround(world, parent);
  return { start: Math.max(start, ...times), end };
}

/** Lets a layer that begins at another time begin with what it came into. */
export function beginWithin(world: EditorWorld, layer: number, { start, end }: HeldTime): void {
  const begin = world.components.Computed.start[layer] ?? 0;
  if (begin < start || begin >= end) shiftClip(world, layer, start - begin);
}
