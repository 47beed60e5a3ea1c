import type { DrawEntity } from "@engine/render/draw";
import type { EditorWorld } from "@engine/world/core";
import { type Affine, multiplyAffine } from "@engine/world/geometry";
import { markInEffectPass, unmarkInEffectPass } from "../document/adjustments";
import { moveSubtree } from "./moved-subtree";
import { dropOwnRegion } from "./own-region";

export type ElsewhereContext = OffscreenCanvasRenderingContext2D;

/**
 * Draws a layer with all that is in it on another canvas, without its opacity and blend mode, which belong to the
 * picture that is made of it. `move` takes the world's canvas to the other one; `space` is that of the layer's parent.
 */
export function drawElsewhere(
  world: EditorWorld,
  layer: number,
  draw: DrawEntity,
  target: ElsewhereContext,
  move: Affine,
  space: Affine,
): void {
  const { Appearance, Computed } = world.components;
  const { ctx, hitRegions } = world;
  const regions = hitRegions.length;
  const opacity = Computed.opacity[layer];
  const blendMode = Appearance.blendMode[layer];
  const moveBack = moveSubtree(world, layer, move);
  Computed.opacity[layer] = 1;
  Appearance.blendMode[layer] = 0;
  markInEffectPass(layer);
  try {
    target.setTransform(multiplyAffine(move, space));
    world.ctx = target as unknown as CanvasRenderingContext2D;
    draw(world, layer);
  } finally {
    world.ctx = ctx;
    unmarkInEffectPass(layer);
    Computed.opacity[layer] = opacity;
    Appearance.blendMode[layer] = blendMode;
    moveBack();
    dropOwnRegion(world, layer, hitRegions, regions);
  }
}
