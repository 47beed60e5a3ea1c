import type { EditorWorld } from "@engine/world/core";
import {
  type Affine,
  type Bounds,
  multiplyAffine,
  transformedRectBounds,
  translationAffine,
} from "@engine/world/geometry";

/** The bounds of a layer's box, which in a group needs not begin at its origin, after a transformation. */
export function layerBoxBounds({ components }: EditorWorld, layer: number, by: Affine): Bounds {
  const { originX, originY, width, height } = components.Computed;
  const corner = translationAffine(originX[layer] ?? 0, originY[layer] ?? 0);
  return transformedRectBounds(multiplyAffine(by, corner), width[layer] ?? 0, height[layer] ?? 0);
}
