/*
 * Creates, restyles, retimes, hides and deletes the animator entities that are children of a
 * layer, wrapping changes in history transactions. Settings live in the TextAnimator component,
 * while timing lives in keyframes of a progress track that runs from 0 to 1 for an entrance and
 * from 1 to 0 for an exit. A preset or an edit writes the settings first, then the name, and then
 * passes through keepLinksTrue, which copies an entrance to its linked exits or unlinks an exit
 * that was changed itself. Keyframes of exits carry an EndAnchor, their distance in frames from
 * the clip end, which has to agree with their time.
 */
import { keyAtPlayhead } from "@document/keyframes";
import {
  ensureRowExpanded,
  getClipFrameRange,
  getDefaultMotionAmount,
  keyframeAtPlayhead,
  TEXT_ANIMATOR_PROGRESS,
} from "@document/world/animation";
import {
  type AnimatorChannels,
  appendChild,
  attachComponent,
  createEntity,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  hasComponent,
  parentOf,
  setComponent,
  TextAnimatorBasis,
  TextMotion,
} from "@document/world/core";
import { clamp01 } from "@ground/basics";
import { describeChannels, getMotionChannels } from "./channels";
import { TEXT_BASIS_OPTIONS, textMotionLabel } from "./labels";
import type { TextAnimationPreset } from "./presets";
import { readTextAnimator, type TextAnimatorSettings } from "./settings";
import {
  type AnimationPhase,
  countAnimationUnits,
  findProgressTrack,
  getAnimationPhase,
  getAnimationStrength,
  isOutAnimation,
  layerFrameRate,
  listLayerAnimators,
  sortedKeyframesOf,
  staggerFrames,
  writeInOutKeyframes,
} from "./timing";

/** What people and assistants do with the animations of a layer. Each is one undo step. */

const settingsOf = (preset: TextAnimationPreset) => ({
  motion: preset.motion,
  basis: preset.basis,
  order: preset.order,
  overlap: preset.overlap,
  amount: preset.amount ?? getDefaultMotionAmount(preset.motion),
  style: preset.style ?? 0,
  channels: preset.channels && { ...preset.channels },
  delay: preset.delay ?? 0,
});

/** Animates a layer in or out. `unitFrames` is how long one unit moves. */
export function addTextAnimation(
  world: EditorWorld,
  layer: number,
  preset: TextAnimationPreset,
  phase: AnimationPhase,
  unitFrames = Math.max(1, Math.round((preset.seconds ?? 1) * layerFrameRate(world, layer))),
): number {
  // The default for unitFrames turns seconds into whole frames and never goes below 1: 0.8 seconds
  // at 30 frames per second give 24.
  const { Name, TextAnimator } = world.components;
  const { motion, basis, style, delay } = preset;
  const animator = world.history.transaction(`Add ${preset.label} ${phase}`, () => {
    const eid = createEntity(world);
    // The resting progress equals the value of the first keyframe written below, 0 for an entrance
    // and 1 for an exit.
    setComponent(world, eid, TextAnimator, {
      ...settingsOf(preset),
      origin: preset.origin ?? 0,
      unit: unitFrames,
      progress: phase === "in" ? 0 : 1,
    });
    setComponent(world, eid, Name, preset.name || textMotionLabel(motion, basis, style));
    appendChild(world, eid, layer);
    // The keyframes span the move of one unit plus the stagger between first and last unit. With
    // 30 frames for a unit and 12 of stagger the track lasts 42 frames.
    const length =
      unitFrames + staggerFrames(world, layer, delay, countAnimationUnits(world, layer, basis, motion));
    const [from, to] = phase === "in" ? [0, 1] : [1, 0];
    const range = getClipFrameRange(world, layer);
    writeInOutKeyframes(world, eid, TEXT_ANIMATOR_PROGRESS, range, phase, length, from, to, preset.easing);
    return eid;
  });
  ensureRowExpanded(world, layer);
  return animator;
}

