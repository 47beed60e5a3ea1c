/*
 * Defines the catalogue of animations to choose from and recognises or names those already on a
 * layer. Two builders fill in the defaults: transform for presets given by channels, and
 * makeMotionPreset for motions that have none, whose channels are null. The commands copy a chosen
 * preset into an animator; matchTextPreset goes the other way and compares stored settings with
 * the catalogue. The naming functions at the end reduce a motion to channels where that is
 * possible and describe those.
 */
import { getDefaultMotionAmount } from "@document/world/animation";
import {
  type AnimatorChannels,
  CounterStyle,
  type EditorWorld,
  GeometryKind,
  parentOf,
  RevealCaretStyle,
  TextAnimatorBasis,
  type TextAnimatorOrigin,
  TextMotion,
  TextUnitOrder,
} from "@document/world/core";
import { clamp01 } from "@ground/basics";
import {
  applyMutedChannelGroups,
  describeChannels,
  getMotionChannels,
  makeChannelRecord,
  TRANSFORM_CHANNEL_DEFAULTS,
  type TransformChannels,
} from "./channels";
import { defaultUnitDelay, getMotionAmountRange, isTextOnlyMotion, textMotionLabel } from "./labels";
import { readTextAnimator, type TextAnimatorSettings } from "./settings";

/** An animation to choose from. */
export interface TextAnimationPreset {
  /**
   * The key for findTextPreset, which returns the first hit, so it has to be unique in the
   * catalogue.
   */
  id: string;
  /** Its heading in the picker. */
  group: string;
  /**
   * Part of the identity as well: matchTextPreset compares it, so a changed label needs an entry
   * in LEGACY_PRESET_LABELS for animations that carry the old one.
   */
  label: string;
  /** The name that the animation gets. */
  name: string;
  motion: TextMotion;
  basis: TextAnimatorBasis;
  order: TextUnitOrder;
  overlap: number;
  /**
   * Used by motions without channels; the transform builder sets it to 0.
   */
  amount: number;
  style: number;
  /**
   * The displaced state from which a unit travels to rest, or null for a motion that no transform
   * expresses.
   */
  channels: TransformChannels | null;
  /** Seconds between the starts of consecutive units; 0 leaves it to the overlap. */
  delay: number;
  /**
   * Left out, a new animation gets 0, and an existing one keeps its origin when the preset is
   * applied.
   */
  origin?: TextAnimatorOrigin;
  /**
   * Shapes the keyframes of a newly added animation; applying a preset to an existing one does not
   * read it.
   */
  easing?: string;
  /** How long one unit moves; a second when left out. */
  seconds?: number;
  /** For texts only, for layers with sound, for layers whose outline can be drawn. */
  textOnly?: boolean;
  audioOnly?: boolean;
  drawOnly?: boolean;
  icon?: string;
  /** A shorter caption for cards. */
  card?: string;
}

/**
 * The four keys left out are arguments of the builders, so extras cannot replace them.
 */
type Extras = Partial<Omit<TextAnimationPreset, "id" | "group" | "motion" | "basis">>;

const { LAYER, LINE, WORD, CHAR } = TextAnimatorBasis;

/**
 * Builds a MOVE preset from a few channels, with makeChannelRecord completing the record. The
 * extras are spread last and override the defaults, as the random order of "Dissolve" does. Units
 * smaller than the layer, and tracking, which acts between characters, restrict it to texts.
 */
function transform(
  id: string,
  group: string,
  label: string,
  basis: TextAnimatorBasis,
  overlap: number,
  channels: AnimatorChannels,
  extras: Extras = {},
): TextAnimationPreset {
  return {
    id,
    group,
    label,
    name: label,
    motion: TextMotion.MOVE,
    basis,
    order: TextUnitOrder.READING,
    overlap: clamp01(overlap),
    amount: 0,
    style: 0,
    channels: makeChannelRecord(channels),
    delay: defaultUnitDelay(basis),
    ...((basis !== LAYER || channels.tracking) && { textOnly: true }),
    ...extras,
  };
}

