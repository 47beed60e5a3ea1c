import { selectEntitiesOnly } from "@document/clips";
import { hasComponent, parentOf } from "@document/world/core";
import { registerSubItemOpener, shaderNames } from "@editor/timeline";
import { projectSignal, provide } from "@ground/basics";
import { isLayerEffectDefinition, shaderEffectDefinition } from "@picture/effects";
import { showShader } from "./open-shaders";

// The timeline has a row for each effect and each shader paint; a click opens its settings in the property panel.

/** The effect that the property panel is to open; it takes the request back. */
export const [effectToInspect, requestEffectInspect] = projectSignal<number | null>(null);

provide(shaderNames, { labelOf: (world, eid) => shaderEffectDefinition(world, eid)?.label ?? null });

registerSubItemOpener((world, eid) => {
  const layer = parentOf(world, eid);
  const definition = shaderEffectDefinition(world, eid);
  if (layer === null || !(definition || hasComponent(world, eid, world.components.Effect))) return null;
  const isPaint = definition && !isLayerEffectDefinition(definition);
  return () => {
    selectEntitiesOnly(world, [layer]);
    (isPaint ? showShader : requestEffectInspect)(eid);
  };
});
