import { adjustments, FILTER_BLUR, viewScale } from "@engine/render/paint";
import {
  getAnimationPreviewState,
  getAnimationStrength,
  readTextAnimator,
  resolveAnimatorChannels,
  type TextAnimatorSettings,
} from "@engine/text-animator";
import { type EditorWorld, EffectType, GeometryKind, hasComponent } from "@engine/world/core";

/** Springs carry letters a little further than where they come from. */
const OVERSHOOT = 1.3;

/**
 * How far a layer's look may reach beyond its bounds, in canvas pixels. Rather too much: what is drawn there decides.
 * `spreads` tells which effects may carry colour over the edge; blurs always do.
 */
export function paintedReach(
  world: EditorWorld,
  eid: number,
  spreads: (effect: number) => boolean = () => true,
): number {
  const { Cache, Computed, Effect, Geometry, Hidden, ShadowSpread, StrokeStyle, WorldTransform } =
    world.components;
  const { a, b, c, d } = WorldTransform;
  const scale = Math.max(Math.hypot(a[eid], b[eid]), Math.hypot(c[eid], d[eid]));
  const view = viewScale(world);
  const side = scale * Math.max(Computed.width[eid] ?? 0, Computed.height[eid] ?? 0);
  let reach = 3 * view * (Computed.blur[eid] ?? 0);
  if (Cache.strokes[eid]?.length) {
    const isSquare = Geometry[eid] === GeometryKind.RECT || Geometry[eid] === GeometryKind.ELLIPSE;
    const spike = isSquare ? Math.SQRT2 : Math.max(1, StrokeStyle.miterLimit[eid] ?? 3);
    reach += scale * (Computed.strokeWidth[eid] ?? 1) * spike;
  }
  // Strokes may throw shadows, too.
  const edge = reach;
  for (const shadow of Cache.shadows[eid] ?? []) {
    const offset = Math.hypot(Computed.offsetX[shadow] ?? 0, Computed.offsetY[shadow] ?? 0);
    const spread = scale * Math.max(0, ShadowSpread[shadow] ?? 0);
    reach = Math.max(reach, edge + view * (offset + 2 * (Computed.blur[shadow] ?? 0)) + spread);
  }
  let isSpread = false;
  for (const effect of adjustments.effectsOf(world, eid)) {
    if (hasComponent(world, effect, Hidden)) continue;
    if (Effect.type[effect] === EffectType.LAYER_BLUR)
      reach += 3 * view * FILTER_BLUR * Math.max(0, Computed.value[effect] ?? 0);
    else isSpread ||= spreads(effect);
  }
  return reach + (isSpread ? side / 2 : 0) + animatorReach(world, eid, scale, side);
}

/** How far animations that still run may bring what they move out of the layer's bounds. */
function animatorReach(world: EditorWorld, eid: number, scale: number, side: number): number {
  const { Computed, Deleted, Hidden, TextAnimator } = world.components;
  const letters = Computed.chars[eid]?.length ?? 0;
  const reachOf = (settings: TextAnimatorSettings): number => {
    const channels = resolveAnimatorChannels(settings);
    if (!channels) return 0;
    const { x, y, scale: size, tracking, blur } = channels;
    const way = Math.hypot(x, y) + (Math.abs(tracking) * letters) / 2;
    return scale * (OVERSHOOT * way + 3 * blur) + (side * Math.max(1, size)) / 2;
  };
  const preview = getAnimationPreviewState(world, eid);
  let reach = preview ? reachOf(preview) : 0;
  for (const child of world.entities.children[eid] ?? []) {
    if (!hasComponent(world, child, TextAnimator) || hasComponent(world, child, Deleted)) continue;
    if (hasComponent(world, child, Hidden) || getAnimationStrength(world, child) >= 1) continue;
    reach += reachOf(readTextAnimator(world, child));
  }
  return reach;
}
