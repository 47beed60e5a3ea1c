/*
 * Paints a shape's own content from the bottom up on the world's context: blurred backdrop, drop
 * shadows, fills, inner shadows, pulse and strokes. Each step covers the ones before it, so their
 * order decides the look.
 */
import { createCubicBezierEasing } from "@document/world/animation";
import { type EditorWorld, hasComponent, notePictureChange } from "@document/world/core";
import {
  backdropBlurOf,
  captureBlurredBackdrop,
  drawDropShadows,
  drawFills,
  drawInnerShadows,
  drawStrokes,
  outlineOf,
  paintCapturedBackdrop,
  traceEntityOutline,
} from "@picture/paint";
import { isSeenElsewhere } from "./culled";

/** A shape's own content; its children come after it. */
export function drawShapeEntity(world: EditorWorld, eid: number): void {
  const { Cache, Generating } = world.components;
  const ctx = world.ctx!;
  const blur = Cache.effects[eid]?.length ? backdropBlurOf(world, eid) : 0;
  if (blur > 0) {
    const { Computed } = world.components;
    // Taken before the drop shadows are drawn, or they would be blurred into the backdrop.
    const backdrop = captureBlurredBackdrop(ctx, Computed.width[eid] ?? 0, Computed.height[eid] ?? 0, blur);
    drawDropShadows(world, eid);
    if (backdrop) {
      traceEntityOutline(world, eid);
      paintCapturedBackdrop(ctx, backdrop, outlineOf(world, eid)?.rule);
    }
  } else {
    drawDropShadows(world, eid);
  }
  drawFills(world, eid);
  // With children, `drawChildren` draws these after them, or the children would cover them.
  if (!Cache.children[eid]?.length) drawInnerShadows(world, eid);
  // The picture of a project is seen long after that.
  if (hasComponent(world, eid, Generating) && !isSeenElsewhere(world)) drawGeneratingPulse(world, eid);
  drawStrokes(world, eid);
}

const PULSE_REST_MS = 200;
const PULSE_RISE_MS = 600;
const pulseEasing = createCubicBezierEasing(0.52, 0.18, 0.56, 0.88);

/** While a layer's picture is still being made, its shape brightens and darkens slowly. */
function drawGeneratingPulse(world: EditorWorld, eid: number): void {
  const outline = outlineOf(world, eid);
  if (!outline) return;
  notePictureChange();
  const ctx = world.ctx!;
  // A round lasts 200 + 2 * 600 = 1400 ms; below zero is the rest, where the light stays 0.
  const elapsed = (world.timestamp.now % (PULSE_REST_MS + 2 * PULSE_RISE_MS)) - PULSE_REST_MS;
  let light = 0;
  if (elapsed >= 0) {
    const eased = pulseEasing((elapsed % PULSE_RISE_MS) / PULSE_RISE_MS);
    // The way back mirrors the rise: an `elapsed` of 900 gives 1 minus the easing at 0.5.
    light = elapsed < PULSE_RISE_MS ? eased : 1 - eased;
  }
  // Runs from 28 at rest to 41 at the brightest.
  const grey = Math.round(28 + 13 * light);
  ctx.fillStyle = `rgb(${grey}, ${grey}, ${grey})`;
  ctx.fill(outline.path, outline.rule);
}
