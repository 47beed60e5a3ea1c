/*
 * Draws the editing aids over the selected bento: a plus in each hole, an outline around picked
 * blocks, and handles with a size label for a single pick. On each pass it reads the bento anew
 * and finds the zone under the pointer once, so that the cursor and the highlighted hole agree.
 * During a drag it sets only the cursor. It draws nothing while the bento turns, plays or has live
 * parameters, or while the HUD is busy with something else.
 */
import { ACCENT, addQuad, type HudFrame, registerHudPass, roundPixels } from "@canvas/hud";
import { entityScreenQuad } from "@document/camera";
import { selectedLayers } from "@document/world/core";
import { type Quad, quadCentroid } from "@document/world/geometry";
import type { Box } from "@ground/basics";

import { hasLiveParams } from "@templates/programs";
import { isPlaying } from "../cards";
import { hoveredBento, isDraggingBlocks } from "./drag";
import { type BentoHitReport, bentoFrameState, onScreen } from "./seen";
import { pickedBlock, picksIn, type Zone, zoneAt } from "./zones";

/** Shows where blocks can be added, and the handles of the picked one. */

const CORNER_CURSORS = { nw: "nwse-resize", se: "nwse-resize", ne: "nesw-resize", sw: "nesw-resize" };
/**
 * Opposite corners share a cursor, as they are pulled along the same diagonal.
 */
const getBentoCursor = (zone: Zone | null) => {
  if (zone?.kind === "corner") return CORNER_CURSORS[zone.corner];
  return zone ? { block: "grab", hole: "pointer" }[zone.kind] : "default";
};

function drawHole({ context, resolution }: HudFrame, quad: Quad, isHovered: boolean): void {
  const { x, y } = quadCentroid(quad);
  // Half the length of the plus, since the lines run this far to both sides of the centre.
  const arm = roundPixels(isHovered ? 9 : 7, resolution);
  context.lineCap = "round";
  context.beginPath();
  for (const [dx, dy] of [
    [arm, 0],
    [0, arm],
  ]) {
    context.moveTo(x - dx, y - dy);
    context.lineTo(x + dx, y + dy);
  }
  context.lineWidth = roundPixels(2, resolution);
  context.strokeStyle = isHovered ? ACCENT : "rgba(255, 255, 255, 0.55)";
  context.stroke();
  if (!isHovered) return;
  context.beginPath();
  addQuad(context, quad);
  const dash = roundPixels(4, resolution);
  context.setLineDash([dash, dash]);
  context.lineWidth = roundPixels(1, resolution);
  context.stroke();
  // The dashes must be taken off again: all holes are drawn within one save and restore, so the
  // next plus would be dashed too.
  context.setLineDash([]);
}

const HANDLE_PX = 8;
/**
 * Keeps one decimal at most: 123.46 becomes 123.5, and 120 stays 120.
 */
const tenths = (value: number) => Math.round(value * 10) / 10;

function drawHandles({ context, resolution }: HudFrame, quad: Quad, rect: Box): void {
  const side = roundPixels(HANDLE_PX, resolution);
  context.lineWidth = roundPixels(1, resolution);
  context.strokeStyle = ACCENT;
  context.fillStyle = "#ffffff";
  for (const { x, y } of quad) {
    context.beginPath();
    context.rect(Math.round(x - side / 2), Math.round(y - side / 2), side, side);
    context.fill();
    context.stroke();
  }
  // Corners run clockwise from the top left, so the third and fourth are the ends of the bottom
  // edge, where the label goes.
  const [, , right, left] = quad;
  context.font = "11px Inter, sans-serif";
  context.textAlign = "center";
  context.textBaseline = "middle";
  const text = `${tenths(rect.width)}×${tenths(rect.height)}`;
  // Measured before scaling, hence the factor in the next comparison. A text 52 wide gives 60, and
  // at resolution 2 the bottom edge must be longer than (60 + 24) × 2 = 168 for the label to stand
  // inside.
  const width = context.measureText(text).width + 8;
  // On a small block it would hide the picture, and stands below.
  const isRoomy = Math.hypot(right.x - left.x, right.y - left.y) > (width + 3 * HANDLE_PX) * resolution;
  context.translate((left.x + right.x) / 2, (left.y + right.y) / 2 + (isRoomy ? -14 : 14) * resolution);
  // From here on sizes are given without the resolution. The handles above use device pixels and
  // so have to be drawn before this.
  context.scale(resolution, resolution);
  context.fillStyle = ACCENT;
  context.beginPath();
  context.roundRect(-width / 2, -8, width, 16, 3);
  context.fill();
  context.fillStyle = "#ffffff";
  context.fillText(text, 0, 0.5);
}

function drawBentoOverlay(frame: HudFrame, bento: BentoHitReport, zone: Zone | null): void {
  const { world, context } = frame;
  // Only the holes are clipped to the bento. The clip is lifted before the outlines and handles,
  // which may reach over its edge.
  context.save();
  context.beginPath();
  addQuad(context, entityScreenQuad(world, bento.layer));
  context.clip();
  for (const { place, rect } of bento.holes)
    drawHole(frame, onScreen(world, bento, rect), zone?.kind === "hole" && zone.place === place);
  context.restore();
  context.strokeStyle = ACCENT;
  context.lineWidth = roundPixels(2, frame.resolution);
  const picks = picksIn(world, bento);
  context.beginPath();
  for (const { id, rect } of bento.blocks) {
    if (picks.includes(id)) addQuad(context, onScreen(world, bento, rect));
  }
  context.stroke();
  const picked = pickedBlock(world, bento);
  if (picked) drawHandles(frame, onScreen(world, bento, picked.rect), picked.rect);
}

registerHudPass("bentoGrid", (frame) => {
  const { world } = frame;
  if (isDraggingBlocks()) return world.cursor.update("grabbing");
  const [host, ...others] = selectedLayers(world);
  const bento = host === undefined || others.length ? null : bentoFrameState(world, host);
  if (
    !bento ||
    bento.isTurning ||
    world.hudMode !== "idle" ||
    hasLiveParams(world, host) ||
    // Handles would only come and go.
    isPlaying(world, host)
  )
    return;
  // With a button down the pointer counts as elsewhere, so no zone is highlighted and the cursor
  // is left as it is.
  const isHovered = hoveredBento() === host && world.pointer.state === "lifted";
  const { clientX: x, clientY: y } = world.pointer;
  const zone = isHovered ? zoneAt(world, bento, { x, y }) : null;
  // Away from the bento the cursor is not touched, so that one set by others stays.
  if (isHovered) world.cursor.update(getBentoCursor(zone));
  drawBentoOverlay(frame, bento, zone);
});
