import { TRIM_TO_END } from "@engine/world/animation";
import { type EditorWorld, hasComponent } from "@engine/world/core";

export interface FrameRange {
  start: number;
  end: number;
}

/** The part of a clip that plays, in its own whole frames. */
export function getClipFrameRange(world: EditorWorld, clip: number): FrameRange {
  const { Computed, PlaybackRate, Trim } = world.components;
  const rate = (hasComponent(world, clip, PlaybackRate) && PlaybackRate[clip]) || 1;
  // The duration counts the frames of the timeline, of which a fast clip takes fewer than it has.
  const length = Math.round((Computed.duration[clip] ?? 0) * rate);
  if (!hasComponent(world, clip, Trim)) return { start: 0, end: length };
  const start = Math.round(Trim.start[clip] ?? 0);
  const end = Trim.end[clip];
  return { start, end: end === undefined || end === TRIM_TO_END ? start + length : Math.round(end) };
}
