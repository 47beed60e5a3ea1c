import { createSlots } from "@engine/basics";
import { textInkBox, textLinesOf } from "@engine/text";
import { readMatrix } from "@engine/transforms";
import { type EditorWorld, GeometryKind, hasComponent } from "@engine/world/core";
import {
  type Affine,
  type Bounds,
  invertAffine,
  multiplyAffine,
  transformedRectBounds,
  translationAffine,
} from "@engine/world/geometry";
import { layerBox, layerBoxBounds } from "./layer-box";
import { paintedReach } from "./reach";

/** Where a layer that `place` puts on the canvas is seen when it is tilted; null for one that lies flat. */
export const tilts = createSlots<{
  seenBounds: (world: EditorWorld, eid: number, place: Affine) => Bounds | null;
}>("tilts", { seenBounds: () => null });

/** Room around a layer for its soft edge, in its own units. */
const PADDING = 2;

function extendBounds(bounds: Bounds, { minX, minY, maxX, maxY }: Bounds, by = 0): void {
  bounds.minX = Math.min(bounds.minX, minX - by);
  bounds.minY = Math.min(bounds.minY, minY - by);
  bounds.maxX = Math.max(bounds.maxX, maxX + by);
  bounds.maxY = Math.max(bounds.maxY, maxY + by);
}

/**
 * All that is drawn with a layer that `place` puts on the flat canvas, in the canvas's pixels; null for a layer without
 * extent. `spreads` tells which effects may carry colour over a layer's edge.
 */
export function drawnBounds(
  world: EditorWorld,
  layer: number,
  place: Affine,
  spreads: (effect: number) => boolean,
): Bounds | null {
  const { Cache, Caption, ClipsContent, Computed, Geometry, Hidden, WorldTransform } = world.components;
  const { width, height } = layerBox(world, layer);
  if (!(width > 0 && height > 0)) return null;
  const bounds = layerBoxBounds(world, layer, place);
  const side = 2 * Math.max(bounds.maxX - bounds.minX, bounds.maxY - bounds.minY);
  const limit = { ...bounds };
  extendBounds(limit, bounds, side);
  const room = PADDING * (Math.hypot(place.a, place.b) || 1);
  const reach = paintedReach(world, layer, spreads);
  extendBounds(bounds, bounds, reach + room);
  const lines =
    Geometry[layer] === GeometryKind.TEXT && !hasComponent(world, layer, Caption)
      ? textLinesOf(world, layer)
      : null;
  if (lines?.some((line) => line.length > 0)) {
    const { x, y, w, h } = textInkBox(world, layer, lines);
    extendBounds(bounds, transformedRectBounds(multiplyAffine(place, translationAffine(x, y)), w, h), reach);
  }

  if (!Cache.children[layer]?.length || hasComponent(world, layer, ClipsContent)) return bounds;
  const own = readMatrix(WorldTransform, layer);
  if (!(Math.abs(own.a * own.d - own.b * own.c) > 0)) return bounds;
  const fromCanvas = multiplyAffine(place, invertAffine(own));
  const addChildren = (eid: number) => {
    if (hasComponent(world, eid, ClipsContent)) return;
    for (const child of Cache.children[eid] ?? []) {
      if (Computed.visibility[child] === 0 || hasComponent(world, child, Hidden)) continue;
      const matrix = readMatrix(WorldTransform, child);
      const seen = tilts.seenBounds(world, child, matrix);
      if (seen) {
        const moved = multiplyAffine(fromCanvas, translationAffine(seen.minX, seen.minY));
        const found = transformedRectBounds(moved, seen.maxX - seen.minX, seen.maxY - seen.minY);
        // A corner close to the eye is seen at the end of the world.
        extendBounds(bounds, {
          minX: Math.max(limit.minX, found.minX),
          minY: Math.max(limit.minY, found.minY),
          maxX: Math.min(limit.maxX, found.maxX),
          maxY: Math.min(limit.maxY, found.maxY),
        });
      } else {
        const flat = layerBoxBounds(world, child, multiplyAffine(fromCanvas, matrix));
        extendBounds(bounds, flat, paintedReach(world, child, spreads));
      }
      addChildren(child);
    }
  };
  addChildren(layer);
  return bounds;
}
