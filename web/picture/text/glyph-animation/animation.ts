import {
  getAnimationPreviewState,
  getAnimationStrength,
  getAnimatorEasingAt,
  getTextAnimationSpan,
  layerFrameRate,
  normalizeOrigin,
  readTextAnimator,
} from "@document/text-animator";
import {
  ChildOf,
  type EditorWorld,
  noneOf,
  queryEntities,
  type TextAnimatorBasis,
  TextMotion,
} from "@document/world/core";
import { createSlots } from "@ground/basics";
import type { TextLines, TextToken } from "../layout/token";
import { editedSelection } from "../style/selection";
import type { AnimatedTextState } from "./glyph-state";
import { type AnimatorRecord, computeTextAnimatorGlyphs, type TextEye } from "./glyphs";
import { type InkReach, unitsOf } from "./units";

/** What a text's surroundings have to say to its animators. Each is registered by whoever draws them. */
export interface TextSurroundings {
  /** The eye that a perspective container gives all layers in it. */
  eyeOf(world: EditorWorld, text: number): TextEye | null;
  /** Distance between the copies that a repeat effect makes. */
  repeatPeriod(world: EditorWorld, layer: number): { x?: number; y?: number } | null;
}

export const textSurroundings = createSlots<TextSurroundings>("text surroundings", {
  eyeOf: () => null,
  repeatPeriod: () => null,
});

/** Turns offsets counted in copies of a repeat effect into pixels. */
export function scaleChannelsToRepeats<C extends Record<string, number> | null>(
  world: EditorWorld,
  layer: number,
  channels: C,
): C {
  if (channels?.repeats !== 1) return channels;
  const period = textSurroundings.repeatPeriod(world, layer);
  return {
    ...channels,
    x: (channels.x ?? 0) * (period?.x ?? 1),
    y: (channels.y ?? 0) * (period?.y ?? 1),
  };
}

function animatorRecord(world: EditorWorld, text: number, animator: number): AnimatorRecord {
  const settings = readTextAnimator(world, animator);
  const time = world.components.Computed.localTime[text] ?? 0;
  return {
    ...settings,
    origin: normalizeOrigin(settings.origin),
    channels: scaleChannelsToRepeats(world, text, settings.channels),
    progress: getAnimationStrength(world, animator),
    ease: getAnimatorEasingAt(world, animator, time),
    spanFrames: getTextAnimationSpan(world, animator),
    fps: layerFrameRate(world, text),
  };
}

/** At full strength all but counters leave a text as it is. Most of the time that is where animations stand. */
const isMoving = ({ motion, progress, ease }: AnimatorRecord): boolean =>
  motion === TextMotion.COUNTER ||
  (motion !== TextMotion.VOLUME && (progress < 1 || Math.abs((ease?.(1) ?? 1) - 1) > 1e-6));

/** The animation of a text's characters at the moment; null when none changes them. */
export function computeTextAnimationState(
  world: EditorWorld,
  text: number,
  lines: TextLines,
  prefixWidth: (token: TextToken, length: number) => number,
  cellMeasure: ((token: TextToken, text: string) => number) | null = null,
  tabularDigits = false,
  reachOf: (() => InkReach<TextToken>) | null = null,
): AnimatedTextState | null {
  const { Computed, Deleted, Hidden, TextAnimator } = world.components;
  const layer = { x: 0, y: 0, width: Computed.width[text] ?? 0, height: Computed.height[text] ?? 0 };
  const compute = (animators: readonly AnimatorRecord[], eye: TextEye | null) =>
    computeTextAnimatorGlyphs(animators, lines, prefixWidth, layer, cellMeasure, tabularDigits, eye, reachOf);

  const countUnits = (basis: TextAnimatorBasis) => unitsOf(lines).units[basis].count;
  const preview = getAnimationPreviewState(world, text, countUnits);
  if (preview) return compute([preview], null);
  // Nobody can write what an animation still hides.
  if (editedSelection(world, text)) return null;

  const animators = queryEntities(world, [ChildOf(text), TextAnimator, noneOf(Deleted, Hidden)]);
  if (animators.length === 0) return null;
  const inOrder = [...animators].sort((a, b) => a - b);
  const moving = inOrder.map((animator) => animatorRecord(world, text, animator)).filter(isMoving);
  return moving.length === 0 ? null : compute(moving, textSurroundings.eyeOf(world, text));
}
