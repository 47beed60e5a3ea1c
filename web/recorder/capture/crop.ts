import type { RecorderArea } from "@contracts/recorder";
import { clamp, type Size } from "@ground/basics";

/** A part of the captured picture, as shares of it. */
export interface CropShare {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Null for an area that lies outside, or for a screen without a size. */
export function normaliseCropArea(area: RecorderArea, bounds: Size): CropShare | null {
  if (!(bounds.width > 0 && bounds.height > 0)) return null;
  const x = clamp(area.x / bounds.width, 0, 1);
  const y = clamp(area.y / bounds.height, 0, 1);
  const width = clamp(area.width / bounds.width, 0, 1 - x);
  const height = clamp(area.height / bounds.height, 0, 1 - y);
  return width > 0 && height > 0 ? { x, y, width, height } : null;
}

/** In whole pixels. Colours have half as many, so that all begins and ends on even ones. */
export function cropPixels(crop: CropShare, { width, height }: Size): RecorderArea {
  const along = (start: number, length: number, whole: number) => {
    const from = clamp(2 * Math.round((start * whole) / 2), 0, Math.max(0, whole - 2));
    const size = 2 * Math.round((length * whole) / 2);
    return [from, clamp(size, Math.min(2, whole), 2 * Math.floor((whole - from) / 2) || whole)] as const;
  };
  const [x, across] = along(crop.x, crop.width, width);
  const [y, down] = along(crop.y, crop.height, height);
  return { x, y, width: across, height: down };
}

/** Of other frames the engine's recorder makes black films when they begin within a larger picture. */
const isPlanar = ({ format }: VideoFrame): boolean => /^(I4|NV)/.test(format ?? "");

interface TrackTools {
  MediaStreamTrackProcessor: new (from: {
    track: MediaStreamTrack;
  }) => { readable: ReadableStream<VideoFrame> };
  MediaStreamTrackGenerator: new (of: {
    kind: "video";
  }) => MediaStreamTrack & { writable: WritableStream<VideoFrame> };
}

/** A track that shows a part of another one's picture, of the same size for as long as it runs. */
export function cropVideoTrack(
  track: MediaStreamTrack,
  crop: CropShare,
  width: number,
  height: number,
): { track: MediaStreamTrack; width: number; height: number; stop(): void } {
  const { MediaStreamTrackProcessor: Processor, MediaStreamTrackGenerator: Generator } =
    globalThis as unknown as Partial<TrackTools>;
  if (!Processor || !Generator) {
    throw new Error("This version of Velk cannot record an area. Update Velk and try again.");
  }
  const size = cropPixels(crop, { width, height });
  const output = new Generator({ kind: "video" });
  let canvas: OffscreenCanvasRenderingContext2D | undefined;
  const ending = new AbortController();
  const cut = new TransformStream<VideoFrame, VideoFrame>({
    transform(frame, next) {
      let part: VideoFrame | null = null;
      try {
        const whole = frame.visibleRect ?? new DOMRectReadOnly(0, 0, frame.codedWidth, frame.codedHeight);
        const { x, y, ...sides } = cropPixels(crop, whole);
        if (isPlanar(frame)) {
          part = new VideoFrame(frame, {
            visibleRect: { x: whole.x + x, y: whole.y + y, ...sides },
            displayWidth: size.width,
            displayHeight: size.height,
          });
        } else {
          canvas ??= new OffscreenCanvas(size.width, size.height).getContext("2d", { alpha: false })!;
          canvas.drawImage(frame, x, y, sides.width, sides.height, 0, 0, size.width, size.height);
          part = new VideoFrame(canvas.canvas, { timestamp: frame.timestamp });
        }
        next.enqueue(part);
      } catch {
        part?.close();
      } finally {
        frame.close();
      }
    },
  });
  new Processor({ track }).readable
    .pipeThrough(cut)
    .pipeTo(output.writable, { signal: ending.signal })
    // Whoever ends it needs no word of it.
    .catch(() => {});
  return {
    track: output,
    width: size.width,
    height: size.height,
    stop() {
      ending.abort();
      output.stop();
    },
  };
}
