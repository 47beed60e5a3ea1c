import { hasGraphicsCard } from "@engine/page";
import type { TileShape } from "./draw-turned";
import type { ShrinkReply, ShrinkRequest } from "./shrink.worker";

const waiting = new Map<number, (picture: ImageBitmap | null) => void>();
let worker: Worker | null = null;
let lastId = 0;

function ensureWorker(): Worker {
  if (worker) return worker;
  worker = new Worker(new URL("./shrink.worker.ts", import.meta.url), { type: "module" });
  worker.onmessage = ({ data }: MessageEvent<ShrinkReply>) => settle(data.id, data.picture ?? null);
  worker.onerror = () => {
    worker?.terminate();
    worker = null;
    for (const id of waiting.keys()) settle(id, null);
  };
  return worker;
}

/** Starts the thread before the first frame is there. */
export function prepareShrinking(): void {
  if (!hasGraphicsCard()) ensureWorker();
}

function settle(id: number, picture: ImageBitmap | null) {
  waiting.get(id)?.(picture);
  waiting.delete(id);
}

/**
 * Makes a small picture of a video's frame on a thread of its own, and closes the frame. For machines without a
 * graphics card: drawing a frame there takes ten times as long, and keeps the page from doing anything else.
 */
export function shrinkFrame(frame: VideoFrame, shape: TileShape): Promise<ImageBitmap | null> {
  const id = ++lastId;
  const made = new Promise<ImageBitmap | null>((resolve) => waiting.set(id, resolve));
  ensureWorker().postMessage({ id, frame, shape } satisfies ShrinkRequest, [frame]);
  return made;
}
