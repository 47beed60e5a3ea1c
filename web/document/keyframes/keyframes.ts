import { isSelectedAsSegmentOnly } from "@document/live";
import {
  clipRate,
  deleteKeyframes,
  ensureKeyframeTrack,
  findKeyframeTrack,
  isKeyframeAt,
  keyframeAt,
  keyframeAtPlayhead,
  keyframesOf,
  layerLocalFrame,
  owningLayerOf,
  pausePlaybackOf,
} from "@document/world/animation";
import {
  appendChild,
  createEntity,
  type EditorWorld,
  noneOf,
  parentOf,
  queryEntities,
  setComponent,
} from "@document/world/core";
import type { EasingText } from "./easing";

export interface KeyframeSpec {
  /** Frames on the clock of the layer; rounded to whole ones. */
  time: number;
  value: number;
  /** Left out, an existing keyframe keeps its own and a new one is linear. */
  easing?: EasingText;
  /** Keeps the keyframe this many frames before the end of its clip. */
  endAnchor?: number;
}

/** Writes the keyframe of a channel at a time, and makes it and its track when missing. */
export const setKeyframe = (world: EditorWorld, eid: number, channel: string, spec: KeyframeSpec): number =>
  putKeyframe(world, eid, channel, { ...spec, time: Math.round(spec.time) });

function putKeyframe(world: EditorWorld, eid: number, channel: string, spec: KeyframeSpec): number {
  const { EndAnchor, Keyframe } = world.components;
  const { time, value, easing, endAnchor } = spec;
  const track = ensureKeyframeTrack(world, eid, channel);
  let keyframe = keyframeAt(world, track, time);
  if (keyframe === undefined) {
    keyframe = createEntity(world);
    setComponent(world, keyframe, Keyframe, { time, value, easing: easing ?? "" });
    appendChild(world, keyframe, track);
  } else {
    setComponent(world, keyframe, Keyframe, { time, value, ...(easing !== undefined && { easing }) });
  }
  if (endAnchor !== undefined) setComponent(world, keyframe, EndAnchor, Math.round(endAnchor));
  return keyframe;
}

/** The easing of the curve that a new keyframe at `frame` comes to stand on. */
function easingBefore(world: EditorWorld, track: number | null, frame: number): string {
  const { Keyframe } = world.components;
  const keyframes = track === null ? [] : keyframesOf(world, track);
  const before = keyframes.findLast((keyframe) => Keyframe.time[keyframe] < frame);
  return before === undefined ? "" : (Keyframe.easing[before] ?? "");
}

/** Keys a value at the playhead of its layer. A new keyframe goes on with the easing before it. */
export function keyAtPlayhead(
  world: EditorWorld,
  eid: number,
  channel: string,
  value: number,
): number | null {
  const layer = owningLayerOf(world, eid);
  if (layer === null) return null;
  pausePlaybackOf(world, layer);
  // On a slow layer the playhead also stands between whole frames.
  const time = layerLocalFrame(world, layer);
  const track = findKeyframeTrack(world, eid, channel);
  const existing = track === null ? undefined : keyframeAtPlayhead(world, track);
  if (existing === undefined)
    return putKeyframe(world, eid, channel, { time, value, easing: easingBefore(world, track, time) });
  setComponent(world, existing, world.components.Keyframe, { time, value });
  return existing;
}

/**
 * The keyframe button of a value that is stored with others in a record: removes the keyframe at the playhead, or adds
 * one with what is shown.
 */
export function toggleTrackKeyframe(world: EditorWorld, eid: number, channel: string, shown: number): void {
  const layer = owningLayerOf(world, eid);
  if (layer === null) return;
  const track = findKeyframeTrack(world, eid, channel);
  const existing = track === null ? undefined : keyframeAtPlayhead(world, track);
  if (existing === undefined)
    world.history.transaction("Add keyframe", () => keyAtPlayhead(world, eid, channel, shown));
  else world.history.transaction("Remove keyframe", () => deleteKeyframes(world, [existing]));
}

const selectedKeyframes = (world: EditorWorld): readonly number[] => {
  const { Deleted, Keyframe, Selected } = world.components;
  return queryEntities(world, [Keyframe, Selected, noneOf(Deleted)]);
};

/** A track has one keyframe at a time: those that were moved take the place of those that they meet. */
export function replaceMetKeyframes(world: EditorWorld, moved: Iterable<number>): void {
  const { time } = world.components.Keyframe;
  const kept = new Set(moved);
  const met = [...kept].flatMap((keyframe) => {
    const track = parentOf(world, keyframe);
    const others = track === null ? [] : keyframesOf(world, track).filter((other) => !kept.has(other));
    return others.filter((other) => isKeyframeAt(world, other, time[keyframe]));
  });
  deleteKeyframes(world, met);
}

/** Moves the selected keyframes in time, as far as the first one can go. Whether there were any. */
export function nudgeKeyframes(world: EditorWorld, frames: number): boolean {
  const selected = selectedKeyframes(world);
  if (!selected.length) return false;
  const { Keyframe } = world.components;
  const moved = selected
    .filter((keyframe) => !isSelectedAsSegmentOnly(keyframe))
    .map((keyframe) => {
      const clip = owningLayerOf(world, keyframe);
      return { keyframe, rate: clip === null ? 1 : clipRate(world, clip) };
    });
  // Together, so that none of them falls onto another at the beginning.
  const room = Math.min(...moved.map(({ keyframe, rate }) => Math.max(0, Keyframe.time[keyframe]) / rate));
  const by = Math.max(frames, -room);
  if (!moved.length || !by) return true;
  world.history.transaction("Nudge keyframes", () => {
    for (const { keyframe, rate } of moved)
      setComponent(world, keyframe, Keyframe, { time: Keyframe.time[keyframe] + by * rate });
    replaceMetKeyframes(
      world,
      moved.map(({ keyframe }) => keyframe),
    );
  });
  return true;
}