/** Makes an animation that of a preset; its keyframes stay. */
export function applyTextAnimationPreset(
  world: EditorWorld,
  animator: number,
  preset: TextAnimationPreset,
): void {
  const { Name, TextAnimator } = world.components;
  world.history.transaction(`Preset ${preset.label}`, () => {
    // The origin is written only when the preset names one, so that choosing a preset without it
    // keeps the present origin. Unit, easing and seconds are left out as well, because the
    // keyframes that they shaped are not rewritten.
    const { origin } = preset;
    const settings = { ...settingsOf(preset), ...(origin !== undefined && { origin }) };
    setComponent(world, animator, TextAnimator, settings);
    setComponent(world, animator, Name, preset.name || preset.label);
    // Comes after both writes, since linked exits copy the settings and the name as they stand at
    // this moment.
    keepLinksTrue(world, animator);
  });
  world.rebuildTimelineIndex();
}

/**
 * A patch names what changes and leaves the rest out. When counter is present, patchedSettings
 * builds the channels from it and the stored ones, and channels of the same patch do not take
 * part.
 */
export interface TextAnimationPatch extends Partial<Omit<TextAnimatorSettings, "channels">> {
  /** Only the channels that change. */
  channels?: AnimatorChannels;
  /** Settings of a counter, which are kept among the channels. */
  counter?: AnimatorChannels;
}

/**
 * Changes settings of an animation. Without `recorded` no undo step is made, as while a slider moves; without
 * `rename` the name stays, also when it told what the animation did.
 */
export function editTextAnimation(
  world: EditorWorld,
  animator: number,
  patch: TextAnimationPatch,
  recorded = true,
  rename = true,
): void {
  const edit = () => {
    // Read before anything is written: the old channels are the base for the merge, and the old
    // delay tells whether a stagger is new.
    const before = readTextAnimator(world, animator);
    const settings = patchedSettings(before, patch);
    const unit = unitOfNewStagger(world, animator, before, settings);
    const { TextAnimator } = world.components;
    // A null unit spreads to nothing, so the stored unit stays unless this edit has just
    // introduced a delay.
    setComponent(world, animator, TextAnimator, { ...settings, ...(unit && { unit }) }, recorded);
    // The rename reads the settings back, so it must follow the write above, and it must precede
    // keepLinksTrue, which hands the name on to linked exits.
    renameAfterEdit(world, animator, settings, recorded, rename);
    keepLinksTrue(world, animator, recorded);
  };
  if (recorded) world.history.transaction("Edit animation", edit);
  else edit();
}

function patchedSettings(
  before: TextAnimatorSettings,
  { counter, ...patch }: TextAnimationPatch,
): Partial<TextAnimatorSettings> {
  // Counter settings are merged over the stored channels without turning the motion into a
  // transform, which the path for ordinary channels below would do.
  if (counter) return { ...patch, channels: { ...before.channels, ...counter } };
  // Nothing to merge when neither channels nor a switch to MOVE is asked for.
  if (!patch.channels && patch.motion !== TextMotion.MOVE) return patch as Partial<TextAnimatorSettings>;
  // What moved by a motion of its own goes on as the same transform.
  const base =
    before.channels ??
    getMotionChannels(before.motion, before.amount) ??
    getMotionChannels(TextMotion.FADE, 0);
  // A motion in the patch wins over MOVE, as it is spread later. Stored channels { x: 10 } patched
  // with { y: 40 } keep x at 10 and gain y.
  return { motion: TextMotion.MOVE, ...patch, channels: { ...base, ...patch.channels } };
}

/** How long one unit moves when an edit lets the units start one after another within the same keyframes. */
function unitOfNewStagger(
  world: EditorWorld,
  animator: number,
  before: TextAnimatorSettings,
  { delay = 0, basis = before.basis, motion = before.motion }: Partial<TextAnimatorSettings>,
): number | null {
  // Only the step from no delay to some delay counts. A patch without a delay falls back to 0 and
  // ends here too.
  if (!(delay > 0) || before.delay > 0) return null;
  const { Keyframe } = world.components;
  const keyframes = sortedKeyframesOf(world, animator);
  // Without keyframes the span is 0, and the next line then leaves the unit alone.
  const span = keyframes.length ? Keyframe.time[keyframes.at(-1)!] - Keyframe.time[keyframes[0]] : 0;
  if (!(span > 0)) return null;
  const layer = parentOf(world, animator)!;
  const units = countAnimationUnits(world, layer, basis, motion);
  // The keyframes stay where they are, so the unit gives up the time that the stagger takes. A
  // span of 30 frames with 10 of stagger leaves 20 for a unit; a stagger of 40 would leave less
  // than nothing and is held at 1.
  return Math.max(1, span - staggerFrames(world, layer, delay, units));
}

