/*
 * Draws the loudness of a file's sound as rows of bars under a time ruler, tints the silent
 * stretches red and also answers them in seconds. The layout comes first, because it decides how
 * many peaks are read: one for each bar. Silences are found and drawn as places in that list of
 * peaks and become seconds of the file only in the answer.
 */
import { type AssetRecord, loadPrimaryAudioTrack } from "@document/sources";
import { clamp } from "@ground/basics";
import { SILENT_PEAK } from "../audio/loudness";
import {
  clampWindow,
  drawTimecodeRuler,
  type MediaWindow,
  pngDataUrl,
  SHEET_COLUMNS,
  SHEET_ROWS,
  UNIT_PX,
} from "./grid";
import { readAudioPeaks } from "./loudness";

const WAVE_UNITS = 6;
const COLUMN_UNITS = 6;
const BAR_PX = 2;
const SOUND_FRAME_RATE = 30;

const LEAST_SILENCE_SECONDS = 0.3;

export interface Stretch {
  start: number;
  end: number;
}

/** Where hardly anything is heard for a while, by places in the peaks. */
function findSilences(peaks: Uint8Array, peaksPerSecond: number): Stretch[] {
  const silences: Stretch[] = [];
  for (let at = 0; at < peaks.length; at++) {
    if (peaks[at]! > SILENT_PEAK) continue;
    const start = at;
    // Leaves `at` on the first louder place, which the outer loop may skip because it can't begin
    // a silence.
    while (at < peaks.length && peaks[at]! <= SILENT_PEAK) at++;
    // At 84 peaks a second the limit is 25.2, so a run needs 26 places; `end` is the place after
    // the last silent one.
    if (at - start >= LEAST_SILENCE_SECONDS * peaksPerSecond) silences.push({ start, end: at });
  }
  return silences;
}

export interface WaveformLayout {
  rows: number;
  /** Pixels. */
  rowWidth: number;
  rowHeight: number;
  /** From a row's top to its waveform. */
  offset: number;
  height: number;
}

/** Draws loudness in rows, and marks the silent stretches. */
export function drawWaveformRows(
  context: OffscreenCanvasRenderingContext2D,
  peaks: Uint8Array,
  silences: readonly Stretch[],
  { rows, rowWidth, rowHeight, offset, height }: WaveformLayout,
): void {
  const perRow = Math.floor(rowWidth / BAR_PX);
  context.fillStyle = "white";
  // The number of peaks is rounded up and may exceed the bars that fit; the cut keeps a surplus
  // one from starting another row.
  for (const [at, peak] of peaks.subarray(0, rows * perRow).entries()) {
    const middle = Math.floor(at / perRow) * rowHeight + offset + height / 2;
    // Even a peak of 0 gets a bar one pixel high, so silence shows as a thin line.
    const bar = Math.max((peak / 255) * height, 1);
    context.fillRect(BAR_PX * (at % perRow), middle - bar / 2, BAR_PX, bar);
  }
  context.fillStyle = "rgba(255, 64, 64, 0.4)";
  for (const { start, end } of silences) {
    for (let from = start; from < end; ) {
      const row = Math.floor(from / perRow);
      // A silence that runs over a row's end is drawn in pieces: with 840 bars a row, 800 to 900
      // becomes 800 to 840 and 840 to 900.
      const to = Math.min(end, (row + 1) * perRow);
      if (row < rows)
        context.fillRect(BAR_PX * (from % perRow), row * rowHeight + offset, BAR_PX * (to - from), height);
      from = to;
    }
  }
}

/** One picture of how loud a file is, in rows under their times, and its silent stretches in seconds. */
export async function renderWaveformImage(
  asset: AssetRecord,
  window: MediaWindow = {},
  scale = 1,
): Promise<{ dataUrl: string; silences: Stretch[] }> {
  const track = await loadPrimaryAudioTrack(asset);
  if (!track) throw new Error("No audio track found, so no waveform can be rendered.");
  if (!(await track.canDecode())) {
    const codec = (await track.getCodec()) ?? "unknown";
    throw new Error(
      `This browser's audio decoder can't handle the "${codec}" codec, so no waveform can be rendered.`,
    );
  }
  const { start, duration } = clampWindow(window, asset.duration ?? (await track.computeDuration()));
  const waveHeight = clamp(Math.round(WAVE_UNITS * scale), 1, SHEET_ROWS - 1);
  const columnUnits = clamp(Math.round(COLUMN_UNITS * scale), 1, SHEET_COLUMNS);
  const rowHeight = (waveHeight + 1) * UNIT_PX;
  const [rows, columns] = [
    Math.floor(SHEET_ROWS / (waveHeight + 1)),
    Math.floor(SHEET_COLUMNS / columnUnits),
  ];
  const cells = rows * columns;
  const secondsPerColumn = duration / cells;
  const columnWidth = columnUnits * UNIT_PX;
  // Gives each bar its own peak. At scale 1 there are 7 rows of 10 columns, each 168 pixels wide;
  // for 70 seconds a column lasts 1 second and holds 84 bars.
  const peaksPerSecond = columnWidth / secondsPerColumn / BAR_PX;

  const canvas = new OffscreenCanvas(columns * columnWidth, rowHeight * rows);
  const context = canvas.getContext("2d")!;
  // A new context fills with black, which the white bars and labels need behind them.
  context.fillRect(0, 0, canvas.width, canvas.height);
  const peaks = await readAudioPeaks(asset, { start, end: start + duration, perSecond: peaksPerSecond });
  const silences = findSilences(peaks, peaksPerSecond);
  drawWaveformRows(context, peaks, silences, {
    rows,
    rowWidth: canvas.width,
    rowHeight,
    offset: UNIT_PX,
    height: waveHeight * UNIT_PX,
  });
  drawTimecodeRuler(context, {
    ...{ cells, columns, columnWidth, rowHeight, secondsPerColumn, start },
    rulerHeight: UNIT_PX,
    frameRate: asset.type === "VIDEO" ? (asset.frameRate ?? SOUND_FRAME_RATE) : SOUND_FRAME_RATE,
  });
  // Places count from the window's start, so that is added to get seconds of the file.
  const toSeconds = (place: number) => start + place / peaksPerSecond;
  return {
    dataUrl: await pngDataUrl(canvas),
    silences: silences.map((one) => ({ start: toSeconds(one.start), end: toSeconds(one.end) })),
  };
}
