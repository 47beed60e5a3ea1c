import { ScaleMode } from "@document/world/core";
import type { Affine } from "@document/world/geometry";
import { type SlotCrop, slotCropRect } from "./crop-window";

/**
 * The place of a picture in its layer, as `ImageCrop` stores it: quarter turns, the zoom along the layer's
 * width and height, and the point of the picture (as parts of its width and height) that lies in the middle
 * of the layer. A zoom of 1 just covers the layer, so a layer that changes its shape keeps its picture
 * undistorted and covered.
 */
export type FillCrop = [turns: number, zoomX: number, zoomY: number, focusX: number, focusY: number];

/** The crop as the crop view edits it: a window into the turned picture. */
export interface FillCropView {
  crop: SlotCrop;
  turns: number;
}

// Far below a pixel, and coarse enough that a view that changes nothing writes back the same numbers.
const DECIMALS = 1e9;
const rounded = (value: number) => Math.round(value * DECIMALS) / DECIMALS;

export function isValidFillCrop(value: unknown): value is FillCrop {
  if (!Array.isArray(value) || value.length !== 5 || !value.every(Number.isFinite)) return false;
  const [turns, zoomX, zoomY] = value;
  return Number.isInteger(turns) && turns >= 0 && turns <= 3 && zoomX > 0 && zoomY > 0;
}

const isSideways = (turns: number) => turns % 2 === 1;

/** The scale at which the turned picture just covers the layer. */
const coverScale = (turns: number, width: number, height: number, mediaWidth: number, mediaHeight: number) =>
  isSideways(turns)
    ? Math.max(width / mediaHeight, height / mediaWidth)
    : Math.max(width / mediaWidth, height / mediaHeight);

/** Where a point of the picture lies once it is turned, as parts of the turned width and height. */
function turnPoint(turns: number, x: number, y: number): [number, number] {
  if (turns === 1) return [1 - y, x];
  if (turns === 2) return [1 - x, 1 - y];
  return turns === 3 ? [y, 1 - x] : [x, y];
}

/** Maps pixels of the picture into the layer's box. */
export function fillCropMatrix(
  [turns, zoomX, zoomY, focusX, focusY]: readonly number[],
  width: number,
  height: number,
  mediaWidth: number,
  mediaHeight: number,
): Affine {
  const cover = coverScale(turns, width, height, mediaWidth, mediaHeight);
  const cos = turns === 0 ? 1 : turns === 2 ? -1 : 0;
  const sin = turns === 1 ? 1 : turns === 3 ? -1 : 0;
  const a = cover * zoomX * cos;
  const b = cover * zoomY * sin;
  const c = -cover * zoomX * sin;
  const d = cover * zoomY * cos;
  const x = focusX * mediaWidth;
  const y = focusY * mediaHeight;
  return { a, b, c, d, e: width / 2 - a * x - c * y, f: height / 2 - b * x - d * y };
}

/** The crop a picture starts with: upright, just covering the layer. */
export const resetFillCrop = (): FillCrop => [0, 1, 1, 0.5, 0.5];

/** The crop that shows the picture exactly where a fit mode shows it. */
export function fillCropFromFit(
  mode: number,
  width: number,
  height: number,
  mediaWidth: number,
  mediaHeight: number,
): FillCrop {
  const acrossWidth = width / mediaWidth;
  const acrossHeight = height / mediaHeight;
  const cover = Math.max(acrossWidth, acrossHeight);
  if (mode === ScaleMode.COVER) return resetFillCrop();
  if (mode === ScaleMode.FILL) return [0, acrossWidth / cover, acrossHeight / cover, 0.5, 0.5];
  if (mode === ScaleMode.FIT) {
    const fit = Math.min(acrossWidth, acrossHeight) / cover;
    return [0, fit, fit, 0.5, 0.5];
  }
  return [0, 1 / cover, 1 / cover, acrossWidth / 2, acrossHeight / 2];
}

/** A quarter turn clockwise about the middle of the layer. */
export const rotateFillCrop = ([turns, zoomX, zoomY, focusX, focusY]: readonly number[]): FillCrop => [
  (turns + 1) % 4,
  zoomY,
  zoomX,
  focusX,
  focusY,
];

export function fillCropToView(
  [turns, zoomX, zoomY, focusX, focusY]: readonly number[],
  width: number,
  height: number,
  mediaWidth: number,
  mediaHeight: number,
): FillCropView {
  const cover = coverScale(turns, width, height, mediaWidth, mediaHeight);
  const turnedWidth = isSideways(turns) ? mediaHeight : mediaWidth;
  const turnedHeight = isSideways(turns) ? mediaWidth : mediaHeight;
  const sw = width / (cover * zoomX);
  const sh = height / (cover * zoomY);
  const [x, y] = turnPoint(turns, focusX, focusY);
  const widest = Math.min(turnedWidth, (turnedHeight * sw) / sh);
  return {
    crop: {
      aspect: "custom",
      cropW: width,
      cropH: (height * zoomX) / zoomY,
      scale: widest / sw,
      panX: x - sw / 2 / turnedWidth,
      panY: y - sh / 2 / turnedHeight,
    },
    turns,
  };
}

export function viewCropToFill(
  { crop, turns }: FillCropView,
  width: number,
  height: number,
  mediaWidth: number,
  mediaHeight: number,
): FillCrop {
  const turnedWidth = isSideways(turns) ? mediaHeight : mediaWidth;
  const turnedHeight = isSideways(turns) ? mediaWidth : mediaHeight;
  const seen = slotCropRect(turnedWidth, turnedHeight, crop) ?? {
    sx: 0,
    sy: 0,
    sw: turnedWidth,
    sh: turnedHeight,
  };
  const cover = coverScale(turns, width, height, mediaWidth, mediaHeight);
  const [x, y] = turnPoint(
    (4 - turns) % 4,
    (seen.sx + seen.sw / 2) / turnedWidth,
    (seen.sy + seen.sh / 2) / turnedHeight,
  );
  return [turns, rounded(width / seen.sw / cover), rounded(height / seen.sh / cover), rounded(x), rounded(y)];
}
