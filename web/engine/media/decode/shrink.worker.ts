/*
 * Turns video frames into small bitmaps, one at a time. Each message joins a promise chain,
 * because the canvases and the pixel buffer are shared between frames. The reply carries the
 * request's id, and lacks a picture if both ways of drawing fail.
 */
import { drawTurned, type TileShape } from "./draw-turned";

export interface ShrinkRequest {
  id: number;
  frame: VideoFrame;
  shape: TileShape;
}

export interface ShrinkReply {
  id: number;
  picture?: ImageBitmap;
}

const scope = self as unknown as {
  onmessage: (event: MessageEvent<ShrinkRequest>) => void;
  postMessage(reply: ShrinkReply, transfer: Transferable[]): void;
};
const inMemory = { willReadFrequently: true };
const whole = new OffscreenCanvas(1, 1);
const wholeContext = whole.getContext("2d", inMemory)!;
const small = new OffscreenCanvas(1, 1).getContext("2d", inMemory)!;
let pixels = new ImageData(1, 1);
let turn = Promise.resolve();

async function shrink(frame: VideoFrame, shape: TileShape): Promise<ImageBitmap> {
  const { width, height } = frame.visibleRect!;
  if (whole.width !== width || whole.height !== height) {
    whole.width = width;
    whole.height = height;
    // Four bytes a pixel, as the RGBA copy needs: 1920 by 1080 takes 8,294,400.
    pixels = new ImageData(width, height);
  }
  await frame.copyTo(pixels.data, { format: "RGBA" });
  wholeContext.putImageData(pixels, 0, 0);
  return drawTurned(small, whole, width, shape);
}

scope.onmessage = ({ data: { id, frame, shape } }) => {
  // Without the chain, a frame arriving during the wait for `copyTo` could overwrite or replace
  // `pixels`.
  turn = turn.then(async () => {
    try {
      // Some formats can't be copied as colours, only drawn.
      const picture = await shrink(frame, shape).catch(() =>
        drawTurned(small, frame, frame.displayWidth, shape),
      );
      scope.postMessage({ id, picture }, [picture]);
    } catch {
      scope.postMessage({ id }, []);
    } finally {
      // The frame was transferred here, so this thread must release it, whichever reply went out.
      frame.close();
    }
  });
};
