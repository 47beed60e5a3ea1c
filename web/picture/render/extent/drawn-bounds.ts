import { readMatrix } from "@document/transforms";
import { type EditorWorld, GeometryKind, hasComponent } from "@document/world/core";
import {
  type Affine,
  type Bounds,
  multiplyAffine,
  transformedRectBounds,
  translationAffine,
} from "@document/world/geometry";
import { createSlots } from "@ground/basics";
import { adjustments } from "@picture/paint";
import { overlayBounds, pathOverflow } from "@picture/shape";
import { textInkBox, textLinesOf } from "@picture/text";
import { layerBox, layerBoxBounds } from "./layer-box";
import { blurReach, letterReach, paintReach } from "./reach";

/**
 * How far layers draw. Whoever needs a picture that holds all of a layer asks here: effects, tilts, copies, and pictures
 * and films of one layer. It answers rather too much than too little; what is drawn there decides.
 */

/** Passes that show a layer elsewhere than it lies. Each is registered by whoever draws them. */
export interface Displacements {
  /** Where a part of the flat canvas is seen when it belongs to a tilted layer; null for one that lies flat. */
  tilted(world: EditorWorld, eid: number, place: Affine, part: Bounds): Bounds | null;
  /** Within what the copies of a repeated layer are seen that `place` puts on the flat canvas; null for any other. */
  copies(world: EditorWorld, eid: number, place: Affine): Bounds | null;
}

export const displacements = createSlots<Displacements>("displacements", {
  tilted: () => null,
  copies: () => null,
});

/**
 * How far a layer has come through the passes that draw it: before its effects, with them, or as it is seen, tilted and
 * repeated.
 */
export type DrawnStage = "before effects" | "flat" | "seen";

/** Room around a layer for effects to reach into, in its units. */
export const EFFECT_ROOM = 24;
/** More room comes in steps of so many units, so that a layer that moves seldom needs another picture. */
export const EFFECT_STEP = 8;
/** Room for the soft edges of a layer's picture, in its units. */
const SOFT_EDGE = 2;

export const scaleOf = ({ a, b, c, d }: Affine) => Math.max(Math.hypot(a, b), Math.hypot(c, d));

const grown = ({ minX, minY, maxX, maxY }: Bounds, by: number): Bounds => ({
  minX: minX - by,
  minY: minY - by,
  maxX: maxX + by,
  maxY: maxY + by,
});

function cover(bounds: Bounds, { minX, minY, maxX, maxY }: Bounds): void {
  bounds.minX = Math.min(bounds.minX, minX);
  bounds.minY = Math.min(bounds.minY, minY);
  bounds.maxX = Math.max(bounds.maxX, maxX);
  bounds.maxY = Math.max(bounds.maxY, maxY);
}

const common = (a: Bounds, b: Bounds): Bounds => ({
  minX: Math.max(a.minX, b.minX),
  minY: Math.max(a.minY, b.minY),
  maxX: Math.min(a.maxX, b.maxX),
  maxY: Math.min(a.maxY, b.maxY),
});

/**
 * All that is drawn with a layer that `place` puts on the flat canvas, in the canvas's pixels; null for a layer without
 * extent.
 */
export function drawnBounds(
  world: EditorWorld,
  layer: number,
  place: Affine,
  stage: DrawnStage = "seen",
): Bounds | null {
  const { width, height } = layerBox(world, layer);
  if (!(width > 0 && height > 0)) return null;
  const box = layerBoxBounds(world, layer, place);
  const view = world.ctx?.canvas;
  const side = Math.max(box.maxX - box.minX, box.maxY - box.minY, view?.width ?? 0, view?.height ?? 0);
  const bounds = boundsAt(world, layer, place, stage, grown(box, 2 * side));
  return stage === "seen" ? bounds : grown(bounds, SOFT_EDGE * scaleOf(place));
}

/** Nothing counts beyond the world's end: a corner close to the eye is seen infinitely far away. */
function boundsAt(
  world: EditorWorld,
  layer: number,
  place: Affine,
  stage: DrawnStage,
  worldsEnd: Bounds,
): Bounds {
  const { Cache, ClipsContent, Computed, Hidden, LocalTransform } = world.components;
  const scale = scaleOf(place);
  let bounds = contentBounds(world, layer, place, scale);
  if (!hasComponent(world, layer, ClipsContent)) {
    for (const child of Cache.children[layer] ?? []) {
      if (Computed.visibility[child] === 0 || hasComponent(world, child, Hidden)) continue;
      const childPlace = multiplyAffine(place, readMatrix(LocalTransform, child));
      cover(bounds, boundsAt(world, child, childPlace, "seen", worldsEnd));
    }
  }
  bounds = grown(bounds, blurReach(world, layer));
  if (stage === "before effects") return bounds;
  if (adjustments.needPicture(world, layer)) {
    bounds = grown(bounds, EFFECT_STEP * scale);
    cover(bounds, grown(layerBoxBounds(world, layer, place), EFFECT_ROOM * scale));
  }
  if (stage === "flat") return bounds;
  const tilted = displacements.tilted(world, layer, place, bounds);
  if (tilted) bounds = common(tilted, worldsEnd);
  const copies = displacements.copies(world, layer, place);
  if (copies) cover(bounds, Number.isFinite(copies.minX) ? copies : worldsEnd);
  return bounds;
}

/** What a layer draws itself. */
function contentBounds(world: EditorWorld, layer: number, place: Affine, scale: number): Bounds {
  const { Geometry } = world.components;
  const box = layerBoxBounds(world, layer, place);
  if (!hasComponent(world, layer, Geometry)) return box;
  const reach = paintReach(world, layer, scale);
  const bounds = grown(box, reach + scale * pathOverflow(world, layer));
  const lines = Geometry[layer] === GeometryKind.TEXT ? textLinesOf(world, layer) : null;
  if (lines?.some((line) => line.length > 0)) {
    const { x, y, width, height } = textInkBox(world, layer, lines);
    const ink = transformedRectBounds(multiplyAffine(place, translationAffine(x, y)), width, height);
    cover(bounds, grown(ink, reach + scale * letterReach(world, layer)));
  }
  const marks = overlayBounds(world, layer);
  if (marks) {
    const { minX, minY, maxX, maxY } = marks;
    const corner = multiplyAffine(place, translationAffine(minX, minY));
    cover(bounds, transformedRectBounds(corner, maxX - minX, maxY - minY));
  }
  return bounds;
}
