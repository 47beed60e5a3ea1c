import { drawTurned, type TileShape } from "./draw-turned";

export interface FrameRequest {
  id: number;
  frame: VideoFrame;
  /** What to make of it: a small picture, or all its colours, in this memory. */
  wanted: TileShape | ArrayBuffer;
}

export interface FrameReply {
  id: number;
  made?: ImageBitmap | ArrayBuffer;
}

const scope = self as unknown as {
  onmessage: (event: MessageEvent<FrameRequest>) => void;
  postMessage(reply: FrameReply, transfer: Transferable[]): void;
};
const inMemory = { willReadFrequently: true };
const upright = new OffscreenCanvas(1, 1);
const uprightContext = upright.getContext("2d", inMemory)!;
const small = new OffscreenCanvas(1, 1).getContext("2d", inMemory)!;
// Kept from frame to frame: fresh memory costs more than filling it.
let pixels = new ImageData(1, 1);
let fewer = new ImageData(1, 1);
let turn = Promise.resolve();

async function shrink(frame: VideoFrame, shape: TileShape): Promise<ImageBitmap> {
  const { width, height } = frame.visibleRect!;
  if (pixels.width !== width || pixels.height !== height) pixels = new ImageData(width, height);
  await frame.copyTo(pixels.data, { format: "RGBA" });
  const across = shape.rotation % 180 === 0 ? shape.width : shape.height;
  const picture = everyNth(pixels, Math.max(1, Math.floor(width / across)));
  upright.width = picture.width;
  upright.height = picture.height;
  uprightContext.putImageData(picture, 0, 0);
  const fits = picture.width === shape.width && picture.height === shape.height;
  if (fits && shape.rotation === 0 && !shape.mirrored) return upright.transferToImageBitmap();
  return drawTurned(small, upright, picture.width, shape);
}

/** The mean of two pixels, all channels at once: rounded up, then down, so that two steps keep the brightness. */
const meanUp = (a: number, b: number) => (a | b) - (((a ^ b) >>> 1) & 0x7f7f7f7f);
const meanDown = (a: number, b: number) => (a & b) + (((a ^ b) >>> 1) & 0x7f7f7f7f);

/** A picture smaller by a whole factor, from four pixels each. Canvases take ten times as long for it. */
function everyNth(source: ImageData, factor: number): ImageData {
  if (factor === 1) return source;
  const width = Math.floor(source.width / factor);
  const height = Math.floor(source.height / factor);
  if (fewer.width !== width || fewer.height !== height) fewer = new ImageData(width, height);
  const from = new Int32Array(source.data.buffer);
  const to = new Int32Array(fewer.data.buffer);
  const step = factor >> 1;
  const down = step * source.width;
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0, i = y * factor * source.width; x < width; x++, i += factor) {
      to[at++] = meanDown(meanUp(from[i]!, from[i + step]!), meanUp(from[i + down]!, from[i + down + step]!));
    }
  }
  return fewer;
}

async function copy(frame: VideoFrame, memory: ArrayBuffer): Promise<ArrayBuffer> {
  await frame.copyTo(memory, { format: "RGBA" });
  return memory;
}

scope.onmessage = ({ data: { id, frame, wanted } }) => {
  turn = turn.then(async () => {
    try {
      const made =
        wanted instanceof ArrayBuffer
          ? await copy(frame, wanted)
          : // Some formats can't be copied as colours, only drawn.
            await shrink(frame, wanted).catch(() => drawTurned(small, frame, frame.displayWidth, wanted));
      scope.postMessage({ id, made }, [made]);
    } catch {
      scope.postMessage({ id }, []);
    } finally {
      frame.close();
    }
  });
};
