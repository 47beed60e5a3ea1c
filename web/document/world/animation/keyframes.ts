import { PaintKind } from "../core/codes";
import { createEntity } from "../core/create-entity";
import { documentSlots } from "../core/document-slots";
import {
  ancestorsOf,
  attachComponent,
  deleteEntity,
  hasComponent,
  parentOf,
  queryEntities,
} from "../core/entities";
import { appendChild } from "../core/parenting";
import { setComponent } from "../core/set-component";
import { ChildOf, noneOf } from "../core/store";
import type { EditorWorld } from "../core/world";
import { findKeyframeTrack, keyframesOf, layerLocalFrame, owningLayerOf } from "./channels";
import { clipRate } from "./clip-timing";
import { evaluateChannelKeyframes } from "./keyframe-values";
import { pausePlaybackOf, stepToSceneFps } from "./playback-clock";
import { getChannelTable, linkedChannel, propertyOf } from "./properties";
import { valueAtRest, valueSetLast } from "./values";

/** The track that drives a channel of an entity, made when missing. */
export function ensureKeyframeTrack(world: EditorWorld, eid: number, channel: string): number {
  const known = findKeyframeTrack(world, eid, channel);
  if (known !== null) return known;
  const track = createEntity(world);
  setComponent(world, track, world.components.KeyframeTrack, { property: channel });
  appendChild(world, track, eid);
  return track;
}

/**
 * The easing for a keyframe about to be written at `time`, so that it continues the curve it joins. When it
 * extends the track at its end, the last keyframe so far takes the easing of the one before it.
 */
export function resolveNewKeyframeEasing(
  world: EditorWorld,
  track: number,
  time: number,
  fallback: string,
): string {
  const { Keyframe } = world.components;
  const keyframes = keyframesOf(world, track).filter((keyframe) => Keyframe.time[keyframe] !== time);
  const easingOf = (keyframe: number) => Keyframe.easing[keyframe] ?? fallback;
  const before = keyframes.filter((keyframe) => Keyframe.time[keyframe] < time);
  const newest = before.at(-1);
  if (newest === undefined) return keyframes.length ? easingOf(keyframes[0]) : fallback;
  const prior = before.at(-2);
  if (before.length === keyframes.length && prior !== undefined) {
    setComponent(world, newest, Keyframe, { easing: easingOf(prior) });
  }
  return easingOf(newest);
}

function addKeyframe(
  world: EditorWorld,
  track: number,
  key: { time: number; value: number; easing: string },
) {
  const keyframe = createEntity(world);
  setComponent(world, keyframe, world.components.Keyframe, key);
  appendChild(world, keyframe, track);
  return keyframe;
}

/**
 * Whether a keyframe stands at a frame of its layer rather than at the one before or after. A slowed layer has several
 * frames of the scene in each of its own.
 */
export function isKeyframeAt(world: EditorWorld, keyframe: number, frame: number): boolean {
  const layer = owningLayerOf(world, keyframe);
  const reach = 0.5 * Math.min(1, layer === null ? 1 : clipRate(world, layer));
  const beside = world.components.Keyframe.time[keyframe] - frame;
  return -reach <= beside && beside < reach;
}

/**
 * The keyframe that stands at a frame. Moved on a clip that plays slower or faster, it can stand beside a whole
 * frame; whoever writes its value puts it on the frame, so that the value shows there.
 */
export function keyframeAt(world: EditorWorld, track: number, frame: number): number | undefined {
  const { time } = world.components.Keyframe;
  const near = keyframesOf(world, track).filter((keyframe) => isKeyframeAt(world, keyframe, frame));
  return near.find((keyframe) => time[keyframe] === frame) ?? near[0];
}

/**
 * Of some keyframes of a layer, the one on which the playhead stands. A scene with fewer pictures a second skips frames of
 * its layers, and so does a clip that plays faster: one that lies on those belongs to the picture before it. Whoever writes
 * its value puts it on the layer's frame, so that the value shows.
 */
