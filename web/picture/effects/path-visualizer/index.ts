import { type EditorWorld, hasComponent, perWorld } from "@document/world/core";
import type { SegmentSubpath } from "@document/world/geometry";
import type { PathEffects } from "@picture/shape";
import type { GlyphOutlineSink } from "@picture/text";
import { shaderEffectDefinition } from "../document/layer-effects";
import { evaluateShaderUniforms, evaluateTrackAt, findShaderParamTrack } from "../document/shader-channels";
import { labelFontReady } from "../label-font";
import { readStoredParams } from "../painters/params-memo";
import { drawPathVisualizer } from "./draw";
import { velkMigratePathPoints } from "./legacy";

/** The visible effects that draw over a layer. Asked for every shape in every frame. */
function overlays(world: EditorWorld, layer: number): number[] {
  const { Cache, Hidden } = world.components;
  const effects = Cache.effects[layer];
  if (!effects?.length) return NONE;
  return effects.filter(
    (effect) => !hasComponent(world, effect, Hidden) && shaderEffectDefinition(world, effect)?.overlay,
  );
}
const NONE: number[] = [];

const paramsOf = (world: EditorWorld, layer: number, effect: number) =>
  readStoredParams(shaderEffectDefinition(world, effect)!, evaluateShaderUniforms(world, layer, effect))
    .params;

/** The letters of texts that were drawn last, as outlines. */
const letters = perWorld(() => new Map<number, SegmentSubpath[]>());

export const pathEffectDrawing: PathEffects = {
  overlaysOf: (world, layer) =>
    overlays(world, layer).map((eid) => {
      const track = findShaderParamTrack(world, eid, shaderEffectDefinition(world, eid)!, "aCompletion");
      return {
        eid,
        params: paramsOf(world, layer, eid),
        completionAt: track === null ? null : (frame) => evaluateTrackAt(world, track, frame) ?? 100,
      };
    }),
  drawOverlay: drawPathVisualizer,
  textOutline: (world, text) => letters(world).get(text) ?? null,
  labelFontReady,
};

/** Keeps the letters of texts over which an effect draws. */
export const outlinedLetters: GlyphOutlineSink = {
  wants: (world, text) => overlays(world, text).length > 0,
  take: (world, text, outlines) => void letters(world).set(text, outlines),
};

/** How much a layer's own content shows beneath its effects. */
export function contentAlpha(world: EditorWorld, layer: number): number {
  let alpha = 1;
  for (const effect of overlays(world, layer)) {
    alpha *= Number(paramsOf(world, layer, effect).sourceOpacity) / 100;
  }
  return alpha;
}

/** Rows are still being read in: the layer gets its effect once all of them are there. */
export const migratePathPoints = (world: EditorWorld, layer: number, points: unknown): void =>
  queueMicrotask(() => velkMigratePathPoints(world, layer, points));
