import { type EditorWorld, EffectType, hasComponent } from "@document/world/core";
import { createSlots } from "@ground/basics";
import { FILTER_BLUR } from "./style";

const NEUTRAL = 0.0001;
const NO_EFFECTS: readonly number[] = [];

/** What adjustment layers add to the layers they target. */
export interface Adjustments {
  /** The layer's own effects, followed by those of the adjustment layers on it. */
  effectsWithAdjustments(world: EditorWorld, eid: number): readonly number[];
  /** Those of them whose filters lie on the layer while it is drawn; a pass puts on the others. */
  filtersOf(world: EditorWorld, eid: number): readonly number[];
  /** The factor that adjustment layers put on the layer's opacity. */
  opacityOf(world: EditorWorld, eid: number): number;
  /** Whether any of them works on a picture of the layer. */
  needPicture(world: EditorWorld, eid: number): boolean;
}

const ownEffects = (world: EditorWorld, eid: number) => world.components.Cache.effects[eid] ?? NO_EFFECTS;

export const adjustments = createSlots<Adjustments>("adjustments", {
  effectsWithAdjustments: ownEffects,
  filtersOf: ownEffects,
  opacityOf: () => 1,
  needPicture: () => false,
});

const clamped = (value: number) => Math.min(1, Math.max(0, value));

/**
 * One function of a canvas filter; null for effects that change nothing or are no filters. Canvas filters
 * follow no transformation: `scale` gives the device pixels of one unit.
 */
export function effectFilterFunction(world: EditorWorld, effect: number, scale = 1): string | null {
  const { Computed, Effect, Hidden } = world.components;
  if (hasComponent(world, effect, Hidden)) return null;
  const value = Computed.value[effect] ?? 0;
  const reducing = (name: string) => {
    const amount = clamped(value);
    return Math.abs(amount - 1) <= NEUTRAL ? null : `${name}(${amount})`;
  };
  const adding = (name: string) => {
    const amount = clamped(value);
    return amount <= NEUTRAL ? null : `${name}(${amount})`;
  };
  switch (Effect.type[effect]) {
    case EffectType.LAYER_BLUR:
      return value <= NEUTRAL ? null : `blur(${value * FILTER_BLUR * scale}px)`;
    case EffectType.BRIGHTNESS:
      return reducing("brightness");
    case EffectType.CONTRAST:
      return reducing("contrast");
    case EffectType.SATURATE:
      return reducing("saturate");
    case EffectType.GRAYSCALE:
      return adding("grayscale");
    case EffectType.INVERT:
      return adding("invert");
    case EffectType.SEPIA:
      return adding("sepia");
    case EffectType.HUE_ROTATION:
      return Math.abs(value) <= NEUTRAL ? null : `hue-rotate(${value}deg)`;
    default:
      return null;
  }
}

/** What several effects are together as a canvas filter; null when they change nothing. */
export function filterOf(world: EditorWorld, effects: readonly number[], scale = 1): string | null {
  if (effects.length === 0) return null;
  const functions = effects.flatMap((effect) => effectFilterFunction(world, effect, scale) ?? []);
  return functions.length ? functions.join(" ") : null;
}

/** The canvas filter of a layer with all it holds, or null. */
export function buildLayerFilter(world: EditorWorld, eid: number, scale = 1): string | null {
  const blur = world.components.Computed.blur[eid] ?? 0;
  const filter = filterOf(world, adjustments.filtersOf(world, eid), scale);
  if (!(blur > NEUTRAL)) return filter;
  return filter ? `blur(${blur * scale}px) ${filter}` : `blur(${blur * scale}px)`;
}

/** How far the layer blurs what lies beneath it, in units of a canvas filter. */
export function backdropBlurOf(world: EditorWorld, eid: number): number {
  const { Cache, Computed, Effect, Hidden } = world.components;
  const effects = Cache.effects[eid];
  if (!effects) return 0;
  for (let i = effects.length - 1; i >= 0; i--) {
    const effect = effects[i];
    if (Effect.type[effect] === EffectType.BACKGROUND_BLUR && !hasComponent(world, effect, Hidden)) {
      return Math.max(0, Computed.value[effect] ?? 0) * FILTER_BLUR;
    }
  }
  return 0;
}
