import { clipRate, lastsToEnd } from "@document/world/animation";
import { type EditorWorld, hasComponent } from "@document/world/core";

/** The part of its media that a clip uses, in frames of the world at the media's own speed. */
export function clipSourceRange(world: EditorWorld, clip: number): [start: number, end: number] {
  const { Computed, Trim } = world.components;
  const whole = (Computed.duration[clip] ?? 0) * clipRate(world, clip);
  if (!hasComponent(world, clip, Trim)) return [0, whole];
  const start = Trim.start[clip] ?? 0;
  return [start, lastsToEnd(world, clip) ? start + whole : (Trim.end[clip] ?? whole)];
}

/** How far before a cut the last moment lies that is shown: more than pictures of footage are let in early. */
const BEFORE_CUT_SECONDS = 0.001;

/** The moment of a clip's media that shows at one of its frames: what was cut off never does. */
export function clipSourceFrame(world: EditorWorld, clip: number, frame: number): number {
  const [start, end] = clipSourceRange(world, clip);
  return Math.max(start, Math.min(frame, end - BEFORE_CUT_SECONDS * world.frameRate));
}
