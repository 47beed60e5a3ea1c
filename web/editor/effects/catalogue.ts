import type { CopiedEffect } from "@engine/edit/effect-clipboard";
import { FILTER_EFFECT_DEFAULTS, type FilterType } from "@engine/edit/filters";
import { isAudioLayer, isScene } from "@engine/edit/kinds";
import {
  type EffectDefinition,
  effectKeyFromPaintId,
  findLayerEffect,
  LAYER_EFFECTS,
  LOOK_GROUPS,
} from "@engine/effects";
import { type EditorWorld, EffectType, hasComponent } from "@engine/world/core";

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
const shader = (definition: EffectDefinition): CatalogueItem => ({ kind: "shader", definition });
const shaders = (...keys: string[]): CatalogueItem[] =>
  keys.flatMap((key) => {
    const definition = findLayerEffect(key);
    return definition ? shader(definition) : [];
  });

const ADJUSTMENTS = [
  filter(EffectType.BRIGHTNESS, "Lighter or darker"),
  filter(EffectType.CONTRAST, "More or less contrast"),
  filter(EffectType.SATURATE, "More or less color"),
  filter(EffectType.HUE_ROTATION, "Shifts every hue around the wheel"),
  filter(EffectType.GRAYSCALE, "Toward black and white"),
  filter(EffectType.SEPIA, "Toward a warm monochrome"),
  filter(EffectType.INVERT, "Negative"),
];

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

/** Looks under the names of their own groups, with the repeat right after the first of them. */
function looks(placed: ReadonlySet<EffectDefinition>): CatalogueGroup[] {
  const found = LAYER_EFFECTS.filter((definition) => !placed.has(definition));
  const repeat = { group: "Repeat", items: shaders("repeat") };
  const names = new Set<string>([...LOOK_GROUPS, ...found.map(({ group }) => group)]);
  const groups = [...names].map((group) => ({
    group,
    items: found.filter((definition) => definition.group === group).map(shader),
  }));
  const isBefore = ({ group }: CatalogueGroup) => group === findLayerEffect("dither")?.group;
  return groups.toSpliced(groups.findIndex(isBefore) + 1, 0, repeat);
}

/** Every effect that a layer can take, under the headings of the picker. */
export function buildEffectCatalogue({ world, eid, isLent = false }: EffectSubject): CatalogueGroup[] {
  const hasChildren = !!world.components.Cache.children[eid]?.length;
  const blurs = [
    filter(EffectType.LAYER_BLUR, "Softens the whole layer"),
    ...(isLent ? [] : [filter(EffectType.BACKGROUND_BLUR, "Frosts what is behind the layer — glass")]),
    ...shaders("edge-blur"),
  ];
  const before: CatalogueGroup[] = [
    { group: "Blur", items: blurs },
    { group: "Lens", items: shaders("refraction", "chromatic-aberration", "lens-distortion") },
    { group: "Light", items: shaders("glow", "vignette") },
    { group: "3D", items: shaders("transform-3d", "perspective-3d") },
    { group: "Adjust", items: ADJUSTMENTS },
  ];
  const path = { group: "Path", items: shaders("path-visualizer") };
  const own = [...before, path, { items: shaders("repeat") }].flatMap(({ items }) => items);
  const placed = new Set(own.flatMap((item) => (item.kind === "shader" ? item.definition : [])));
  const isOffered = ({ group }: CatalogueGroup) => {
    if (group === "3D") return !isLent && isLayer3dEnabled();
    return group !== "Path" || (!isLent && canVisualizePath(world, eid));
  };
  const fits = (item: CatalogueItem) =>
    item.kind === "native" || !item.definition.perspective3d || hasChildren;
  return [...before, ...looks(placed), path]
    .filter(isOffered)
    .map(({ group, items }) => ({ group, items: items.filter(fits) }))
    .filter(({ items }) => items.length);
}

/** Whether an adjustment layer can lend an effect to others; any other layer takes what was copied from one. */
export function takesEffect(subject: EffectSubject, { type, shader }: CopiedEffect): boolean {
  if (!subject.isLent) return true;
  const key = shader && effectKeyFromPaintId(shader.code);
  return buildEffectCatalogue(subject)
    .flatMap(({ items }) => items)
    .some((item) =>
      item.kind === "native" ? key === null && item.type === type : item.definition.key === key,
    );
}
