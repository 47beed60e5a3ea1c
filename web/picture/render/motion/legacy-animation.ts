import { scrambleRevealText } from "@document/keyframes";
import { createCubicBezierEasing, type Easing } from "@document/world/animation";
import { AnimationPhase, AnimationType, type EditorWorld, hasComponent } from "@document/world/core";
import { clamp01, splitGraphemes } from "@ground/basics";
import { scaleVolume } from "./volume";

/** The animations of a first kind that documents may still hold: one entity each, without keyframes. */

const EASE = createCubicBezierEasing(0.1, 0.7, 0.5, 1);
const EASE_GAIN = createCubicBezierEasing(0.4, 0.095, 0.546, 0.875);
const EASE_SPIN = createCubicBezierEasing(0.44, 0.02, 0.252, 0.992);
const EASE_BLUR_IN = createCubicBezierEasing(0.33, 0, 0.2, 1);
const EASE_BLUR_OUT = createCubicBezierEasing(0.4, 0, 1, 1);

/** The part of a text that has appeared, by words or by characters. */
function appearedText(text: string, shown: number, by: "word" | "char"): string {
  const units = by === "char" ? splitGraphemes(text) : (text.match(/\s*\S+\s*$|\s*\S+/g) ?? []);
  return units.slice(0, Math.floor(shown * units.length + 1e-9)).join("");
}

/** Sets what an animation decides of a layer at `progress`, 0 to 1. */
export function applyLegacyAnimation(
  world: EditorWorld,
  eid: number,
  animation: number,
  progress: number,
): void {
  const { Animation, Chars, Computed, Volume } = world.components;
  const out = Animation.phase[animation] === AnimationPhase.OUT;
  const eased = (ease: Easing) => clamp01(ease(progress));
  /** How far the layer is from its place. */
  const away = (ease: Easing) => (out ? eased(ease) : 1 - eased(ease));
  const scaleTo = (scale: number) => {
    Computed.scaleX[eid] = Computed.scaleY[eid] = scale;
  };
  const slide = (field: "offsetX" | "offsetY", direction: number) => {
    const left = away(EASE);
    Computed[field][eid] = 100 * direction * (out ? -1 : 1) * left;
    Computed.opacity[eid] = 1 - left;
  };
  const shown = out ? 1 - progress : progress;

  switch (Animation.type[animation]) {
    case AnimationType.FADE:
      Computed.opacity[eid] = 1 - away(EASE);
      break;
    case AnimationType.GAIN: {
      const authored = hasComponent(world, eid, Volume) ? (Volume[eid] ?? 0) : 0;
      Computed.volume[eid] = scaleVolume(authored, 1 - away(EASE_GAIN));
      break;
    }
    case AnimationType.GROW:
      scaleTo(1 - 0.5 * away(EASE));
      break;
    case AnimationType.SHRINK:
      scaleTo(1 + 0.5 * away(EASE));
      break;
    case AnimationType.BLUR:
      Computed.blur[eid] = 24 * away(out ? EASE_BLUR_OUT : EASE_BLUR_IN);
      break;
    case AnimationType.SLIDE_LEFT:
      slide("offsetX", 1);
      break;
    case AnimationType.SLIDE_RIGHT:
      slide("offsetX", -1);
      break;
    case AnimationType.SLIDE_UP:
      slide("offsetY", 1);
      break;
    case AnimationType.SLIDE_DOWN:
      slide("offsetY", -1);
      break;
    case AnimationType.SPIN: {
      const left = away(EASE_SPIN);
      scaleTo(1 - left);
      Computed.rotation[eid] = -45 * left;
      break;
    }
    case AnimationType.TWIST: {
      const left = away(EASE);
      scaleTo(1 + left);
      Computed.rotation[eid] = -10 * left;
      Computed.offsetX[eid] = Computed.offsetY[eid] = -30 * left;
      break;
    }
    case AnimationType.APPEAR_WORD:
      Computed.chars[eid] = appearedText(Chars[eid] ?? "", shown, "word");
      break;
    case AnimationType.APPEAR_CHAR:
      Computed.chars[eid] = appearedText(Chars[eid] ?? "", shown, "char");
      break;
    case AnimationType.SCRAMBLE:
      Computed.chars[eid] = scrambleRevealText(Chars[eid] ?? "", shown);
      break;
  }
}
