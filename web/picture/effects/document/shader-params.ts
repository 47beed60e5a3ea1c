import { type EditorWorld, hasComponent, setComponent } from "@document/world/core";
import {
  decodeEffectParams,
  encodeEffectUniforms,
  presetEffectParams,
  presetNameOf,
  type StoredParams,
} from "../registry/codec";
import type { EffectDefinition, EffectParams, EffectPreset } from "../registry/definition";

export function storedParamsOf(world: EditorWorld, eid: number): StoredParams | null {
  const { Shader } = world.components;
  return (hasComponent(world, eid, Shader) ? Shader.uniforms[eid] : null) ?? null;
}

/** The parameters as they are set, whatever their keyframes say. */
export const readEffectParams = (
  world: EditorWorld,
  eid: number,
  definition: EffectDefinition,
): EffectParams => decodeEffectParams(definition, storedParamsOf(world, eid));

/** The preset that an effect's parameters come from; null once one of them was changed. */
export const readPresetName = (world: EditorWorld, eid: number): string | null =>
  presetNameOf(storedParamsOf(world, eid));

/** Stores all parameters of an effect or shader paint. `isRecorded` false leaves no step to undo. */
export function writeEffectParams(
  world: EditorWorld,
  eid: number,
  definition: EffectDefinition,
  params: EffectParams,
  presetName: string | null = null,
  isRecorded = true,
): void {
  const uniforms = encodeEffectUniforms(definition, params, presetName);
  setComponent(world, eid, world.components.Shader, { uniforms }, isRecorded);
}

/** Takes over a preset's values, but for the parameters that the effect keeps. */
export function applyEffectPreset(
  world: EditorWorld,
  eid: number,
  definition: EffectDefinition,
  preset: EffectPreset,
): void {
  const current = readEffectParams(world, eid, definition);
  const pick = (keys: readonly string[]) => Object.fromEntries(keys.map((key) => [key, current[key]]));
  // What was measured on the layer is no matter of taste, and the preset's sizes follow it.
  const measured = pick(definition.params.filter(({ hidden }) => hidden).map(({ key }) => key));
  const params = { ...presetEffectParams(definition, preset), ...measured };
  const fitted = definition.fit?.(params) ?? params;
  writeEffectParams(
    world,
    eid,
    definition,
    { ...fitted, ...pick(definition.presetKeeps ?? []) },
    preset.name,
  );
}
