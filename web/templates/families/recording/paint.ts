/*
 * Paints a laid-out frame of a recording: shadows, the screen with its picture, and the pointer
 * with its trail and click effect. A flat screen is drawn straight into the frame, while a tilted
 * one is first drawn flat on a canvas of its own and then projected. The picture itself comes from
 * a callback, so this code knows nothing of its source. The separate canvas is shared between
 * calls, so it has to be used up before the next tilted frame.
 */
import type { Box, Point } from "@ground/basics";
import { type Context2D, contextPixelScale } from "../../draw/shadow";
import type { ShownPointer, TakeLayout } from "./layout";
import { CURSOR_GLYPH_SETS, cursorBitmapFor } from "./pointers";
import { drawOuterShadows, paintTiltedShadows } from "./shadows";
import { drawTilted } from "./tilted";
import type { Part } from "./zoom";

/** Draws a part of the recorded picture into a box. */
export type PaintScreen = (context: Context2D, part: Part, box: Box) => void;

/**
 * Sets the outline of the screen as the current path, for clipping the pointer. The tilted outline
 * has straight corners and leaves the radius out.
 */
function traceScreen(context: Context2D, { screen, radius, quad }: TakeLayout): void {
  context.beginPath();
  if (!quad) {
    context.roundRect(screen.x, screen.y, screen.width, screen.height, radius);
    return;
  }
  // On an empty path the first `lineTo` acts as a move, so no separate start is needed.
  for (const { x, y } of quad.corners) context.lineTo(x, y);
  context.closePath();
}

/**
 * Draws a frame of a recording over what is there already, in the space of the frame. The canvases of a worker cut whole
 * pixels off when they clip: there, what lies around the flat screen is already drawn and given by `cutOutScreen`.
 */
export function drawTakeFrame(
  context: Context2D,
  layout: TakeLayout,
  paint: PaintScreen,
  around?: OffscreenCanvas,
): void {
  const { screen, radius, shadows, quad, pointer } = layout;
  if (quad) {
    // The shadows go on the frame first, since the projected screen has to cover them.
    paintTiltedShadows(context, shadows, quad.corners);
    const flat = flatScreen(contextPixelScale(context), screen);
    // What lies around the flat screen is no use on the separate canvas, so the screen is clipped
    // there instead.
    paintScreen(flat, layout, paint, undefined);
    drawTilted(context, flat.canvas, quad);
  } else {
    if (!around) drawOuterShadows(context, "drop", shadows, screen, radius);
    paintScreen(context, layout, paint, around);
  }
  // Written this way round, the test also skips an opacity that is not a number.
  if (!pointer || !(pointer.opacity > 0)) return;
  context.save();
  if (pointer.clipToScreen) {
    traceScreen(context, layout);
    context.clip();
  }
  paintPointer(context, pointer);
  context.restore();
}

function paintScreen(
  context: Context2D,
  layout: TakeLayout,
  paint: PaintScreen,
  around: OffscreenCanvas | undefined,
) {
  const { screen, radius, shadows, part } = layout;
  context.save();
  if (around) {
    // Fills the box with square corners and no clip; the edges laid over it afterwards make the
    // corners round.
    paint(context, part, screen);
    paintEdges(context, layout, around);
  } else {
    context.beginPath();
    context.roundRect(screen.x, screen.y, screen.width, screen.height, radius);
    context.clip();
    paint(context, part, screen);
  }
  // Ends the clip before the inner shadows are drawn, which get the outline themselves.
  context.restore();
  drawOuterShadows(context, "inner", shadows, screen, radius);
}

/** Leaves of a picture what lies around the flat screen, with smooth edges. */
export function cutOutScreen(picture: OffscreenCanvas, { screen, radius }: TakeLayout): OffscreenCanvas {
  const around = new OffscreenCanvas(picture.width, picture.height);
  const context = around.getContext("2d", { willReadFrequently: true })!;
  context.drawImage(picture, 0, 0);
  // From here on filling erases: the rounded screen is punched out, and its half-covered edge
  // pixels stay partly filled.
  context.globalCompositeOperation = "destination-out";
  context.beginPath();
  context.roundRect(screen.x, screen.y, screen.width, screen.height, radius);
  context.fill();
  return around;
}

