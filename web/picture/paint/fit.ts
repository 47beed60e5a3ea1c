import { ScaleMode } from "@document/world/core";

export type Rect = [x: number, y: number, width: number, height: number];

/** Where a picture sits in a box. Modes that don't fit it leave it at its own size in the box's corner. */
export function fitImageRect(
  mode: number,
  imageWidth: number,
  imageHeight: number,
  boxWidth: number,
  boxHeight: number,
): Rect {
  if (mode === ScaleMode.FILL) return [0, 0, boxWidth, boxHeight];
  if (mode !== ScaleMode.FIT && mode !== ScaleMode.COVER) return [0, 0, imageWidth, imageHeight];
  const across = boxWidth / imageWidth;
  const down = boxHeight / imageHeight;
  const scale = mode === ScaleMode.FIT ? Math.min(across, down) : Math.max(across, down);
  const width = imageWidth * scale;
  const height = imageHeight * scale;
  return [(boxWidth - width) / 2, (boxHeight - height) / 2, width, height];
}