/** A preset of a motion that no transform expresses. */
export function makeMotionPreset(
  id: string,
  group: string,
  motion: TextMotion,
  basis: TextAnimatorBasis,
  overlap: number,
  options: Extras = {},
): TextAnimationPreset {
  // These options are taken out of the extras so that an undefined one falls back to its default
  // and does not overwrite it in the final spread.
  const { name, order, amount, style = 0, delay, textOnly, ...extras } = options;
  // A given name serves as the label too: "Shine" moves by character yet is not called "Shine by
  // character".
  const label = name ?? textMotionLabel(motion, basis, style);
  return {
    id,
    group,
    label,
    name: label,
    motion,
    basis,
    order: order ?? TextUnitOrder.READING,
    overlap,
    amount: amount ?? getDefaultMotionAmount(motion),
    style,
    channels: null,
    delay: delay ?? defaultUnitDelay(basis),
    ...((textOnly || basis !== LAYER || isTextOnlyMotion(motion)) && { textOnly: true }),
    ...extras,
  };
}

/**
 * Headings of the catalogue below. The groups "Basic" and "Custom" belong to the separate presets
 * further down and are not listed.
 */
export const TEXT_PRESET_GROUPS = [
  "Fade",
  "Slide",
  "Mask",
  "Scale",
  "Blur",
  "Rotate",
  "Combos",
  "Reveal",
  "Scramble",
  "Counter",
  "Draw",
  "Audio",
] as const;

/**
 * Channels tell where a unit starts, not how far it has come. With y at 100 a unit stands 100
 * lower at progress 0, 75 lower at 0.25 and at rest at 1; an opacity of 0.2 has reached 0.6
 * halfway. Channels that a preset leaves out take their defaults, which is why the masks without
 * an opacity do not fade.
 */
