/*
 * Writes parameters of shader effects, either as plain values or as keyframes at the playhead.
 * Single numbers go to the keyframe track when there is one, and otherwise through the general
 * write, which resets share. Switching on an overlay's `aEnable`, or applying a preset that has it
 * on, also seeds two completion keyframes in the same undo step.
 */
import { setKeyframe } from "@document/keyframes";
import { DEFAULT_ANIMATION_EASING, layerFrameRate } from "@document/text-animator";
import { ensureRowExpanded, getClipFrameRange, keyframesOf, owningLayerOf } from "@document/world/animation";
import type { EditorWorld } from "@document/world/core";
import {
  applyEffectPreset,
  decodeEffectParams,
  type EffectDefinition,
  type EffectParams,
  type EffectPreset,
  evaluateShaderUniforms,
  findShaderParamTrack,
  formatShaderChannel,
  presetEffectParams,
  readEffectParams,
  readPresetName,
  setShaderParamKeyAtPlayhead,
  writeEffectParams,
} from "@picture/effects";

/** Sets parameters of an effect or shader paint; from then on they are the person's own. */
export function changeEffectParams(
  world: EditorWorld,
  effect: number,
  definition: EffectDefinition,
  changes: EffectParams,
): void {
  // The changes are laid over all current values, so parameters that aren't named keep what they
  // have.
  const write = () =>
    writeEffectParams(world, effect, definition, {
      ...readEffectParams(world, effect, definition),
      ...changes,
    });
  if (!definition.overlay || changes.aEnable !== true) {
    write();
    return;
  }
  world.history.transaction("Edit shader", () => {
    // The write comes first, because the seeding reads `aEnable` back and does nothing unless it
    // is true.
    write();
    seedDrawOnAnimation(world, effect, definition);
  });
}

/** Sets one number: in its keyframe at the playhead when it has keyframes. */
export function changeEffectNumber(
  world: EditorWorld,
  effect: number,
  definition: EffectDefinition,
  key: string,
  value: number,
  label = "Edit shader keyframe",
): void {
  if (findShaderParamTrack(world, effect, definition, key) === null) {
    changeEffectParams(world, effect, definition, { [key]: value });
    return;
  }
  world.history.transaction(label, () => setShaderParamKeyAtPlayhead(world, effect, definition, key, value));
}

/** Gives a number back the value that its preset has, or the first preset. */
export function resetEffectNumber(
  world: EditorWorld,
  effect: number,
  definition: EffectDefinition,
  key: string,
): void {
  const name = readPresetName(world, effect);
  // An unknown preset name falls back to the first preset; a definition without presets makes the
  // reset do nothing.
  const preset = definition.presets.find((one) => one.name === name) ?? definition.presets[0];
  if (!preset) return;
  const params = readEffectParams(world, effect, definition);
  // Hidden parameters keep their present values over the preset's, and `fit` gets to see them when
  // it adjusts the result.
  const measured = definition.params
    .filter(({ hidden }) => hidden)
    .map((param) => [param.key, params[param.key]]);
  const wanted = { ...presetEffectParams(definition, preset), ...Object.fromEntries(measured) };
  const value = (definition.fit?.(wanted) ?? wanted)[key];
  const layer = owningLayerOf(world, effect);
  // With keyframes the stored number can differ from the evaluated one, so the comparison below
  // uses the evaluated value where the effect has a layer.
  const shown =
    layer === null
      ? params[key]
      : decodeEffectParams(definition, evaluateShaderUniforms(world, layer, effect))[key];
  if (typeof value !== "number" || value === shown) return;
  changeEffectNumber(world, effect, definition, key, value, "Reset shader keyframe");
}

export const chooseEffectPreset = (
  world: EditorWorld,
  effect: number,
  definition: EffectDefinition,
  preset: EffectPreset,
): void =>
  world.history.transaction("Apply preset", () => {
    applyEffectPreset(world, effect, definition, preset);
    seedDrawOnAnimation(world, effect, definition);
  });

/** Lets a path draw itself within the first second, unless its completion has keyframes already. */
export function seedDrawOnAnimation(world: EditorWorld, effect: number, definition: EffectDefinition): void {
  const layer = owningLayerOf(world, effect);
  if (!definition.overlay || layer === null) return;
  if (readEffectParams(world, effect, definition).aEnable !== true) return;
  const track = findShaderParamTrack(world, effect, definition, "aCompletion");
  // A track without keyframes counts as none, so it is still seeded.
  if (track !== null && keyframesOf(world, track).length) return;
  const channel = formatShaderChannel(definition.key, "aCompletion");
  const { start } = getClipFrameRange(world, layer);
  // At a layer rate of 30 and a start of 40, the keys stand at 40 and 70. A rate that rounds to 0
  // still gives one frame, so that the two keys don't fall on the same time.
  const length = Math.max(1, Math.round(layerFrameRate(world, layer)));
  setKeyframe(world, effect, channel, { time: start, value: 0, easing: DEFAULT_ANIMATION_EASING });
  setKeyframe(world, effect, channel, { time: start + length, value: 100 });
  ensureRowExpanded(world, effect);
}
