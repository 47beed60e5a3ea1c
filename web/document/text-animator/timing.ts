import { missesFonts } from "@document/fonts/run-font";
import { resolveEasing, setKeyframe } from "@document/keyframes";
import { runFrameSystem } from "@document/loop";
import {
  clipRate,
  type Easing,
  type FrameRange,
  findKeyframeTrack,
  keyframesOf,
  TEXT_ANIMATOR_PROGRESS,
} from "@document/world/animation";
import {
  ChildOf,
  documentSlots,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  noneOf,
  parentOf,
  perWorld,
  queryEntities,
  type StepUpkeep,
  setFollowing,
  TextAnimatorBasis,
  TextMotion,
} from "@document/world/core";
import { clamp01, segsOf } from "@ground/basics";
import { DEFAULT_ANIMATION_EASING } from "./preview";
import type { TextAnimatorSettings } from "./settings";

/** When an animation plays: the keyframes of its progress, 0 to 1 as it enters and back as it leaves. */

export const findProgressTrack = (world: EditorWorld, animator: number): number | null =>
  findKeyframeTrack(world, animator, TEXT_ANIMATOR_PROGRESS);

/** The keyframes of an animation in time order. */
export function sortedKeyframesOf(world: EditorWorld, animator: number): number[] {
  const track = findProgressTrack(world, animator);
  return track === null ? [] : keyframesOf(world, track);
}

/** An exit keeps its distance from the end of the clip. */
export const isOutAnimation = (world: EditorWorld, animator: number): boolean =>
  sortedKeyframesOf(world, animator).some((keyframe) =>
    hasComponent(world, keyframe, world.components.EndAnchor),
  );

export type AnimationPhase = "in" | "out";
export const getAnimationPhase = (world: EditorWorld, animator: number): AnimationPhase =>
  isOutAnimation(world, animator) ? "out" : "in";

/** How far an animation has come, 0 to 1. Without keyframes it has arrived. */
export const getAnimationStrength = (world: EditorWorld, animator: number): number =>
  findProgressTrack(world, animator) === null
    ? 1
    : clamp01(world.components.TextAnimator.progress[animator] ?? 1);

/** The easing that each unit follows at a time: that of the keyframe the animation is leaving. */
export function getAnimatorEasingAt(world: EditorWorld, animator: number, time: number): Easing {
  const { Cache, Keyframe } = world.components;
  const track = findProgressTrack(world, animator);
  const keyframes = track === null ? [] : (Cache.keyframes[track] ?? []);
  const leaving = keyframes.findLast((keyframe) => Keyframe.time[keyframe] <= time) ?? keyframes[0];
  return resolveEasing(leaving === undefined ? "" : Keyframe.easing[leaving]);
}

/** Frames between the first and the last keyframe. */
export function getTextAnimationSpan(world: EditorWorld, animator: number): number {
  const { Keyframe } = world.components;
  const keyframes = sortedKeyframesOf(world, animator);
  if (keyframes.length < 2) return 0;
  return Keyframe.time[keyframes.at(-1)!] - Keyframe.time[keyframes[0]];
}

/**
 * Where the keyframes of an animation stand within it, in shares of its length, and the frames that those came to. Rounded
 * again and again, they would crowd at one end.
 */
const shapes = perWorld(() => new Map<number, { shares: readonly number[]; frames: readonly number[] }>());

/** The times of an animation's keyframes once it starts at `from` and lasts for `span` frames. Its shape stays. */
export function stretchedTimes(
  world: EditorWorld,
  animator: number,
  keyframes: readonly number[],
  from: number,
  span: number,
): number[] {
  const { time } = world.components.Keyframe;
  const frames = keyframes.map((keyframe) => time[keyframe] - time[keyframes[0]]);
  const known = shapes(world).get(animator);
  const isKnown =
    known?.frames.length === frames.length && known.frames.every((at, key) => at === frames[key]);
  const shares = isKnown ? known.shares : frames.map((at) => at / (frames.at(-1) || 1));
  const lastAt = keyframes.length - 1;
  const next: number[] = [];
  for (const [at, share] of shares.entries()) {
    const between = Math.max(Math.round(share * span), (next[at - 1] ?? -1) + 1);
    next.push(at === lastAt ? span : Math.min(between, Math.max(0, span - (lastAt - at))));
  }
  shapes(world).set(animator, { shares, frames: next });
  return next.map((at) => from + at);
}

