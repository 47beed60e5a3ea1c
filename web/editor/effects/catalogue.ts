import { FILTER_EFFECT_DEFAULTS, type FilterType } from "@engine/edit/filters";
import { type EditorWorld, EffectType } from "@engine/world/core";

/** The layer that previews show. */
export interface EffectSubject {
  world: EditorWorld;
  eid: number;
}

export interface FilterItem {
  kind: "native";
  type: FilterType;
  label: string;
  description: string;
}
export type CatalogueItem = FilterItem;

export interface CatalogueGroup {
  group: string;
  items: readonly CatalogueItem[];
}

const filter = (type: FilterType, description: string): FilterItem => ({
  kind: "native",
  type,
  label: FILTER_EFFECT_DEFAULTS[type].label,
  description,
});

const BLURS = [
  filter(EffectType.LAYER_BLUR, "Softens the whole layer"),
  filter(EffectType.BACKGROUND_BLUR, "Frosts what is behind the layer — glass"),
];
const ADJUSTMENTS = [
  filter(EffectType.BRIGHTNESS, "Lighter or darker"),
  filter(EffectType.CONTRAST, "More or less contrast"),
  filter(EffectType.SATURATE, "More or less colour"),
  filter(EffectType.HUE_ROTATION, "Shifts every hue around the wheel"),
  filter(EffectType.GRAYSCALE, "Toward black and white"),
  filter(EffectType.SEPIA, "Toward a warm monochrome"),
  filter(EffectType.INVERT, "Negative"),
];

/** Every effect that a layer can take, under the headings of the picker. */
export function buildEffectCatalogue(_subject: EffectSubject): CatalogueGroup[] {
  return [
    { group: "Blur", items: BLURS },
    { group: "Adjust", items: ADJUSTMENTS },
  ].filter(({ items }) => items.length);
}
