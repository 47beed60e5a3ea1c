import { registerSubItemOpener } from "@editor/timeline";
import { selectEntities } from "@engine/clips";
import { hasComponent, parentOf } from "@engine/world/core";
import { createSignal } from "solid-js";

/** The effect that another part of the editor wants to see opened in the property panel. */
export const [effectToInspect, requestEffectInspect] = createSignal<number | null>(null);

// The timeline has a row for each effect.
registerSubItemOpener((world, eid) => {
  const layer = parentOf(world, eid);
  if (layer === null || !hasComponent(world, eid, world.components.Effect)) return null;
  return () => {
    selectEntities(world, [layer]);
    requestEffectInspect(eid);
  };
});
