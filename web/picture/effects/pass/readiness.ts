import type { EditorWorld } from "@document/world/core";
import { pathEffects } from "@picture/shape";
import { shaderFillsReady } from "../painters/hosts";
import { getEffectRenderer } from "../webgl/renderer";
import { runningEffects } from "./running-effects";

/** What the programs of a layer's effects wait for. */
const collectShaderEffectReadiness = (world: EditorWorld, layer: number): Promise<unknown>[] =>
  runningEffects(world, layer).flatMap(({ definition, engine }) => {
    const renderer = engine === "gpu" ? getEffectRenderer() : null;
    return renderer && !renderer.isReady(definition) ? renderer.prepare(definition) : [];
  });

/** Fulfils once a layer's effects and shader fills can be drawn; null when they can already. */
export function collectEffectReadiness(world: EditorWorld, layer: number): Promise<unknown> | null {
  const fills = shaderFillsReady(world, layer, world.promises ?? []);
  const effects = collectShaderEffectReadiness(world, layer);
  // What is drawn on the processor may write numbers and labels, too.
  const writes =
    pathEffects.overlaysOf(world, layer).some(({ params }) => params.lEnable) ||
    runningEffects(world, layer).some(({ engine }) => engine === "cpu");
  const font = writes ? pathEffects.labelFontReady() : null;
  const all = [...fills, ...effects, ...(font ? [font] : [])];
  return all.length ? Promise.all(all) : null;
}
