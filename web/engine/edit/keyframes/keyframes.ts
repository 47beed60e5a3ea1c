import { isSelectedAsSegmentOnly } from "@engine/live";
import {
  ensureKeyframeTrack,
  ensureRowExpanded,
  findKeyframeTrack,
  getClipFrameRange,
  keyframeAt,
  keyframesOf,
  layerLocalFrame,
  owningLayerOf,
  TEXT_ANIMATOR_PROGRESS,
} from "@engine/world/animation";
import {
  describeKeyframeHolder,
  getClipboardKind,
  getCopiedKeyframes,
  type KeyframeClipboardEntry,
  keyframePasteTarget,
  markSystemClipboard,
  resolveKeyframeHolder,
  setCopiedKeyframes,
} from "@engine/world/commands";
import {
  appendChild,
  attachComponent,
  createEntity,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  hasComponent,
  noneOf,
  notifySelectionChanged,
  parentOf,
  queryEntities,
  setComponent,
} from "@engine/world/core";
import { clamp01, type EasingText } from "./easing";
import { TEXT_CHARS_PROPERTY } from "./text-keyframes";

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
export function setKeyframe(world: EditorWorld, eid: number, channel: string, spec: KeyframeSpec): number {
  const { EndAnchor, Keyframe } = world.components;
  const { value, easing, endAnchor } = spec;
  const time = Math.round(spec.time);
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
export function keyAtPlayhead(world: EditorWorld, eid: number, channel: string, value: number): void {
  const layer = owningLayerOf(world, eid);
  if (layer === null) return;
  const frame = Math.round(layerLocalFrame(world, layer));
  const track = findKeyframeTrack(world, eid, channel);
  const isNew = track === null || keyframeAt(world, track, frame) === undefined;
  setKeyframe(world, eid, channel, {
    time: frame,
    value,
    ...(isNew && { easing: easingBefore(world, track, frame) }),
  });
}

/**
 * The keyframe button of a value that is stored with others in a record: removes the keyframe at the playhead, or adds
 * one with what is shown. `keep` stores the value of the last one, with which the track goes.
 */
export function toggleKeyAtPlayhead(
  world: EditorWorld,
  eid: number,
  channel: string,
  shown: number,
  keep: (value: number) => void,
): void {
  const layer = owningLayerOf(world, eid);
  if (layer === null) return;
  const track = findKeyframeTrack(world, eid, channel);
  const existing =
    track === null ? undefined : keyframeAt(world, track, Math.round(layerLocalFrame(world, layer)));
  if (track === null || existing === undefined) {
    world.history.transaction("Add keyframe", () => keyAtPlayhead(world, eid, channel, shown));
    return;
  }
  world.history.transaction("Remove keyframe", () => {
    const value = world.components.Keyframe.value[existing];
    const isLast = keyframesOf(world, track).length === 1;
    deleteEntity(world, isLast ? track : existing);
    if (isLast) keep(value);
  });
}

const selectedKeyframes = (world: EditorWorld): readonly number[] => {
  const { Deleted, Keyframe, Selected } = world.components;
  return queryEntities(world, [Keyframe, Selected, noneOf(Deleted)]);
};

/** Moves the selected keyframes in time. Whether there were any. */
export function nudgeKeyframes(world: EditorWorld, frames: number): boolean {
  const selected = selectedKeyframes(world);
  if (!selected.length) return false;
  const { Keyframe, PlaybackRate } = world.components;
  world.history.transaction("Nudge keyframes", () => {
    for (const keyframe of selected) {
      if (isSelectedAsSegmentOnly(keyframe)) continue;
      const clip = owningLayerOf(world, keyframe);
      const rate = clip !== null && hasComponent(world, clip, PlaybackRate) ? (PlaybackRate[clip] ?? 1) : 1;
      setComponent(world, keyframe, Keyframe, { time: Math.max(0, Keyframe.time[keyframe] + frames * rate) });
    }
  });
  return true;
}

/** Copies the selected keyframes, with what they hang on. Whether there were any. */
export function copyKeyframes(world: EditorWorld): boolean {
  const { Keyframe, KeyframeTrack } = world.components;
  const copied = selectedKeyframes(world).flatMap((keyframe) => {
    const track = parentOf(world, keyframe);
    if (track === null || !KeyframeTrack.property[track]) return [];
    const holder = describeKeyframeHolder(world, track);
    return [{ keyframe, property: KeyframeTrack.property[track], holder }];
  });
  if (!copied.length) return false;
  const first = Math.min(...copied.map(({ keyframe }) => Keyframe.time[keyframe]));
  setCopiedKeyframes(
    copied.map(({ keyframe, property, holder }) => ({
      property,
      holder,
      relFrame: Keyframe.time[keyframe] - first,
      value: Keyframe.value[keyframe] ?? 0,
      easing: Keyframe.easing[keyframe] ?? "",
      path: Keyframe.path[keyframe],
    })),
  );
  void markSystemClipboard();
  return true;
}

/**
 * Pastes the copied keyframes at the playhead. Unless the call is `explicit`, only when they were the last
 * thing copied. Whether it pasted.
 */
export function pasteKeyframes(world: EditorWorld, { explicit = false } = {}): boolean {
  if (!explicit && getClipboardKind() !== "keyframes") return false;
  const copied = getCopiedKeyframes();
  const target = copied.length ? keyframePasteTarget(world) : null;
  if (target === null) return false;
  const { EndAnchor, Keyframe, Selected, TextAnimator } = world.components;
  const isAnimator = hasComponent(world, target, TextAnimator);
  const layer = owningLayerOf(world, target);
  const playhead = layer === null ? 0 : Math.max(0, layerLocalFrame(world, layer));
  const progressKeys = () => {
    const track = isAnimator ? findKeyframeTrack(world, target, TEXT_ANIMATOR_PROGRESS) : null;
    return track === null ? [] : keyframesOf(world, track);
  };
  const keepsToEnd = progressKeys().some((keyframe) => hasComponent(world, keyframe, EndAnchor));

  const pasted: number[] = [];
  const holders = new Set<number>();
  world.history.transaction("Paste keyframes", () => {
    const replaced = new Set<number>();
    for (const entry of copied) {
      // An animation has nothing but its progress to key. Texts are not copied with their keyframes.
      if ((entry.property === TEXT_ANIMATOR_PROGRESS) !== isAnimator) continue;
      if (entry.property === TEXT_CHARS_PROPERTY || (isAnimator && entry.holder.kind === "sub")) continue;
      const holder = resolveKeyframeHolder(world, target, entry.holder);
      if (holder === null) continue;
      holders.add(holder);
      const time = playhead + entry.relFrame;
      const track = ensureKeyframeTrack(world, holder, entry.property);
      for (const known of keyframesOf(world, track)) {
        if (!pasted.includes(known) && Math.abs(Keyframe.time[known] - time) <= 0.5) replaced.add(known);
      }
      pasted.push(pasteKeyframe(world, track, time, entry, isAnimator));
    }
    // Last, because a text animator goes with its last keyframe.
    for (const known of replaced) deleteEntity(world, known);
    if (keepsToEnd && layer !== null) {
      const { end } = getClipFrameRange(world, layer);
      for (const keyframe of progressKeys()) {
        setComponent(world, keyframe, EndAnchor, end - Math.round(Keyframe.time[keyframe]));
      }
    }
  });

  for (const keyframe of selectedKeyframes(world)) detachComponent(world, keyframe, Selected, false);
  for (const keyframe of pasted) attachComponent(world, keyframe, Selected, false);
  for (const holder of holders) ensureRowExpanded(world, holder);
  notifySelectionChanged(world);
  return true;
}

function pasteKeyframe(
  world: EditorWorld,
  track: number,
  time: number,
  { value, easing, path }: KeyframeClipboardEntry,
  isShare: boolean,
): number {
  const keyframe = createEntity(world);
  setComponent(world, keyframe, world.components.Keyframe, {
    time,
    value: isShare ? clamp01(Number.isFinite(value) ? value : 0) : value,
    easing,
    ...(path && { path }),
  });
  appendChild(world, keyframe, track);
  return keyframe;
}
