import { velkPerfEnabled, velkPerfNested, velkPerfNestedMs } from "@document/loop";
import { type EditorWorld, hasComponent, PaintKind } from "@document/world/core";
import type { SurfaceSound } from "@picture/media/shown";
import { noteBoundDrawing } from "./bound";
import {
  buildAngularGradient,
  buildLinearGradient,
  buildRadialGradient,
  gradientPlacement,
} from "./gradient";
import { drawPictureFill } from "./media-fill";
import { type Outline, outlineOf, traceEntityOutline } from "./outline";
import { drawShaderFill, isConsumedByNextShader } from "./shader-fill";
import { BLEND_OPERATIONS, colorStyle, type DrawContext } from "./style";
import { drawWaveformFill } from "./waveform-fill";

/** What stands in a component `HtmlHost` or `SurfaceHost`. */
export interface PaintHost {
  draw(ctx: DrawContext, width: number, height: number): void;
  /** It will be shown soon. Called in each frame until then. */
  loadAhead?(): void;
  /** Brings its media to the layer's time. Offline renderers wait for what it answers. */
  seek?(): Promise<unknown> | null;
  /** Whether all of its media are there to be drawn, but for those that never come. */
  hasPictures?(): boolean;
  /** The film that is heard with it. */
  sound?(): SurfaceSound | null;
  /** Closes its media until it is shown again. */
  release?(): void;
  /** It may reach beyond its layer. */
  readonly isOverlay?: boolean;
  /** Nothing stored tells how to make another: copies of the layer show this very one. */
  readonly isOnlyOne?: boolean;
}

/** The blend mode of a layer or paint; 0 keeps the operation it is drawn under. */
export function blendModeOf(world: EditorWorld, eid: number): number {
  const { Appearance } = world.components;
  const mode = Appearance.blendMode[eid];
  return mode && hasComponent(world, eid, Appearance) ? mode : 0;
}

/** Draws the layer's fills, the first one lowest. */
export function drawFills(world: EditorWorld, eid: number): void {
  const { Cache, Computed, Hidden, PictureOff } = world.components;
  const fills = Cache.fills[eid];
  if (!fills?.length || hasComponent(world, eid, PictureOff)) return;
  const outline = outlineOf(world, eid);
  if (!outline) return;
  for (let i = 0; i < fills.length; i++) {
    const fill = fills[i];
    if (hasComponent(world, fill, Hidden) || isConsumedByNextShader(world, eid, fills, i)) continue;
    const ctx = world.ctx!;
    const opacity = Computed.opacity[fill] ?? 1;
    const blendMode = blendModeOf(world, fill);
    if (opacity === 1 && blendMode === 0) {
      drawFill(world, ctx, eid, fills, i, outline);
      continue;
    }
    const alpha = ctx.globalAlpha;
    const operation = ctx.globalCompositeOperation;
    ctx.globalAlpha = alpha * opacity;
    if (blendMode) ctx.globalCompositeOperation = BLEND_OPERATIONS[blendMode];
    drawFill(world, ctx, eid, fills, i, outline);
    ctx.globalAlpha = alpha;
    ctx.globalCompositeOperation = operation;
  }
}

function drawFill(
  world: EditorWorld,
  ctx: DrawContext,
  eid: number,
  fills: readonly number[],
  index: number,
  outline: Outline,
): void {
  const { Computed, HtmlHost, Paint, SurfaceHost } = world.components;
  const fill = fills[index];
  const width = Computed.width[eid] ?? 0;
  const height = Computed.height[eid] ?? 0;
  switch (Paint[fill]) {
    case PaintKind.SOLID:
      ctx.fillStyle = colorStyle(Computed.color[fill]);
      ctx.fill(outline.path, outline.rule);
      return;
    case PaintKind.LINEAR_GRADIENT:
      ctx.fillStyle = buildLinearGradient(world, fill, ctx, width, height);
      ctx.fill(outline.path, outline.rule);
      return;
    case PaintKind.RADIAL_GRADIENT:
      ctx.fillStyle = buildRadialGradient(world, fill, ctx, width, height);
      ctx.fill(outline.path, outline.rule);
      return;
    case PaintKind.ANGULAR_GRADIENT: {
      // The traced path keeps its place when the space changes; the gradient is squeezed with the space.
      const { a, b, c, d, e, f } = gradientPlacement(world, fill, width, height);
      traceEntityOutline(world, eid);
      ctx.save();
      ctx.transform(a, b, c, d, e, f);
      ctx.fillStyle = buildAngularGradient(world, fill, ctx);
      ctx.fill(outline.rule);
      ctx.restore();
      return;
    }
    case PaintKind.IMAGE:
    case PaintKind.VIDEO:
    case PaintKind.SEQUENCE:
      drawPictureFill(world, ctx, eid, fill, outline);
      return;
    case PaintKind.HTML:
    case PaintKind.SURFACE: {
      const hosts = Paint[fill] === PaintKind.HTML ? HtmlHost : SurfaceHost;
      noteBoundDrawing();
      const host = hasComponent(world, fill, hosts) ? (hosts[fill] as PaintHost | undefined) : undefined;
      const edge = host?.isOverlay ? null : outline;
      if (host) drawInside(ctx, edge, () => drawTimed(() => host.draw(ctx, width, height)));
      return;
    }
    case PaintKind.WAVEFORM:
      drawWaveformFill(world, ctx, fill, outline, width, height);
      return;
    case PaintKind.SHADER:
      noteBoundDrawing();
      drawShaderFill(world, ctx, eid, fills, index, outline);
  }
}

/** Tells the performance display what templates take of the drawing. They may show each other. */
function drawTimed(draw: () => void): void {
  if (!velkPerfEnabled()) {
    draw();
    return;
  }
  const start = performance.now();
  const nested = velkPerfNestedMs();
  draw();
  velkPerfNested("templates", performance.now() - start - (velkPerfNestedMs() - nested));
}

/** Runs a drawing that must not change the context, nor leave the outline if there is one. */
function drawInside(ctx: DrawContext, outline: Outline | null, draw: () => void): void {
  ctx.save();
  try {
    if (outline) ctx.clip(outline.path, outline.rule);
    draw();
  } finally {
    ctx.restore();
  }
}
