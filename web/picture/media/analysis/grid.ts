import { formatTimecode } from "@document/time";
import { clamp } from "@ground/basics";
import { dataAddress } from "@ground/page";

/** All sizes of a sheet count in these pixels. */
export const UNIT_PX = 28;
export const SHEET_COLUMNS = 64;
export const SHEET_ROWS = 52;

/** A stretch of a file in its seconds; without an end to its end. */
export interface MediaWindow {
  start?: number;
  end?: number;
}

/** The part of a window that the file has. */
export function clampWindow({ start = 0, end = Number.POSITIVE_INFINITY }: MediaWindow, duration: number) {
  const from = clamp(start, 0, duration);
  const to = clamp(end, from, duration);
  if (to <= from)
    throw new Error(
      `The requested window is empty; start (${from.toFixed(2)}s) is at or past end (${to.toFixed(2)}s).`,
    );
  return { start: from, duration: to - from };
}

export interface RulerLayout {
  cells: number;
  columns: number;
  /** Pixels. */
  columnWidth: number;
  rowHeight: number;
  rulerHeight: number;
  secondsPerColumn: number;
  frameRate: number;
  /** The second at which the first cell begins. */
  start: number;
}

const LEAST_GAP_PX = 10;

/** Writes above each row when its columns begin, as far as there is room. */
export function drawTimecodeRuler(
  context: OffscreenCanvasRenderingContext2D,
  { cells, columns, columnWidth, rowHeight, rulerHeight, secondsPerColumn, frameRate, start }: RulerLayout,
): void {
  const tick = Math.round(0.4 * rulerHeight);
  context.fillStyle = context.strokeStyle = "white";
  context.lineWidth = 2;
  context.textBaseline = "middle";
  let lastEnd = Number.NEGATIVE_INFINITY;
  for (let cell = 0; cell < cells; cell++) {
    const column = cell % columns;
    const [x, top] = [column * columnWidth, Math.floor(cell / columns) * rowHeight];
    if (column === 0) lastEnd = Number.NEGATIVE_INFINITY;
    if (x >= lastEnd) {
      context.beginPath();
      context.moveTo(x + 0.5, top + rulerHeight - tick);
      context.lineTo(x + 0.5, top + rulerHeight);
      context.stroke();
    }
    context.font =
      column === 0
        ? `bold ${Math.round(0.9 * rulerHeight)}px sans-serif`
        : `${Math.round(0.8 * rulerHeight)}px sans-serif`;
    const label = formatTimecode(start + cell * secondsPerColumn, frameRate);
    const end = x + 5 + context.measureText(label).width;
    if (x + 5 < lastEnd + LEAST_GAP_PX || end > columns * columnWidth) continue;
    context.fillText(label, x + 5, top + rulerHeight / 2 + 2);
    lastEnd = end;
  }
}

export const pngDataUrl = async (canvas: OffscreenCanvas): Promise<string> =>
  dataAddress(await canvas.convertToBlob({ type: "image/png" }));
