import { placeOnCanvas } from "@document/transforms";
import { type EditorWorld, hasComponent, parentOf } from "@document/world/core";
import {
  type Affine,
  type Bounds,
  invertAffine,
  multiplyAffine,
  transformedRectBounds,
  translationAffine,
} from "@document/world/geometry";
import { layerBoxBounds } from "./layer-box";

/** From the space of another layer, or the canvas, to that of a layer's parent; null for one that is pressed flat. */
export function toParentSpace(world: EditorWorld, layer: number, from: number | null): Affine | null {
  // Within passes the matrices of the world lead elsewhere.
  const parent = placeOnCanvas(world, parentOf(world, layer));
  if (Math.abs(parent.a * parent.d - parent.b * parent.c) < 1e-12) return null;
  return multiplyAffine(invertAffine(parent), placeOnCanvas(world, from));
}

/** The nearest thing around a layer that hides what reaches beyond it. */
function clippingAncestor(world: EditorWorld, layer: number): number | null {
  const { ClipsContent, Scene } = world.components;
  for (let at = parentOf(world, layer); at !== null; at = parentOf(world, at)) {
    const isFrame = hasComponent(world, at, Scene) && parentOf(world, at) === null;
    if (isFrame || hasComponent(world, at, ClipsContent)) return at;
  }
  return null;
}

/** What a layer's frame shows of its surroundings, in the space of the layer's parent; null beside all frames. */
export function frameAround(world: EditorWorld, layer: number): Bounds | null {
  const frame = clippingAncestor(world, layer);
  const toParent = toParentSpace(world, layer, frame);
  if (!toParent) return null;
  if (frame !== null) return layerBoxBounds(world, frame, toParent);
  if (!world.velkFrame) return null;
  const { minX, minY, maxX, maxY } = world.velkFrame;
  return transformedRectBounds(
    multiplyAffine(toParent, translationAffine(minX, minY)),
    maxX - minX,
    maxY - minY,
  );
}
