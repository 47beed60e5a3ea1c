import { hasGraphicsCard } from "@ground/page";
import type { TileShape } from "./draw-turned";
import type { FrameReply, FrameRequest } from "./shrink.worker";

/** Half of the processors: decoding the films takes the others. */
const MOST_WORKERS = Math.max(
  1,
  Math.min(4, Math.floor((globalThis.navigator?.hardwareConcurrency || 2) / 2)),
);

interface Shrinker {
  worker: Worker;
  waiting: Map<number, (made: FrameReply["made"] | null) => void>;
}

const shrinkers = new Set<Shrinker>();
let lastId = 0;

function addShrinker(): Shrinker {
  const worker = new Worker(new URL("./shrink.worker.ts", import.meta.url), { type: "module" });
  const shrinker: Shrinker = { worker, waiting: new Map() };
  const settle = (id: number, made: FrameReply["made"] | null) => {
    const hand = shrinker.waiting.get(id);
    shrinker.waiting.delete(id);
    hand?.(made);
  };
  worker.onmessage = ({ data }: MessageEvent<FrameReply>) => settle(data.id, data.made ?? null);
  worker.onerror = () => {
    worker.terminate();
    shrinkers.delete(shrinker);
    for (const id of [...shrinker.waiting.keys()]) settle(id, null);
  };
  shrinkers.add(shrinker);
  return shrinker;
}

/** The one with the least to do; another joins while all are busy. */
function freeShrinker(): Shrinker {
  let free: Shrinker | null = null;
  for (const shrinker of shrinkers) if (!free || shrinker.waiting.size < free.waiting.size) free = shrinker;
  return free && (free.waiting.size === 0 || shrinkers.size >= MOST_WORKERS) ? free : addShrinker();
}

/** Starts a thread before the first frame is there. */
export function prepareShrinking(): void {
  if (!hasGraphicsCard() && shrinkers.size === 0) addShrinker();
}

function ask<T extends ImageBitmap | ArrayBuffer>(
  frame: VideoFrame,
  wanted: FrameRequest["wanted"],
): Promise<T | null> {
  const id = ++lastId;
  const { worker, waiting } = freeShrinker();
  const made = new Promise<T | null>((resolve) => waiting.set(id, resolve as (made: unknown) => void));
  const memory = wanted instanceof ArrayBuffer ? [wanted] : [];
  worker.postMessage({ id, frame, wanted } satisfies FrameRequest, [frame, ...memory]);
  return made;
}

/**
 * Makes a small picture of a video's frame on a thread of its own, and closes the frame. For machines without a
 * graphics card: drawing a frame there takes ten times as long, and keeps the page from doing anything else.
 */
export const shrinkFrame = (frame: VideoFrame, shape: TileShape): Promise<ImageBitmap | null> =>
  ask<ImageBitmap>(frame, shape);

/** Puts the colours of a video's frame into memory on a thread of its own, and closes the frame. Null if it can't. */
export const copyFrame = (frame: VideoFrame, memory: ArrayBuffer): Promise<ArrayBuffer | null> =>
  ask<ArrayBuffer>(frame, memory);
