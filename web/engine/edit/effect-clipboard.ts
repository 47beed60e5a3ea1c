import { remeasureEffect } from "@engine/effects";
import { notices } from "@engine/page";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  type EffectType,
  hasComponent,
  parentOf,
  setComponent,
} from "@engine/world/core";
import { createSignal } from "solid-js";

export interface CopiedEffect {
  type: EffectType;
  value: number;
  isHidden: boolean;
  shader: { code: string; uniforms: Record<string, unknown> | null } | null;
}

const [copied, setCopied] = createSignal<readonly CopiedEffect[]>([]);
/** The layer that they were copied from. */
let source: { world: EditorWorld; layer: number | null } | null = null;

/** Whether there are effects to paste. Reactive; they stay until others are copied or the page is left. */
export const hasCopiedEffects = (): boolean => copied().length > 0;

function recordOf(world: EditorWorld, effect: number): CopiedEffect {
  const { Effect, Hidden, Shader } = world.components;
  return {
    type: Effect.type[effect],
    value: Effect.value[effect] ?? 0,
    isHidden: hasComponent(world, effect, Hidden),
    shader: hasComponent(world, effect, Shader)
      ? { code: Shader.code[effect], uniforms: structuredClone(Shader.uniforms[effect]) }
      : null,
  };
}

export function copyEffect(world: EditorWorld, effect: number): void {
  source = { world, layer: parentOf(world, effect) };
  setCopied([recordOf(world, effect)]);
}

/** Copies all effects of a layer. One without any leaves the copied ones as they are. */
export function copyLayerEffects(world: EditorWorld, layer: number): void {
  const effects = world.components.Cache.effects[layer] ?? [];
  if (!effects.length) return;
  source = { world, layer };
  setCopied(effects.map((effect) => recordOf(world, effect)));
}

/** Adds the copied effects after those that the layer has, and answers them. `takes` tells which do anything there. */
export function pasteEffects(
  world: EditorWorld,
  layer: number,
  takes: (effect: CopiedEffect) => boolean = () => true,
): number[] {
  const { Effect, Hidden, Shader } = world.components;
  const records = copied().filter(takes);
  if (records.length < copied().length)
    notices.info(
      records.length ? "Some effects were left out" : "Nothing was pasted",
      "They have no effect on a layer of this kind.",
    );
  if (!records.length) return [];
  const isElsewhere = source?.world !== world || source.layer !== layer;
  return world.history.transaction(records.length === 1 ? "Paste effect" : "Paste effects", () =>
    records.map(({ type, value, isHidden, shader }) => {
      const effect = createEntity(world);
      setComponent(world, effect, Effect, { type, value });
      if (shader) setComponent(world, effect, Shader, structuredClone(shader));
      if (isHidden) attachComponent(world, effect, Hidden);
      appendChild(world, effect, layer);
      if (isElsewhere) remeasureEffect(world, effect);
      return effect;
    }),
  );
}
