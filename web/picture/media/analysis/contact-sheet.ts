/*
 * Puts frames with their labels on sheets of at most 1536 px a side. `splitIntoSheets` says how
 * many frames go on each sheet, `chooseContactSheetGrid` finds the cells for such a number, and
 * `drawContactSheet` paints by that grid. The grid holds whole pixels, and its width and height
 * include margins and gaps.
 */
import { clamp, type Size } from "@ground/basics";
import { pngDataUrl } from "./grid";

const CONTACT_SHEET_MAX_FRAMES = 12;
const SHEET = { width: 1536, height: 1536 };
const MARGIN_PX = 16;
const GAP_PX = 8;
const BACKGROUND = "#111111";
const LEAST_BAND_PX = 30;

export interface ContactSheetGrid {
  columns: number;
  rows: number;
  cellWidth: number;
  cellHeight: number;
  width: number;
  height: number;
}

/** Splits frames among sheets, so that none has a few only. */
export function splitIntoSheets(count: number, perSheet = CONTACT_SHEET_MAX_FRAMES): number[] {
  // 13 frames make two sheets of 6 and 7 rather than 12 and 1. No frames make no sheets.
  const sheets = Math.ceil(count / clamp(perSheet, 1, CONTACT_SHEET_MAX_FRAMES));
  return Array.from(
    { length: sheets },
    (_, sheet) => Math.floor(((sheet + 1) * count) / sheets) - Math.floor((sheet * count) / sheets),
  );
}

/** Lays frames of one size out so that they come out as large as can be, and with few empty cells. */
export function chooseContactSheetGrid(count: number, frame: Size): ContactSheetGrid {
  const cells = clamp(count, 1, CONTACT_SHEET_MAX_FRAMES);
  let best: ContactSheetGrid | undefined;
  for (let columns = 1; columns <= cells; columns++) {
    const rows = Math.ceil(cells / columns);
    const width = SHEET.width - 2 * MARGIN_PX - GAP_PX * (columns - 1);
    const height = SHEET.height - 2 * MARGIN_PX - GAP_PX * (rows - 1);
    // The limit of 1 keeps small frames from being enlarged.
    const scale = Math.min(width / columns / frame.width, height / rows / frame.height, 1);
    const cellWidth = Math.max(1, Math.floor(frame.width * scale));
    const cellHeight = Math.max(1, Math.floor(frame.height * scale));
    const grid = {
      ...{ columns, rows, cellWidth, cellHeight },
      width: 2 * MARGIN_PX + columns * cellWidth + GAP_PX * (columns - 1),
      height: 2 * MARGIN_PX + rows * cellHeight + GAP_PX * (rows - 1),
    };
    // Larger cells win, then the smaller sheet. Six frames of 320 × 180 keep their size in one to
    // four columns; two columns win with 680 × 588 px.
    const isBetter =
      !best ||
      cellWidth > best.cellWidth ||
      (cellWidth === best.cellWidth && grid.width * grid.height < best.width * best.height);
    if (isBetter) best = grid;
  }
  return best!;
}

/** Frames with their labels on one sheet, as the base64 text of a PNG file. */
export async function drawContactSheet(
  frames: readonly { image: CanvasImageSource; label: string }[],
  { columns, cellWidth, cellHeight, width, height }: ContactSheetGrid,
): Promise<string> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d")!;
  context.fillStyle = BACKGROUND;
  context.fillRect(0, 0, width, height);
  context.textBaseline = "middle";
  // A twelfth of the cell, but at least 30 px for a readable label, and never more than the cell
  // itself.
  const band = Math.min(cellHeight, Math.max(LEAST_BAND_PX, Math.round(cellHeight / 12)));
  for (const [at, { image, label }] of frames.entries()) {
    const x = MARGIN_PX + (at % columns) * (cellWidth + GAP_PX);
    const y = MARGIN_PX + Math.floor(at / columns) * (cellHeight + GAP_PX);
    context.drawImage(image, x, y, cellWidth, cellHeight);
    context.fillStyle = "rgb(0 0 0 / 65%)";
    context.fillRect(x, y + cellHeight - band, cellWidth, band);
    context.fillStyle = "white";
    context.font = `600 ${Math.round(0.6 * band)}px sans-serif`;
    // The last argument squeezes a long label into its cell.
    context.fillText(label, x + 8, y + cellHeight - band / 2, cellWidth - 16);
  }
  // Only what follows the comma of the data URL is base64.
  return (await pngDataUrl(canvas)).split(",")[1]!;
}
