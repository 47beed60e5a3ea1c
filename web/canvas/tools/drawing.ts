import { parentToLocalPoint, screenToCanvasPoint } from "@document/camera";
import { playbackClockFrame } from "@document/world/animation";
import { colorIntToRgb } from "@document/world/colour";
import {
  appendChild,
  createEntity,
  durableIdOf,
  EditorTool,
  type EditorWorld,
  isLive,
  PaintKind,
  sceneOf,
  selectOnly,
  setComponent,
} from "@document/world/core";
import type { Point } from "@document/world/geometry";
import { findSceneAt } from "@picture/render/hit";

/** A shorter drag is a click. */
const MIN_DRAG_SIZE = 10;

/** What a press, a drag and a release drew, in CSS pixels of the canvas. */
export interface DrawnGesture {
  from: Point;
  to: Point;
  /** With Shift, lines keep to multiples of 45 degrees and boxes to squares. */
  straight: boolean;
  /** The innermost frame that lay under the press. */
  scene: number | null;
  sceneId: string | null;
}

/** A tool that draws one layer with one drag or click. */
export interface DrawingTool {
  /** How the drag looks on the way; a shape of its own by the path data that fills a box. */
  preview: "box" | "ellipse" | "line" | ((width: number, height: number) => string);
  previewColour: string | ((world: EditorWorld, frame: number | null) => string);
  /** Makes the layer, as one undo step. */
  draw(world: EditorWorld, gesture: DrawnGesture): void;
}

export const startGesture = (world: EditorWorld, at: Point): DrawnGesture => {
  const { x, y } = screenToCanvasPoint(world, at.x, at.y);
  const scene = findSceneAt(world, x, y);
  const sceneId = scene === null ? null : durableIdOf(world, scene);
  return { from: at, to: at, straight: false, scene, sceneId };
};

/** What is drawn in a frame that somebody else deletes meanwhile goes on the canvas itself. */
export function continueGesture(
  world: EditorWorld,
  gesture: DrawnGesture,
  to: Point,
  straight: boolean,
): DrawnGesture {
  const { scene, sceneId } = gesture;
  // Its number may be another layer's by now.
  const isThere = scene !== null && isLive(world, scene) && durableIdOf(world, scene) === sceneId;
  return { ...gesture, to, straight, scene: isThere ? scene : null };
}

export const isBoxClick = ({ from, to }: DrawnGesture): boolean =>
  Math.abs(to.x - from.x) < MIN_DRAG_SIZE || Math.abs(to.y - from.y) < MIN_DRAG_SIZE;

export const isLineClick = ({ from, to }: DrawnGesture): boolean =>
  Math.hypot(to.x - from.x, to.y - from.y) < MIN_DRAG_SIZE;

/** Turns a movement to the nearest multiple of 45 degrees and keeps its length. */
export function snapTo45Degrees(dx: number, dy: number): Point {
  const length = Math.hypot(dx, dy);
  const angle = (Math.round(Math.atan2(dy, dx) / (Math.PI / 4)) * Math.PI) / 4;
  return { x: Math.cos(angle) * length, y: Math.sin(angle) * length };
}

/** Where a line drawn by the gesture ends. */
export function lineEnd({ from, to, straight }: DrawnGesture): Point {
  if (!straight) return to;
  const { x, y } = snapTo45Degrees(to.x - from.x, to.y - from.y);
  return { x: from.x + x, y: from.y + y };
}

/** The corner opposite to where a box drawn by the gesture began. */
export function boxEnd({ from, to, straight }: DrawnGesture): Point {
  if (!straight) return to;
  const side = Math.max(Math.abs(to.x - from.x), Math.abs(to.y - from.y));
  return {
    x: from.x + (to.x < from.x ? -side : side),
    y: from.y + (to.y < from.y ? -side : side),
  };
}

/** From world units to those of the frame that a layer is drawn into. */
export const worldToLocalPoint = (world: EditorWorld, frame: number | null, { x, y }: Point): Point =>
  frame === null ? { x, y } : parentToLocalPoint(world, frame, x, y);

export interface DrawnBox {
  topLeft: Point;
  width: number;
  height: number;
  /** What keeps a layer upright on the canvas in a turned frame, in degrees; it then lies at `turnedTopLeft`. */
  rotation: number;
  turnedTopLeft: Point;
}

