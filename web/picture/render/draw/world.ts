import { anyOf, ChildOf, type EditorWorld, hasComponent, noneOf, queryEntities } from "@document/world/core";
import type { Bounds } from "@document/world/geometry";
import { colorStyle } from "@picture/paint";
import { isSeenElsewhere } from "./culled";
import { drawEntity, drawSiblings } from "./entity";
import { drawHooks } from "./hooks";
import { createOutOfViewTest } from "./out-of-view";
import { drawOnlyPart } from "./part";
import { pushCanvasRegion } from "./regions";
import { noteTraces } from "./traces";

/** What isn't drawn of a part of the canvas, as it is known. */
export interface KnownPart {
  /** For layers on the canvas itself that look as before and needn't be drawn. */
  isLeftOut(eid: number): boolean;
  /** Draws what lies below all others, in pixels of the canvas. */
  drawBelow?(): void;
}

/** Draws the frame anew within a part of the canvas, in whole pixels. It leaves the regions of the whole frame. */
export function renderPart(world: EditorWorld, part: Bounds, known?: KnownPart): void {
  const end = drawOnlyPart(world.ctx!, part);
  try {
    renderWorld(world, true, known);
  } finally {
    end();
  }
}

/**
 * Draws the whole frame on the world's context and leaves the regions that the next pointer events go to. Without its
 * ground the canvas shows what lies behind it.
 */
export function renderWorld(world: EditorWorld, hasGround = true, known?: KnownPart): void {
  const { ctx, camera, resolution } = world;
  if (!ctx) return;
  const { width, height } = ctx.canvas;
  ctx.setTransform(1, 0, 0, 1, 0, 0);
  if (world.mode === "realtime" && hasGround) {
    ctx.fillStyle = colorStyle(world.background);
    ctx.fillRect(0, 0, width, height);
  } else ctx.clearRect(0, 0, width, height);
  known?.drawBelow?.();
  if (world.mode === "realtime") pushCanvasRegion(world, width, height);
  ctx.setTransform(
    camera.a * resolution,
    camera.b * resolution,
    camera.c * resolution,
    camera.d * resolution,
    camera.e * resolution,
    camera.f * resolution,
  );
  const all = topLevelLayers(world);
  // The person's view has its marks for what lies outside; another one has to look.
  const isOutOfView = isSeenElsewhere(world) ? createOutOfViewTest(world, all) : null;
  const layers = isOutOfView ? all.filter((eid) => !isOutOfView(eid)) : all;
  const traces = world.ctx?.canvas === world.canvas ? noteTraces(world, known?.isLeftOut) : null;
  drawSiblings(world, layers, traces?.next);
  traces?.end();
  drawHooks.flushCompositeBatch();
  if (world.mode === "realtime" && world.hudMode === "moving") drawLiftedLayer(world);
}

const topLevelOrders = new WeakMap<EditorWorld, { found: readonly number[]; ordered: readonly number[] }>();

/** The layers on the canvas itself, the rearmost first. One that was never given a place stands in front. */
function topLevelLayers(world: EditorWorld): readonly number[] {
  const { Deleted, Geometry, Group, ItemIndex } = world.components;
  const found = queryEntities(world, [anyOf(Geometry, Group), noneOf(Deleted), noneOf(ChildOf("*"))]);
  const place = (eid: number) => (hasComponent(world, eid, ItemIndex) ? (ItemIndex[eid] ?? 0) : Infinity);
  const byPlace = (a: number, b: number) => {
    const first = place(a);
    const second = place(b);
    return first === second ? a - b : first - second;
  };
  // Places change without a notice, but rarely: looking is much cheaper than sorting.
  const known = topLevelOrders.get(world);
  if (known?.found === found && isInOrder(known.ordered, byPlace)) return known.ordered;
  const ordered = [...found].sort(byPlace);
  topLevelOrders.set(world, { found, ordered });
  return ordered;
}

function isInOrder(eids: readonly number[], compare: (a: number, b: number) => number): boolean {
  for (let i = 1; i < eids.length; i++) if (compare(eids[i - 1], eids[i]) > 0) return false;
  return true;
}

/** A layer that is carried out of its frame is drawn once more, over everything. */
function drawLiftedLayer(world: EditorWorld): void {
  const lifted = drawHooks.lifted(world);
  if (!lifted) return;
  const { Computed, Deleted, Hidden } = world.components;
  const { eid, parentMatrix: m, clip } = lifted;
  if (hasComponent(world, eid, Deleted) || hasComponent(world, eid, Hidden)) return;
  if (Computed.visibility[eid] === 0) return;
  const ctx = world.ctx!;
  const regions = world.hitRegions;
  ctx.save();
  try {
    if (clip && !hasComponent(world, clip.eid, Deleted)) {
      ctx.setTransform(1, 0, 0, 1, 0, 0);
      ctx.beginPath();
      for (const { x, y } of clip.quad) ctx.lineTo(x, y);
      ctx.clip();
    }
    ctx.setTransform(m.a, m.b, m.c, m.d, m.e, m.f);
    world.hitRegions = [];
    drawEntity(world, eid);
    drawHooks.flushCompositeBatch(ctx);
  } finally {
    world.hitRegions = regions;
    ctx.restore();
  }
}
