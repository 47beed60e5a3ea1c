import { LAYER_EFFECTS } from "../kinds";
import { SHADER_PAINTS } from "../library";
import type { EffectDefinition } from "./definition";

const PAINT_ID_PREFIX = "paper:";

const byKey = (definitions: readonly EffectDefinition[]): ReadonlyMap<string, EffectDefinition> =>
  new Map(definitions.map((definition) => [definition.key, definition]));

const layerEffects = byKey(LAYER_EFFECTS);

/** Every shader paint and layer effect by its key. Of two with one key, the layer effect holds. */
export const EFFECT_REGISTRY = byKey([...SHADER_PAINTS, ...LAYER_EFFECTS]);

export const getEffectByKey = (key: string): EffectDefinition | undefined => EFFECT_REGISTRY.get(key);

/** What a document stores for an effect. */
export const paintIdFor = (key: string): string => PAINT_ID_PREFIX + key;

export const effectKeyFromPaintId = (value: unknown): string | null =>
  typeof value === "string" && value.startsWith(PAINT_ID_PREFIX) && value.length > PAINT_ID_PREFIX.length
    ? value.slice(PAINT_ID_PREFIX.length)
    : null;

export const getEffectForPaintId = (value: unknown): EffectDefinition | null =>
  EFFECT_REGISTRY.get(effectKeyFromPaintId(value) ?? "") ?? null;

/** Finds effects for layers only, no paints. */
export const findLayerEffect = (key: string): EffectDefinition | undefined => layerEffects.get(key);

/** Told from a paint, which fills shapes. */
export const isLayerEffectDefinition = (definition: EffectDefinition | null | undefined): boolean =>
  !!definition && layerEffects.get(definition.key) === definition;
