import type { EditorWorld } from "../core/world";
import { applyNamedEasing } from "./easing";
import { propertyOf } from "./properties";

/** The value of a numeric channel at a time, from its keyframes in time order; null without any. */
export function evaluateChannelKeyframes(
  world: EditorWorld,
  keyframes: readonly number[],
  time: number,
  channel: string,
): number | null {
  const { Keyframe } = world.components;
  const last = keyframes.length - 1;
  if (last < 0) return null;
  const kind = propertyOf(channel)?.kind;
  if (last === 0 || time <= Keyframe.time[keyframes[0]]) return Keyframe.value[keyframes[0]];
  if (time >= Keyframe.time[keyframes[last]]) return Keyframe.value[keyframes[last]];
  for (let at = 0; at < last; at++) {
    const from = keyframes[at];
    const to = keyframes[at + 1];
    const start = Keyframe.time[from];
    const length = Keyframe.time[to] - start;
    if (time < start || time > start + length || !(length > 0)) continue;
    let progress = Math.min(1, Math.max(0, (time - start) / length));
    // A text animator eases each of its units by itself.
    if (kind !== "progress") progress = applyNamedEasing(Keyframe.easing[from] ?? "", progress);
    const a = Keyframe.value[from];
    const b = Keyframe.value[to];
    return kind === "color" ? mixColors(a, b, progress) : a + (b - a) * progress;
  }
  return Keyframe.value[keyframes[last]];
}

/** Mixes two 0xRRGGBB colours channel by channel. */
export function mixColors(a: number, b: number, progress: number): number {
  let mixed = 0;
  for (const shift of [16, 8, 0]) {
    const from = (a >> shift) & 255;
    const value = Math.round(from + (((b >> shift) & 255) - from) * progress);
    mixed |= Math.min(255, Math.max(0, value)) << shift;
  }
  return mixed;
}
