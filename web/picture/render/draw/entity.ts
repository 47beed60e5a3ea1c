import { readMatrix } from "@document/transforms";
import { type EditorWorld, GeometryKind, hasComponent, PaintKind, perWorld } from "@document/world/core";
import {
  multiplyAffine,
  scaleAffine,
  transformedRectQuad,
  translationAffine,
} from "@document/world/geometry";
import { templates } from "@document/world/templates";
import { getCaptionDecoder } from "@picture/media/shown";
import {
  adjustments,
  BLEND_OPERATIONS,
  blendModeOf,
  buildLayerFilter,
  drawInnerShadows,
  measuredZoom,
  outlineOf,
  traceEntityOutline,
} from "@picture/paint";
import { drawPathVisualizerOverlays } from "@picture/shape";
import { layoutAndDrawText, layoutText } from "@picture/text";
import { drawnBounds, scaleOf } from "../extent";
import { isCulled } from "./culled";
import { frostBehind } from "./frost";
import { drawByPass, drawHooks, type LayerWindow } from "./hooks";
import { besidePart } from "./part";
import { pushLayerRegion } from "./regions";
import { drawShapeEntity } from "./shape";
import { siblingsInView } from "./siblings-in-view";
import { drawClipTransition, runningTransitions } from "./transition";

/**
 * Passes swap the world's context, camera and matrices around a drawing. So each function here reads them from
 * the world when it starts, and hands nothing of them to another layer's drawing.
 */

/** Sounds that lie on the canvas by themselves can always be seen. */
function showsWaveform(world: EditorWorld, eid: number): boolean {
  const { Cache, Hidden, Paint } = world.components;
  const fills = Cache.fills[eid] ?? [];
  return fills.some((fill) => Paint[fill] === PaintKind.WAVEFORM && !hasComponent(world, fill, Hidden));
}

/**
 * In a scene a sound shows its box only while it is selected, and adjustment layers, as large as their frame, show
 * none. Unseen, they would catch what is meant for the pictures below.
 */
export const hasUnseenBox = (world: EditorWorld, eid: number): boolean =>
  hasComponent(world, eid, world.components.AdjustmentLayer) ||
  (hasComponent(world, eid, world.components.Audio) && !showsWaveform(world, eid));

/** Whether a layer is drawn in this frame. Those that the pointer can reach get their region. */
function joinsFrame(world: EditorWorld, eid: number): boolean {
  const { Audio, Caption, Computed, Geometry, Hidden, Hovering, Interactive, IsMask, Selected } =
    world.components;
  if (Computed.visibility[eid] === 0) {
    // The tools outline a text that the playhead has left.
    const isText = hasComponent(world, eid, Geometry) && Geometry[eid] === GeometryKind.TEXT;
    if (isText && !hasComponent(world, eid, Caption)) {
      if (hasComponent(world, eid, Selected) || hasComponent(world, eid, Hovering)) layoutText(world, eid);
    }
    return false;
  }
  if (isCulled(world, eid) || drawHooks.isExcluded(world, eid)) return false;
  const isSelectedSound = () => hasComponent(world, eid, Audio) && hasComponent(world, eid, Selected);
  if (hasComponent(world, eid, Interactive) && (!hasUnseenBox(world, eid) || isSelectedSound()))
    pushLayerRegion(world, eid);
  // Films, stills and thumbnails are of what is seen.
  if (hasComponent(world, eid, Audio) && world.mode !== "realtime") return false;
  if (hasComponent(world, eid, Hidden) || templates.isDrawnByTemplate(world, eid)) return false;
  return !hasComponent(world, eid, IsMask) || drawHooks.isDrawingAsMask(eid);
}

/** Draws one layer with all it holds. The context must be in the space of the layer's parent. */
export function drawEntity(world: EditorWorld, eid: number): void {
  if (joinsFrame(world, eid)) drawJoined(world, eid);
}

