import { readMatrix } from "@document/transforms";
import { type EditorWorld, hasComponent, parentOf } from "@document/world/core";
import { invertAffine, multiplyAffine, scaleAffine } from "@document/world/geometry";
import { createLayerCanvas } from "@ground/page";
import { drawElsewhere } from "@picture/effects/pass/draw-elsewhere";
import { drawEntity, drawHooks } from "@picture/render/draw";
import { isAmongCards } from "./placement";

/** The layer that is being drawn among cards now: nobody else draws it in that moment. */
let drawn: { world: EditorWorld; layer: number } | null = null;

export const isLeftToTemplate = (world: EditorWorld, layer: number): boolean =>
  !(drawn?.layer === layer && drawn.world === world) && isAmongCards(world, layer);

/** The layers that are seen among the cards of a template now, beside whose surface they lie. */
export function layersAmongCards(world: EditorWorld, surface: number): number[] {
  const { Cache, Computed, Hidden } = world.components;
  const host = parentOf(world, surface);
  return (host === null ? [] : (Cache.children[host] ?? [])).filter(
    (layer) =>
      isAmongCards(world, layer) && !hasComponent(world, layer, Hidden) && Computed.visibility[layer] !== 0,
  );
}

/** Draws layers of a template's frame as they lie over its surface. */
function renderMiddleLayers(
  world: EditorWorld,
  surface: number,
  layers: readonly number[],
  context: OffscreenCanvasRenderingContext2D,
  scale: number,
): void {
  const { Computed, WorldTransform } = world.components;
  const { canvas } = context;
  canvas.width = Math.max(1, Math.round((Computed.width[surface] ?? 0) * scale));
  canvas.height = Math.max(1, Math.round((Computed.height[surface] ?? 0) * scale));
  const move = multiplyAffine(scaleAffine(scale, scale), invertAffine(readMatrix(WorldTransform, surface)));
  const host = readMatrix(WorldTransform, parentOf(world, surface)!);
  const before = drawn;
  try {
    for (const layer of layers) {
      drawn = { world, layer };
      context.globalAlpha = Computed.opacity[layer] ?? 1;
      drawElsewhere(world, layer, drawEntity, context, move, host);
    }
    drawHooks.flushCompositeBatch(context);
  } finally {
    drawn = before;
  }
}

/**
 * Draws the layers that stand among the cards of a template, as large as its surface and with so many pixels to one
 * of its own. Null when there are none.
 */
export function amongCards(world: EditorWorld, surface: number): (scale: number) => OffscreenCanvas | null {
  let context: OffscreenCanvasRenderingContext2D | null = null;
  return (scale) => {
    const layers = layersAmongCards(world, surface);
    const { a, b, c, d } = readMatrix(world.components.WorldTransform, surface);
    if (!layers.length || !(Math.abs(a * d - b * c) > 0)) return null;
    context ??= createLayerCanvas(1, 1).getContext("2d");
    if (!context) return null;
    renderMiddleLayers(world, surface, layers, context, scale);
    return context.canvas;
  };
}
