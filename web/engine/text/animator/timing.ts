import { type Easing, findKeyframeTrack, parseKeyframeEasing, trackKeyframes } from "@engine/world/animation";
import type { EditorWorld } from "@engine/world/core";

const PROGRESS = "textAnimator.progress";

export const clampShare = (value: number): number => Math.min(1, Math.max(0, value));

/** How far an animator has come, 0 to 1. Without keyframes it has arrived. */
export function getAnimatorProgress(world: EditorWorld, animator: number): number {
  if (findKeyframeTrack(world, animator, PROGRESS) === null) return 1;
  return clampShare(world.components.TextAnimator.progress[animator] ?? 1);
}

const progressKeyframes = (world: EditorWorld, animator: number): number[] => {
  const track = findKeyframeTrack(world, animator, PROGRESS);
  return track === null ? [] : trackKeyframes(world, track);
};

/** The easing that each unit of an animator follows at a time: that of the keyframe it is leaving. */
export function getAnimatorEasingAt(world: EditorWorld, animator: number, time: number): Easing {
  const { Keyframe } = world.components;
  const keyframes = progressKeyframes(world, animator);
  const leaving = keyframes.findLast((keyframe) => Keyframe.time[keyframe] <= time) ?? keyframes[0];
  const easing = leaving === undefined ? null : parseKeyframeEasing(Keyframe.easing[leaving] ?? "");
  return easing ?? clampShare;
}

/** Frames between the first and the last keyframe of an animator's progress. */
export function getTextAnimationSpan(world: EditorWorld, animator: number): number {
  const { Keyframe } = world.components;
  const keyframes = progressKeyframes(world, animator);
  if (keyframes.length < 2) return 0;
  return Math.abs(Keyframe.time[keyframes.at(-1)!] - Keyframe.time[keyframes[0]]);
}
