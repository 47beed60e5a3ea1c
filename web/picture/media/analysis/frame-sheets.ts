import type { AssetRecord } from "@document/sources";
import { formatCompactTimecode } from "@document/time";
import type { Size } from "@ground/basics";
import { chooseContactSheetGrid, drawContactSheet, splitIntoSheets } from "./contact-sheet";
import { framesAt, namedFrameTime } from "./film-frames";
import { clampWindow, type MediaWindow, pngDataUrl } from "./grid";
import { selectNovelFrames } from "./novel-frames";

/** Picked frames, where nobody says how many. */
const AUTO_FRAME_DEFAULT_MAX = 30;

export interface FrameSheet {
  /** The times of its first and last frame. */
  timecode: string;
  /** A PNG file. */
  base64: string;
}

export interface FrameChoice extends MediaWindow {
  /** Seconds of the clip, below 0 from its end. In place of a number of frames. */
  times?: readonly number[];
  count?: number;
  /** Picks those that show something new. */
  auto?: boolean;
}

/** Seconds of the clip, in the order in which they are wanted. */
async function chooseTimes(asset: AssetRecord, choice: FrameChoice): Promise<number[]> {
  const { times, count = AUTO_FRAME_DEFAULT_MAX, auto, ...window } = choice;
  const duration = asset.duration ?? 0;
  if (times?.length) {
    const late = times.find((time) => Math.abs(time) > duration);
    if (late !== undefined)
      throw new Error(`${late}s is not within the film, which lasts ${duration.toFixed(2)}s.`);
    return times.map((time) => (time < 0 ? duration + time : time));
  }
  const { start, duration: length } = clampWindow(window, duration);
  if (auto) return selectNovelFrames(asset, { from: start, to: start + length, max: count });
  return Array.from({ length: count }, (_, at) => start + (at * length) / count);
}

/** The size of a film's frames, made smaller where they have more pixels than wanted. */
function shownSize({ width = 16, height = 9 }: AssetRecord, mostPixels: number): Size {
  const scale = Math.min(1, Math.sqrt(mostPixels / (width * height)));
  return {
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  };
}

/** The frames at those times as they are decoded, the earliest first; `at` is their place in the list. */
async function* decodeFrames(asset: AssetRecord, times: readonly number[], size: Size) {
  const { frameRate = 30 } = asset;
  const order = [...times.keys()].sort((a, b) => times[a]! - times[b]!);
  const seconds = order.map((at) => namedFrameTime(times[at]!, frameRate));
  let next = 0;
  for await (const frame of framesAt(asset, seconds, size)) {
    const at = order[next++]!;
    if (!frame) throw new Error(`No frame found at ${times[at]}s.`);
    yield { at, canvas: frame.canvas, timecode: formatCompactTimecode(times[at]!, frameRate) };
  }
}

/** Frames of a film, each as a picture with at most so many pixels. */
export async function renderFilmFrames(
  asset: AssetRecord,
  choice: FrameChoice,
  mostPixels = Number.POSITIVE_INFINITY,
): Promise<FrameSheet[]> {
  const size = shownSize(asset, mostPixels);
  const drawn: FrameSheet[] = [];
  for await (const { at, canvas, timecode } of decodeFrames(asset, await chooseTimes(asset, choice), size)) {
    const picture = new OffscreenCanvas(size.width, size.height);
    picture.getContext("2d")!.drawImage(canvas, 0, 0);
    drawn[at] = { timecode, base64: (await pngDataUrl(picture)).split(",")[1]! };
  }
  return drawn;
}

/** Frames of a film on contact sheets, each with its time and at most so many pixels. */
export async function renderFrameSheets(
  asset: AssetRecord,
  choice: FrameChoice,
  { perSheet, mostPixels = Number.POSITIVE_INFINITY }: { perSheet?: number; mostPixels?: number } = {},
): Promise<FrameSheet[]> {
  const times = await chooseTimes(asset, choice);
  const size = shownSize(asset, mostPixels);
  const sheets = splitIntoSheets(times.length, perSheet).map((count) => ({
    missing: count,
    cells: new Array<{ image: ImageBitmap; label: string }>(count),
    grid: chooseContactSheetGrid(count, size),
  }));
  const places = sheets.flatMap((sheet) => [...sheet.cells.keys()].map((cell) => ({ sheet, cell })));
  const largest = sheets.reduce((a, b) => (b.grid.cellWidth > a.grid.cellWidth ? b : a)).grid;
  const cellSize = { width: largest.cellWidth, height: largest.cellHeight };
  const drawn: FrameSheet[] = [];
  for await (const { at, canvas, timecode } of decodeFrames(asset, times, cellSize)) {
    const { sheet, cell } = places[at]!;
    // The film's next frame takes its canvas.
    sheet.cells[cell] = { image: await createImageBitmap(canvas), label: timecode };
    if (--sheet.missing) continue;
    const { cells, grid } = sheet;
    const ends = new Set([cells[0]!.label, cells.at(-1)!.label]);
    drawn[sheets.indexOf(sheet)] = {
      timecode: [...ends].join("–"),
      base64: await drawContactSheet(cells, grid),
    };
    for (const { image } of cells) image.close();
  }
  return drawn;
}