export const TEXT_ANIMATION_PRESETS: readonly TextAnimationPreset[] = [
  transform("fade", "Fade", "Fade", LAYER, 0, { opacity: 0 }),
  transform("fade-word", "Fade", "Fade by word", WORD, 0.5, { opacity: 0 }),
  transform("fade-char", "Fade", "Fade by character", CHAR, 0.6, { opacity: 0 }),
  transform("dissolve", "Fade", "Dissolve", CHAR, 0.8, { opacity: 0 }, { order: TextUnitOrder.RANDOM }),
  transform("slide-up", "Slide", "Slide ↑", LAYER, 0, { opacity: 0, y: 100 }),
  transform("slide-down", "Slide", "Slide ↓", LAYER, 0, { opacity: 0, y: -100 }),
  transform("slide-left", "Slide", "Slide ←", LAYER, 0, { opacity: 0, x: 100 }),
  transform("slide-right", "Slide", "Slide →", LAYER, 0, { opacity: 0, x: -100 }),
  transform("slide-up-word", "Slide", "Slide ↑ by word", WORD, 0.5, { opacity: 0, y: 40 }),
  transform("slide-up-line", "Slide", "Slide ↑ by line", LINE, 0.5, { opacity: 0, y: 40 }),
  transform("grow", "Scale", "Grow", LAYER, 0, { opacity: 0, scale: 0.5 }),
  transform("shrink", "Scale", "Shrink", LAYER, 0, { opacity: 0, scale: 1.5 }),
  transform("scale-char", "Scale", "Scale by character", CHAR, 0.6, { opacity: 0, scale: 0.5 }),
  transform("blur", "Blur", "Blur", LAYER, 0, { opacity: 0, blur: 24 }),
  transform("blur-word", "Blur", "Blur by word", WORD, 0.5, { opacity: 0, blur: 12 }),
  transform("rotate", "Rotate", "Rotate", LAYER, 0, { opacity: 0, rotation: 30 }),
  transform(
    "flip-x",
    "Rotate",
    "Flip vertical",
    LAYER,
    0,
    { opacity: 0.2, rotationX: 90 },
    { icon: "flip-vertical", card: "Flip" },
  ),
  transform(
    "flip-y",
    "Rotate",
    "Flip horizontal",
    LAYER,
    0,
    { opacity: 0.2, rotationY: 90 },
    { icon: "flip-horizontal", card: "Flip" },
  ),
  transform("rotate-char", "Rotate", "Rotate by character", CHAR, 0.6, { opacity: 0, rotation: 30 }),
  transform("flip-char", "Rotate", "Flip by character", CHAR, 0.6, { opacity: 0.2, rotationY: 90 }),
  transform("rise", "Combos", "Rise", WORD, 0.7, { opacity: 0, y: 24, blur: 10 }),
  transform("drop", "Combos", "Drop", WORD, 0.7, { opacity: 0, y: -20, blur: 9 }),
  transform("cascade", "Combos", "Cascade", CHAR, 0.85, { opacity: 0, y: 10, blur: 6 }),
  transform("pop", "Combos", "Pop", WORD, 0.6, { opacity: 0, scale: 0.85 }),
  transform("tracking-in", "Combos", "Tracking in", CHAR, 1, { opacity: 0, tracking: 6 }),
  transform("spin", "Combos", "Spin", LAYER, 0, { opacity: 0, scale: 0, rotation: -45 }),
  transform("twist", "Combos", "Twist", LAYER, 0, { opacity: 0, scale: 2, rotation: -10, x: -30, y: -30 }),
  makeMotionPreset("typewriter", "Reveal", TextMotion.REVEAL, CHAR, 0, { style: RevealCaretStyle.BAR }),
  makeMotionPreset("appear-char", "Reveal", TextMotion.REVEAL, CHAR, 0),
  makeMotionPreset("appear-word", "Reveal", TextMotion.REVEAL, WORD, 0),
  makeMotionPreset("appear-line", "Reveal", TextMotion.REVEAL, LINE, 0),
  makeMotionPreset("shine", "Reveal", TextMotion.SHINE, CHAR, 0.7, { name: "Shine" }),
  transform("mask-up", "Mask", "Mask ↑", LAYER, 0, { y: 100, mask: 1 }),
  transform("mask-down", "Mask", "Mask ↓", LAYER, 0, { y: -100, mask: 1 }),
  transform("mask-left", "Mask", "Mask ←", LAYER, 0, { x: 100, mask: 1 }),
  transform("mask-right", "Mask", "Mask →", LAYER, 0, { x: -100, mask: 1 }),
  transform("mask-up-word", "Mask", "Mask ↑ by word", WORD, 0.5, { y: 100, mask: 1 }),
  transform("mask-up-line", "Mask", "Mask ↑ by line", LINE, 0.5, { y: 100, mask: 1 }),
  makeMotionPreset("scramble", "Scramble", TextMotion.SCRAMBLE, CHAR, 0.6),
  makeMotionPreset("counter", "Counter", TextMotion.COUNTER, CHAR, 0, { delay: 0.07, seconds: 0.8 }),
  makeMotionPreset("tally", "Counter", TextMotion.COUNTER, CHAR, 0, {
    style: CounterStyle.TALLY,
    delay: 0,
    seconds: 0.8,
  }),
  makeMotionPreset("draw", "Draw", TextMotion.DRAW, LAYER, 0, { drawOnly: true }),
  makeMotionPreset("volume", "Audio", TextMotion.VOLUME, LAYER, 0, { audioOnly: true }),
];

/**
 * Moves fast at first and settles slowly.
 */
const BASIC_PRESET_EASING = "cubicBezier(0.16,1,0.3,1)";
/**
 * Half a second per unit, which is 15 frames at 30 per second. These presets stay outside
 * TEXT_ANIMATION_PRESETS, so neither findTextPreset nor matchTextPreset finds them.
 */
const basic = (id: string, label: string, basis: TextAnimatorBasis, channels: AnimatorChannels) =>
  transform(id, "Basic", label, basis, 0, channels, { easing: BASIC_PRESET_EASING, seconds: 0.5 });

/** One moving property each, to add quickly. */
export const BASIC_TEXT_PRESETS: readonly TextAnimationPreset[] = [
  basic("add-text", "Text", CHAR, { y: -40 }),
  basic("add-position", "Position", LAYER, { x: -200 }),
  basic("add-scale", "Scale", LAYER, { scale: 1.2 }),
  basic("add-rotation", "Rotation", LAYER, { rotation: 180 }),
  basic("add-opacity", "Opacity", LAYER, { opacity: 0 }),
];

