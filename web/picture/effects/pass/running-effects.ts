/*
 * Splits the effects of a layer into steps: shader effects that change its pixels now, each with
 * the effects that follow it up to the next. What comes before the first step is in none of them;
 * filtersOf returns it for the drawing of the layer itself. Both rely on the same order and on the
 * same test, `runs`, so that no filter is lost or applied twice.
 */
import { type EditorWorld, EffectType, hasComponent, parentOf } from "@document/world/core";
import { effectsOf, isInEffectPass } from "../document/adjustments";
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
  /** The effects between this one and the next, which a canvas filter draws. */
  filters: number[];
}

/** Whether an effect changes the pixels of its layer at present. */
function runs(world: EditorWorld, effect: number): boolean {
  const { Effect, Hidden } = world.components;
  if (Effect.type[effect] !== EffectType.SHADER || hasComponent(world, effect, Hidden)) return false;
  const definition = shaderEffectDefinition(world, effect);
  return definition !== null && !isSpecialEffect(definition);
}

/**
 * Stops at the first hit and evaluates no values, unlike runningEffects.
 */
export function hasRunningEffects(world: EditorWorld, layer: number): boolean {
  for (const effect of effectsOf(world, layer)) if (runs(world, effect)) return true;
  return false;
}

export function runningEffects(world: EditorWorld, layer: number): RunningEffect[] {
  const running: RunningEffect[] = [];
  for (const eid of effectsOf(world, layer)) {
    const owner = parentOf(world, eid);
    if (owner === null || !runs(world, eid)) {
      // Without a step so far, nothing is stored. Hidden and special shader effects land in this
      // list, too.
      running.at(-1)?.filters.push(eid);
      continue;
    }
    const definition = shaderEffectDefinition(world, eid)!;
    // Evaluated for the effect's parent, which is not `layer` if the effect comes from an
    // adjustment layer.
    const { params, boxUniforms } = readStoredParams(definition, evaluateShaderUniforms(world, owner, eid));
    const engine = chooseEffectEngine(definition, params);
    running.push({ eid, definition, engine, params, uniforms: boxUniforms, filters: [] });
  }
  return running;
}

/** The effects whose filters lie on a layer while it is drawn. */
export function filtersOf(world: EditorWorld, layer: number): readonly number[] {
  const effects = effectsOf(world, layer);
  if (!isInEffectPass(layer)) return effects;
  const first = effects.findIndex((effect) => runs(world, effect));
  // Without the check, -1 would make slice drop the last effect.
  return first < 0 ? effects : effects.slice(0, first);
}
