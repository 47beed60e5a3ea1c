/*
 * Turns blurhashes into small PNG data addresses that a tile can show while its picture loads. A
 * tile gets a remembered address at once, or a signal that a later frame fills. Jobs wait in one
 * set; each run takes them in order until its time is used up, then plans another run for the
 * rest. Results are remembered by hash, so equal hashes are decoded once while they are kept.
 */
import { type Accessor, createSignal, onCleanup } from "solid-js";
import type { MediaItem } from "../client/record";
import { decodeBlurhash } from "./blurhash";

const LONG_SIDE = 16;
const BUDGET_MS = 3;
const KEPT_PREVIEWS = 1500;

type Encode = (pixels: Uint8ClampedArray<ArrayBuffer>, width: number, height: number) => string | undefined;

let canvas: HTMLCanvasElement | undefined;
/** A picture's address that holds the picture. */
const encodePng: Encode = (pixels, width, height) => {
  canvas ??= document.createElement("canvas");
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext("2d");
  context?.putImageData(new ImageData(pixels, width, height), 0, 0);
  return context ? canvas.toDataURL("image/png") : undefined;
};

interface Job {
  hash: string;
  width: number;
  height: number;
  isWanted: () => boolean;
  settle: (address: string | undefined) => void;
}

function previewSize({ width, height }: Pick<MediaItem, "width" | "height">): [number, number] {
  if (!(width > 0 && height > 0)) return [LONG_SIDE, LONG_SIDE];
  // 1600 by 900 gives a scale of 0.01 and a preview of 16 by 9. At 4000 by 100 the short side
  // would round to 0, so it is raised to 1.
  const scale = LONG_SIDE / Math.max(width, height);
  return [Math.max(1, Math.round(width * scale)), Math.max(1, Math.round(height * scale))];
}

/** Draws the blurred previews of pictures that are still on their way, a few in each frame. */
export function createBlurPreviewQueue({
  encode = encodePng,
  schedule = requestAnimationFrame as (run: () => void) => unknown,
  now = () => performance.now(),
  budgetMs = BUDGET_MS,
  maxEntries = KEPT_PREVIEWS,
} = {}) {
  const known = new Map<string, string | undefined>();
  const jobs = new Set<Job>();
  let isScheduled = false;

  // A Map keeps the order of insertion, so deleting first moves the hash to the young end, and the
  // first key is the one to drop. An undefined address is kept too: a hash that can't be decoded
  // isn't tried again while it is remembered.
  function keep(hash: string, address: string | undefined): void {
    known.delete(hash);
    known.set(hash, address);
    if (known.size > maxEntries) known.delete(known.keys().next().value!);
  }
  function plan(): void {
    if (isScheduled || jobs.size === 0) return;
    isScheduled = true;
    schedule(run);
  }
  function run(): void {
    // Cleared before the work, or the plan() at the end would take this run for one still to come.
    isScheduled = false;
    const start = now();
    for (const job of jobs) {
      if (now() - start >= budgetMs) break;
      jobs.delete(job);
      // An unwanted job is dropped without settling, so its signal stays undefined.
      if (!job.isWanted()) continue;
      if (!known.has(job.hash)) {
        const pixels = decodeBlurhash(job.hash, job.width, job.height);
        keep(job.hash, pixels ? encode(pixels, job.width, job.height) : undefined);
      }
      job.settle(known.get(job.hash));
    }
    plan();
  }

  return {
    /** For a tile: gives nothing until the preview is there. */
    preview(item: MediaItem, isWanted: () => boolean): Accessor<string | undefined> {
      const hash = item.blurhash;
      if (!hash) return () => undefined;
      if (known.has(hash)) {
        const address = known.get(hash);
        keep(hash, address);
        return () => address;
      }
      const [address, settle] = createSignal<string>();
      const [width, height] = previewSize(item);
      const job: Job = { hash, width, height, isWanted, settle };
      jobs.add(job);
      // A tile that goes away takes its waiting job along, which needs a reactive owner where
      // preview is called.
      onCleanup(() => jobs.delete(job));
      plan();
      return address;
    },
    size: () => known.size,
    pending: () => jobs.size,
  };
}

let shared: ReturnType<typeof createBlurPreviewQueue> | undefined;
export const blurPreviews = () => (shared ??= createBlurPreviewQueue());
