/*
 * Copies selected keyframes as entries that stand on their own, and pastes them onto the selected
 * target. An entry holds its distance from the earliest copied key, in frames of its own layer,
 * together with that layer's rate, so that durations survive a change of speed. Pasting finds a
 * holder for each entry, adds the new keys, removes those they land on, renews end anchors and
 * then selects what was pasted. Progress keyframes also carry their animation, which is created
 * again where it is gone.
 */
import {
  describeKeyframeHolder,
  getClipboardKind,
  getCopiedKeyframes,
  type KeyframeClipboardEntry,
  keyframePasteTarget,
  markSystemClipboard,
  resolveKeyframeHolder,
  setCopiedKeyframes,
} from "@document/commands";
import { addRows, rowsOf, TEXT_CHARS_PROPERTY } from "@document/keyframes";
import { clearFocusedSegment, clearSegmentSelection } from "@document/live";
import { layerFrameRate } from "@document/text-animator";
import {
  deleteKeyframes,
  ensureKeyframeTrack,
  ensureRowExpanded,
  getClipFrameRange,
  isKeyframeAt,
  keyframesOf,
  layerLocalFrame,
  owningLayerOf,
  TEXT_ANIMATOR_PROGRESS,
} from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  detachComponent,
  type EditorWorld,
  hasComponent,
  isLive,
  notifySelectionChanged,
  parentOf,
  setComponent,
} from "@document/world/core";
import { serializeEntityRow } from "@document/world/rows";
import { clamp01 } from "@ground/basics";
import { notices } from "@ground/page";
import { takesKeyframes } from "./animated-value";
import { selectedKeyframes } from "./selection";

/** Copies the selected keyframes, with what they hang on. Whether there were any. */
export function copyKeyframes(world: EditorWorld): boolean {
  const { EndAnchor, Keyframe, KeyframeTrack } = world.components;
  const copied = selectedKeyframes(world).flatMap((keyframe) => {
    const track = parentOf(world, keyframe);
    const property = track === null ? "" : KeyframeTrack.property[track];
    if (track === null || !property) return [];
    const animator = property === TEXT_ANIMATOR_PROGRESS ? parentOf(world, track) : null;
    const layer = owningLayerOf(world, track);
    // Times are counted in the layer's frames, so they mean nothing on another layer without this
    // rate.
    const fps = layer === null ? world.frameRate : layerFrameRate(world, layer);
    const entry = {
      property,
      fps,
      projectId: world.projectId,
      holder: describeKeyframeHolder(world, track),
      value: Keyframe.value[keyframe] ?? 0,
      easing: Keyframe.easing[keyframe] ?? "",
      path: Keyframe.path[keyframe],
      isAnchored: hasComponent(world, keyframe, EndAnchor),
      ...(property === TEXT_CHARS_PROPERTY && { text: rowsOf(world, keyframe) }),
      ...(animator !== null && { animation: serializeEntityRow(world, animator) }),
    };
    return [{ time: Keyframe.time[keyframe], entry }];
  });
  if (!copied.length) return false;
  // Compared in seconds, because rates differ: frame 20 at 30 per second (0.67 s) comes before
  // frame 15 at 15 per second (1 s). In the second layer's frames that start is 20 × 15 / 30 = 10,
  // which gives its key a `relFrame` of 5.
  const first = copied.reduce((a, b) => (b.time / b.entry.fps < a.time / a.entry.fps ? b : a));
  const startOf = (fps: number) => first.time * (fps / first.entry.fps);
  setCopiedKeyframes(copied.map(({ time, entry }) => ({ ...entry, relFrame: time - startOf(entry.fps) })));
  void markSystemClipboard();
  return true;
}

/** The animation that copied progress belongs to: the one it comes from, or on another layer one like it. */
function createAnimations(world: EditorWorld, layer: number) {
  // From the copied animation's number to its new copy, so that several keyframes of one animation
  // share a single copy.
  const made = new Map<number, number>();
  return ({ animation, projectId }: KeyframeClipboardEntry): number | null => {
    if (!animation) return null;
    const { eid } = animation;
    // Each project counts its entities from the beginning.
    const isThere = projectId === world.projectId && isLive(world, eid) && parentOf(world, eid) === layer;
    if (isThere && hasComponent(world, eid, world.components.TextAnimator)) return eid;
    if (!made.has(eid)) made.set(eid, addRows(world, [animation], layer));
    return made.get(eid)!;
  };
}