export function keyframeUnderPlayhead(
  world: EditorWorld,
  layer: number,
  keyframes: readonly number[],
): number | undefined {
  const { Computed, Keyframe } = world.components;
  const frame = layerLocalFrame(world, layer);
  const near = keyframes.filter((keyframe) => isKeyframeAt(world, keyframe, frame));
  const root = ancestorsOf(world, layer).at(-1);
  if (near.length || root === undefined)
    return near.find((keyframe) => Keyframe.time[keyframe] === frame) ?? near[0];
  const rate = clipRate(world, layer);
  const localOf = (at: number) => (stepToSceneFps(world, root, at) - (Computed.delay[layer] ?? 0)) * rate;
  const now = Math.floor(Computed.localTime[root] ?? 0);
  const shown = localOf(now);
  // Some templates have a clock of their own.
  if (Math.abs(shown - frame) > 0.5) return undefined;
  let next = now + 1;
  while (next < now + world.frameRate && localOf(next) <= shown) next++;
  const to = localOf(next);
  return keyframes.find((keyframe) => Keyframe.time[keyframe] > shown && Keyframe.time[keyframe] < to);
}

export function keyframeAtPlayhead(world: EditorWorld, track: number): number | undefined {
  const layer = owningLayerOf(world, track);
  return layer === null ? undefined : keyframeUnderPlayhead(world, layer, keyframesOf(world, track));
}

/** Writes the value just set into the keyframe at the playhead, if the channel is animated. */
export function recordAutoKeyframe(world: EditorWorld, eid: number, channel: string): void {
  // What the history brings back, and unrecorded changes, are no edits to key.
  if (world.suspended.autoKeyframes || world.suspended.rows || world.history.replaying) return;
  if (channel === "path") return;
  const track = findKeyframeTrack(world, eid, channel);
  if (track === null) return;
  const layer = owningLayerOf(world, eid);
  if (layer === null) return;
  const value = valueSetLast(world, eid, channel);
  if (value === null) return;
  // A drag in a playing film would leave a keyframe at every frame that passes.
  pausePlaybackOf(world, layer);
  const frame = layerLocalFrame(world, layer);
  const existing = keyframeAtPlayhead(world, track);
  if (existing !== undefined) {
    setComponent(world, existing, world.components.Keyframe, { time: frame, value });
    return;
  }
  const easing = resolveNewKeyframeEasing(world, track, frame, "linear");
  addKeyframe(world, track, { time: frame, value, easing });
}

/** The keyframe button of a property: removes the keyframe at the playhead, or adds one. */
export function toggleChannelKeyframe(world: EditorWorld, eid: number, channel: string): void {
  // Texts and paths are no numbers.
  if (channel === "chars" || channel === "path") {
    if (channel === "chars") documentSlots.toggleTextKeyframe(world, eid);
    else documentSlots.toggleKeyframeAtPlayhead(world, eid);
    return;
  }
  const layer = owningLayerOf(world, eid);
  if (layer === null) return;
  const frame = layerLocalFrame(world, layer);
  const track = findKeyframeTrack(world, eid, channel);
  const existing = track === null ? undefined : keyframeAtPlayhead(world, track);
  // A new keyframe keeps the value that the layer has at its time: it must not jump.
  const value = valueAtRest(world, eid, channel);
  if (value === null) return;
  if (existing !== undefined) {
    world.history.transaction("Remove keyframe", () => deleteKeyframes(world, [existing]));
    return;
  }
  world.history.transaction("Add keyframe", () => {
    const target = ensureKeyframeTrack(world, eid, channel);
    const easing = resolveNewKeyframeEasing(world, target, frame, "linear");
    addKeyframe(world, target, { time: frame, value, easing });
  });
}