function drawJoined(world: EditorWorld, eid: number): void {
  if (drawByPass(world, eid, drawEntity)) return;

  const ctx = world.ctx!;
  drawHooks.flushCompositeBatch(ctx);
  const { Computed, LocalTransform } = world.components;
  const { a, b, c, d, e, f } = LocalTransform;
  const window = drawHooks.layerWindow(world, eid);
  ctx.save();
  try {
    if (window) comeThroughWindow(world, eid, window);
    ctx.transform(a[eid] ?? 1, b[eid] ?? 0, c[eid] ?? 0, d[eid] ?? 1, e[eid] ?? 0, f[eid] ?? 0);
    clipToMasks(world, eid);
    const opacity = (Computed.opacity[eid] ?? 1) * adjustments.opacityOf(world, eid);
    if (opacity !== 1) ctx.globalAlpha *= opacity;
    const blendMode = blendModeOf(world, eid);
    if (blendMode) ctx.globalCompositeOperation = BLEND_OPERATIONS[blendMode];
    const filter = buildLayerFilter(world, eid, measuredZoom(world));
    if (filter) ctx.filter = filter;

    frostBehind(world, eid, drawContent);
    drawContent(world, eid);
  } finally {
    ctx.restore();
  }
}

/** All that a layer shows, in its own space. */
function drawContent(world: EditorWorld, eid: number): void {
  drawOwnContent(world, eid);
  drawChildren(world, eid);
}

/**
 * Clips to the place that a layer comes to, before it is there. What reaches beyond its box belongs to it, such as shadows and
 * the layers in it, and has to come from so much further away.
 */
function comeThroughWindow(world: EditorWorld, eid: number, { x, y, wayX, wayY }: LayerWindow): void {
  const ctx = world.ctx!;
  const place = readMatrix(world.components.LocalTransform, eid);
  // Shadows and blurs are as wide in any layer.
  const scale = scaleOf(multiplyAffine(ctx.getTransform(), place));
  const drawn = scale > 0 ? drawnBounds(world, eid, scaleAffine(scale, scale), "before effects") : null;
  if (!drawn) return;
  const unit = multiplyAffine(place, scaleAffine(1 / scale, 1 / scale));
  const corner = multiplyAffine(unit, translationAffine(drawn.minX, drawn.minY));
  const corners = transformedRectQuad(corner, drawn.maxX - drawn.minX, drawn.maxY - drawn.minY);
  ctx.beginPath();
  for (const at of corners) ctx.lineTo(at.x - x, at.y - y);
  ctx.clip();
  const further = (away: number, way: number, places: number[]) => {
    const size = Math.max(...places) - Math.min(...places);
    return way > 0 ? away * Math.max(0, size / way - 1) : 0;
  };
  ctx.translate(
    further(
      x,
      wayX,
      corners.map((at) => at.x),
    ),
    further(
      y,
      wayY,
      corners.map((at) => at.y),
    ),
  );
}

const isShape = (world: EditorWorld, eid: number) => {
  const { Geometry } = world.components;
  return hasComponent(world, eid, Geometry) && Geometry[eid] !== GeometryKind.TEXT;
};

/** Shape masks are plain clips; all others need a pass that composites pictures. */
function clipToMasks(world: EditorWorld, eid: number): void {
  const { Cache, Computed, Hidden, LocalTransform, MaskMode } = world.components;
  const masks = Cache.masks[eid];
  if (!masks?.length) return;
  const ctx = world.ctx!;
  const { a, b, c, d, e, f } = LocalTransform;
  for (const mask of masks) {
    if (Computed.visibility[mask] === 0 || MaskMode[mask] === 1 || hasComponent(world, mask, Hidden))
      continue;
    const outline = isShape(world, mask) ? outlineOf(world, mask) : null;
    if (!outline) continue;
    // A traced path stays where it is when the transformation goes back.
    ctx.save();
    ctx.transform(a[mask], b[mask], c[mask], d[mask], e[mask], f[mask]);
    traceEntityOutline(world, mask);
    ctx.restore();
    ctx.clip(outline.rule);
  }
}

