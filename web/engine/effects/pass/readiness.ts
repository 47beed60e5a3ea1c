/*
 * Gathers what a layer still waits for before its shader fills, effects and path labels can be
 * drawn, and provides it as a single promise, or null when nothing is pending.
 */
import { provide } from "@engine/basics";
import { shaderReadiness } from "@engine/render/media";
import { pathEffects } from "@engine/render/shape";
import { shaderFillsReady } from "../painters/hosts";
import { getEffectRenderer } from "../webgl/renderer";
import { runningEffects } from "./running-effects";

provide(shaderReadiness, {
  collectEffectReadiness(world, layer) {
    const fills = shaderFillsReady(world, layer, world.promises ?? []);
    const effects = runningEffects(world, layer).flatMap(({ definition, engine }) => {
      const renderer = engine === "gpu" ? getEffectRenderer() : null;
      // Effects on the processor have nothing to prepare here, and a ready definition adds nothing
      // to the wait.
      return renderer && !renderer.isReady(definition) ? renderer.prepare(definition) : [];
    });
    // The label font matters only if some overlay writes a label.
    const writes = pathEffects.overlaysOf(world, layer).some(({ params }) => params.lEnable);
    const font = writes ? pathEffects.labelFontReady() : null;
    const all = [...fills, ...effects, ...(font ? [font] : [])];
    return all.length ? Promise.all(all) : null;
  },
});
