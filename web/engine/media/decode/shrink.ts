import { hasGraphicsCard } from "@engine/page";
import type { TileShape } from "./draw-turned";
import type { ShrinkReply, ShrinkRequest } from "./shrink.worker";

/** Half of the processors: decoding the films takes the others. */
const MOST_WORKERS = Math.max(
  1,
  Math.min(4, Math.floor((globalThis.navigator?.hardwareConcurrency || 2) / 2)),
);

interface Shrinker {
  worker: Worker;
  waiting: Map<number, (picture: ImageBitmap | null) => void>;
}

const shrinkers = new Set<Shrinker>();
let lastId = 0;

function addShrinker(): Shrinker {
  const worker = new Worker(new URL("./shrink.worker.ts", import.meta.url), { type: "module" });
  const shrinker: Shrinker = { worker, waiting: new Map() };
  const settle = (id: number, picture: ImageBitmap | null) => {
    const hand = shrinker.waiting.get(id);
    shrinker.waiting.delete(id);
    hand?.(picture);
  };
  worker.onmessage = ({ data }: MessageEvent<ShrinkReply>) => settle(data.id, data.picture ?? null);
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

/**
 * Makes a small picture of a video's frame on a thread of its own, and closes the frame. For machines without a
 * graphics card: drawing a frame there takes ten times as long, and keeps the page from doing anything else.
 */
export function shrinkFrame(frame: VideoFrame, shape: TileShape): Promise<ImageBitmap | null> {
  const id = ++lastId;
  const { worker, waiting } = freeShrinker();
  const made = new Promise<ImageBitmap | null>((resolve) => waiting.set(id, resolve));
  worker.postMessage({ id, frame, shape } satisfies ShrinkRequest, [frame]);
  return made;
}
