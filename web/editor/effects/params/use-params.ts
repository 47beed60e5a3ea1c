import type { KeyState } from "@canvas/edit/animated-value";
import { changeEffectNumber, changeEffectParams, resetEffectNumber } from "@canvas/edit/effect-params";
import { keyframeAtPlayhead, owningLayerOf, pausePlaybackOf } from "@document/world/animation";
import type { EditorWorld } from "@document/world/core";
import {
  decodeEffectParams,
  type EffectDefinition,
  type EffectParams,
  evaluateShaderUniforms,
  findShaderParamTrack,
  hasKeyframedShaderChannels,
  isKeyframableShaderParam,
  isShaderEffect,
  presetNameOf,
  toggleShaderParamKeyframe,
} from "@picture/effects";
import { useDocumentValue, useSliderTransaction, useWorld } from "@ui/controls";
import { createMemo } from "solid-js";

/** Of each parameter with keyframes: its value at the playhead, and whether a keyframe stands there. */
type KeyedParams = Record<string, { value: number | null; isActive: boolean }>;

function readKeyedParams(world: EditorWorld, effect: number, definition: EffectDefinition): KeyedParams {
  const layer = owningLayerOf(world, effect);
  const keyed: KeyedParams = {};
  if (layer === null || !hasKeyframedShaderChannels(world, effect)) return keyed;
  const now = decodeEffectParams(definition, evaluateShaderUniforms(world, layer, effect));
  for (const param of definition.params) {
    const track = isKeyframableShaderParam(param)
      ? findShaderParamTrack(world, effect, definition, param.key)
      : null;
    if (track === null) continue;
    const value = now[param.key];
    keyed[param.key] = {
      value: typeof value === "number" ? value : null,
      isActive: keyframeAtPlayhead(world, track) !== undefined,
    };
  }
  return keyed;
}

/** The parameters of one effect or shader paint as its panel shows and changes them. */
export function useEffectParams(effect: number, definition: EffectDefinition) {
  const world = useWorld();
  const { Shader } = world.components;
  const stored = useDocumentValue(() => Shader.uniforms[effect] ?? null);
  const values = createMemo(() => decodeEffectParams(definition, stored()));
  // As text, because only that tells whether anything changed.
  const keyedText = useDocumentValue(() => JSON.stringify(readKeyedParams(world, effect, definition)));
  const keyed = createMemo((): KeyedParams => JSON.parse(keyedText()));
  const drag = useSliderTransaction("Edit shader");

  return {
    effect,
    definition,
    /** Told from a paint that fills a shape. */
    isEffect: isShaderEffect(world, effect),
    /** As they are set, whatever their keyframes say. */
    values,
    presetName: () => presetNameOf(stored()),
    /** What a number is at the playhead. */
    number(key: string): number {
      const value = keyed()[key]?.value ?? values()[key];
      return typeof value === "number" ? value : 0;
    },
    keyState(key: string): KeyState {
      if (owningLayerOf(world, effect) === null) return "none";
      const state = keyed()[key];
      return !state ? "free" : state.isActive ? "active" : "keyed";
    },
    toggleKey(key: string) {
      pausePlaybackOf(world, effect);
      toggleShaderParamKeyframe(world, effect, definition, key);
    },
    change: (changes: EffectParams) => changeEffectParams(world, effect, definition, changes),
    changeNumber: (key: string, value: number) => changeEffectNumber(world, effect, definition, key, value),
    /** Several numbers as one step. */
    changeNumbers(label: string, changes: Record<string, number>) {
      world.history.transaction(label, () => {
        for (const [key, value] of Object.entries(changes)) {
          changeEffectNumber(world, effect, definition, key, value);
        }
      });
    },
    reset: (key: string) => resetEffectNumber(world, effect, definition, key),
    /** Makes one step of a drag; the film stands still while a value with keyframes is dragged. */
    beginDrag(key?: string) {
      if (key && keyed()[key]) pausePlaybackOf(world, effect);
      drag.begin();
    },
    endDrag: drag.end,
  };
}
export type EffectParamsEditing = ReturnType<typeof useEffectParams>;
