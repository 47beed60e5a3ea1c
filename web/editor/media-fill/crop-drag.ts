import type { Box } from "@ground/basics";
import { clampCropOffset } from "@picture/paint";

/** What dragging a picture in its crop frame comes to: where it snaps, and how large a handle makes it. */

export type Guide = "start" | "center" | "end" | null;

/** The place of a window in a picture, as parts of the picture's size. */
export const panFromSourceRect = (
  imageWidth: number,
  imageHeight: number,
  sw: number,
  sh: number,
  sx: number,
  sy: number,
) => ({
  panX: clampCropOffset(sx, imageWidth, sw) / imageWidth,
  panY: clampCropOffset(sy, imageHeight, sh) / imageHeight,
});

/** Puts an offset onto the start, the middle or the end when it comes close. `scale` is screen pixels a unit. */
export function snapCropPosition(
  offset: number,
  frameSize: number,
  photoSize: number,
  scale: number,
  snapPx: number,
): { at: number; guide: Guide } {
  let best: { at: number; guide: Guide } = { at: offset, guide: null };
  if (!(scale > 0)) return best;
  const room = frameSize - photoSize;
  let nearest = Number.POSITIVE_INFINITY;
  for (const [at, guide] of [
    [0, "start"],
    [room / 2, "center"],
    [room, "end"],
  ] as const) {
    const distance = Math.abs(at - offset);
    if (distance > snapPx / scale || distance >= nearest) continue;
    nearest = distance;
    best = { at, guide };
  }
  return best;
}

const matches = (a: number, b: number) => Math.abs(a - b) < 0.5;

/** Which edge or middle of the frame a photo lines up with, along one axis. */
export function cropGuideOf(x: number, w: number, frameX: number, frameW: number): Guide {
  if (matches(x + w / 2, frameX + frameW / 2)) return "center";
  if (matches(x, frameX) || matches(x + w, frameX)) return "start";
  return matches(x + w, frameX + frameW) || matches(x, frameX + frameW) ? "end" : null;
}

export interface HandleDrag {
  /** The photo as it was when the drag began. */
  photo: Box;
  frame: Box;
  /** Which way the handle points: -1, 0 or 1 along each axis. */
  sx: number;
  sy: number;
  pointer: { x: number; y: number };
  grab: { x: number; y: number };
  fromCentre: boolean;
  /** The factor's limits. */
  minU: number;
  maxU: number;
  snapPx: number;
}

interface Axis {
  direction: number;
  start: number;
  size: number;
  centre: number;
  anchor: number;
  isCentred: boolean;
  pointer: number;
  grab: number;
  frameEdges: readonly number[];
}

/** The photo as a handle makes it. It keeps its shape, and its moving edges snap to the frame's. */
export function scaleFromHandleDrag(drag: HandleDrag): {
  u: number;
  photo: Box;
  guideX: Guide;
  guideY: Guide;
} {
  const { photo, frame, fromCentre, minU, maxU } = drag;
  const axis = (
    direction: number,
    start: number,
    size: number,
    pointer: number,
    grab: number,
    frameStart: number,
    frameSize: number,
  ): Axis => {
    const centre = start + size / 2;
    const isCentred = fromCentre || direction === 0;
    const anchor = isCentred ? centre : centre - (direction * size) / 2;
    const frameEdges = [frameStart, frameStart + frameSize];
    return { direction, start, size, centre, anchor, isCentred, pointer, grab, frameEdges };
  };
  const axes = [
    axis(drag.sx, photo.x, photo.width, drag.pointer.x, drag.grab.x, frame.x, frame.width),
    axis(drag.sy, photo.y, photo.height, drag.pointer.y, drag.grab.y, frame.y, frame.height),
  ];

  const rawFactor = ({ direction, size, anchor, pointer, grab }: Axis) => {
    if (direction === 0) return Number.NEGATIVE_INFINITY;
    const reach = grab - anchor;
    const isUsable = Math.abs(reach) >= 1 && Math.sign(reach) === direction;
    return (pointer - anchor) / (isUsable ? reach : direction * (fromCentre ? size / 2 : size));
  };
  const asked = Math.min(maxU, Math.max(minU, ...axes.map(rawFactor)));

  let u = asked;
  let nearest = drag.snapPx;
  let hasSnapped = false;
  for (const { direction, size, anchor, frameEdges } of axes) {
    if (direction === 0) continue;
    for (const edge of frameEdges) {
      const factor = fromCentre ? (2 * Math.abs(edge - anchor)) / size : (direction * (edge - anchor)) / size;
      if (factor < minU || factor > maxU) continue;
      const distance = Math.abs(factor - asked) * (fromCentre ? size / 2 : size);
      if (hasSnapped ? distance >= nearest : distance > nearest) continue;
      nearest = distance;
      hasSnapped = true;
      u = factor;
    }
  }

  const [x, y] = axes.map(({ direction, size, anchor, isCentred }) => {
    const centre = isCentred ? anchor : anchor + (direction * size * u) / 2;
    return centre - (size * u) / 2;
  });
  const scaled = { x: x!, y: y!, width: photo.width * u, height: photo.height * u };
  return {
    u,
    photo: scaled,
    guideX: cropGuideOf(scaled.x, scaled.width, frame.x, frame.width),
    guideY: cropGuideOf(scaled.y, scaled.height, frame.y, frame.height),
  };
}