/**
 * Pastes the copied keyframes at the playhead. Unless the call is `explicit`, only when they were the last
 * thing copied. Whether there was something to paste them onto.
 */
export function pasteKeyframes(world: EditorWorld, { explicit = false } = {}): boolean {
  if (!explicit && getClipboardKind() !== "keyframes") return false;
  const copied = getCopiedKeyframes();
  const target = copied.length ? keyframePasteTarget(world) : null;
  if (target === null) return false;
  const { EndAnchor, Keyframe, Selected, TextAnimator } = world.components;
  const isAnimator = hasComponent(world, target, TextAnimator);
  const layer = owningLayerOf(world, target);
  // A playhead before the layer's beginning counts as frame 0.
  const playhead = layer === null ? 0 : Math.max(0, layerLocalFrame(world, layer));
  const fps = layer === null ? world.frameRate : layerFrameRate(world, layer);
  const animationFor = createAnimations(world, target);

  const holderFor = (entry: KeyframeClipboardEntry): number | null => {
    // An animation has nothing but its progress to key.
    if (entry.property === TEXT_ANIMATOR_PROGRESS) return isAnimator ? target : animationFor(entry);
    // An entry whose holder isn't found, or can't animate the property, is skipped; the others are
    // still pasted.
    const holder = isAnimator ? null : resolveKeyframeHolder(world, target, entry.holder);
    return holder !== null && takesKeyframes(world, holder, entry.property) ? holder : null;
  };

  const pasted = new Set<number>();
  const holders = new Set<number>();
  /** The tracks of animations that keep their distance from the end of the clip. */
  const anchored = new Set<number>();
  world.history.transaction("Paste keyframes", () => {
    const replaced = new Set<number>();
    for (const entry of copied) {
      const holder = holderFor(entry);
      if (holder === null) continue;
      holders.add(holder);
      // A distance of 30 frames copied at 30 per second becomes 15 frames on a layer with 15 per
      // second.
      const time = playhead + entry.relFrame * (fps / entry.fps);
      const track = ensureKeyframeTrack(world, holder, entry.property);
      // Read before the new key is added, so that key can't mark itself as replaced. Keys from
      // earlier rounds are in the list, and therefore a later entry wins where two meet.
      const known = keyframesOf(world, track);
      if (entry.property === TEXT_ANIMATOR_PROGRESS) {
        // Keys that are already there decide; a track without any takes the copied key's
        // anchoring. Later rounds can't undo this, as tracks are only added to the set.
        const isOut = known.length
          ? known.some((key) => hasComponent(world, key, EndAnchor))
          : entry.isAnchored;
        if (isOut) anchored.add(track);
      }
      // Those of several layers may meet each other here, too.
      for (const key of known) if (isKeyframeAt(world, key, time)) replaced.add(key);
      pasted.add(pasteKeyframe(world, track, time, entry));
    }
    // Last, because a text animator goes with its last keyframe.
    deleteKeyframes(world, replaced);
    // A pasted key that a later one replaced is deleted by now and must not be selected below.
    for (const key of replaced) pasted.delete(key);
    const end = layer === null ? 0 : getClipFrameRange(world, layer).end;
    // Runs over old and new keys alike once the replaced ones are gone. With the clip's end at
    // 200, a key at 170.4 gets an anchor of 30.
    for (const keyframe of [...anchored].flatMap((track) => keyframesOf(world, track)))
      setComponent(world, keyframe, EndAnchor, end - Math.round(Keyframe.time[keyframe]));
  });
  if (!pasted.size) {
    notices.info("Nothing was pasted", "What is selected has none of the values that were copied.");
    return true;
  }

  clearSegmentSelection();
  clearFocusedSegment();
  // The old selection is read and removed before the new keys get theirs, or they would be
  // deselected too.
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
  { property, value, easing, path, text }: KeyframeClipboardEntry,
): number {
  const { Keyframe } = world.components;
  // Text keyframes come from their stored rows, which bring the characters along; the time is then
  // set to the place of the paste.
  if (text) {
    const keyframe = addRows(world, text, track);
    setComponent(world, keyframe, Keyframe, { time });
    return keyframe;
  }
  const isShare = property === TEXT_ANIMATOR_PROGRESS;
  const keyframe = createEntity(world);
  setComponent(world, keyframe, Keyframe, {
    time,
    value: isShare ? clamp01(Number.isFinite(value) ? value : 0) : value,
    easing,
    ...(path && { path }),
  });
  appendChild(world, keyframe, track);
  return keyframe;
}
