/*
 * Holds the filters that assistants can name and reports what a layer carries in the same words.
 * Shadows come from the layer's cache and go first, followed by the other effects in the order in
 * which they are listed. An effect is first sought among the simple filters by its type, then
 * among the shader effects by its definition.
 */
import { type EditorWorld, EffectType, hasComponent } from "@document/world/core";
import { listLayerEffects, shaderEffectDefinition } from "@picture/effects";

/** The filters by the ids under which assistants add them. */
export const SIMPLE_EFFECTS: readonly { id: string; type: EffectType; amount: string }[] = [
  { id: "layer-blur", type: EffectType.LAYER_BLUR, amount: "blur radius, Figma's number (default 8)" },
  {
    id: "background-blur",
    type: EffectType.BACKGROUND_BLUR,
    amount: "frosts what is behind the layer — glass; radius, Figma's number (default 8)",
  },
  {
    id: "brightness",
    type: EffectType.BRIGHTNESS,
    amount: "1 = unchanged, <1 darker, >1 lighter (default 0.8)",
  },
  { id: "contrast", type: EffectType.CONTRAST, amount: "1 = unchanged (default 0.8)" },
  { id: "saturation", type: EffectType.SATURATE, amount: "1 = unchanged, 0 = grey (default 0.8)" },
  { id: "hue", type: EffectType.HUE_ROTATION, amount: "degrees around the wheel (default 100)" },
  { id: "grayscale", type: EffectType.GRAYSCALE, amount: "0–1 (default 0.5)" },
  { id: "sepia", type: EffectType.SEPIA, amount: "0–1 (default 0.5)" },
  { id: "invert", type: EffectType.INVERT, amount: "0–1 (default 1 = full negative)" },
];

/**
 * `id` is the entity of the effect itself and not of its layer. `amount` is given for the simple
 * filters alone; shadows and shader effects come without one.
 */
export interface DescribedEffect {
  id: number;
  effect: string;
  amount?: number;
}

/** The shadows and effects of a layer, in the order in which they apply. */
export function describeEffects(world: EditorWorld, layer: number): DescribedEffect[] {
  const { Cache, Effect, InnerShadow } = world.components;
  // A layer without an entry in the cache counts as having no shadows.
  const shadows = (Cache.shadows[layer] ?? []).map((id) => ({
    id,
    effect: hasComponent(world, id, InnerShadow) ? "inner-shadow" : "drop-shadow",
  }));
  const effects = listLayerEffects(world, layer).flatMap((id): DescribedEffect[] => {
    const simple = SIMPLE_EFFECTS.find(({ type }) => type === Effect.type[id]);
    if (simple) return [{ id, effect: simple.id, amount: Effect.value[id] }];
    const definition = shaderEffectDefinition(world, id);
    // An effect without a definition gives an empty list, which `flatMap` drops, so the report
    // holds no nameless entries.
    return definition ? [{ id, effect: definition.key }] : [];
  });
  return [...shadows, ...effects];
}