/**
 * Has to match the lower-case labels of TEXT_BASIS_OPTIONS, since it strips the ending that
 * renameAfterEdit appends.
 */
const BASIS_ENDING = / by (layer|line|word|character)$/i;

/**
 * Derives the name from the settings already stored, while `changed` only tells which kind of edit
 * took place. Motion, style and channels give a wholly new name; a basis alone touches the ending.
 */
function renameAfterEdit(
  world: EditorWorld,
  animator: number,
  changed: Partial<TextAnimatorSettings>,
  recorded: boolean,
  rename: boolean,
): void {
  const { Name } = world.components;
  const { motion, basis, style, channels } = readTextAnimator(world, animator);
  const moves = motion === TextMotion.MOVE;
  const byLayer = basis === TextAnimatorBasis.LAYER;
  const described = describeChannels(channels ?? {});
  // Names a transform by its channels when the layer moves as a whole, and simply "Text" when its
  // units move.
  const plain = byLayer ? described : "Text";
  const current = Name[animator] ?? "";

  let name = current;
  if (changed.motion !== undefined || changed.style !== undefined || changed.channels !== undefined) {
    if (rename) name = moves ? plain : textMotionLabel(motion, basis, style);
  } else if (changed.basis !== undefined) {
    // A name of one's own survives a change of basis: "Glow by word" becomes "Glow by line", and
    // plain "Glow" for the whole layer. This happens even when `rename` is false.
    const stem = current.replace(BASIS_ENDING, "");
    const unit = TEXT_BASIS_OPTIONS.find(({ value }) => value === basis)?.label.toLowerCase();
    // The stem is still an automatic name of a transform, so it is replaced rather than given an
    // ending.
    if (moves && (stem === "Text" || stem === described)) name = plain;
    else name = byLayer || !unit ? stem : `${stem} by ${unit}`;
  }
  if (name === current) return;
  setComponent(world, animator, Name, name, recorded);
  world.rebuildTimelineIndex();
}

// Exits that follow the entrance

/** The entrance that a linked exit mirrors. */
function linkedSourceOf(world: EditorWorld, out: number): number | undefined {
  // The first animator in the list that is not an exit counts as the source, so further entrances
  // of the layer drive no linked exit.
  const layer = parentOf(world, out);
  if (layer === null) return undefined;
  return listLayerAnimators(world, layer).find((other) => other !== out && !isOutAnimation(world, other));
}

/** After a change: an exit goes its own way from now on, and an entrance takes its linked exits along. */
function keepLinksTrue(world: EditorWorld, animator: number, recorded = true): void {
  const { TextAnimator } = world.components;
  if (!isOutAnimation(world, animator)) syncLinkedOutAnimations(world, animator, recorded);
  else if (TextAnimator.linked[animator])
    setComponent(world, animator, TextAnimator, { linked: 0 }, recorded);
}

/**
 * Writes to the exits directly. Going through editTextAnimation would reach keepLinksTrue for the
 * exit and end the very link that is being served.
 */
function syncLinkedOutAnimations(world: EditorWorld, animator: number, recorded: boolean): void {
  const { Name, TextAnimator } = world.components;
  const layer = parentOf(world, animator);
  if (layer === null) return;
  for (const other of listLayerAnimators(world, layer)) {
    if (!TextAnimator.linked[other] || !isOutAnimation(world, other)) continue;
    if (linkedSourceOf(world, other) !== animator) continue;
    setComponent(world, other, TextAnimator, readTextAnimator(world, animator), recorded);
    const name = Name[animator];
    // An empty name is not passed on, and an equal one causes no write.
    if (name && name !== Name[other]) setComponent(world, other, Name, name, recorded);
  }
}

