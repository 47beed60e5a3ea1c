import type { EditorWorld } from "@document/world/core";
import {
  type Affine,
  type Bounds,
  multiplyAffine,
  transformedRectBounds,
  translationAffine,
} from "@document/world/geometry";

/**
 * The box that effects and tilts go by, which in a group needs not begin at the layer's origin. A straight line has no
 * extent to one side: it takes the box of its stroke.
 */
export function layerBox({ components: { Cache, Computed } }: EditorWorld, layer: number) {
  const [x, y] = [Computed.originX[layer] ?? 0, Computed.originY[layer] ?? 0];
  const [width, height] = [Computed.width[layer] ?? 0, Computed.height[layer] ?? 0];
  const isLine = width > 0 !== height > 0 && (Cache.strokes[layer]?.length ?? 0) > 0;
  const room = isLine ? (Computed.strokeWidth[layer] ?? 1) / 2 : 0;
  return { x: x - room, y: y - room, width: width + 2 * room, height: height + 2 * room };
}

/** The bounds of a layer's box after a transformation. */
export function layerBoxBounds(world: EditorWorld, layer: number, by: Affine): Bounds {
  const { x, y, width, height } = layerBox(world, layer);
  return transformedRectBounds(multiplyAffine(by, translationAffine(x, y)), width, height);
}
