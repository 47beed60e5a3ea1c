import {
  getAnimationPreviewState,
  getAnimationStrength,
  readTextAnimator,
  resolveAnimatorChannels,
  type TextAnimatorSettings,
} from "@document/text-animator";
import { type EditorWorld, EffectType, GeometryKind, hasComponent } from "@document/world/core";
import { adjustments, FILTER_BLUR, measuredZoom } from "@picture/paint";
import { scaleChannelsToRepeats } from "@picture/text";

/** Springs carry letters a little further than where they come from. */
const OVERSHOOT = 1.3;

/** How far a layer's own strokes and shadows reach beyond its shape, in pixels, at so many to its unit. */
export function paintReach(world: EditorWorld, eid: number, scale: number): number {
  const { Cache, Computed, Geometry, ShadowSpread, StrokeStyle } = world.components;
  let reach = 0;
  if (Cache.strokes[eid]?.length) {
    const isSquare = Geometry[eid] === GeometryKind.RECT || Geometry[eid] === GeometryKind.ELLIPSE;
    const spike = isSquare ? Math.SQRT2 : Math.max(1, StrokeStyle.miterLimit[eid] ?? 3);
    reach = scale * (Computed.strokeWidth[eid] ?? 1) * spike;
  }
  const shadows = Cache.shadows[eid];
  if (!shadows?.length) return reach;
  // Strokes may throw shadows, too.
  const edge = reach;
  const view = measuredZoom(world);
  for (const shadow of shadows) {
    const offset = Math.hypot(Computed.offsetX[shadow] ?? 0, Computed.offsetY[shadow] ?? 0);
    const spread = scale * Math.max(0, ShadowSpread[shadow] ?? 0);
    reach = Math.max(reach, edge + view * (offset + 2 * (Computed.blur[shadow] ?? 0)) + spread);
  }
  return reach;
}

/** How far blurs carry the colours of all that a layer holds. */
export function blurReach(world: EditorWorld, eid: number): number {
  const { Computed, Effect, Hidden } = world.components;
  let blur = Computed.blur[eid] ?? 0;
  for (const effect of adjustments.effectsWithAdjustments(world, eid)) {
    if (Effect.type[effect] !== EffectType.LAYER_BLUR || hasComponent(world, effect, Hidden)) continue;
    blur += FILTER_BLUR * Math.max(0, Computed.value[effect] ?? 0);
  }
  return blur > 0 ? 3 * measuredZoom(world) * blur : 0;
}

/** How far animations that still run may bring the letters of a text out of their places, in its own units. */
export function letterReach(world: EditorWorld, text: number): number {
  const { Computed, Deleted, Hidden, TextAnimator } = world.components;
  const letters = Computed.chars[text]?.length ?? 0;
  const side = Math.max(Computed.width[text] ?? 0, Computed.height[text] ?? 0);
  const reachOf = (settings: TextAnimatorSettings): number => {
    const channels = scaleChannelsToRepeats(world, text, resolveAnimatorChannels(settings));
    if (!channels) return 0;
    const { x, y, scale, tracking, blur } = channels;
    const way = Math.hypot(x, y) + (Math.abs(tracking) * letters) / 2;
    return OVERSHOOT * way + 3 * blur + (side * Math.max(1, scale)) / 2;
  };
  const preview = getAnimationPreviewState(world, text);
  let reach = preview ? reachOf(preview) : 0;
  for (const child of world.entities.children[text] ?? []) {
    if (!hasComponent(world, child, TextAnimator) || hasComponent(world, child, Deleted)) continue;
    if (hasComponent(world, child, Hidden) || getAnimationStrength(world, child) >= 1) continue;
    reach += reachOf(readTextAnimator(world, child));
  }
  return reach;
}
