/*
 * Draws the plain outlines of the display: snap lines, edges of scenes without a ground of their
 * own, hovered entities, targets of selected adjustment layers, and the marquee. Each function
 * reads the world, builds paths in device pixels and converts its line widths with roundPixels. No
 * pointer regions are added here. Alpha, dashes and colours are left changed on the context, so
 * the caller has to save and restore around each call, as runHudPasses does for its passes.
 */
import { marqueeQuad } from "@canvas/gestures";
import { isFocusedScene } from "@canvas/scene-focus";
import { isExcludedFromCanvas } from "@canvas/snap";
import { entityScreenQuad } from "@document/camera";
import {
  anyOf,
  ChildOf,
  type EditorWorld,
  entityExists,
  GeometryKind,
  hasComponent,
  noneOf,
  queryEntities,
} from "@document/world/core";
import { hasUnseenBox } from "@picture/render/draw";
import { paintsItsGround } from "./covered";
import { contrastingOutlineColor } from "./label-colour";
import type { HudFrame } from "./passes";
import { ACCENT, addQuad, FOCUS_COLOUR, roundPixels, SNAP_COLOUR } from "./style";

export function drawSnapLines({ world, context, resolution }: HudFrame): void {
  // Snap lines stay hidden while the "mod" key is held.
  if (world.snapLines.length === 0 || world.keys.has("mod")) return;
  const arm = roundPixels(3, resolution);
  context.beginPath();
  for (const { from, to } of world.snapLines) {
    context.moveTo(from.x, from.y);
    context.lineTo(to.x, to.y);
    // Both ends get a diagonal cross. At resolution 2 an arm reaches 6 device pixels each way, so
    // the cross is 12 across.
    for (const end of [from, to]) {
      context.moveTo(end.x - arm, end.y - arm);
      context.lineTo(end.x + arm, end.y + arm);
      context.moveTo(end.x + arm, end.y - arm);
      context.lineTo(end.x - arm, end.y + arm);
    }
  }
  context.strokeStyle = SNAP_COLOUR;
  context.lineWidth = roundPixels(1, resolution);
  context.stroke();
}

/** A scene that paints nothing itself would be lost on the canvas. */
export function drawSceneEdges({ world, context, resolution }: HudFrame): void {
  const { Scene, Culled, Deleted, Hidden } = world.components;
  const scenes = queryEntities(world, [Scene, noneOf(Culled, Deleted, Hidden, ChildOf("*"))]);
  context.beginPath();
  for (const scene of scenes)
    if (!paintsItsGround(world, scene)) addQuad(context, entityScreenQuad(world, scene));
  context.strokeStyle = contrastingOutlineColor(world.background, false);
  // All edges are in one path and stroked once, so where two scenes' edges cross the translucent
  // colour isn't laid on twice.
  context.globalAlpha = 0.4;
  context.lineWidth = roundPixels(1, resolution);
  context.stroke();
}

export function drawHoverOutlines({ world, context, resolution }: HudFrame): void {
  const { Hovering, Geometry, Group, Sequential, Culled, Deleted } = world.components;
  const hovered = queryEntities(world, [
    Hovering,
    anyOf(Geometry, Group),
    noneOf(Sequential, Culled, Deleted),
  ]);
  for (const eid of hovered) {
    // The lines of a text are underlined instead.
    if (hasComponent(world, eid, Geometry) && Geometry[eid] === GeometryKind.TEXT) continue;
    if (isExcludedFromCanvas(world, eid)) continue;
    const focused = isFocusedScene(world, eid);
    // Each entity needs a path of its own, because colour and line width depend on whether it is
    // the focused scene.
    context.beginPath();
    addQuad(context, entityScreenQuad(world, eid));
    context.strokeStyle = focused ? FOCUS_COLOUR : ACCENT;
    context.lineWidth = roundPixels(focused ? 1 : 2, resolution);
    context.stroke();
  }
}

/**
 * The set keeps a target shared by several selected layers from being outlined twice. A layer that
 * lists itself is not taken as its own target.
 */
function getAdjustTargets(world: EditorWorld): Set<number> {
  const { Selected, AdjustmentLayer, AdjustTargets, Deleted } = world.components;
  const targets = new Set<number>();
  for (const layer of queryEntities(world, [Selected, AdjustmentLayer, noneOf(Deleted)]))
    for (const target of AdjustTargets.eids[layer] ?? []) if (target !== layer) targets.add(target);
  return targets;
}

export function drawAdjustmentTargets({ world, context, resolution }: HudFrame): void {
  if (world.hudMode !== "idle") return;
  const { Computed, Culled, Deleted, Geometry, Group } = world.components;
  context.beginPath();
  let any = false;
  for (const eid of getAdjustTargets(world)) {
    // The list of targets may name entities that are gone, so existence is checked before their
    // components are read.
    if (!entityExists(world, eid) || hasComponent(world, eid, Deleted) || hasComponent(world, eid, Culled))
      continue;
    if (!hasComponent(world, eid, Geometry) && !hasComponent(world, eid, Group)) continue;
    if (Computed.visibility[eid] === 0 || hasUnseenBox(world, eid)) continue;
    addQuad(context, entityScreenQuad(world, eid));
    any = true;
  }
  if (!any) return;
  // Lengths are rounded to whole device pixels: at resolution 1 the dashes are 4 on and 3 off with
  // a line of 2, at resolution 2 they are 8 and 6 with a line of 3.
  context.setLineDash([roundPixels(4, resolution), roundPixels(3, resolution)]);
  context.strokeStyle = ACCENT;
  context.lineWidth = roundPixels(1.5, resolution);
  context.stroke();
}

export function drawMarquee({ world, context, resolution }: HudFrame): void {
  if (world.hudMode !== "marquee") return;
  context.beginPath();
  addQuad(context, marqueeQuad(world));
  context.fillStyle = ACCENT;
  context.globalAlpha = 0.15;
  context.fill();
  // Only the filling is translucent; without this reset the border would be drawn at 0.15 as well.
  context.globalAlpha = 1;
  context.strokeStyle = ACCENT;
  context.lineWidth = roundPixels(1, resolution);
  context.stroke();
}