/** What a track shows at a frame becomes the value that holds without keyframes. Answers what is to be done once it is gone. */
function keepValueOf(world: EditorWorld, track: number, frame: number): () => void {
  const holder = parentOf(world, track);
  const channel = world.components.KeyframeTrack.property[track];
  const entry = getChannelTable(world)[channel];
  const kind = propertyOf(channel)?.kind;
  if (holder === null || kind === "progress") return () => {};
  if (!entry || kind === "text" || kind === "path")
    return documentSlots.keepKeyedValue(world, holder, track, frame);
  const value = evaluateChannelKeyframes(world, keyframesOf(world, track), frame, channel);
  const { component, field, authored, rest } = entry;
  return () => {
    const before = hasComponent(world, holder, component) ? authored[holder] : undefined;
    if (value === null || value === (before ?? rest)) return;
    setComponent(world, holder, component, (field === null ? value : { [field]: value }) as never);
  };
}

/**
 * Deletes keyframes within the caller's step. A track goes with its last one, and what it showed stays: the layer
 * must not jump to a value that was set once upon a time.
 */
export function deleteKeyframes(world: EditorWorld, keyframes: Iterable<number>): void {
  const doomed = new Set(keyframes);
  const { KeyframeTrack } = world.components;
  for (const track of new Set([...doomed].map((keyframe) => parentOf(world, keyframe)))) {
    const isTrack = track !== null && hasComponent(world, track, KeyframeTrack);
    if (isTrack && keyframesOf(world, track).every((keyframe) => doomed.has(keyframe))) {
      const layer = owningLayerOf(world, track);
      const keep = keepValueOf(world, track, layer === null ? 0 : layerLocalFrame(world, layer));
      deleteEntity(world, track);
      keep();
    }
  }
  for (const keyframe of doomed) deleteEntity(world, keyframe);
}

/** Opens the timeline's row of a layer, or of a part of it and of the layer around it. That is no step to undo. */
export function ensureRowExpanded(world: EditorWorld, eid: number): void {
  const layer = owningLayerOf(world, eid);
  for (let row: number | null = eid; row !== null; row = row === layer ? null : parentOf(world, row)) {
    attachComponent(world, row, world.components.Expanded, false);
  }
}

export interface TrackKey {
  time: number;
  value: number;
  easing?: string;
}

/** Puts `keys` in place of all keyframes of a channel; with an empty list the track goes. */
export function replaceTrackKeyframes(
  world: EditorWorld,
  eid: number,
  channel: string,
  keys: readonly TrackKey[],
): void {
  const existing = findKeyframeTrack(world, eid, channel);
  if (!keys.length) {
    if (existing !== null) deleteEntity(world, existing);
    return;
  }
  const former = existing === null ? [] : keyframesOf(world, existing);
  const track = existing ?? ensureKeyframeTrack(world, eid, channel);
  for (const { time, value, easing = "" } of keys.toSorted((a, b) => a.time - b.time)) {
    addKeyframe(world, track, { time, value, easing });
  }
  // Last, because a text animator goes with its last keyframe.
  for (const keyframe of former) deleteEntity(world, keyframe);
}

/** The keyframes that belong to the same moment of the same thing and so move together with this one. */
export function findSiblingKeyframesAtTime(world: EditorWorld, keyframe: number): number[] {
  const { KeyframeTrack, Keyframe, Paint, Deleted } = world.components;
  const track = parentOf(world, keyframe);
  if (track === null || !hasComponent(world, track, KeyframeTrack)) return [];
  const holder = parentOf(world, track);
  if (holder === null) return [];
  const linked = linkedChannel(KeyframeTrack.property[track]);
  if (linked === null && (!hasComponent(world, holder, Paint) || Paint[holder] === PaintKind.SHADER)) {
    return [];
  }
  const frame = Keyframe.time[keyframe];
  return queryEntities(world, [KeyframeTrack, noneOf(Deleted), ChildOf(holder)])
    .filter((other) => other !== track && (linked === null || KeyframeTrack.property[other] === linked))
    .flatMap((other) => keyframesOf(world, other))
    .filter((other) => isKeyframeAt(world, other, frame));
}
