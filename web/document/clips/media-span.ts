import { lastsToEnd, owningLayerOf } from "@document/world/animation";
import { type EditorWorld, hasComponent, noneOf, queryEntities, setComponent } from "@document/world/core";
import { playableFrames, setClipEnd, shiftKeyframes } from "./clip-edges";
import { nextClipStart } from "./overlaps";

/** The clips that show or play an asset. */
export function clipsOfAsset(world: EditorWorld, assetId: string): number[] {
  const { AssetId, Deleted } = world.components;
  const holders = queryEntities(world, [AssetId, noneOf(Deleted)]).filter((eid) => AssetId[eid] === assetId);
  return [...new Set(holders.flatMap((eid) => owningLayerOf(world, eid) ?? []))];
}

/**
 * Lets a clip play what there is, once it shows other media: a part that lies beyond them would stand still. It begins
 * where it did, and its keyframes stay at their moments.
 */
export function playWithinMedia(world: EditorWorld, clip: number): void {
  const { Computed, Delay, Trim } = world.components;
  const length = playableFrames(world, clip);
  if (!length || !hasComponent(world, clip, Trim) || lastsToEnd(world, clip)) return;
  const [start, end] = [Trim.start[clip] ?? 0, Trim.end[clip] ?? length];
  if (end <= length) return;
  const earlier = Math.min(start, end - length);
  const begin = Computed.start[clip] ?? 0;
  setComponent(world, clip, Trim, { start: start - earlier, end: length });
  if (!earlier) return;
  const delay = hasComponent(world, clip, Delay) ? (Delay[clip] ?? 0) : 0;
  setComponent(world, clip, Delay, delay + begin - (Computed.start[clip] ?? 0));
  shiftKeyframes(world, clip, -earlier);
}

/**
 * Lets clips be as long as the media that they are about to show. None of them reaches over the next clip of its sequence:
 * nobody has made it longer. Call it before their media change, and the answer afterwards.
 */
export function followMediaLength(world: EditorWorld, clips: readonly number[]): () => void {
  const { Computed } = world.components;
  const rooms = clips.map((clip) => ({
    clip,
    room: Math.max(nextClipStart(world, clip), Computed.end[clip] ?? 0),
  }));
  return () => {
    for (const { clip, room } of rooms) {
      playWithinMedia(world, clip);
      if (Computed.end[clip] > room) setClipEnd(world, clip, room);
    }
  };
}