function drawOwnContent(world: EditorWorld, eid: number): void {
  const { Caption, Geometry } = world.components;
  const isCaption = hasComponent(world, eid, Caption);
  if (!isCaption && !hasComponent(world, eid, Geometry)) return;
  const ctx = world.ctx!;
  const alpha = ctx.globalAlpha;
  const contentAlpha = drawHooks.contentAlpha(world, eid);
  if (contentAlpha !== 1) ctx.globalAlpha = alpha * contentAlpha;
  if (isCaption) {
    getCaptionDecoder(world, eid)?.draw(world, eid);
  } else if (Geometry[eid] === GeometryKind.TEXT) {
    drawHooks.drawTextSelection(world, eid);
    layoutAndDrawText(world, eid);
    ctx.globalAlpha = alpha;
    drawPathVisualizerOverlays(world, eid, ctx);
  } else {
    drawShapeEntity(world, eid);
    ctx.globalAlpha = alpha;
    drawPathVisualizerOverlays(world, eid, ctx);
  }
  ctx.globalAlpha = alpha;
}

/** Clips to the layer's shape, when it has one. Between `save` and `restore`. */
function clipToContainer(world: EditorWorld, eid: number): void {
  const outline = isShape(world, eid) ? outlineOf(world, eid) : null;
  if (outline) world.ctx!.clip(outline.path, outline.rule);
}

function drawChildren(world: EditorWorld, eid: number): void {
  const { Cache, ClipsContent } = world.components;
  const children = Cache.children[eid];
  if (!children?.length) return;
  const ctx = world.ctx!;
  const clips = hasComponent(world, eid, ClipsContent);
  if (clips) {
    ctx.save();
    clipToContainer(world, eid);
  }
  try {
    const sorted = drawHooks.beginDepthSortedGroup(world, eid);
    try {
      const transitions = runningTransitions(world, eid, children);
      // The second clip comes with the first, also where it lies below it.
      const drawn = transitions && new Set([...transitions.values()].map(({ next }) => next));
      drawSiblings(world, siblingsInView(world, eid, children), (_world, child) => {
        if (drawn?.has(child)) return true;
        const transition = transitions?.get(child);
        if (!transition) return false;
        drawHooks.flushCompositeBatch();
        drawClipTransition(world, eid, child, transition, drawEntity);
        return true;
      });
    } finally {
      if (sorted) drawHooks.endDepthSortedGroup();
    }
    drawHooks.flushCompositeBatch(ctx);
    if (isShape(world, eid)) drawInnerShadows(world, eid);
  } finally {
    if (clips) ctx.restore();
  }
}

/**
 * Draws layers that share a parent, the first one lowest. `drawOtherwise` may take a layer over. One that
 * throws is left out and the others are drawn, but only on screen: a film must not lose a layer in silence.
 */
export function drawSiblings(
  world: EditorWorld,
  eids: readonly number[],
  drawOtherwise?: (world: EditorWorld, eid: number) => boolean,
): void {
  const isBeside = besidePart(world, eids);
  for (const eid of eids) {
    try {
      if (drawOtherwise?.(world, eid) || !joinsFrame(world, eid) || isBeside?.(eid)) continue;
      drawJoined(world, eid);
    } catch (error) {
      // Its media and effects may still be on their way.
      if (world.isTrial) continue;
      if (world.mode !== "realtime") throw error;
      reportOnce(world, eid, error);
    }
  }
}

const reported = perWorld(() => new Set<string>());

function reportOnce(world: EditorWorld, eid: number, error: unknown): void {
  const known = reported(world);
  const fault = `${eid} ${error}`;
  if (known.has(fault)) return;
  known.add(fault);
  console.error(`[velk] layer ${eid} could not be drawn and was left out`, error);
}
