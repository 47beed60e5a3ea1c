import type { EditorWorld } from "@document/world/core";
import { type Affine, multiplyAffine } from "@document/world/geometry";
import { type DrawBehind, drawWithBehind, setBehind } from "@picture/paint";
import type { DrawEntity } from "@picture/render/draw";
import { markInEffectPass, unmarkInEffectPass } from "../document/adjustments";
import { moveSubtree } from "./moved-subtree";
import { dropOwnRegion } from "./own-region";

export type ElsewhereContext = OffscreenCanvasRenderingContext2D;

/**
 * Draws a layer with all that is in it on another canvas, without its opacity and blend mode, which belong to the
 * picture that is made of it. `move` takes the world's canvas to the other one; `space` is that of the layer's parent.
 * What lies behind the layer is found through `move`, too, unless `drawBehind` knows better.
 */
export function drawElsewhere(
  world: EditorWorld,
  layer: number,
  draw: DrawEntity,
  target: ElsewhereContext,
  move: Affine,
  space: Affine,
  drawBehind?: DrawBehind,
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
  const { a, b, c, d, e, f } = move;
  const forgetBehind = setBehind(
    target.canvas,
    drawBehind ??
      ((into) => {
        into.transform(a, b, c, d, e, f);
        if (ctx) drawWithBehind(into, ctx.canvas);
      }),
  );
  try {
    target.setTransform(multiplyAffine(move, space));
    world.ctx = target as unknown as CanvasRenderingContext2D;
    draw(world, layer);
  } finally {
    world.ctx = ctx;
    forgetBehind();
    unmarkInEffectPass(layer);
    Computed.opacity[layer] = opacity;
    Appearance.blendMode[layer] = blendMode;
    moveBack();
    dropOwnRegion(world, layer, hitRegions, regions);
  }
}
