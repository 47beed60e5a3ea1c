/*
 * Keeps one painter for each pair of effect and layer in a world, so that what a renderer
 * remembers lasts from one drawing to the next. Painters are made on first request and let go once
 * either entity of the pair is marked as deleted.
 */
import { type EditorWorld, onComponent, onWorldCreated } from "@engine/world/core";
import { SieveEffectPainter } from "../painters/cpu-painter";
import type { EffectDefinition } from "../registry/definition";

/** By effect and then by layer: an adjustment layer's effect remembers each of its targets by itself. */
type Painters = Map<number, Map<number, SieveEffectPainter>>;
const painters = new WeakMap<EditorWorld, Painters>();

export function cpuPainterFor(
  world: EditorWorld,
  effect: number,
  layer: number,
  definition: EffectDefinition,
): SieveEffectPainter {
  let known = painters.get(world);
  if (!known) painters.set(world, (known = new Map()));
  let byLayer = known.get(effect);
  if (!byLayer) known.set(effect, (byLayer = new Map()));
  let painter = byLayer.get(layer);
  // A painter's state and last picture belong to the definition it was built with, so another
  // definition starts afresh.
  if (painter?.definition !== definition) byLayer.set(layer, (painter = new SieveEffectPainter(definition)));
  return painter;
}

onWorldCreated((world) => {
  onComponent(world, "add", world.components.Deleted, (eid) => {
    const known = painters.get(world);
    known?.delete(eid);
    // The deleted entity may be a target, so its painters under other effects go too.
    for (const byLayer of known?.values() ?? []) byLayer.delete(eid);
  });
});
