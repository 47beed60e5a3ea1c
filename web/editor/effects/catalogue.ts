import type { CopiedEffect } from "@canvas/edit/effect-clipboard";
import { FILTER_EFFECT_DEFAULTS, type FilterType } from "@canvas/edit/filters";
import { isAudioLayer, isScene } from "@canvas/edit/kinds";
import { type EditorWorld, EffectType, hasComponent } from "@document/world/core";
import {
  EFFECT_GROUPS,
  type EffectDefinition,
  type EffectGroup,
  effectKeyFromPaintId,
  LAYER_EFFECTS,
} from "@picture/effects";

/** The layer that previews show. */
export interface EffectSubject {
  world: EditorWorld;
  eid: number;
  /** Left out of the layer's picture: an effect in whose place previews show others. */
  without?: number;
  /** The effect is for an adjustment layer, which changes only the picture of this one. */
  isLent?: boolean;
}

/** A blur or a change of colour, or an effect of the registry. */
export type CatalogueItem =
  | { kind: "native"; type: FilterType; label: string; description: string }
  | { kind: "shader"; definition: EffectDefinition };

export interface CatalogueGroup {
  group: string;
  items: readonly CatalogueItem[];
}

const filter = (type: FilterType, description: string): CatalogueItem => ({
  kind: "native",
  type,
  label: FILTER_EFFECT_DEFAULTS[type].label,
  description,
});

/** Blurs and changes of colour, before the effects of their group. */
const FILTERS: Partial<Record<EffectGroup, readonly CatalogueItem[]>> = {
  Blur: [
    filter(EffectType.LAYER_BLUR, "Softens the whole layer"),
    filter(EffectType.BACKGROUND_BLUR, "Frosts what is behind the layer — glass"),
  ],
  Adjust: [
    filter(EffectType.BRIGHTNESS, "Lighter or darker"),
    filter(EffectType.CONTRAST, "More or less contrast"),
    filter(EffectType.SATURATE, "More or less color"),
    filter(EffectType.HUE_ROTATION, "Shifts every hue around the wheel"),
    filter(EffectType.GRAYSCALE, "Toward black and white"),
    filter(EffectType.SEPIA, "Toward a warm monochrome"),
    filter(EffectType.INVERT, "Negative"),
  ],
};

/** Whether 3D effects are offered. They can be switched off on a device that is too slow for them. */
function isLayer3dEnabled(): boolean {
  try {
    return localStorage.getItem("velk.layer3d") !== "0";
  } catch {
    return true;
  }
}

/** A layer with an outline that could be drawn as a path. */
const canVisualizePath = (world: EditorWorld, eid: number): boolean =>
  hasComponent(world, eid, world.components.Geometry) && !isScene(world, eid) && !isAudioLayer(world, eid);

/** Every effect that a layer can take, under the headings of the picker. */
export function buildEffectCatalogue({ world, eid, isLent = false }: EffectSubject): CatalogueGroup[] {
  const hasChildren = !!world.components.Cache.children[eid]?.length;
  const isOffered = (group: EffectGroup) => {
    if (group === "3D") return !isLent && isLayer3dEnabled();
    return group !== "Path" || (!isLent && canVisualizePath(world, eid));
  };
  const fits = (item: CatalogueItem) =>
    item.kind === "native"
      ? !isLent || item.type !== EffectType.BACKGROUND_BLUR
      : !item.definition.perspective3d || hasChildren;
  return EFFECT_GROUPS.filter(isOffered).map((group) => {
    const effects = LAYER_EFFECTS.filter((definition) => definition.group === group);
    const items = effects.map((definition): CatalogueItem => ({ kind: "shader", definition }));
    return { group, items: [...(FILTERS[group] ?? []), ...items].filter(fits) };
  });
}

/** Whether an adjustment layer can lend an effect to others; any other layer takes what was copied from one. */
export function takesEffect(
  subject: EffectSubject,
  { type, shader }: Pick<CopiedEffect, "shader" | "type">,
): boolean {
  if (!subject.isLent) return true;
  const key = shader && effectKeyFromPaintId(shader.code);
  return buildEffectCatalogue(subject)
    .flatMap(({ items }) => items)
    .some((item) =>
      item.kind === "native" ? key === null && item.type === type : item.definition.key === key,
    );
}
