import { hasGraphicsCard } from "@engine/page";
import type { VideoSample } from "mediabunny";

type Context = OffscreenCanvasRenderingContext2D;

// Kept from frame to frame, as large as the largest: fresh memory costs more than filling it.
let memory = new ArrayBuffer(0);
let scratch: Context | null = null;
let turn: Promise<unknown> = Promise.resolve();

/**
 * Fills a canvas with a decoded frame, upright. Its transform must be untouched. Without a graphics card, copying a
 * frame's colours is up to ten times as fast as drawing it, which would also leave a copy of every frame in memory.
 */
export async function paintSample(context: Context, sample: VideoSample): Promise<void> {
  // Half-clear colours are drawn: copied ones would have to be mixed with their clearness first.
  const isCopied = sample.hasAlpha === false && !hasGraphicsCard();
  // Some formats can't be copied as colours, only drawn.
  if (!isCopied || !(await copySample(context, sample).then(Boolean, () => false))) draw(context, sample);
}

function draw(context: Context, sample: VideoSample): void {
  const { width, height } = context.canvas;
  context.clearRect(0, 0, width, height);
  sample.draw(context, 0, 0, width, height);
}

/** One copy at a time, as all share the memory. */
function copySample(context: Context, sample: VideoSample): Promise<true> {
  const copied = turn.then(async () => {
    const { width, height } = sample.visibleRect;
    const size = 4 * width * height;
    if (memory.byteLength < size) memory = new ArrayBuffer(size);
    const pixels = new Uint8ClampedArray(memory, 0, size);
    await sample.copyTo(pixels, { format: "RGBA" });
    place(context, new ImageData(pixels, width, height), sample);
    return true as const;
  });
  turn = copied.catch(() => {});
  return copied;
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