// When it plays

/** Moves an animation to the other end of the clip, and runs it the other way. */
export function setTextAnimationPhase(world: EditorWorld, animator: number, phase: AnimationPhase): void {
  const layer = parentOf(world, animator);
  const keyframes = sortedKeyframesOf(world, animator);
  // Without keyframes there is nothing to move, and an animation already in that phase makes no
  // undo step.
  if (layer === null || !keyframes.length || getAnimationPhase(world, animator) === phase) return;
  const { EndAnchor, Keyframe } = world.components;
  const { start, end } = getClipFrameRange(world, layer);
  // Times and values are copied out before the loop, because it overwrites the keyframes that the
  // later steps still need.
  const times = keyframes.map((keyframe) => Keyframe.time[keyframe]);
  const values = keyframes.map((keyframe) => Keyframe.value[keyframe]).reverse();
  world.history.transaction(`Animation ${phase}`, () => {
    for (const [at, keyframe] of keyframes.entries()) {
      // Gaps between keyframes are kept while the values run backwards. In a clip from 0 to 100,
      // times 0, 10, 30 with values 0, 0.5, 1 become 70, 80, 100 with 1, 0.5, 0, and the anchors
      // become 30, 20, 0.
      const time = phase === "out" ? end - (times.at(-1)! - times[at]) : start + (times[at] - times[0]);
      setComponent(world, keyframe, Keyframe, { time, value: values[at] });
      if (phase === "out") setComponent(world, keyframe, EndAnchor, end - time);
      else detachComponent(world, keyframe, EndAnchor);
    }
  });
}

/**
 * Undefined when there is no progress track or no keyframe at the playhead.
 */
function strengthKeyAt(world: EditorWorld, animator: number): number | undefined {
  const track = findProgressTrack(world, animator);
  return track === null ? undefined : keyframeAtPlayhead(world, track);
}

/** Whether the strength has a keyframe at the playhead. */
export const hasStrengthKeyAt = (world: EditorWorld, animator: number): boolean =>
  strengthKeyAt(world, animator) !== undefined;

/** Sets the strength, 0 to 1, at the playhead. */
export function keyAnimationStrength(world: EditorWorld, animator: number, value: number): void {
  const layer = parentOf(world, animator);
  if (layer === null) return;
  // Taken before the new key is written, so the key is anchored by the phase that the animation
  // had until then.
  const isOut = isOutAnimation(world, animator);
  world.history.transaction("Key animation strength", () => {
    const key = keyAtPlayhead(world, animator, TEXT_ANIMATOR_PROGRESS, clamp01(value));
    if (key === null || !isOut) return;
    const { EndAnchor, Keyframe } = world.components;
    // A key at frame 85 of a clip ending at 100 gets 15.
    setComponent(world, key, EndAnchor, getClipFrameRange(world, layer).end - Keyframe.time[key]);
  });
}

/** The keyframe button of the strength. */
export function toggleAnimationStrengthKey(world: EditorWorld, animator: number): void {
  const existing = strengthKeyAt(world, animator);
  if (existing === undefined) {
    // Keys the strength that the animation has now, so that pressing the button does not itself
    // choose another value.
    keyAnimationStrength(world, animator, getAnimationStrength(world, animator));
    return;
  }
  world.history.transaction("Remove keyframe", () => deleteEntity(world, existing));
}

export function setAnimationHidden(world: EditorWorld, animator: number, hidden: boolean): void {
  const { Hidden } = world.components;
  // Returns early when nothing would change, which avoids an empty undo step.
  if (hasComponent(world, animator, Hidden) === hidden) return;
  world.history.transaction(hidden ? "Hide animation" : "Show animation", () => {
    if (hidden) attachComponent(world, animator, Hidden);
    else detachComponent(world, animator, Hidden);
  });
}

export function removeAnimation(world: EditorWorld, animator: number): void {
  world.history.transaction("Remove animation", () => deleteEntity(world, animator));
}
