import { type EditorWorld, saveWorldState } from "@document/world/core";
import { applyAffine, invertAffine, type Point } from "@document/world/geometry";
import { type Box, clamp } from "@ground/basics";
import { sceneRect } from "./framing";
import { clampCamera } from "./view-rules";

export const SMALLEST_ZOOM = 0.01;
const LARGEST_ZOOM = 10;
const FRAME_MARGIN_PX = 96;
const NARROW_MARGIN_PX = 36;

const isSingular = ({ a, b, c, d }: EditorWorld["camera"]) => Math.abs(a * d - b * c) < 1e-12;
export const zoomLevel = ({ a, b }: EditorWorld["camera"]): number => Math.hypot(a, b);

/** Scrolls the view by CSS pixels. */
export function panView(world: EditorWorld, dx: number, dy: number): void {
  if (isSingular(world.camera)) return;
  world.camera.e -= dx;
  world.camera.f -= dy;
  clampCamera(world);
}

/** Scales about a CSS-pixel point of the canvas. */
export function zoomView(world: EditorWorld, x: number, y: number, factor: number): void {
  const { camera } = world;
  if (isSingular(camera)) return;
  const held = applyAffine(invertAffine(camera), x, y);
  const level = zoomLevel(camera);
  const ratio = clamp(level * factor, SMALLEST_ZOOM, LARGEST_ZOOM) / level;
  camera.a *= ratio;
  camera.b *= ratio;
  camera.c *= ratio;
  camera.d *= ratio;
  camera.e = x - camera.a * held.x - camera.c * held.y;
  camera.f = y - camera.b * held.x - camera.d * held.y;
  clampCamera(world);
}

/** Shows a part of the canvas at a scale, its middle at a CSS-pixel point. */
export function lookAt(world: EditorWorld, { x, y, width, height }: Box, scale: number, at: Point): void {
  world.camera = {
    a: scale,
    b: 0,
    c: 0,
    d: scale,
    e: at.x - (x + width / 2) * scale,
    f: at.y - (y + height / 2) * scale,
  };
  saveWorldState(world);
}

/**
 * Shows a part of the canvas whole, without coming nearer than the view already is. `covered` pixels at the bottom are
 * hidden by something.
 */
export function zoomToFitRect(world: EditorWorld, rect: Box, covered = 0): void {
  const box = (world.canvas as HTMLCanvasElement | null)?.getBoundingClientRect();
  if (!box || !(box.width > 0 && box.height > 0 && rect.width > 0 && rect.height > 0)) return;
  const room = box.height - covered;
  const margin = covered ? NARROW_MARGIN_PX : FRAME_MARGIN_PX;
  const fitting = Math.min((box.width - 2 * margin) / rect.width, (room - 2 * margin) / rect.height);
  const scale = Math.min(world.camera.a || 1, Math.max(0.02, fitting));
  lookAt(world, rect, scale, { x: box.width / 2, y: room / 2 });
}

/** The same for one frame. */
export function zoomToFitFrame(world: EditorWorld, frame: number): void {
  const rect = sceneRect(world, frame);
  if (rect) zoomToFitRect(world, rect);
}
