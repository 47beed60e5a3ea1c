import { hasGraphicsCard } from "@ground/page";
import type { VideoSample } from "mediabunny";
import { copyFrame } from "./shrink";

type Context = OffscreenCanvasRenderingContext2D;

// Kept from frame to frame: fresh memory costs more than filling it.
let spare: ArrayBuffer[] = [];
const MOST_SPARE = 2;
let scratch: Context | null = null;

/**
 * A decoded frame's colours, or null where it has to be drawn. Without a graphics card, copying them is up to ten times as
 * fast as drawing the frame, which would also leave a copy of each in memory. Another thread does it for those who ask
 * ahead.
 */
export async function copySample(sample: VideoSample, isAhead = true): Promise<ImageData | null> {
  // Half-clear colours are drawn: copied ones would have to be mixed with their clearness first.
  if (sample.hasAlpha !== false || hasGraphicsCard()) return null;
  const { width, height } = sample.visibleRect;
  const size = 4 * width * height;
  const kept = spare.pop();
  let memory: ArrayBuffer | null = kept?.byteLength === size ? kept : new ArrayBuffer(size);
  try {
    if (isAhead) memory = await copyFrame(sample.toVideoFrame(), memory);
    else await sample.copyTo(memory, { format: "RGBA" });
  } catch {
    // Some formats can't be copied as colours.
    return null;
  }
  return memory && new ImageData(new Uint8ClampedArray(memory), width, height);
}

/** Fills a canvas with a decoded frame, upright. Its transform must be untouched. */
export async function paintSample(
  context: Context,
  sample: VideoSample,
  copied = copySample(sample, false),
): Promise<void> {
  const pixels = await copied;
  if (!pixels) return draw(context, sample);
  place(context, pixels, sample);
  spare = [pixels.data.buffer, ...spare].slice(0, MOST_SPARE);
}

function draw(context: Context, sample: VideoSample): void {
  const { width, height } = context.canvas;
  context.clearRect(0, 0, width, height);
  sample.draw(context, 0, 0, width, height);
}

function place(context: Context, pixels: ImageData, { rotation, flip }: VideoSample): void {
  const { width, height } = context.canvas;
  if (rotation === 0 && !flip && pixels.width === width && pixels.height === height) {
    context.putImageData(pixels, 0, 0);
    return;
  }
  scratch ??= new OffscreenCanvas(1, 1).getContext("2d")!;
  if (scratch.canvas.width !== pixels.width) scratch.canvas.width = pixels.width;
  if (scratch.canvas.height !== pixels.height) scratch.canvas.height = pixels.height;
  scratch.putImageData(pixels, 0, 0);
  const [across, down] = rotation % 180 === 0 ? [width, height] : [height, width];
  context.setTransform(flip ? -1 : 1, 0, 0, 1, width / 2, height / 2);
  context.rotate((rotation * Math.PI) / 180);
  context.drawImage(scratch.canvas, -across / 2, -down / 2, across, down);
  context.resetTransform();
}
