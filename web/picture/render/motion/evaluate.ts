import { evaluateTextKeyframes, interpolatePathKeyframes, resetComputedChars } from "@document/keyframes";
import { getAnimationPreviewState, getClipFrameRange, previewedEntity } from "@document/text-animator";
import { fillsParent } from "@document/transforms";
import {
  type ChannelTable,
  evaluateChannelKeyframes,
  getChannelTable,
  resetComputedFromAuthored,
} from "@document/world/animation";
import { AnimationPhase, type EditorWorld, hasComponent, parentOf } from "@document/world/core";
import { applyAnimatorToLayer, isText } from "./layer-animator";
import { applyLegacyAnimation } from "./legacy-animation";

/** Which layer a preview moved last, to bring it back to its place when the preview ends. */
const previewed = new WeakMap<EditorWorld, number>();

/**
 * Brings what is shown of a layer, and of its fills, strokes and effects, to the current frame: from what was
 * authored, through its animations, to its keyframes.
 */
export function evaluateEntityMotion(
  world: EditorWorld,
  eid: number,
  channels: ChannelTable = getChannelTable(world),
): void {
  const { Cache, Computed, Selected, UniformScale } = world.components;
  // The panels and the outline show a selected layer where it would be, outside its time too.
  if (Computed.visibility[eid] === 0 && !hasComponent(world, eid, Selected) && !shapesGroup(world, eid))
    return;
  const animations = Cache.animations[eid];
  const tracks = Cache.keyframeTracks[eid];
  const inPreview = previewedEntity(world) === eid;
  if (!animations?.length && !tracks?.length && !inPreview && previewed.get(world) !== eid) {
    // Nothing else would take back what a text keyframe showed.
    if ((Computed.textKey[eid] as number) >= 0) resetComputedChars(world, eid);
    return;
  }
  resetComputedFromAuthored(world, eid);
  if (animations?.length) playAnimations(world, eid, animations);
  const uniform = tracks?.length ? playTracks(world, eid, tracks, channels) : false;
  if (uniform || hasComponent(world, eid, UniformScale)) Computed.scaleY[eid] = Computed.scaleX[eid];
  if (inPreview) playPreview(world, eid);
  else if (previewed.get(world) === eid) previewed.delete(world);
}

/**
 * A group turns and scales about the middle of all that it holds. What isn't there yet counts too, and must not stand
 * where some other frame left it.
 */
function shapesGroup(world: EditorWorld, eid: number): boolean {
  const parent = parentOf(world, eid);
  return (
    parent !== null && hasComponent(world, parent, world.components.Group) && !fillsParent(world, parent)
  );
}

function playAnimations(world: EditorWorld, eid: number, animations: readonly number[]): void {
  const { Animation, Computed } = world.components;
  const time = Computed.localTime[eid] ?? 0;
  const { start, end } = getClipFrameRange(world, eid);
  for (const animation of animations) {
    const length = Animation.duration[animation] ?? 0;
    if (!(length > 0)) continue;
    const delay = Animation.delay[animation] ?? 0;
    const out = Animation.phase[animation] === AnimationPhase.OUT;
    const begin = out ? end - length - delay : start + delay;
    // An entrance holds its beginning before it starts, an exit its end after it is over.
    if (out ? time < begin : time >= begin + length) continue;
    const progress = Math.min(1, Math.max(0, (time - begin) / length));
    applyLegacyAnimation(world, eid, animation, progress);
  }
}

/** Whether a track drove the layer's own size as one number. */
function playTracks(
  world: EditorWorld,
  eid: number,
  tracks: readonly number[],
  channels: ChannelTable,
): boolean {
  const { Cache, Computed, KeyframeTrack } = world.components;
  const time = Computed.localTime[eid] ?? 0;
  let uniform = false;
  for (const track of tracks) {
    const property = KeyframeTrack.property[track];
    const target = KeyframeTrack.target[track];
    const keyframes = Cache.keyframes[track] ?? [];
    if (property === "chars") evaluateTextKeyframes(world, target, keyframes, time);
    else if (property === "path") interpolatePathKeyframes(world, target, keyframes, time);
    else if (channels[property]) {
      const value = evaluateChannelKeyframes(world, keyframes, time, property);
      if (value === null) continue;
      channels[property].computed[target] = value;
      if (property === "scale" && target === eid) uniform = true;
    }
  }
  return uniform;
}

/** Texts play their previews letter by letter where they are drawn. */
function playPreview(world: EditorWorld, eid: number): void {
  if (isText(world, eid)) return;
  const preview = getAnimationPreviewState(world, eid);
  if (!preview) return;
  previewed.set(world, eid);
  const { motion, amount, channels, progress, ease } = preview;
  applyAnimatorToLayer(world, eid, motion, amount, channels, ease ? ease(progress) : progress);
}
