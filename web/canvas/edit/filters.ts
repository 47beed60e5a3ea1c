import { appendChild, createEntity, type EditorWorld, EffectType, setComponent } from "@document/world/core";

/** The effects that need no shader: blurs and changes of colour. */
export type FilterType = Exclude<EffectType, typeof EffectType.SHADER>;

interface FilterEffect {
  label: string;
  /** What a new one has, and what a double press gives back. */
  amount: number;
}

export const FILTER_EFFECT_DEFAULTS: Readonly<Record<FilterType, FilterEffect>> = {
  [EffectType.LAYER_BLUR]: { label: "Layer blur", amount: 8 },
  [EffectType.BRIGHTNESS]: { label: "Brightness", amount: 0.8 },
  [EffectType.CONTRAST]: { label: "Contrast", amount: 0.8 },
  [EffectType.GRAYSCALE]: { label: "Grayscale", amount: 0.5 },
  [EffectType.HUE_ROTATION]: { label: "Hue", amount: 100 },
  [EffectType.INVERT]: { label: "Invert", amount: 1 },
  [EffectType.SATURATE]: { label: "Saturation", amount: 0.8 },
  [EffectType.SEPIA]: { label: "Sepia", amount: 0.5 },
  [EffectType.BACKGROUND_BLUR]: { label: "Background blur", amount: 8 },
};

/** The filter that an effect's type stands for; null for shaders and for types of newer documents. */
export const filterEffectOf = (type: EffectType | undefined): FilterEffect | null =>
  FILTER_EFFECT_DEFAULTS[type as FilterType] ?? null;

/** Adds a filter after all other effects of a layer. */
export function addFilterEffect(world: EditorWorld, layer: number, type: FilterType): number {
  return world.history.transaction("Add effect", () => {
    const effect = createEntity(world);
    const value = FILTER_EFFECT_DEFAULTS[type].amount;
    setComponent(world, effect, world.components.Effect, { type, value });
    appendChild(world, effect, layer);
    return effect;
  });
}
