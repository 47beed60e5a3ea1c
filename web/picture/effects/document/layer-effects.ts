import { boxAtRest, placeAtRest } from "@document/transforms";
import { valueAtRest } from "@document/world/animation";
import {
  appendChild,
  childrenInOrder,
  createEntity,
  deleteEntity,
  type EditorWorld,
  EffectType,
  GeometryKind,
  hasComponent,
  parentOf,
  setComponent,
} from "@document/world/core";
import { defaultEffectParams, encodeEffectUniforms, presetEffectParams } from "../registry/codec";
import type { EffectDefinition, EffectPreset, LayerMeasures } from "../registry/definition";
import { getEffectForPaintId, isLayerEffectDefinition, paintIdFor } from "../registry/registry";
import { readEffectParams, readPresetName, writeEffectParams } from "./shader-params";

/** The definition that an effect or shader paint is drawn by; null for anything else and for unknown ones. */
export function shaderEffectDefinition(world: EditorWorld, eid: number): EffectDefinition | null {
  const { Shader } = world.components;
  return hasComponent(world, eid, Shader) ? getEffectForPaintId(Shader.code[eid]) : null;
}

/** Whether a shader changes by itself, whatever its keyframes do. Of a program that we don't know anything may come. */
export function isMovingShader(world: EditorWorld, eid: number): boolean {
  const definition = shaderEffectDefinition(world, eid);
  if (!definition) return hasComponent(world, eid, world.components.Shader);
  const params = readEffectParams(world, eid, definition);
  return definition.readsTime?.(params) ?? Number(params.speed ?? 0) !== 0;
}

/** Whether an entity is an effect of a layer that the registry knows, a paint used as one included. */
export function isShaderEffect(world: EditorWorld, eid: number): boolean {
  const { Effect } = world.components;
  return (
    hasComponent(world, eid, Effect) &&
    Effect.type[eid] === EffectType.SHADER &&
    shaderEffectDefinition(world, eid) !== null
  );
}

/** Told from paints that are used as effects. */
export const isLayerShaderEffect = (world: EditorWorld, eid: number): boolean =>
  isShaderEffect(world, eid) && isLayerEffectDefinition(shaderEffectDefinition(world, eid));

/** The effects without the paints that are used as ones, which stand among a layer's shaders. */
export const withoutPaintEffects = (world: EditorWorld, effects: readonly number[]): number[] =>
  effects.filter((effect) => !isShaderEffect(world, effect) || isLayerShaderEffect(world, effect));

/** Effects that change how the layer is drawn, not its pixels. */
export function isSpecialEffect(definition: EffectDefinition | null): boolean {
  if (!definition) return false;
  return !!(definition.overlay || definition.transform3d || definition.perspective3d || definition.repeat);
}

/** A layer's effects in the order in which they are applied. */
export function listLayerEffects(world: EditorWorld, layer: number): number[] {
  const { Effect, Shadow } = world.components;
  return childrenInOrder(world, layer, [Effect]).filter((effect) => !hasComponent(world, effect, Shadow));
}

export function effectSiblings(world: EditorWorld, effect: number): number[] {
  const layer = parentOf(world, effect);
  return layer === null ? [] : listLayerEffects(world, layer);
}

function placeEffects(world: EditorWorld, effects: readonly number[]): void {
  const { ItemIndex } = world.components;
  for (const [index, effect] of effects.entries()) {
    if (ItemIndex[effect] !== index) setComponent(world, effect, ItemIndex, index);
  }
}

function measureLayer(world: EditorWorld, layer: number): LayerMeasures {
  const { Geometry } = world.components;
  const place = placeAtRest(world, layer);
  const box = boxAtRest(world, layer);
  const isText = hasComponent(world, layer, Geometry) && Geometry[layer] === GeometryKind.TEXT;
  return {
    x: valueAtRest(world, layer, "position.x"),
    y: valueAtRest(world, layer, "position.y"),
    width: box.maxX - box.minX,
    height: box.maxY - box.minY,
    scale: Math.hypot(place.a, place.b) || 1,
    ...(isText && { fontSize: valueAtRest(world, layer, "textStyle.fontSize") }),
  };
}

/** Gives a layer an effect, applied after those that it has, with a preset's parameters or the first one's. */
export function addShaderEffect(
  world: EditorWorld,
  layer: number,
  definition: EffectDefinition,
  preset: EffectPreset | null = null,
): number {
  const { Effect, Shader } = world.components;
  const params = {
    ...(preset ? presetEffectParams(definition, preset) : defaultEffectParams(definition)),
    ...definition.measure?.(measureLayer(world, layer)),
  };
  const name = (preset ?? definition.presets[0])?.name ?? null;
  return world.history.transaction("Add shader effect", () => {
    const others = listLayerEffects(world, layer);
    const effect = createEntity(world);
    setComponent(world, effect, Effect, { type: EffectType.SHADER, value: 0 });
    setComponent(world, effect, Shader, {
      code: paintIdFor(definition.key),
      uniforms: encodeEffectUniforms(definition, definition.fit?.(params) ?? params, name),
    });
    appendChild(world, effect, layer);
    placeEffects(world, [...others, effect]);
    return effect;
  });
}

/** Has an effect that was copied from another layer fit the one that it is on now. */
export function remeasureEffect(world: EditorWorld, effect: number): void {
  const layer = parentOf(world, effect);
  const definition = shaderEffectDefinition(world, effect);
  const measured = layer === null ? undefined : definition?.measure?.(measureLayer(world, layer));
  if (!definition || !measured) return;
  const params = readEffectParams(world, effect, definition);
  // Sizes were fitted already: they only follow the difference.
  const fit = Number(measured.fit) / Number(params.fit);
  const fitted = fit > 0 && definition.fit ? definition.fit({ ...params, fit }) : params;
  writeEffectParams(world, effect, definition, { ...fitted, ...measured }, readPresetName(world, effect));
}

/** Keeps true what effects remember of a layer that is measured from another point of its picture now. */
export function followLayerOrigin(world: EditorWorld, layer: number, by: { x: number; y: number }): void {
  for (const effect of world.components.Cache.effects[layer] ?? []) {
    const definition = shaderEffectDefinition(world, effect);
    if (!definition?.followOrigin) continue;
    const params = readEffectParams(world, effect, definition);
    const followed = { ...params, ...definition.followOrigin(params, by) };
    writeEffectParams(world, effect, definition, followed, readPresetName(world, effect));
  }
}

export const removeShaderEffect = (world: EditorWorld, effect: number): void => deleteEntity(world, effect);

/** Moves an effect by so many places among its layer's effects; with a positive number it is applied later. */
export function moveShaderEffect(world: EditorWorld, effect: number, delta: number): void {
  const effects = effectSiblings(world, effect);
  const from = effects.indexOf(effect);
  const to = from + delta;
  if (from < 0 || to < 0 || to >= effects.length) return;
  world.history.transaction("Reorder shader effect", () =>
    placeEffects(world, effects.toSpliced(from, 1).toSpliced(to, 0, effect)),
  );
}

/** The first visible effect of a layer that satisfies `wanted`. */
export function findVisibleEffect(
  world: EditorWorld,
  layer: number,
  wanted: (definition: EffectDefinition) => boolean,
): number | null {
  const { Cache, Hidden } = world.components;
  for (const effect of Cache.effects[layer] ?? []) {
    if (hasComponent(world, effect, Hidden) || !isShaderEffect(world, effect)) continue;
    if (wanted(shaderEffectDefinition(world, effect)!)) return effect;
  }
  return null;
}
