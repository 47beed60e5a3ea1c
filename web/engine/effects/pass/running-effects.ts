/*
 * Finds the shader effects that change a layer's pixels at present and readies each for drawing,
 * with its parameters evaluated and its engine chosen. Hidden and special effects are passed over
 * by a test that both exported functions share.
 */
import { type EditorWorld, EffectType, hasComponent, parentOf } from "@engine/world/core";
import { effectsOf } from "../document/adjustments";
import { isSpecialEffect, shaderEffectDefinition } from "../document/layer-effects";
import { evaluateShaderUniforms } from "../document/shader-channels";
import { readStoredParams } from "../painters/params-memo";
import { chooseEffectEngine } from "../registry/codec";
import type { EffectDefinition, EffectParams, GpuUniforms } from "../registry/definition";

export interface RunningEffect {
  eid: number;
  definition: EffectDefinition;
  engine: "cpu" | "gpu";
  params: EffectParams;
  /** For a program that fills the layer's box. */
  uniforms: GpuUniforms;
}

/** Whether an effect changes the pixels of its layer at present. */
function runs(world: EditorWorld, effect: number): boolean {
  const { Effect, Hidden } = world.components;
  if (Effect.type[effect] !== EffectType.SHADER || hasComponent(world, effect, Hidden)) return false;
  const definition = shaderEffectDefinition(world, effect);
  return definition !== null && !isSpecialEffect(definition);
}

/**
 * Stops at the first hit and evaluates no parameters, so it costs less than building the list.
 */
export function hasRunningEffects(world: EditorWorld, layer: number): boolean {
  for (const effect of effectsOf(world, layer)) if (runs(world, effect)) return true;
  return false;
}

export function runningEffects(world: EditorWorld, layer: number): RunningEffect[] {
  return effectsOf(world, layer).flatMap((eid) => {
    // Uniforms are evaluated against the effect's parent, which need not be this layer: an
    // adjustment layer lends its effects to others.
    const owner = parentOf(world, eid);
    if (owner === null || !runs(world, eid)) return [];
    // Cannot be null here, since runs() has just refused effects without a definition.
    const definition = shaderEffectDefinition(world, eid)!;
    const { params, boxUniforms } = readStoredParams(definition, evaluateShaderUniforms(world, owner, eid));
    const engine = chooseEffectEngine(definition, params);
    return [{ eid, definition, engine, params, uniforms: boxUniforms }];
  });
}
