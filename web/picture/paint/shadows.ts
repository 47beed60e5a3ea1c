/*
 * Paints a layer's drop shadows and inner shadows onto the canvas in world.ctx, in the order of
 * the layer's shadow list. Each drop shadow takes one of three ways: from the silhouette of fills
 * and strokes when no visible fill covers the shape, from an outline grown by the spread, or from
 * the context's own shadow settings on a plain fill. Inner shadows share the same colour, blur and
 * offset conversion but are drawn clipped. Hidden shadows are skipped by both.
 */
import { type EditorWorld, hasComponent, PaintKind } from "@document/world/core";
import { type CanvasShadow, drawClippedShadow, drawOffsetShadow } from "./offset-shadow";
import { outlineOf, traceOutlineInset } from "./outline";
import { drawSilhouetteShadow, isFilledWhole } from "./silhouette-shadow";
import {
  canvasScaleOf,
  colorStyle,
  type DrawContext,
  measuredZoom,
  shadowBlurToCanvas,
  shadowOffset,
} from "./style";

const spreadOf = (world: EditorWorld, shadow: number): number => {
  const { ShadowSpread } = world.components;
  const spread = hasComponent(world, shadow, ShadowSpread) ? ShadowSpread[shadow] : 0;
  return Number.isFinite(spread) ? spread : 0;
};

/**
 * Canvas shadow blur and offsets ignore the context's transform, so the caller's scale has to be
 * worked in here.
 */
function canvasShadowOf(world: EditorWorld, shadow: number, scale: number): CanvasShadow {
  const { Computed } = world.components;
  const offset = shadowOffset(world, Computed.offsetX[shadow] ?? 0, Computed.offsetY[shadow] ?? 0, scale);
  return {
    color: colorStyle(Computed.color[shadow]),
    blur: shadowBlurToCanvas(Computed.blur[shadow] ?? 0) * scale,
    ox: offset.x,
    oy: offset.y,
  };
}

/** A template's drawing surface with no other visible fill: its shadow must not be filled in beneath it. */
function showsOnlySurfaces(world: EditorWorld, eid: number): boolean {
  const { Cache, Deleted, Hidden, MountScript, Paint } = world.components;
  if (!hasComponent(world, eid, MountScript)) return false;
  // A layer with no fills at all also counts as showing only surfaces, provided it has a
  // MountScript.
  for (const fill of Cache.fills[eid] ?? []) {
    if (Paint[fill] === PaintKind.SURFACE) continue;
    if (!hasComponent(world, fill, Hidden) && !hasComponent(world, fill, Deleted)) return false;
  }
  return true;
}

/** Draws the drop shadows of a shape. They follow the camera's zoom, not the shape's own scale. */
export function drawDropShadows(world: EditorWorld, eid: number): void {
  const { Cache, Computed, Hidden, InnerShadow } = world.components;
  const shadows = Cache.shadows[eid];
  const outline = shadows?.length ? outlineOf(world, eid) : null;
  if (!outline) return;
  const ctx = world.ctx!;
  const scale = measuredZoom(world);
  const width = Computed.width[eid] ?? 0;
  const height = Computed.height[eid] ?? 0;
  const surfaceOnly = showsOnlySurfaces(world, eid);
  const isWhole = isFilledWhole(world, eid);
  ctx.save();
  const alpha = ctx.globalAlpha;
  for (const shadow of shadows) {
    if (hasComponent(world, shadow, Hidden) || hasComponent(world, shadow, InnerShadow)) continue;
    const thrown = canvasShadowOf(world, shadow, scale);
    const spread = spreadOf(world, shadow);
    // Taken from the alpha saved before the loop, so one shadow's opacity doesn't carry over to
    // the next.
    ctx.globalAlpha = alpha * (Computed.opacity[shadow] ?? 1);
    // The spread has no effect on this way of drawing.
    if (!isWhole) {
      drawSilhouetteShadow(world, eid, thrown);
      continue;
    }
    if (spread !== 0 || surfaceOnly) {
      // A negative inset grows the outline: with a spread of 4, a 100 by 50 layer gets a box of
      // 108 by 58.
      const trace = (target: DrawContext) => traceOutlineInset(target, world, eid, -spread);
      const box = { w: width + 2 * spread, h: height + 2 * spread };
      drawOffsetShadow(ctx, trace, box, thrown, outline.rule);
      continue;
    }
    ctx.shadowColor = thrown.color;
    ctx.shadowBlur = thrown.blur;
    ctx.shadowOffsetX = thrown.ox;
    ctx.shadowOffsetY = thrown.oy;
    // This paints the shape itself in the shadow's colour too, which is why layers showing only
    // surfaces take the branch above.
    ctx.fillStyle = thrown.color;
    ctx.fill(outline.path, outline.rule);
    // Otherwise the next shadow in the loop would start with this one's settings still active.
    ctx.shadowColor = "transparent";
  }
  ctx.restore();
}

/** Draws the inner shadows over what the shape holds so far; true when there was one. */
export function drawInnerShadows(world: EditorWorld, eid: number): boolean {
  const { Cache, Computed, Hidden, InnerShadow } = world.components;
  const shadows = Cache.shadows[eid];
  if (!shadows?.length) return false;
  const ctx = world.ctx!;
  let drawn = false;
  for (const shadow of shadows) {
    if (!hasComponent(world, shadow, InnerShadow) || hasComponent(world, shadow, Hidden)) continue;
    const spread = spreadOf(world, shadow);
    const alpha = ctx.globalAlpha;
    ctx.globalAlpha = alpha * (Computed.opacity[shadow] ?? 1);
    drawClippedShadow(
      ctx,
      (target) => traceOutlineInset(target, world, eid, 0),
      (target) => traceOutlineInset(target, world, eid, spread),
      { x: 0, y: 0, w: Computed.width[eid] ?? 0, h: Computed.height[eid] ?? 0 },
      canvasShadowOf(world, shadow, canvasScaleOf(ctx)),
      outlineOf(world, eid)?.rule,
    );
    // Put back by hand, as nothing is saved here and the next round reads the alpha afresh.
    ctx.globalAlpha = alpha;
    drawn = true;
  }
  return drawn;
}
