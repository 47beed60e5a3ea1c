import type { EditorWorld } from "@document/world/core";
import { entityExists, hasComponent } from "@document/world/core";
import { addShaderEffect, listLayerEffects, shaderEffectDefinition } from "../document/layer-effects";
import { writeEffectParams } from "../document/shader-params";
import { PATH_VISUALIZER_DEFAULTS, pathVisualizer } from "../kinds/path-visualizer";
import type { EffectParams } from "../registry/definition";

/** What older documents kept of a layer's path points, as the effect that shows them now. */
export function legacyPathPointsParams(legacy: unknown, x: number, y: number): EffectParams {
  const points = (typeof legacy === "object" && legacy !== null ? legacy : {}) as Record<string, unknown>;
  const read = (name: string, fallback: number) => {
    const value = points[name];
    return typeof value === "number" && Number.isFinite(value) ? value : fallback;
  };
  // Numbers once, and switches later.
  const isOn = (name: string) => Boolean(points[name] ?? 1);
  const size = Math.min(64, Math.max(4, read("size", 16)));
  return {
    ...PATH_VISUALIZER_DEFAULTS,
    vSize: size,
    hEnable: isOn("handles"),
    hWidth: Math.max(1, size / 8),
    cSize: size,
    lEnable: isOn("labels"),
    lSize: Math.round(size * 1.75),
    pWidth: Math.max(1, size / 8),
    sourceOpacity: 100,
    fit: size / 16,
    originX: read("originX", x),
    originY: read("originY", y),
  };
}

/** Gives a layer the effect in place of the points that an older document showed. That is no step to undo. */
export function velkMigratePathPoints(world: EditorWorld, layer: number, points: unknown): void {
  const { Deleted, Position } = world.components;
  if (!entityExists(world, layer) || hasComponent(world, layer, Deleted)) return;
  if (listLayerEffects(world, layer).some((effect) => shaderEffectDefinition(world, effect)?.overlay)) return;
  const params = legacyPathPointsParams(points, Position.x[layer] ?? 0, Position.y[layer] ?? 0);
  world.history.untrack(() => {
    const effect = addShaderEffect(world, layer, pathVisualizer);
    writeEffectParams(world, effect, pathVisualizer, params);
  });
}
