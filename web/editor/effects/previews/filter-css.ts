import { FILTER_EFFECT_DEFAULTS, type FilterType } from "@canvas/edit/filters";
import { EffectType } from "@document/world/core";
import { FILTER_BLUR } from "@picture/paint";

const FUNCTIONS: Partial<Record<FilterType, string>> = {
  [EffectType.BRIGHTNESS]: "brightness",
  [EffectType.CONTRAST]: "contrast",
  [EffectType.GRAYSCALE]: "grayscale",
  [EffectType.INVERT]: "invert",
  [EffectType.SATURATE]: "saturate",
  [EffectType.SEPIA]: "sepia",
};

/** The canvas filter of an effect as it is when new; "none" for what no filter of the layer itself can show. */
export function nativeFilterCss(type: EffectType): string {
  const amount = FILTER_EFFECT_DEFAULTS[type as FilterType]?.amount;
  if (type === EffectType.LAYER_BLUR) return `blur(${amount * FILTER_BLUR}px)`;
  if (type === EffectType.HUE_ROTATION) return `hue-rotate(${amount}deg)`;
  const name = FUNCTIONS[type as FilterType];
  return name ? `${name}(${amount})` : "none";
}
