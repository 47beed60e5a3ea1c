/*
 * Renders chosen frames of a film as base64 PNGs, either one picture for each frame or several on
 * labelled contact sheets. Both ways first settle the list of times, then pull frames from the
 * film in that same order, so a frame's position ties it to its time. A missing frame throws,
 * since a gap would shift all later labels.
 */
import type { AssetRecord } from "@engine/media/source";
import { formatCompactTimecode } from "@engine/world/time";
import { chooseContactSheetGrid, drawContactSheet, splitIntoSheets } from "./contact-sheet";
import { framesAt, namedFrameTime } from "./film-frames";
import { clampWindow, type MediaWindow, pngDataUrl } from "./grid";
import { selectNovelFrames } from "./novel-frames";

const MOST_FRAMES = 30;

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

/**
 * Explicit times win over auto, count and the window; an empty list of times counts as none given.
 */
async function chooseTimes(asset: AssetRecord, { times, count, auto, ...window }: FrameChoice) {
  const duration = asset.duration ?? 0;
  if (times?.length) {
    // Checks the whole list before it is cut to the limit. An asset without a duration counts as 0
    // seconds long, so only time 0 passes.
    const late = times.find((time) => time < -duration || time > duration);
    if (late !== undefined)
      throw new Error(`${late}s is not within the film, which lasts ${duration.toFixed(2)}s.`);
    const fromStart = times.map((time) => (time < 0 ? duration + time : time));
    // In a film of 10 seconds, -2 has become 8 by now, which is why sorting comes after the
    // conversion. The cut then drops the latest times. Duplicates stay.
    return fromStart.sort((a, b) => a - b).slice(0, MOST_FRAMES);
  }
  const { start, duration: length } = clampWindow(window, duration);
  const most = Math.min(count ?? MOST_FRAMES, MOST_FRAMES);
  if (auto) return selectNovelFrames(asset, { from: start, to: start + length, max: most });
  // Even steps that leave out the end of the window: 4 frames over 10 seconds from 0 fall at 0,
  // 2.5, 5 and 7.5.
  return Array.from({ length: most }, (_, at) => start + (at * length) / most);
}

const sizeOf = ({ width = 16, height = 9 }: AssetRecord) => ({ width, height });

/** Frames of a film, each as a picture with at most so many pixels. */
export async function renderFilmFrames(
  asset: AssetRecord,
  choice: FrameChoice,
  mostPixels = Number.POSITIVE_INFINITY,
): Promise<FrameSheet[]> {
  const times = await chooseTimes(asset, choice);
  const { width, height } = sizeOf(asset);
  // The limit is on area, so each side takes the square root: 1920 by 1080 with at most 518,400
  // pixels gives 0.5, thus 960 by 540. Frames are not enlarged.
  const scale = Math.min(1, Math.sqrt(mostPixels / (width * height)));
  const [shownWidth, shownHeight] = [width, height].map((side) => Math.max(1, Math.round(side * scale)));
  const frameRate = asset.frameRate ?? 30;
  const shown = times.map((time) => namedFrameTime(time, frameRate));
  const drawn: FrameSheet[] = [];
  for await (const frame of framesAt(asset, shown, { width: shownWidth!, height: shownHeight! })) {
    // One picture is added for each frame, so the number drawn so far is the index of the current
    // time.
    const time = times[drawn.length]!;
    if (!frame) throw new Error(`No frame found at ${time}s.`);
    const canvas = new OffscreenCanvas(shownWidth!, shownHeight!);
    canvas.getContext("2d")!.drawImage(frame.canvas, 0, 0);
    const base64 = (await pngDataUrl(canvas)).split(",")[1]!;
    drawn.push({ timecode: formatCompactTimecode(time, frameRate), base64 });
  }
  return drawn;
}

/** Frames of a film on contact sheets, each with its time. */
export async function renderFrameSheets(
  asset: AssetRecord,
  choice: FrameChoice,
  perSheet?: number,
): Promise<FrameSheet[]> {
  const times = await chooseTimes(asset, choice);
  const size = sizeOf(asset);
  const sheets = splitIntoSheets(times.length, perSheet).map((count) => ({
    count,
    grid: chooseContactSheetGrid(count, size),
  }));
  // A single run through the film serves all sheets, so its frames are fetched at the size of the
  // widest cell among them.
  const largest = sheets.reduce((a, b) => (b.grid.cellWidth > a.grid.cellWidth ? b : a)).grid;
  const frameRate = asset.frameRate ?? 30;
  const shown = times.map((time) => namedFrameTime(time, frameRate));
  const frames = framesAt(asset, shown, { width: largest.cellWidth, height: largest.cellHeight });
  const drawn: FrameSheet[] = [];
  // Counts across all sheets, not within one.
  let next = 0;
  for (const { count, grid } of sheets) {
    const labels = times.slice(next, next + count).map((time) => formatCompactTimecode(time, frameRate));
    const images: { image: ImageBitmap; label: string }[] = [];
    for (const label of labels) {
      const { value: frame } = await frames.next();
      if (!frame) throw new Error(`No frame found at ${times[next]}s.`);
      // The film's next frame takes its canvas.
      images.push({ image: await createImageBitmap(frame.canvas), label });
      next++;
    }
    // The set merges equal labels, so a sheet with one frame shows a single time and not a range.
    const timecode = [...new Set([labels[0], labels.at(-1)])].join("–");
    drawn.push({ timecode, base64: await drawContactSheet(images, grid) });
    // Bitmaps hold their pixels until closed, which must wait until the sheet is drawn.
    for (const { image } of images) image.close();
  }
  // Frames were pulled by hand, without a loop that would end the generator, so it is ended here.
  await frames.return();
  return drawn;
}
