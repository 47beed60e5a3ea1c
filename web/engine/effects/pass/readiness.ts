import { provide } from "@engine/basics";
import { shaderReadiness } from "@engine/render/media";
import { shaderFillsReady } from "../painters/hosts";
import { getEffectRenderer } from "../webgl/renderer";
import { runningEffects } from "./running-effects";

provide(shaderReadiness, {
  collectEffectReadiness(world, layer) {
    const fills = shaderFillsReady(world, layer, world.promises ?? []);
    const effects = runningEffects(world, layer).flatMap(({ definition, engine }) => {
      const renderer = engine === "gpu" ? getEffectRenderer() : null;
      return renderer && !renderer.isReady(definition) ? renderer.prepare(definition) : [];
    });
    return fills.length || effects.length ? Promise.all([...fills, ...effects]) : null;
  },
});