/** Lays what is around the screen over its corners and sides, which smooths them. */
function paintEdges(context: Context2D, { screen, radius }: TakeLayout, around: OffscreenCanvas): void {
  // Rounded outwards, so that pixels the screen covers only in part are included. A screen from
  // 100.4 to 900.4 gives 100 to 901.
  const [left, top] = [Math.floor(screen.x), Math.floor(screen.y)];
  const [right, bottom] = [Math.ceil(screen.x + screen.width), Math.ceil(screen.y + screen.height)];
  const corner = Math.ceil(radius) + 1;
  const [across, between] = [right - left, bottom - top - 2 * corner];
  // Two strips hold the corners over the full width, and two of one pixel cover the sides between
  // them. The middle needs no repair and is not copied.
  for (const [x, y, width, height] of [
    [left, top, across, corner],
    [left, bottom - corner, across, corner],
    [left, top + corner, 1, between],
    [right - 1, top + corner, 1, between],
  ] as const) {
    // Source and target use the same numbers, so this relies on a unit of the frame being one
    // pixel of that canvas.
    context.drawImage(around, x, y, width, height, x, y, width, height);
  }
}

let flat: OffscreenCanvas | null = null;

/** A canvas that holds just the screen, whose space is that of the frame. */
function flatScreen(scale: number, screen: Box): OffscreenCanvasRenderingContext2D {
  const [width, height] = [screen.width, screen.height].map((side) => Math.max(1, Math.round(side * scale)));
  // A new canvas is made only when the size changes. The first call takes this way too, as the
  // missing width equals no number.
  if (flat?.width !== width || flat.height !== height) flat = new OffscreenCanvas(width, height);
  const context = flat.getContext("2d")!;
  // Clears the pixels and the transform of the last use; without it the scales would add up.
  context.reset();
  // Each axis has its own factor because the sides were rounded to whole pixels. With the shift
  // that follows, the screen's top left corner lands on 0, 0.
  context.scale(width / screen.width, height / screen.height);
  context.translate(-screen.x, -screen.y);
  return context;
}

function paintPointer(context: Context2D, pointer: ShownPointer): void {
  const { size, theme, kind, trail, opacity } = pointer;
  // Drawn first, so that the effect lies beneath the pointer.
  if (pointer.click) paintClick(context, pointer, pointer.click);
  const picture = cursorBitmapFor(theme, kind, size * contextPixelScale(context));
  const { tip } = CURSOR_GLYPH_SETS[theme][kind];
  const alpha = context.globalAlpha;
  const draw = ({ x, y }: Point, strength: number) => {
    context.globalAlpha = alpha * opacity * strength;
    // The tip is a share of the glyph's size; subtracting it puts the tip, not the picture's
    // corner, on the place.
    context.drawImage(picture, x - tip.x * size, y - tip.y * size, size, size);
  };
  context.imageSmoothingQuality = "medium";
  // The trail lists the newest place first, so it is drawn backwards to leave newer ones on top.
  // With four places the strengths run from 0.1 for the oldest to 0.4 for the newest.
  for (const [back, place] of [...trail.entries()].reverse()) {
    draw(place, 0.5 * (1 - (back + 1) / (trail.length + 1)));
  }
  draw(pointer, 1);
  context.globalAlpha = alpha;
}

function paintClick(
  context: Context2D,
  { size, bounce, opacity }: ShownPointer,
  { x, y, progress, effect }: NonNullable<ShownPointer["click"]>,
): void {
  const strength = (1 - progress) * opacity;
  if (!(strength > 0)) return;
  // The size already contains the bounce, which is divided out again so that the effect does not
  // pulse with the pointer.
  const base = size / Math.max(0.5, bounce);
  const isRing = effect === "ring";
  // A ring grows from 0.45 to 2.15 times the base, a spot from 1.3 to 2.7 times, while both fade
  // out.
  const radius = base * (isRing ? 0.45 + 1.7 * progress : 1.3 + 1.4 * progress);
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  if (isRing) {
    const width = Math.max(1, base * 0.14 * (1 - progress) + 1);
    // The dark line is 2 wider than the white one drawn over it, which leaves a rim of 1 on either
    // side and keeps the ring visible on light pictures.
    context.lineWidth = width + 2;
    context.strokeStyle = `rgba(0, 0, 0, ${0.35 * strength})`;
    context.stroke();
    context.lineWidth = width;
    context.strokeStyle = `rgba(255, 255, 255, ${0.9 * strength})`;
    context.stroke();
    return;
  }
  const light = context.createRadialGradient(x, y, 0, x, y, radius);
  light.addColorStop(0, `rgba(255, 255, 255, ${0.4 * strength})`);
  light.addColorStop(1, "rgba(255, 255, 255, 0)");
  context.fillStyle = light;
  context.fill();
}
