import { addRows, rowsOf } from "@document/keyframes";
import { layerFrameRate } from "@document/text-animator";
import { getClipFrameRange, keyframesOf } from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  ChildOf,
  createEntity,
  type EditorWorld,
  type EffectType,
  hasComponent,
  noneOf,
  parentOf,
  queryEntities,
  setComponent,
} from "@document/world/core";
import type { EntityRow } from "@document/world/rows";
import { notices } from "@ground/page";
import { remeasureEffect } from "@picture/effects";
import { createSignal } from "solid-js";

export interface CopiedEffect {
  type: EffectType;
  value: number;
  isHidden: boolean;
  shader: { code: string; uniforms: Record<string, unknown> | null } | null;
  /** Its keyframe tracks, each with its keyframes. */
  tracks: readonly (readonly EntityRow[])[];
  /** Where the clip of its layer begins on that layer's clock, and how many of those frames make a second. */
  start: number;
  fps: number;
}

const [copied, setCopied] = createSignal<readonly CopiedEffect[]>([]);
/** The layer that they were copied from. */
let source: { world: EditorWorld; layer: number | null } | null = null;

/** Whether there are effects to paste. Reactive; they stay until others are copied or the page is left. */
export const hasCopiedEffects = (): boolean => copied().length > 0;

const clockOf = (world: EditorWorld, layer: number) => ({
  start: getClipFrameRange(world, layer).start,
  fps: layerFrameRate(world, layer),
});

function recordOf(world: EditorWorld, effect: number): CopiedEffect {
  const { Deleted, Effect, Hidden, KeyframeTrack, Shader } = world.components;
  const tracks = queryEntities(world, [KeyframeTrack, noneOf(Deleted), ChildOf(effect)]);
  return {
    ...clockOf(world, parentOf(world, effect)!),
    tracks: tracks.map((track) => rowsOf(world, track)),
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

/** Lets an effect move as its original does: as long after its layer has come, and as fast. */
function pasteMotion(
  world: EditorWorld,
  layer: number,
  effect: number,
  { tracks, start, fps }: Pick<CopiedEffect, "tracks" | "start" | "fps">,
): void {
  const { Keyframe } = world.components;
  const clock = clockOf(world, layer);
  for (const rows of tracks) {
    for (const keyframe of keyframesOf(world, addRows(world, rows, effect))) {
      const time = clock.start + (Keyframe.time[keyframe] - start) * (clock.fps / fps);
      if (time !== Keyframe.time[keyframe]) setComponent(world, keyframe, Keyframe, { time });
    }
  }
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
    records.map(({ type, value, isHidden, shader, ...motion }) => {
      const effect = createEntity(world);
      setComponent(world, effect, Effect, { type, value });
      if (shader) setComponent(world, effect, Shader, structuredClone(shader));
      if (isHidden) attachComponent(world, effect, Hidden);
      appendChild(world, effect, layer);
      pasteMotion(world, layer, effect, motion);
      if (isElsewhere) remeasureEffect(world, effect);
      return effect;
    }),
  );
}
