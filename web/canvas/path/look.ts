import { ACCENT } from "@canvas/hud";
import { type PathGeometry, type Point, pointOnPath } from "@document/world/geometry";
import type { Sight } from "./layer-path";

/** Lengths in CSS pixels, shared by everything that edits outlines on the canvas. */
const ANCHOR_RADIUS = 4.5;
const PREVIEW_RADIUS = 3;
export const HIT_SIZE = 14;
const HANDLE_SIDE = 5;
/** Keeps the lines readable on any picture. */
const UNDER_STROKE = "rgba(255, 255, 255, 0.75)";

let hovering = false;
/** Whether the pointer is over one of the regions that edit outlines. Previews show only then. */
export const isHoveringPath = () => hovering;

/** Takes the events that only keep the hover flag. */
export function followHover(type: string): void {
  if (type === "pointerenter") hovering = true;
  else if (type === "pointerleave") hovering = false;
}

/** In space a curve is no longer the one between its seen handles: it is drawn in so many pieces. */
const PIECES = 12;

export function strokeOutline(
  context: CanvasRenderingContext2D,
  path: PathGeometry,
  { toScreen, isTilted }: Pick<Sight, "toScreen" | "isTilted">,
  resolution: number,
): void {
  context.beginPath();
  for (const [index, { points, closed }] of path.subpaths.entries()) {
    const at = (i: number) => toScreen({ x: points[i], y: points[i + 1] });
    const start = at(0);
    context.moveTo(start.x, start.y);
    for (let i = 2; i < points.length; i += 6) {
      for (let piece = 1; isTilted && piece <= PIECES; piece++) {
        const { x, y } = toScreen(pointOnPath(path, index, (i - 2) / 6, piece / PIECES));
        context.lineTo(x, y);
      }
      if (isTilted) continue;
      const [a, b, end] = [at(i), at(i + 2), at(i + 4)];
      context.bezierCurveTo(a.x, a.y, b.x, b.y, end.x, end.y);
    }
    if (closed) context.closePath();
  }
  context.lineJoin = "round";
  context.strokeStyle = UNDER_STROKE;
  context.lineWidth = 3.5 * resolution;
  context.stroke();
  context.strokeStyle = ACCENT;
  context.lineWidth = 1.5 * resolution;
  context.stroke();
}

function drawDot(
  context: CanvasRenderingContext2D,
  { x, y }: Point,
  radius: number,
  fill: string,
  line: number,
) {
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.fillStyle = fill;
  context.fill();
  context.strokeStyle = ACCENT;
  context.lineWidth = line;
  context.stroke();
}

export const drawAnchor = (
  context: CanvasRenderingContext2D,
  at: Point,
  filled: boolean,
  resolution: number,
) => drawDot(context, at, ANCHOR_RADIUS * resolution, filled ? ACCENT : "white", 1.5 * resolution);

export const drawHoverPreview = (context: CanvasRenderingContext2D, at: Point, resolution: number) =>
  drawDot(context, at, PREVIEW_RADIUS * resolution, "white", resolution);

export function drawHandle(
  context: CanvasRenderingContext2D,
  anchor: Point,
  at: Point,
  resolution: number,
): void {
  context.save();
  context.strokeStyle = ACCENT;
  context.lineWidth = resolution;
  context.beginPath();
  context.moveTo(anchor.x, anchor.y);
  context.lineTo(at.x, at.y);
  context.stroke();
  context.translate(at.x, at.y);
  context.rotate(Math.atan2(at.y - anchor.y, at.x - anchor.x) + Math.PI / 4);
  const side = HANDLE_SIDE * resolution;
  context.fillStyle = "white";
  context.fillRect(-side / 2, -side / 2, side, side);
  context.strokeRect(-side / 2, -side / 2, side, side);
  context.restore();
}
