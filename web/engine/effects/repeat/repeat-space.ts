import { layerBoxBounds } from "@engine/render/extent";
import { readMatrix } from "@engine/transforms";
import { type EditorWorld, hasComponent, parentOf } from "@engine/world/core";
import {
  type Affine,
  type Bounds,
  invertAffine,
  multiplyAffine,
  transformedRectBounds,
} from "@engine/world/geometry";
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

/** The nearest thing around a layer that hides what reaches beyond it. */
function clippingAncestor(world: EditorWorld, layer: number): number | null {
  const { ClipsContent, Scene } = world.components;
  for (let at = parentOf(world, layer); at !== null; at = parentOf(world, at)) {
    const isFrame = hasComponent(world, at, Scene) && parentOf(world, at) === null;
    if (isFrame || hasComponent(world, at, ClipsContent)) return at;
  }
  return null;
}

/** Null for a layer without extent, or one that is pressed flat. */
export function repeatSpaceOf(
  world: EditorWorld,
  layer: number,
  { owner }: Repetition,
  context: Affine,
  width: number,
  height: number,
): RepeatSpace | null {
  const { Computed, LocalTransform, WorldTransform } = world.components;
  if (!(Computed.width[owner] > 0 && Computed.height[owner] > 0) || isFlat(context)) return null;
  const parent = parentOf(world, layer);
  const parentWorld = parent === null ? null : readMatrix(WorldTransform, parent);
  if (parentWorld && isFlat(parentWorld)) return null;
  // A pass draws the layer elsewhere than on the canvas, and all around it with it.
  const fromCanvas = parentWorld && multiplyAffine(context, invertAffine(parentWorld));
  const container = owner === layer ? null : adjustmentParent(world, owner);
  const space =
    container !== null && fromCanvas
      ? multiplyAffine(fromCanvas, readMatrix(WorldTransform, container))
      : context;
  if (isFlat(space)) return null;
  const toSpace = invertAffine(space);
  let view = toRect(transformedRectBounds(toSpace, width, height));
  const clip = container ?? clippingAncestor(world, layer);
  if (clip !== null && fromCanvas) {
    const placed = multiplyAffine(multiplyAffine(toSpace, fromCanvas), readMatrix(WorldTransform, clip));
    view = common(view, toRect(layerBoxBounds(world, clip, placed)));
  }
  return { space, cell: toRect(layerBoxBounds(world, owner, readMatrix(LocalTransform, owner))), view };
}
