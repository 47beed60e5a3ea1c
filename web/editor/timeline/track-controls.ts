import { setKeyframe } from "@engine/edit/keyframes";
import {
  evaluateChannelKeyframes,
  layerLocalFrame,
  owningLayerOf,
  replaceTrackKeyframes,
  trackKeyframes,
} from "@engine/world/animation";
import { type EditorWorld, hasComponent, parentOf } from "@engine/world/core";

/**
 * Tracks of values that are no plain properties: parameters of templates, poses of devices, parameters of shaders.
 * Whoever knows such a value keys it and writes it.
 */
export interface TrackControls {
  label?: string;
  step?: number;
  isKeyed?(): boolean;
  isActive?(): boolean;
  toggle?(): void;
  value?(): number | undefined;
  setValue?(value: number): void;
  /** Opens the value's own settings, in place of a field for its number. */
  openSettings?(): void;
}

type Provider = (world: EditorWorld, track: number) => TrackControls | null;
const providers = new Set<Provider>();

export function registerTrackControls(provide: Provider): () => void {
  providers.add(provide);
  return () => providers.delete(provide);
}

export function trackControls(world: EditorWorld, track: number): TrackControls {
  for (const provide of providers) {
    const controls = provide(world, track);
    if (controls) return controls;
  }
  return {};
}

/** The playhead on the clock of what a track belongs to, in whole frames. */
function localFrame(world: EditorWorld, track: number): number {
  const layer = owningLayerOf(world, track);
  return layer === null ? 0 : Math.round(layerLocalFrame(world, layer));
}

/** A track's value at a frame of its own clock; null without keyframes. */
export const evaluateTrackAt = (
  world: EditorWorld,
  track: number,
  frame = localFrame(world, track),
): number | null =>
  evaluateChannelKeyframes(
    world,
    trackKeyframes(world, track),
    frame,
    world.components.KeyframeTrack.property[track],
  );

export const hasKeyAtPlayhead = (world: EditorWorld, track: number): boolean => {
  const frame = localFrame(world, track);
  return trackKeyframes(world, track).some(
    (keyframe) => Math.round(world.components.Keyframe.time[keyframe]) === frame,
  );
};

/** Adds a keyframe with the present value at the playhead to each track, or removes those that stand there. */
export function toggleTrackKeyframes(world: EditorWorld, tracks: readonly number[]): void {
  const { Keyframe, KeyframeTrack } = world.components;
  const wasActive = tracks.some((track) => hasKeyAtPlayhead(world, track));
  world.history.transaction(wasActive ? "Remove keyframe" : "Add keyframe", () => {
    for (const track of tracks) {
      const holder = parentOf(world, track);
      const property = KeyframeTrack.property[track];
      if (holder === null || !property || hasKeyAtPlayhead(world, track) !== wasActive) continue;
      const frame = localFrame(world, track);
      const keys = trackKeyframes(world, track).map((keyframe) => ({
        time: Keyframe.time[keyframe],
        value: Keyframe.value[keyframe] ?? 0,
        easing: Keyframe.easing[keyframe] ?? "",
      }));
      const kept = keys.filter(({ time }) => Math.round(time) !== frame);
      if (!wasActive)
        kept.push({ time: frame, value: evaluateTrackAt(world, track, frame) ?? 0, easing: "" });
      replaceTrackKeyframes(world, holder, property, kept);
    }
  });
}

/** Writes a track's value into the keyframe at the playhead, which is made when missing. */
export function setTrackValue(world: EditorWorld, track: number, value: number): void {
  const holder = parentOf(world, track);
  const property = world.components.KeyframeTrack.property[track];
  if (holder === null || !hasComponent(world, track, world.components.KeyframeTrack)) return;
  world.history.transaction(`Edit ${property}`, () =>
    setKeyframe(world, holder, property, { time: localFrame(world, track), value }),
  );
}