/** The box that was drawn, in units of the frame; a click puts a box of the given size around itself. */
export function drawnBox(
  world: EditorWorld,
  gesture: DrawnGesture,
  frame: number | null,
  clickSize?: { width: number; height: number },
): DrawnBox {
  const { from } = gesture;
  const to = boxEnd(gesture);
  const corner = (x: number, y: number) => worldToLocalPoint(world, frame, screenToCanvasPoint(world, x, y));
  if (clickSize && isBoxClick(gesture)) {
    const { width, height } = clickSize;
    const centre = corner(from.x, from.y);
    const topLeft = { x: centre.x - width / 2, y: centre.y - height / 2 };
    const rotation = uprightDegrees(centre, corner(from.x, from.y + 1));
    return { topLeft, width, height, rotation, turnedTopLeft: topLeft };
  }
  const [left, right] = [Math.min(from.x, to.x), Math.max(from.x, to.x)];
  const [top, bottom] = [Math.min(from.y, to.y), Math.max(from.y, to.y)];
  const upper = corner(left, top);
  const topRight = corner(right, top);
  const bottomLeft = corner(left, bottom);
  // Along the frame's own axes, which may be scaled and turned.
  const length = (end: Point) => Math.max(1, Math.round(Math.hypot(end.x - upper.x, end.y - upper.y)));
  const [width, height] = [length(topRight), length(bottomLeft)];
  const rotation = uprightDegrees(upper, bottomLeft);
  // In a mirrored frame a box begins at its right.
  const topLeft = rotation ? upper : { x: Math.min(upper.x, topRight.x), y: upper.y };
  // Layers turn about their middle.
  const turnedTopLeft = rotation
    ? { x: (topRight.x + bottomLeft.x - width) / 2, y: (topRight.y + bottomLeft.y - height) / 2 }
    : topLeft;
  return { topLeft, width, height, rotation, turnedTopLeft };
}

function uprightDegrees(from: Point, below: Point): number {
  const degrees = (Math.atan2(below.y - from.y, below.x - from.x) * 180) / Math.PI - 90;
  return Math.round((((degrees + 540) % 360) - 180) * 100) / 100 + 0;
}

const DRAWN_COLOUR = 0xe0e0e0;
const DRAWN_ON_LIGHT_COLOUR = 0xa8a8a8;
const LIGHT_FROM = 0.6;

/**
 * The colour of new shapes and lines. Frames begin black; outside of them, on a light canvas, the usual light grey
 * could not be seen.
 */
export function drawnColour({ background }: EditorWorld, frame: number | null): number {
  const { r, g, b } = colorIntToRgb(background);
  const isLight = frame === null && (0.2126 * r + 0.7152 * g + 0.0722 * b) / 255 > LIGHT_FROM;
  return isLight ? DRAWN_ON_LIGHT_COLOUR : DRAWN_COLOUR;
}

/** Gives a layer a plain colour. */
export function addSolidFill(world: EditorWorld, layer: number, colour: number): void {
  const { Paint, Color } = world.components;
  const fill = createEntity(world);
  setComponent(world, fill, Paint, PaintKind.SOLID);
  setComponent(world, fill, Color, colour);
  appendChild(world, fill, layer);
}

/**
 * Puts a new layer into the frame that it was drawn in. Where the frame shows a time at which the layer would
 * already be over, it begins there, and ends with the frame at the latest: nobody draws something to not see it.
 */
export function addToFrame(world: EditorWorld, layer: number, frame: number): void {
  const { Computed, Delay, Trim } = world.components;
  // Ends count from the beginning of the outermost scene, also in one that begins late in it.
  const now = playbackClockFrame(world, sceneOf(world, frame) ?? frame);
  const left = (Computed.end[frame] ?? 0) - now;
  appendChild(world, layer, frame);
  const length = Computed.duration[layer] ?? 0;
  if (now < (Computed.end[layer] ?? 0)) return;
  setComponent(world, layer, Delay, now - (Computed.delay[frame] ?? 0));
  if (left > 0 && left < length) setComponent(world, layer, Trim, { start: 0, end: left });
}

/** What was drawn is what one goes on with. */
export function finishDrawing(world: EditorWorld, layer: number): void {
  selectOnly(world, layer);
  world.selection.tool = EditorTool.MOVE;
}
