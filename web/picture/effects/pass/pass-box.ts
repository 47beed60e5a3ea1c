import { readMatrix } from "@document/transforms";
import type { EditorWorld } from "@document/world/core";
import {
  type Affine,
  boundsOverlap,
  invertAffine,
  multiplyAffine,
  scaleAffine,
  transformedRectBounds,
  translationAffine,
} from "@document/world/geometry";
import { drawnBounds, EFFECT_ROOM, EFFECT_STEP, layerBox } from "@picture/render/extent";
import type { Inset } from "../registry/cpu-renderer";
import { mostPixelsOf, quantizeDeviceScale, type RenderSize, renderSizeFor } from "../webgl/sizes";

/** The picture of a layer with all that is drawn with it. It lies as the layer does: upright, however that is turned. */
export interface PassBox extends RenderSize {
  /** Its size on the canvas, in pixels, and how it comes to lie there. */
  across: number;
  down: number;
  place: Affine;
  /** In units of the layer. */
  width: number;
  height: number;
  inset: Inset;
}

const isWhole = (value: number) => Math.abs(value - Math.round(value)) < 1e-6;

/**
 * Null for a layer without extent. `space` is that of the layer's parent on the canvas. The picture of a steady layer
 * has the same pixels wherever it lies; others keep to the pixels of the canvas where they can, or the way through the
 * effects would soften them.
 */
export function passBoxOf(
  world: EditorWorld,
  layer: number,
  space: Affine,
  canvas: { width: number; height: number },
  isSteady: boolean,
): PassBox | "out of view" | null {
  const matrix = multiplyAffine(space, readMatrix(world.components.LocalTransform, layer));
  // Turned within a group that has no height, it has sides, but nothing to be seen.
  const [along, aslant] = [matrix.a * matrix.d, matrix.b * matrix.c];
  if (Math.abs(along - aslant) <= 1e-9 * Math.abs(along)) return "out of view";
  const upright = scaleAffine(Math.hypot(matrix.a, matrix.b), Math.hypot(matrix.c, matrix.d));
  const scale = upright.a;
  const drawn = scale > 0 && upright.d > 0 ? drawnBounds(world, layer, upright, "before effects") : null;
  if (!drawn) return null;
  const turn = multiplyAffine(matrix, invertAffine(upright));
  const toUpright = invertAffine(turn);
  const box = layerBox(world, layer);
  const [left, top] = [box.x * scale, box.y * upright.d];
  const [right, bottom] = [left + box.width * scale, top + box.height * upright.d];
  const room = EFFECT_ROOM * scale;
  const view = transformedRectBounds(toUpright, canvas.width, canvas.height);
  const around = { minX: left - room, minY: top - room, maxX: right + room, maxY: bottom + room };
  if (!boundsOverlap(drawn, view) && !boundsOverlap(around, view)) return "out of view";

  // What lies beyond the canvas is drawn only as far as effects look.
  const roomFor = (wanted: number, seen: number) => {
    const units = Math.min(wanted, seen + room) / scale;
    return Math.max(EFFECT_ROOM, Math.ceil(units / EFFECT_STEP - 1e-6) * EFFECT_STEP) * scale;
  };
  let minX = left - roomFor(left - drawn.minX, left - view.minX);
  let minY = top - roomFor(top - drawn.minY, top - view.minY);
  let across = right + roomFor(drawn.maxX - right, view.maxX - right) - minX;
  let down = bottom + roomFor(drawn.maxY - bottom, view.maxY - bottom) - minY;
  const density = quantizeDeviceScale(scale);
  const isAligned = !isSteady && [turn.a, turn.b, turn.c, turn.d].every(isWhole);
  if (isAligned) {
    const [x, y] = [
      Math.floor(minX - toUpright.e) + toUpright.e,
      Math.floor(minY - toUpright.f) + toUpright.f,
    ];
    [across, down] = [Math.ceil(minX + across - x - 1e-6), Math.ceil(minY + down - y - 1e-6)];
    [minX, minY] = [x, y];
  }
  // Others end with a whole pixel of their own.
  const unitsOf = (length: number) =>
    isAligned ? length / scale : Math.ceil((length / scale) * density - 1e-6) / density;
  const [width, height] = [unitsOf(across), unitsOf(down)];
  [across, down] = [width * scale, height * scale];
  const place = multiplyAffine(turn, translationAffine(minX, minY));
  if (isAligned) [place.e, place.f] = [Math.round(place.e), Math.round(place.f)];
  const inset: Inset = [
    (left - minX) / across,
    (top - minY) / down,
    1 - (right - minX) / across,
    1 - (bottom - minY) / down,
  ];
  const size = renderSizeFor(width, height, density, mostPixelsOf(world));
  return { ...size, across, down, place, width, height, inset };
}
