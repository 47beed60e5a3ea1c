import { type EditorWorld, onComponent, perWorld } from "@document/world/core";
import { SieveEffectPainter } from "../painters/cpu-painter";
import type { EffectDefinition } from "../registry/definition";

/** By effect and then by layer: an adjustment layer's effect remembers each of its targets by itself. */
type Painters = Map<number, Map<number, SieveEffectPainter>>;
const painters = perWorld((): Painters => new Map());

export function cpuPainterFor(
  world: EditorWorld,
  effect: number,
  layer: number,
  definition: EffectDefinition,
): SieveEffectPainter {
  const known = painters(world);
  let byLayer = known.get(effect);
  if (!byLayer) known.set(effect, (byLayer = new Map()));
  let painter = byLayer.get(layer);
  if (painter?.definition !== definition) byLayer.set(layer, (painter = new SieveEffectPainter(definition)));
  return painter;
}

/** What was deleted needs no painter. */
export function dropUnusedPainters(world: EditorWorld): void {
  onComponent(world, "add", world.components.Deleted, (eid) => {
    const known = painters(world);
    known.delete(eid);
    for (const byLayer of known.values()) byLayer.delete(eid);
  });
}
