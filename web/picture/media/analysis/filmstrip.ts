/*
 * Turns a window of a film into one PNG data URL: a grid of frames, each row under a strip for its
 * times. Sizes are settled first in whole sheet units; the number of cells and the seconds between
 * them follow from those. Frames and ruler then use the same cell numbers and spacing, which keeps
 * each label over its own frame.
 */
import type { AssetRecord } from "@document/sources";
import { clamp } from "@ground/basics";
import { framesAt, namedFrameTime } from "./film-frames";
import {
  clampWindow,
  drawTimecodeRuler,
  type MediaWindow,
  pngDataUrl,
  SHEET_COLUMNS,
  SHEET_ROWS,
  UNIT_PX,
} from "./grid";

const FRAME_UNITS = 7;

/** One picture with many frames of a film, in rows under their times. A smaller scale shows more of them. */
export async function renderVideoFilmstrip(
  asset: AssetRecord,
  window: MediaWindow = {},
  scale = 1,
): Promise<{ dataUrl: string }> {
  const { width = 16, height = 9, frameRate = 30 } = asset;
  const { start, duration } = clampWindow(window, asset.duration ?? 0);
  const frameHeight = clamp(Math.round(FRAME_UNITS * scale), 1, SHEET_ROWS - 1);
  // Rounding down keeps whole frames on the sheet: at scale 1 a 16:9 film gets 7 by 12 units, so 6
  // rows of 5 columns, 30 cells.
  const frameWidth = clamp(Math.floor((frameHeight * width) / height), 1, SHEET_COLUMNS);
  const rowHeight = frameHeight + 1;
  const [rows, columns] = [Math.floor(SHEET_ROWS / rowHeight), Math.floor(SHEET_COLUMNS / frameWidth)];
  const cells = rows * columns;
  // Cells are never closer than one frame, or a short film would repeat its pictures.
  const secondsPerColumn = Math.max(duration / cells, 1 / frameRate);

  const canvas = new OffscreenCanvas(frameWidth * columns * UNIT_PX, rowHeight * rows * UNIT_PX);
  const context = canvas.getContext("2d")!;
  context.fillRect(0, 0, canvas.width, canvas.height);
  // A short film has fewer frames than there are cells.
  const seconds = Array.from({ length: cells }, (_, cell) => start + cell * secondsPerColumn)
    .filter((second) => second < start + duration)
    .map((second) => namedFrameTime(second, frameRate));
  const size = { width: frameWidth * UNIT_PX, height: frameHeight * UNIT_PX };
  let cell = 0;
  for await (const frame of framesAt(asset, seconds, size)) {
    const [column, row] = [cell % columns, Math.floor(cell / columns)];
    // Counts missing frames too, so their cells stay black and later ones keep their places.
    cell++;
    if (frame) context.drawImage(frame.canvas, column * size.width, (row * rowHeight + 1) * UNIT_PX);
  }
  drawTimecodeRuler(context, {
    ...{ cells, columns, secondsPerColumn, frameRate, start },
    columnWidth: size.width,
    rowHeight: rowHeight * UNIT_PX,
    rulerHeight: UNIT_PX,
  });
  return { dataUrl: await pngDataUrl(canvas) };
}