/** Writes an animation of `length` frames at the start of a clip, or at its end, which it then follows. */
export function writeInOutKeyframes(
  world: EditorWorld,
  animator: number,
  channel: string,
  { start, end }: FrameRange,
  phase: AnimationPhase,
  length: number,
  from: number,
  to: number,
  easing: string = DEFAULT_ANIMATION_EASING,
): void {
  const span = Math.max(1, Math.round(length));
  const write = (time: number, value: number, rest: { easing?: string; endAnchor?: number }) =>
    void setKeyframe(world, animator, channel, { time, value, ...rest });
  if (phase === "in") {
    write(start, from, { easing });
    write(start + span, to, {});
  } else {
    write(end - span, from, { easing, endAnchor: span });
    write(end, to, { endAnchor: 0 });
  }
}

/** The lines, words, characters or digits that an animation moves one after another. */
export function countAnimationUnits(
  world: EditorWorld,
  layer: number,
  basis: TextAnimatorBasis,
  motion: TextMotion,
): number {
  const { Chars, Geometry, TextCache } = world.components;
  const isText = Geometry[layer] === GeometryKind.TEXT;
  const text = isText ? (Chars[layer] ?? "") : "";
  if (motion === TextMotion.COUNTER) {
    const number = /\d(?:[\d.,'\s]*\d)?/.exec(text)?.[0] ?? "";
    return Math.max(1, number.replace(/\D/g, "").length);
  }
  if (!isText || basis === TextAnimatorBasis.LAYER) return 1;
  const written = text.split(/\s+/).filter(Boolean);
  if (basis === TextAnimatorBasis.CHAR)
    return written.reduce((count, chars) => count + segsOf({ chars }).length, 0);
  const lines = TextCache.tokens[layer] as unknown[][] | undefined;
  if (basis === TextAnimatorBasis.LINE) return lines?.length || text.split("\n").length;
  const words = lines?.length ? lines.flat().length : written.length;
  return Math.max(1, words);
}

/** How many of its own frames a layer plays in a second: animations count those. */
export const layerFrameRate = (world: EditorWorld, layer: number): number =>
  Math.max(1, world.frameRate || 0) * clipRate(world, layer);

/** Frames by which the later units of a layer make an animation longer. */
export const staggerFrames = (world: EditorWorld, layer: number, delay: number, units: number): number =>
  delay > 0 ? Math.round(delay * layerFrameRate(world, layer)) * Math.max(0, units - 1) : 0;

/**
 * How many frames an animation lasts whose units start one after another and move for `unit` frames each. What appears
 * does so at once, and takes its delay only.
 */
export const staggeredSpan = (
  world: EditorWorld,
  layer: number,
  { delay, motion }: Pick<TextAnimatorSettings, "delay" | "motion">,
  units: number,
  unit: number,
): number =>
  motion === TextMotion.REVEAL
    ? Math.max(1, Math.round(delay * layerFrameRate(world, layer) * Math.max(1, units)))
    : unit + staggerFrames(world, layer, delay, units);

/** The animations of a layer, the oldest first. */
export const listLayerAnimators = (world: EditorWorld, layer: number): readonly number[] => {
  const { Deleted, TextAnimator } = world.components;
  return queryEntities(world, [TextAnimator, noneOf(Deleted), ChildOf(layer)]);
};

// Upkeep

/** The span of each animation at the last look. One that has another now was stretched by somebody. */
const seenSpans = perWorld(() => new Map<number, number>());

/**
 * Keeps the delay between units and the keyframes of an animation in agreement: stretched keyframes give the
 * units more time, and more units or a longer delay stretch the keyframes. Nothing of it is an edit of its own.
 */
export function updateTextAnimatorDelays(world: EditorWorld): void {
  const seen = seenSpans(world);
  const { Chars, Deleted, Keyframe, TextAnimator, TextCache } = world.components;
  const shares = new Map<number, number>();

  for (const animator of queryEntities(world, [TextAnimator, noneOf(Deleted)])) {
    const delay = TextAnimator.delay[animator] ?? 0;
    if (!(delay > 0)) {
      seen.delete(animator);
      continue;
    }
    const layer = parentOf(world, animator);
    if (layer === null || hasComponent(world, layer, Deleted)) continue;
    const keyframes = sortedKeyframesOf(world, animator);
    if (keyframes.length < 2) continue;
    const motion = TextAnimator.motion[animator];
    const basis = TextAnimator.basis[animator];
    // How many lines a text has is known once it was set: until then it keeps the time that it was stored with.
    if (basis === TextAnimatorBasis.LINE && !TextCache.tokens[layer] && Chars[layer]) continue;
    if (TextCache.tokens[layer] && basis !== TextAnimatorBasis.CHAR) {
      // Another font breaks it into other lines: while its own is on its way, and where that can't be had.
      if (missesFonts(world, layer)) continue;
      documentSlots.layoutText(world, layer);
    }
    const units = Math.max(1, countAnimationUnits(world, layer, basis, motion));
    const span = Keyframe.time[keyframes.at(-1)!] - Keyframe.time[keyframes[0]];
    const known = seen.get(animator);

    const spanWith = (unit: number) => staggeredSpan(world, layer, { delay, motion }, units, unit);
    const unit = TextAnimator.unit[animator] ?? 0;
    let needed = spanWith(unit);
    if (motion !== TextMotion.REVEAL) {
      if (unit <= 0 || (known !== undefined && known !== span)) {
        const left = Math.max(1, span - staggerFrames(world, layer, delay, units));
        if (left !== unit) setFollowing(world, animator, TextAnimator, { unit: left });
        needed = spanWith(left);
      }
    } else if (known !== span && needed !== span) {
      const next = span / (units * layerFrameRate(world, layer));
      if (span > 0 && Math.abs(next - delay) > 1e-9) {
        setFollowing(world, animator, TextAnimator, { delay: next });
      }
      needed = span;
    }
    // Its text is longer now.
    if (known === span && needed > span && !shares.has(layer)) shares.set(layer, shareOfNeeded(world, layer));
    const share = known === span && needed > span ? shares.get(layer)! : 1;
    const room = Math.max(1, Math.floor(needed * share));
    if (room < needed) {
      const isRevealed = motion === TextMotion.REVEAL;
      const moving = isRevealed ? 0 : Math.min(unit, room);
      const frames = (room - moving) / Math.max(1, isRevealed ? units : units - 1);
      setFollowing(world, animator, TextAnimator, { delay: frames / layerFrameRate(world, layer) });
      needed = room;
    }
    if (needed !== span) stretchKeyframes(world, animator, keyframes, needed);
    seen.set(animator, needed);
  }
}

/** The share of a layer's time that its entrance and exit may take together: between them a text stands whole. */
const MOST_MOVING = 0.8;

/** How much of the time that they need the animations of a layer can have. */
function shareOfNeeded(world: EditorWorld, layer: number): number {
  const { Keyframe, TextAnimator } = world.components;
  const needed = { in: 0, out: 0 };
  const times: number[] = [];
  for (const animator of listLayerAnimators(world, layer)) {
    const keyframes = sortedKeyframesOf(world, animator);
    if (keyframes.length < 2) continue;
    times.push(...keyframes.map((keyframe) => Keyframe.time[keyframe]));
    const [delay, motion] = [TextAnimator.delay[animator] ?? 0, TextAnimator.motion[animator]];
    const units = Math.max(1, countAnimationUnits(world, layer, TextAnimator.basis[animator], motion));
    const now = getTextAnimationSpan(world, animator);
    const unit = TextAnimator.unit[animator] || now;
    const span = delay > 0 ? staggeredSpan(world, layer, { delay, motion }, units, unit) : now;
    const phase = getAnimationPhase(world, animator);
    needed[phase] = Math.max(needed[phase], span);
  }
  const room = (Math.max(...times) - Math.min(...times)) * MOST_MOVING;
  return needed.in && needed.out ? Math.min(1, room / (needed.in + needed.out)) : 1;
}

/** Moves the end of an entrance, or the start of an exit, and what lies between in proportion. */
function stretchKeyframes(
  world: EditorWorld,
  animator: number,
  keyframes: readonly number[],
  span: number,
): void {
  const { EndAnchor, Keyframe } = world.components;
  const last = keyframes.at(-1)!;
  const end = Keyframe.time[last] + (EndAnchor[last] ?? 0);
  const isOut = hasComponent(world, last, EndAnchor);
  const from = isOut ? Keyframe.time[last] - span : Keyframe.time[keyframes[0]];
  for (const [at, time] of stretchedTimes(world, animator, keyframes, from, span).entries()) {
    const keyframe = keyframes[at];
    if (time !== Keyframe.time[keyframe]) setFollowing(world, keyframe, Keyframe, { time });
    if (isOut && hasComponent(world, keyframe, EndAnchor) && EndAnchor[keyframe] !== end - time)
      setFollowing(world, keyframe, EndAnchor, end - time);
  }
}

/** Words and lines are counted as they were laid out last. */
function layOutTexts(world: EditorWorld): void {
  const { Deleted, TextAnimator } = world.components;
  if (queryEntities(world, [TextAnimator, noneOf(Deleted)]).length) runFrameSystem(world, "velkTextMeasure");
}

export const textDelayUpkeep: StepUpkeep = {
  follow(world) {
    layOutTexts(world);
    updateTextAnimatorDelays(world);
  },
  accept(world) {
    layOutTexts(world);
    const seen = seenSpans(world);
    for (const animator of seen.keys()) seen.set(animator, getTextAnimationSpan(world, animator));
  },
};
