import { boxAtAllTimes, readMatrix } from "@document/transforms";
import { type EditorWorld, hasComponent } from "@document/world/core";
import {
  type Affine,
  type Bounds,
  identityAffine,
  invertAffine,
  multiplyAffine,
  transformedRectBounds,
  translationAffine,
} from "@document/world/geometry";
import { drawnBounds, frameAround, layerBoxBounds, toParentSpace } from "@picture/render/extent";
import { adjustmentParent, adjustmentsFor } from "../document/adjustments";
import { findVisibleEffect, shaderEffectDefinition } from "../document/layer-effects";
import { evaluateShaderUniforms } from "../document/shader-channels";
import { readStoredParams } from "../painters/params-memo";
import type { EffectParams } from "../registry/definition";
import type { Rect } from "./tiles";

export interface Repetition {
  /** The repeated layer, or the adjustment layer that lends it the effect. */
  owner: number;
  params: EffectParams;
}

const isRepeat = ({ repeat }: { repeat?: boolean }) => repeat === true;

function ownRepetition(world: EditorWorld, owner: number): Repetition | null {
  const effect = findVisibleEffect(world, owner, isRepeat);
  if (effect === null) return null;
  const stored = evaluateShaderUniforms(world, owner, effect);
  return { owner, params: readStoredParams(shaderEffectDefinition(world, effect)!, stored).params };
}

/** By what a layer is repeated now: its own effect, or that of an adjustment layer. */
export function repetitionOf(world: EditorWorld, layer: number): Repetition | null {
  const own = ownRepetition(world, layer);
  if (own) return own;
  for (const adjustment of adjustmentsFor(world, layer)) {
    const lent = ownRepetition(world, adjustment);
    if (lent) return lent;
  }
  return null;
}

/** Where the copies stand. */
export interface RepeatSpace {
  /** From the space in which the steps count to the context's pixels. */
  space: Affine;
  cell: Rect;
  /** Where the layer draws, which in a repeated one reaches far beyond its box. */
  ink: Rect;
  /** The part of the space that can be seen. */
  view: Rect;
}

const toRect = ({ minX, minY, maxX, maxY }: Bounds): Rect => ({ x0: minX, y0: minY, x1: maxX, y1: maxY });

const common = (a: Rect, b: Rect): Rect => ({
  x0: Math.max(a.x0, b.x0),
  y0: Math.max(a.y0, b.y0),
  x1: Math.min(a.x1, b.x1),
  y1: Math.min(a.y1, b.y1),
});

const isFlat = ({ a, b, c, d }: Affine) => Math.abs(a * d - b * c) < 1e-12;

const EVERYWHERE: Bounds = { minX: -Infinity, minY: -Infinity, maxX: Infinity, maxY: Infinity };

/** What lends a layer its repetition stands in a container, whose box the copies fill; null for a layer's own. */
const containerOf = (world: EditorWorld, layer: number, { owner }: Repetition): number | null =>
  owner === layer ? null : adjustmentParent(world, owner);

/** Within what the copies of a layer are seen that `place` puts on the flat canvas; null for one that isn't repeated. */
export function boundsOfCopies(world: EditorWorld, layer: number, place: Affine): Bounds | null {
  const repetition = repetitionOf(world, layer);
  const own = readMatrix(world.components.LocalTransform, layer);
  if (!repetition || isFlat(own)) return null;
  const parent = multiplyAffine(place, invertAffine(own));
  const container = containerOf(world, layer, repetition);
  const toParent = container === null ? null : toParentSpace(world, layer, container);
  if (container !== null && toParent)
    return layerBoxBounds(world, container, multiplyAffine(parent, toParent));
  const frame = frameAround(world, layer);
  if (!frame) return EVERYWHERE;
  const corner = multiplyAffine(parent, translationAffine(frame.minX, frame.minY));
  return transformedRectBounds(corner, frame.maxX - frame.minX, frame.maxY - frame.minY);
}

/**
 * The box by whose sides the copies of a layer stand apart, after a transformation. A group grows while something flies in
 * it, but its copies stay where they are.
 */
export function repeatedBox(world: EditorWorld, owner: number, by: Affine): Bounds {
  if (!hasComponent(world, owner, world.components.Group)) return layerBoxBounds(world, owner, by);
  const { minX, minY, maxX, maxY } = boxAtAllTimes(world, owner);
  return transformedRectBounds(multiplyAffine(by, translationAffine(minX, minY)), maxX - minX, maxY - minY);
}

/** Null for a layer without extent, or one that is pressed flat. `context` is the space of its parent. */
export function repeatSpaceOf(
  world: EditorWorld,
  layer: number,
  repetition: Repetition,
  context: Affine,
  width: number,
  height: number,
): RepeatSpace | null {
  const { Computed, LocalTransform } = world.components;
  const { owner } = repetition;
  if (!(Computed.width[owner] > 0 && Computed.height[owner] > 0) || isFlat(context)) return null;
  const container = containerOf(world, layer, repetition);
  const toParent = container === null ? identityAffine() : toParentSpace(world, layer, container);
  const space = toParent && multiplyAffine(context, toParent);
  if (!space || isFlat(space)) return null;
  const view = toRect(transformedRectBounds(invertAffine(space), width, height));
  const frame =
    container === null ? frameAround(world, layer) : layerBoxBounds(world, container, identityAffine());
  const cell = toRect(repeatedBox(world, owner, readMatrix(LocalTransform, owner)));
  const drawn = drawnBounds(world, layer, multiplyAffine(context, readMatrix(LocalTransform, layer)), "flat");
  const corner = drawn && multiplyAffine(invertAffine(space), translationAffine(drawn.minX, drawn.minY));
  return {
    space,
    cell,
    ink: corner
      ? toRect(transformedRectBounds(corner, drawn.maxX - drawn.minX, drawn.maxY - drawn.minY))
      : cell,
    view: frame ? common(view, toRect(frame)) : view,
  };
}