/** An animation that does nothing yet, offered first. */
export const CUSTOM_TEXT_PRESET: TextAnimationPreset = {
  ...transform("custom", "Custom", "Custom", WORD, 0, {}),
  textOnly: undefined,
};

/**
 * Undefined for an unknown id, and for the basic and custom presets, which are not in the list.
 */
export const findTextPreset = (id: string): TextAnimationPreset | undefined =>
  TEXT_ANIMATION_PRESETS.find((preset) => preset.id === id);

/** Names that older documents gave to animations of presets. */
const LEGACY_PRESET_LABELS: Record<string, string> = {
  "Flip ↕": "Flip vertical",
  "Flip ↔": "Flip horizontal",
};

/** The preset that an animation still is. */
export function matchTextPreset(
  { motion, basis, style, amount, channels }: TextAnimatorSettings,
  label: string,
): TextAnimationPreset | undefined {
  // An animation labelled "Flip ↕" is compared as "Flip vertical"; a label without an entry is
  // used as it is.
  const known = LEGACY_PRESET_LABELS[label] ?? label;
  // Muted groups are applied before the comparison, so it judges what the animation shows and not
  // just what is stored.
  const own = applyMutedChannelGroups(makeChannelRecord(channels));
  return TEXT_ANIMATION_PRESETS.find((preset) => {
    // The label must fit along with the settings, so an unknown label gives no match however well
    // the channels agree.
    if (preset.label !== known || preset.motion !== motion || preset.basis !== basis) return false;
    if (motion !== TextMotion.MOVE) {
      // The amount counts only where it can be set. A scramble with another speed is no longer its
      // preset, while a reveal is judged by its style alone.
      return preset.style === style && (!getMotionAmountRange(motion) || preset.amount === amount);
    }
    // Goes through the keys of the defaults, so a channel that the preset never mentioned must
    // still be at its default. The tolerance absorbs rounding, such as 0.30000000000000004 against
    // 0.3. Presets with MOVE come from the transform builder and therefore have channels.
    return Object.keys(TRANSFORM_CHANNEL_DEFAULTS).every(
      (key) => Math.abs(own[key] - preset.channels![key]) <= 1e-6,
    );
  });
}

/** How lists and the timeline name an animation. */
export function describeTextAnimator(
  name: string | undefined,
  motion: TextMotion,
  basis: TextAnimatorBasis,
  channels: AnimatorChannels | null,
  isText: boolean,
): string {
  // Units of a text share one short name, whatever they do.
  if (isText && (basis !== LAYER || isTextOnlyMotion(motion))) return "Text";
  // The amount is fixed at 1, so the description does not depend on how strong the animation
  // really is.
  const shown = motion === TextMotion.MOVE ? (channels ?? {}) : getMotionChannels(motion, 1);
  // A motion without channels shows its own name; an empty name counts as none and gives
  // "Animation".
  return shown ? describeChannels(shown) : name || "Animation";
}

/** What people read wherever an animation of a layer is named. */
export function animationName(world: EditorWorld, animation: number): string {
  const { Geometry, Name } = world.components;
  const { motion, basis, channels } = readTextAnimator(world, animation);
  // An animation without a parent looks up -1, finds no geometry and is named as one of a layer
  // that is not text.
  const isText = Geometry[parentOf(world, animation) ?? -1] === GeometryKind.TEXT;
  return describeTextAnimator(Name[animation], motion, basis, channels, isText);
}

/** The same animation as a transform whose channels can be edited; null when no transform expresses it. */
export function toTransformMotion(
  animator: Pick<TextAnimatorSettings, "motion" | "amount" | "channels">,
): { motion: TextMotion; channels: TransformChannels } | null {
  const { motion, amount, channels } = animator;
  // A transform ignores its amount and has its channels completed, even from null; other motions
  // are translated using their amount.
  const record = motion === TextMotion.MOVE ? makeChannelRecord(channels) : getMotionChannels(motion, amount);
  // A null record passes straight through as the sign that the motion cannot be converted.
  return record && { motion: TextMotion.MOVE, channels: record };
}
