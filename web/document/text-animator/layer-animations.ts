import { getClipFrameRange } from "@document/world/animation";
import { deleteEntity, type EditorWorld, hasComponent, parentOf, setComponent } from "@document/world/core";
import { TRANSFORM_CHANNEL_DEFAULTS } from "./channels";
import { addTextAnimation } from "./commands";
import type { TextAnimationPreset } from "./presets";
import { readTextAnimator, resolveAnimatorChannels } from "./settings";
import {
  type AnimationPhase,
  countAnimationUnits,
  getAnimationPhase,
  layerFrameRate,
  listLayerAnimators,
  sortedKeyframesOf,
  staggerFrames,
  stretchedTimes,
} from "./timing";

/** The first entrance or the first exit of a layer. */
export const findAnimationOfSide = (world: EditorWorld, layer: number, side: AnimationPhase): number | null =>
  listLayerAnimators(world, layer).find((animation) => getAnimationPhase(world, animation) === side) ?? null;

/** Whether an entrance or an exit changes how visible a layer is, beside keyframes of its own opacity. */
export const fadesByAnimation = (world: EditorWorld, layer: number): boolean =>
  listLayerAnimators(world, layer).some((animation) => {
    const channels = resolveAnimatorChannels(readTextAnimator(world, animation));
    return channels !== null && channels.opacity !== TRANSFORM_CHANNEL_DEFAULTS.opacity;
  });

/** Gives a layer another entrance or exit in place of the one it has. */
export function replaceAnimationOfSide(
  world: EditorWorld,
  layer: number,
  preset: TextAnimationPreset,
  side: AnimationPhase,
): number {
  return world.history.transaction(`Add ${preset.label} ${side}`, () => {
    const existing = findAnimationOfSide(world, layer, side);
    if (existing !== null) deleteEntity(world, existing);
    return addTextAnimation(world, layer, preset, side);
  });
}

/** Adds an animation on top of those that a layer has. */
export const stackAnimation = (
  world: EditorWorld,
  layer: number,
  preset: TextAnimationPreset,
  side: AnimationPhase = "in",
): number => addTextAnimation(world, layer, preset, side);

export function removeAllAnimations(world: EditorWorld, layer: number): void {
  const animations = listLayerAnimators(world, layer);
  if (!animations.length) return;
  world.history.transaction("Remove animations", () => {
    for (const animation of animations) deleteEntity(world, animation);
  });
}

function timingOf(world: EditorWorld, animation: number) {
  const layer = parentOf(world, animation);
  const keyframes = sortedKeyframesOf(world, animation);
  if (layer === null || keyframes.length < 2) return null;
  const { Keyframe } = world.components;
  const first = Keyframe.time[keyframes[0]];
  const last = Keyframe.time[keyframes.at(-1)!];
  const { start, end } = getClipFrameRange(world, layer);
  const out = getAnimationPhase(world, animation) === "out";
  const fps = layerFrameRate(world, layer);
  return { layer, keyframes, first, last, span: last - first, start, end, out, fps };
}

/** Seconds that an animation lasts, and between it and its end of the clip. */
export function readAnimationTiming(
  world: EditorWorld,
  animation: number,
): { time: number; delay: number } | null {
  const timing = timingOf(world, animation);
  if (!timing) return null;
  const { first, last, span, start, end, out, fps } = timing;
  return { time: span / fps, delay: (out ? end - last : first - start) / fps };
}

/** Whether a clip was cut so that an animation lies wholly beyond what is left of it. */
export function isCutOff(world: EditorWorld, animation: number): boolean {
  const timing = timingOf(world, animation);
  return timing !== null && (timing.out ? timing.first >= timing.end : timing.last <= timing.start);
}

function moveKeyframes(
  world: EditorWorld,
  keyframes: readonly number[],
  end: number,
  times: readonly number[],
  recorded: boolean,
): void {
  const { EndAnchor, Keyframe } = world.components;
  for (const [at, keyframe] of keyframes.entries()) {
    const time = times[at];
    if (time !== Keyframe.time[keyframe]) setComponent(world, keyframe, Keyframe, { time }, recorded);
    if (hasComponent(world, keyframe, EndAnchor) && EndAnchor[keyframe] !== end - time) {
      setComponent(world, keyframe, EndAnchor, end - time, recorded);
    }
  }
}

function edit(world: EditorWorld, label: string, recorded: boolean, work: () => void): void {
  if (recorded) world.history.transaction(label, work);
  else work();
}

/** Makes an animation longer or shorter. An entrance keeps its start and an exit its end. */
export function setAnimationDuration(
  world: EditorWorld,
  animation: number,
  seconds: number,
  recorded = true,
): void {
  const timing = timingOf(world, animation);
  if (!timing) return;
  const { layer, keyframes, first, last, span, start, end, out, fps } = timing;
  const room = out ? last - start : end - first;
  // Each keyframe has a frame of its own.
  const next = Math.min(Math.max(1, room), Math.max(keyframes.length - 1, Math.round(seconds * fps)));
  if (next === span || !(span > 0)) return;
  const from = out ? last - next : first;
  edit(world, "Animation time", recorded, () => {
    moveKeyframes(world, keyframes, end, stretchedTimes(world, animation, keyframes, from, next), recorded);
    const { TextAnimator } = world.components;
    const delay = TextAnimator.delay[animation] ?? 0;
    if (!(delay > 0)) return;
    const { basis, motion } = TextAnimator;
    const units = countAnimationUnits(world, layer, basis[animation], motion[animation]);
    const unit = Math.max(1, next - staggerFrames(world, layer, delay, units));
    setComponent(world, animation, TextAnimator, { unit }, recorded);
  });
}

/** Lets an entrance start later, or an exit end earlier. */
export function setAnimationDelay(
  world: EditorWorld,
  animation: number,
  seconds: number,
  recorded = true,
): void {
  const timing = timingOf(world, animation);
  if (!timing) return;
  const { keyframes, first, last, span, start, end, out, fps } = timing;
  const most = Math.max(0, end - start - span);
  const next = Math.max(0, Math.min(most, Math.round(seconds * fps)));
  const shift = out ? end - last - next : next - (first - start);
  if (!shift) return;
  const times = keyframes.map((keyframe) => world.components.Keyframe.time[keyframe] + shift);
  edit(world, "Animation delay", recorded, () => moveKeyframes(world, keyframes, end, times, recorded));
}
