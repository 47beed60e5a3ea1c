/*
 * Draws the frames of a stretch of a video into grids of labelled cells, for an assistant that can
 * only look at still pictures. The times of the frames are listed first and thinned out, and only
 * those kept are decoded, in the order in which the cells are filled. Inside, times are those of
 * the file, which may not start at 0; `begin` is taken off for labels and results.
 */
import { clamp } from "@ground/basics";
import { drawingContext, type EncodedPicture, encodePicture, PHOTO_EDGE } from "./pictures";
import { listFrameTimes, withVideo } from "./video";

const CELL_WIDTH = 320;
const COLUMNS = 4;
const ROWS = 3;
const LABEL_HEIGHT = 18;
const LABEL_LEFT = 6;
const QUALITY = 0.82;
const MOST_FRAMES = 48;
/**
 * Half of this is added to each time asked for, so that a rounding error can't bring up the frame
 * before.
 */
const ROUNDING_SECONDS = 0.001;

const CANNOT = "This video can't be decoded here";

export interface FrameSheets {
  sheets: EncodedPicture[];
  /** Seconds of the clip, one for each frame shown. */
  times: number[];
  fps: number;
  /** Every so manieth frame is shown. */
  every: number;
}

/** Every frame of a stretch of a video on sheets with its time and number, or every second, third … of many. */
export function velkVideoFrameSheets(
  file: Blob,
  start: number,
  end: number,
  most = MOST_FRAMES,
  signal?: AbortSignal,
): Promise<FrameSheets> {
  return withVideo(file, signal, { noVideo: CANNOT, cannotDecode: CANNOT }, async (video) => {
    const { track, begin, length, width, height } = video;
    // A stretch wholly past the end shrinks to nothing: 12 to 13 s of a 10 s clip become 10 to 10,
    // and that is refused.
    const from = clamp(start, 0, length);
    const to = clamp(end, from, length);
    if (to <= from) {
      const whole = Math.round(length * 10) / 10;
      throw new Error(`Nothing between ${start} s and ${end} s — the clip is ${whole} s long`);
    }
    const all = await listFrameTimes(track, begin + from, begin + to);
    if (!all.length) throw new Error("No frames in that range");
    const span = all.at(-1)! - all[0]!;
    // Counted in steps between frames: 16 frames over 0.5 s are 15 steps, so 30 fps. A single
    // frame has no step and is taken as 30.
    const fps = all.length > 1 ? (all.length - 1) / (span || 1) : 30;
    // Rounded up to stay within `most`: 49 frames give every 2nd, so 25 are shown.
    const every = Math.max(1, Math.ceil(all.length / most));
    const shown = all.filter((_, at) => at % every === 0);

    const { VideoSampleSink } = await import("mediabunny");
    const cellHeight = Math.max(1, Math.round((CELL_WIDTH * height) / width));
    const samples = new VideoSampleSink(track).samplesAtTimestamps(
      shown.map((time) => time + ROUNDING_SECONDS / 2),
    );
    const sheets: EncodedPicture[] = [];
    try {
      for (let next = 0; next < shown.length; next += COLUMNS * ROWS) {
        const onSheet = shown.slice(next, next + COLUMNS * ROWS);
        const size = {
          width: COLUMNS * CELL_WIDTH,
          height: Math.ceil(onSheet.length / COLUMNS) * (cellHeight + LABEL_HEIGHT),
        };
        const canvas = new OffscreenCanvas(size.width, size.height);
        const context = drawingContext(canvas);
        context.fillStyle = "#111";
        context.fillRect(0, 0, size.width, size.height);
        context.font = "12px ui-monospace, Menlo, monospace";
        context.textBaseline = "middle";
        context.fillStyle = "white";
        for (const [at, time] of onSheet.entries()) {
          signal?.throwIfAborted();
          // Exactly one sample is taken for each cell, or pictures and labels would drift apart.
          // Where none comes, the cell stays dark but keeps its label.
          const { value: sample } = await samples.next();
          const x = (at % COLUMNS) * CELL_WIDTH;
          const y = Math.floor(at / COLUMNS) * (cellHeight + LABEL_HEIGHT);
          sample?.draw(context, x, y, CELL_WIDTH, cellHeight);
          // Decoded frames hold memory outside the garbage collector's reach until they are
          // closed.
          sample?.close();
          const seconds = time - begin;
          const label = `${seconds.toFixed(3)} s | frame ${Math.round(seconds * fps)}`;
          context.fillText(label, x + LABEL_LEFT, y + cellHeight + LABEL_HEIGHT / 2);
        }
        sheets.push(await encodePicture(canvas, size, PHOTO_EDGE, { quality: QUALITY }));
      }
    } finally {
      // Ends the decoding also after an abort or an error halfway.
      await samples.return();
    }
    return {
      sheets,
      times: shown.map((time) => Math.round((time - begin) * 1000) / 1000),
      fps: Math.round(fps * 100) / 100,
      every,
    };
  });
}
