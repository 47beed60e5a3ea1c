import { type Context2D, contextPixelScale } from "../../draw/shadow";
import type { Box, Point, ShownPointer, TakeLayout } from "./layout";
import { CURSOR_GLYPH_SETS, cursorBitmapFor } from "./pointers";
import { drawOuterShadows, paintTiltedShadows } from "./shadows";
import { drawTilted } from "./tilted";
import type { Part } from "./zoom";

/** Draws a part of the recorded picture into a box. */
export type PaintScreen = (context: Context2D, part: Part, box: Box) => void;

function traceScreen(context: Context2D, { screen, radius, quad }: TakeLayout): void {
  context.beginPath();
  if (!quad) {
    context.roundRect(screen.x, screen.y, screen.width, screen.height, radius);
    return;
  }
  for (const { x, y } of quad.corners) context.lineTo(x, y);
  context.closePath();
}

/**
 * Draws a frame of a recording over what is there already, in the space of the frame. The canvases of a worker cut whole
 * pixels off when they clip: there, what lies behind the flat screen is given as a picture, its drop shadows included.
 */
export function drawTakeFrame(
  context: Context2D,
  layout: TakeLayout,
  paint: PaintScreen,
  behind?: OffscreenCanvas,
): void {
  const { screen, radius, shadows, quad, pointer } = layout;
  if (quad) {
    paintTiltedShadows(context, shadows, quad.corners);
    const flat = flatScreen(contextPixelScale(context), screen);
    paintScreen(flat, layout, paint, undefined);
    drawTilted(context, flat.canvas, quad);
  } else {
    if (!behind) drawOuterShadows(context, "drop", shadows, screen, radius);
    paintScreen(context, layout, paint, behind);
  }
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
  behind: OffscreenCanvas | undefined,
) {
  const { screen, radius, shadows, part } = layout;
  context.save();
  if (behind) {
    paint(context, part, screen);
    if (radius > 0) paintCorners(context, layout, paint, behind);
  } else {
    context.beginPath();
    context.roundRect(screen.x, screen.y, screen.width, screen.height, radius);
    context.clip();
    paint(context, part, screen);
  }
  context.restore();
  drawOuterShadows(context, "inner", shadows, screen, radius);
}

let corner: OffscreenCanvas | null = null;

/** Makes the corners round, each on a small canvas that is then laid over what was behind it. */
function paintCorners(
  context: Context2D,
  { screen, radius, part }: TakeLayout,
  paint: PaintScreen,
  behind: OffscreenCanvas,
) {
  const side = Math.ceil(radius) + 1;
  if (corner?.width !== side) corner = new OffscreenCanvas(side, side);
  const cut = corner.getContext("2d", { willReadFrequently: true })!;
  const [left, top] = [Math.floor(screen.x), Math.floor(screen.y)];
  const [right, bottom] = [Math.ceil(screen.x + screen.width), Math.ceil(screen.y + screen.height)];
  for (const x of [left, right - side]) {
    for (const y of [top, bottom - side]) {
      cut.reset();
      cut.translate(-x, -y);
      paint(cut, part, screen);
      cut.globalCompositeOperation = "destination-in";
      cut.beginPath();
      cut.roundRect(screen.x, screen.y, screen.width, screen.height, radius);
      cut.fill();
      context.drawImage(behind, x, y, side, side, x, y, side, side);
      context.drawImage(corner, x, y);
    }
  }
}

let flat: OffscreenCanvas | null = null;

/** A canvas that holds just the screen, whose space is that of the frame. */
function flatScreen(scale: number, screen: Box): OffscreenCanvasRenderingContext2D {
  const [width, height] = [screen.width, screen.height].map((side) => Math.max(1, Math.round(side * scale)));
  if (flat?.width !== width || flat.height !== height) flat = new OffscreenCanvas(width, height);
  const context = flat.getContext("2d")!;
  context.reset();
  context.scale(width / screen.width, height / screen.height);
  context.translate(-screen.x, -screen.y);
  return context;
}

function paintPointer(context: Context2D, pointer: ShownPointer): void {
  const { size, theme, kind, trail, opacity } = pointer;
  if (pointer.click) paintClick(context, pointer, pointer.click);
  const picture = cursorBitmapFor(theme, kind, size * contextPixelScale(context));
  const { tip } = CURSOR_GLYPH_SETS[theme][kind];
  const alpha = context.globalAlpha;
  const draw = ({ x, y }: Point, strength: number) => {
    context.globalAlpha = alpha * opacity * strength;
    context.drawImage(picture, x - tip.x * size, y - tip.y * size, size, size);
  };
  context.imageSmoothingQuality = "medium";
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
  const base = size / Math.max(0.5, bounce);
  const isRing = effect === "ring";
  const radius = base * (isRing ? 0.45 + 1.7 * progress : 1.3 + 1.4 * progress);
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  if (isRing) {
    const width = Math.max(1, base * 0.14 * (1 - progress) + 1);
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
