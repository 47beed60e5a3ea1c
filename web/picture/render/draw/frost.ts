import { type EditorWorld, entitySubtree, GeometryKind, hasComponent } from "@document/world/core";
import { createScratches } from "@ground/page/scratch";
import { backdropBlurOf, canvasScaleOf, captureBlurredBackdrop } from "@picture/paint";
import { drawnBounds } from "../extent";
import type { DrawEntity } from "./hooks";

const scratchCanvas = createScratches();
/** How often a picture is drawn over itself until its half-clear parts cover, too. */
const COVERING = 6;
let isAtWork = false;

/** Shadows are no part of what a layer covers. Until the returned function is called, the layer and all in it have none. */
function withoutShadows(world: EditorWorld, layer: number): () => void {
  const { shadows, textRanges } = world.components.Cache;
  const owners = entitySubtree(world, layer).flatMap((eid) => [eid, ...(textRanges[eid] ?? [])]);
  const before = owners.filter((eid) => shadows[eid]?.length).map((eid) => [eid, shadows[eid]] as const);
  for (const [eid] of before) shadows[eid] = [];
  return () => {
    for (const [eid, own] of before) shadows[eid] = own;
  };
}

/**
 * Frosts what lies behind a text or a group, as far as its letters and layers cover it; shapes do so by their outline.
 * The context is in the layer's own space. `draw` draws what the layer shows on the world's context.
 */
export function frostBehind(world: EditorWorld, eid: number, draw: DrawEntity): void {
  const { Cache, Geometry } = world.components;
  if (isAtWork || !Cache.effects[eid]?.length) return;
  if (hasComponent(world, eid, Geometry) && Geometry[eid] !== GeometryKind.TEXT) return;
  const radius = backdropBlurOf(world, eid);
  const ctx = world.ctx!;
  const space = ctx.getTransform();
  const bounds = radius > 0 ? drawnBounds(world, eid, space, "before effects") : null;
  if (!bounds) return;
  const { width, height } = ctx.canvas;
  const left = Math.max(0, Math.floor(bounds.minX));
  const top = Math.max(0, Math.floor(bounds.minY));
  const across = Math.min(width, Math.ceil(bounds.maxX)) - left;
  const down = Math.min(height, Math.ceil(bounds.maxY)) - top;
  const cover = across > 0 && down > 0 ? scratchCanvas(0, width, height) : null;
  if (!cover) return;

  const { hitRegions } = world;
  const putBack = withoutShadows(world, eid);
  isAtWork = true;
  try {
    cover.setTransform(space);
    Object.assign(world, { ctx: cover, hitRegions: [] });
    draw(world, eid);
  } finally {
    isAtWork = false;
    putBack();
    Object.assign(world, { ctx, hitRegions });
  }
  cover.resetTransform();
  cover.globalAlpha = 1;
  cover.globalCompositeOperation = "source-over";
  cover.filter = "none";
  const copy = () => cover.drawImage(cover.canvas, left, top, across, down, left, top, across, down);
  for (let times = 0; times < COVERING; times++) copy();

  ctx.save();
  const scale = canvasScaleOf(ctx);
  ctx.setTransform(1, 0, 0, 1, left, top);
  const backdrop = captureBlurredBackdrop(ctx, across, down, radius * scale);
  ctx.resetTransform();
  ctx.filter = "none";
  if (backdrop) {
    // It replaces what it was taken from instead of lying over it.
    ctx.globalCompositeOperation = "destination-out";
    ctx.drawImage(cover.canvas, left, top, across, down, left, top, across, down);
    cover.globalCompositeOperation = "source-in";
    cover.drawImage(backdrop.canvas, backdrop.x, backdrop.y);
    ctx.globalCompositeOperation = "lighter";
    ctx.drawImage(cover.canvas, left, top, across, down, left, top, across, down);
  }
  ctx.restore();
}
