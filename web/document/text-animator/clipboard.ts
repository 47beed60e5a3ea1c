import { setKeyframe } from "@document/keyframes";
import { ensureRowExpanded, getClipFrameRange, TEXT_ANIMATOR_PROGRESS } from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  deleteEntity,
  type EditorWorld,
  hasComponent,
  parentOf,
  setComponent,
} from "@document/world/core";
import { createSignal } from "solid-js";
import { readTextAnimator, type TextAnimatorSettings } from "./settings";
import {
  type AnimationPhase,
  countAnimationUnits,
  getAnimationPhase,
  getTextAnimationSpan,
  layerFrameRate,
  listLayerAnimators,
  sortedKeyframesOf,
  staggeredSpan,
  staggerFrames,
} from "./timing";

/** An animation on its way to another layer. */
export interface AnimationClip {
  name: string;
  blocks: TextAnimatorSettings;
  phase: AnimationPhase;
  /** Frames between the start of its layer and it, or between it and the end. */
  apart: number;
  isHidden: boolean;
  /** `dt` counts frames from the first keyframe. */
  keys: { dt: number; value: number; easing: string }[];
  /** Frames that one unit moves. */
  unit: number;
  /** How many of these frames make a second: another layer may play slower, another project have more. */
  fps: number;
}

const [copied, setCopied] = createSignal<readonly AnimationClip[] | null>(null);
/** The copied animations; null before the first copy. Reactive. */
export const copiedAnimations = copied;

export function snapshotAnimation(world: EditorWorld, animation: number): AnimationClip {
  const { Hidden, Keyframe, Name, TextAnimator } = world.components;
  const blocks = readTextAnimator(world, animation);
  const layer = parentOf(world, animation)!;
  const keyframes = sortedKeyframesOf(world, animation);
  const units = countAnimationUnits(world, layer, blocks.basis, blocks.motion);
  const span = getTextAnimationSpan(world, animation);
  const phase = getAnimationPhase(world, animation);
  const { start, end } = getClipFrameRange(world, layer);
  const apart = phase === "in" ? Keyframe.time[keyframes[0]] - start : end - Keyframe.time[keyframes.at(-1)!];
  return {
    name: Name[animation] || "Animation",
    blocks: { ...blocks, channels: blocks.channels && { ...blocks.channels } },
    phase,
    // What begins before its layer is only seen in part.
    apart: Math.max(0, apart || 0),
    isHidden: hasComponent(world, animation, Hidden),
    keys: keyframes.map((keyframe) => ({
      dt: Keyframe.time[keyframe] - Keyframe.time[keyframes[0]],
      value: Keyframe.value[keyframe] ?? 0,
      easing: Keyframe.easing[keyframe] ?? "",
    })),
    // Where it was never set, it is what the delays leave of the whole.
    unit:
      TextAnimator.unit[animation] || Math.max(1, span - staggerFrames(world, layer, blocks.delay, units)),
    fps: layerFrameRate(world, layer),
  };
}

export const copyAnimation = (world: EditorWorld, animation: number): void =>
  void setCopied([snapshotAnimation(world, animation)]);

export function copyAllAnimations(world: EditorWorld, layer: number): void {
  const animations = listLayerAnimators(world, layer);
  if (animations.length) setCopied(animations.map((animation) => snapshotAnimation(world, animation)));
}

/** Adds a copied animation to a layer. Each of its units moves as long as before, however many there are. */
export function pasteAnimationClip(world: EditorWorld, layer: number, clip: AnimationClip): number {
  const { Hidden, Name, TextAnimator } = world.components;
  const { blocks, keys, phase } = clip;
  return world.history.transaction(`Paste ${clip.name}`, () => {
    const animation = createEntity(world);
    setComponent(world, animation, TextAnimator, { ...blocks, progress: phase === "in" ? 0 : 1 });
    setComponent(world, animation, Name, clip.name);
    if (clip.isHidden) attachComponent(world, animation, Hidden);
    appendChild(world, animation, layer);
    if (!keys.length) return animation;

    const oldSpan = keys.at(-1)!.dt;
    const pace = layerFrameRate(world, layer) / clip.fps;
    let unit = Math.round(oldSpan * pace);
    let span = unit;
    if (blocks.delay > 0 && oldSpan > 0) {
      const units = countAnimationUnits(world, layer, blocks.basis, blocks.motion);
      unit = Math.max(1, Math.round(clip.unit * pace));
      span = staggeredSpan(world, layer, blocks, units, unit);
    }
    setComponent(world, animation, TextAnimator, { unit });
    const { start, end } = getClipFrameRange(world, layer);
    const scale = oldSpan > 0 ? span / oldSpan : 1;
    const apart = Math.max(0, Math.min(Math.round(clip.apart * pace), end - start - span));
    for (const { dt, value, easing } of keys) {
      const after = Math.round(dt * scale);
      const time = phase === "in" ? start + apart + after : end - apart - (span - after);
      const endAnchor = phase === "out" ? end - time : undefined;
      setKeyframe(world, animation, TEXT_ANIMATOR_PROGRESS, { time, value, easing, endAnchor });
    }
    return animation;
  });
}

/** A second, identical animation on the same layer. */
export function duplicateAnimation(world: EditorWorld, animation: number): number | null {
  const layer = parentOf(world, animation);
  if (layer === null) return null;
  return world.history.transaction("Duplicate animation", () =>
    pasteAnimationClip(world, layer, snapshotAnimation(world, animation)),
  );
}

function pasteAll(world: EditorWorld, layer: number, replace: boolean): number | null {
  const clips = copied();
  if (!clips?.length) return null;
  const last = world.history.transaction("Paste animation", () => {
    if (replace) for (const animation of listLayerAnimators(world, layer)) deleteEntity(world, animation);
    return clips.map((clip) => pasteAnimationClip(world, layer, clip)).at(-1)!;
  });
  ensureRowExpanded(world, layer);
  return last;
}

/** Pastes the copied animations beside those of a layer. Answers the last of them. */
export const appendClipboardAnimations = (world: EditorWorld, layer: number): number | null =>
  pasteAll(world, layer, false);

/** Pastes the copied animations in place of those of a layer. Answers the last of them. */
export const replaceWithClipboardAnimations = (world: EditorWorld, layer: number): number | null =>
  pasteAll(world, layer, true);
