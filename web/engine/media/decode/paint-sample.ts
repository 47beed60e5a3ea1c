import type { VideoSample } from "mediabunny";

type Context = OffscreenCanvasRenderingContext2D;

// Kept from frame to frame, as large as the largest: fresh memory costs more than filling it.
let memory = new ArrayBuffer(0);
let scratch: Context | null = null;
let turn: Promise<unknown> = Promise.resolve();

/**
 * Fills a canvas with a decoded frame, upright. Its transform must be untouched. Without a graphics card, copying a
 * frame's colours is ten times as fast as drawing it; with one, drawing may be. The first frame tells which.
 */
export async function paintSample(context: Context, sample: VideoSample): Promise<void> {
  // Half-clear colours are drawn: copied ones would have to be mixed with their clearness first.
  const isCopied = sample.hasAlpha === false && (await isCopyingFaster(sample));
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

const TRIES = 2;
let copyingIsFaster: Promise<boolean> | null = null;

function isCopyingFaster(sample: VideoSample): Promise<boolean> {
  copyingIsFaster ??= compareWays(sample).catch(() => {
    // This film can't be copied. The next one may.
    copyingIsFaster = null;
    return false;
  });
  return copyingIsFaster;
}

async function compareWays(sample: VideoSample): Promise<boolean> {
  const canvas = new OffscreenCanvas(sample.displayWidth, sample.displayHeight);
  const context = canvas.getContext("2d")!;
  const fastest = async (way: (context: Context, sample: VideoSample) => unknown) => {
    let best = Infinity;
    for (let i = 0; i < TRIES; i++) {
      const from = performance.now();
      await way(context, sample);
      // Canvases only note what to draw until someone looks.
      context.getImageData(0, 0, 1, 1);
      best = Math.min(best, performance.now() - from);
    }
    return best;
  };
  return (await fastest(copySample)) < (await fastest(draw));
}
