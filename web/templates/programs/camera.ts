import { CAMERA_KEY, isRecordingCamera } from "@document/world/animation";
import {
  appendChild,
  createEntity,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  PaintKind,
  ScaleMode,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";

/** The bubble in which a recording shows who speaks. */
export interface CameraBubble {
  layer: number;
  mirrored: boolean;
  hidden: boolean;
  shape: CameraShape;
  /** Its side, as a share of the frame's shorter one. */
  size: number;
  corner: CameraCorner;
}

export const CAMERA_SHAPES = [
  { value: "circle", label: "Circle" },
  { value: "rounded", label: "Rounded" },
  { value: "square", label: "Square" },
] as const;
export const CAMERA_CORNERS = [
  { value: "top-left", label: "Top left" },
  { value: "top-right", label: "Top right" },
  { value: "bottom-left", label: "Bottom left" },
  { value: "bottom-right", label: "Bottom right" },
] as const;
export type CameraShape = (typeof CAMERA_SHAPES)[number]["value"];
export type CameraCorner = (typeof CAMERA_CORNERS)[number]["value"];

export const CAMERA_SIZE = { min: 0.1, max: 0.5, usual: 0.22 };
const MARGIN = 0.04;
const ROUNDED = 0.18;

const sidesOf = ({ components: { Size } }: EditorWorld, layer: number) => ({
  width: Size.width[layer] ?? 0,
  height: Size.height[layer] ?? 0,
});
const shortSide = (world: EditorWorld, layer: number) => {
  const { width, height } = sidesOf(world, layer);
  return Math.max(1, Math.min(width, height));
};

/** The camera of a recording's frame; null where it has none. */
export function cameraOf(world: EditorWorld, frame: number): CameraBubble | null {
  const { CornerRadius, Flip, Hidden, Position } = world.components;
  const layer = stackingOrderOf(world, frame).find((child) => isRecordingCamera(world, child));
  if (layer === undefined) return null;
  const side = shortSide(world, layer);
  const radius = hasComponent(world, layer, CornerRadius) ? (CornerRadius[layer] ?? 0) / side : 0;
  const { width, height } = sidesOf(world, frame);
  const isLeft = (Position.x[layer] ?? 0) + side / 2 < width / 2;
  const isTop = (Position.y[layer] ?? 0) + side / 2 < height / 2;
  return {
    layer,
    mirrored: hasComponent(world, layer, Flip) && Flip.x[layer] === -1,
    hidden: hasComponent(world, layer, Hidden),
    shape: radius > 0.4 ? "circle" : radius > 0.01 ? "rounded" : "square",
    size: side / shortSide(world, frame),
    corner: `${isTop ? "top" : "bottom"}-${isLeft ? "left" : "right"}`,
  };
}

/** Where a camera of some size stands in a corner of a frame. */
function placeInCorner(world: EditorWorld, frame: number, side: number, corner: CameraCorner) {
  const { width, height } = sidesOf(world, frame);
  const margin = Math.round(shortSide(world, frame) * MARGIN);
  return {
    x: corner.endsWith("left") ? margin : Math.round(width - side - margin),
    y: corner.startsWith("top") ? margin : Math.round(height - side - margin),
  };
}

/**
 * Gives the bubble its size, its corner and the corners of its shape. One that somebody has put elsewhere stays there,
 * around its middle, unless another corner is chosen.
 */
export function placeCamera(
  world: EditorWorld,
  frame: number,
  layer: number,
  { size, corner, shape }: Pick<CameraBubble, "size" | "corner" | "shape">,
): void {
  const side = Math.round(shortSide(world, frame) * size);
  const { CornerRadius, Position } = world.components;
  const before = cameraOf(world, frame);
  const [x, y] = [Position.x[layer] ?? 0, Position.y[layer] ?? 0];
  const former = shortSide(world, layer);
  const stood = placeInCorner(world, frame, former, corner);
  const isElsewhere =
    before?.corner === corner && Math.hypot(x - stood.x, y - stood.y) > 2 && sidesOf(world, layer).width > 0;
  resizeEntity(world, layer, { width: side, height: side });
  const radius = { circle: 0.5, rounded: ROUNDED, square: 0 }[shape];
  setComponent(world, layer, CornerRadius, Math.round(side * radius));
  const grown = (former - side) / 2;
  const place = isElsewhere
    ? { x: Math.round(x + grown), y: Math.round(y + grown) }
    : placeInCorner(world, frame, side, corner);
  if (place.x !== x || place.y !== y) setComponent(world, layer, Position, place);
}

export interface CameraOptions {
  /** Frames after which its film begins. */
  delay: number;
  corner: CameraCorner;
  name?: string;
}

/** Adds the film of a camera to a recording's frame, inside the caller's step. People see themselves as in a mirror. */
export function addCameraBubbleLayer(
  world: EditorWorld,
  frame: number,
  assetId: string,
  { delay, corner, name = "Camera" }: CameraOptions,
): number {
  const { AssetId, Delay, Flip, Geometry, Key, Name, Paint, ScaleMode: Mode } = world.components;
  const layer = createEntity(world);
  setComponent(world, layer, Name, name);
  setComponent(world, layer, Key, CAMERA_KEY);
  setComponent(world, layer, Geometry, GeometryKind.RECT);
  const fill = createEntity(world);
  setComponent(world, fill, Paint, PaintKind.VIDEO);
  setComponent(world, fill, AssetId, assetId);
  setComponent(world, fill, Mode, ScaleMode.COVER);
  appendChild(world, fill, layer);
  setComponent(world, layer, Delay, Math.max(0, Math.round(delay)));
  appendChild(world, layer, frame);
  placeCamera(world, frame, layer, { size: CAMERA_SIZE.usual, corner, shape: "circle" });
  setComponent(world, layer, Flip, { x: -1, y: 1 });
  return layer;
}
