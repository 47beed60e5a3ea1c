import { getClipMediaDurationFrames, keyframesOf, lastsToEnd } from "@engine/world/animation";
import { type EditorWorld, hasComponent, setComponent } from "@engine/world/core";

/**
 * Lets a clip play what there is, once it shows other media: a part that lies beyond them would stand still. It begins
 * where it did, and its keyframes stay at their moments.
 */
export function playWithinMedia(world: EditorWorld, clip: number): void {
  const { Cache, Computed, Delay, Keyframe, Trim } = world.components;
  const length = getClipMediaDurationFrames(world, clip);
  if (!length || !hasComponent(world, clip, Trim) || lastsToEnd(world, clip)) return;
  // The layers in a frame go by its time.
  if (Cache.children[clip]?.length) return;
  const [start, end] = [Trim.start[clip] ?? 0, Trim.end[clip] ?? length];
  if (end <= length) return;
  const earlier = Math.min(start, end - length);
  const begin = Computed.start[clip] ?? 0;
  setComponent(world, clip, Trim, { start: start - earlier, end: length });
  if (!earlier) return;
  const delay = hasComponent(world, clip, Delay) ? (Delay[clip] ?? 0) : 0;
  setComponent(world, clip, Delay, delay + begin - (Computed.start[clip] ?? 0));
  for (const track of Cache.keyframeTracks[clip] ?? [])
    for (const key of keyframesOf(world, track))
      setComponent(world, key, Keyframe, { time: Keyframe.time[key] - earlier });
}
