/*
 * Decides how urgently each tile's picture loads, and spreads the decoding of loaded pictures over
 * frames. Requests wait in three queues by priority; a pump starts them within shared limits, and
 * each one that ends makes room for the next. createImageDecodeState ties one element to this: it
 * asks for a decode, then reports loaded or failed only if nothing has changed meanwhile. The
 * queues and counts belong to the module, so all elements on the page compete for the same slots.
 */
import { createEffect, createSignal, on, onCleanup } from "solid-js";

/** How near a tile is, the nearest first. */
export type ImageLoadStage = "high" | "lead" | "near" | "far" | "lazy";
export type DecodePriority = "high" | "near" | "lazy";
/** Where the wall is moving, and how far ahead to look for that. */
export interface ScrollLead {
  direction: number;
  leadPx: number;
}
interface Place {
  key: string;
  y: number;
  height: number;
}

export function imageLoadStage(
  { y, height }: Pick<Place, "y" | "height">,
  top: number,
  viewportHeight: number,
  {
    motion,
    highAheadPx = Math.min(480, 0.4 * viewportHeight),
    leadAheadVh = 0.9,
    nearAheadVh = 1.45,
    farAheadVh = 2.35,
  }: {
    motion?: Partial<ScrollLead> | undefined;
    highAheadPx?: number;
    leadAheadVh?: number;
    nearAheadVh?: number;
    farAheadVh?: number;
  } = {},
): ImageLoadStage {
  // The lead stretches the three outer bands in the direction of movement only. The high band
  // stays as it is, so fast scrolling doesn't make more tiles urgent.
  const lead = Math.max(0, motion?.leadPx ?? 0);
  const isForward = (motion?.direction ?? 1) > 0;
  const bands: [ImageLoadStage, ahead: number, behind: number][] = [
    ["high", highAheadPx, 160],
    ["lead", viewportHeight * leadAheadVh + lead, 0.4 * viewportHeight],
    ["near", viewportHeight * nearAheadVh + lead, 0.65 * viewportHeight],
    ["far", viewportHeight * farAheadVh + lead, 1.2 * viewportHeight],
  ];
  // The first band that the tile touches wins, so their order matters. With top 1000 and a window
  // 800 high at rest, high reaches down to 2120 and lead to 2520: a tile at 2500 is "lead".
  const found = bands.find(([, ahead, behind]) => {
    const [above, below] = isForward ? [behind, ahead] : [ahead, behind];
    return y + height >= top - above && y <= top + viewportHeight + below;
  });
  return found?.[0] ?? "lazy";
}

/** The few tiles at the top of the window that load before all others. */
export function pickPriorityTiles(
  positions: readonly Place[],
  top: number,
  viewportHeight: number,
  { high, preload }: { high: number; preload: number },
): { high: Set<string>; preload: Set<string> } {
  if (positions.length === 0 || high <= 0) return { high: new Set(), preload: new Set() };
  const from = top - Math.min(180, 0.18 * viewportHeight);
  const to = top + Math.min(820, Math.max(420, 0.88 * viewportHeight));
  // filter makes a new array, so sorting by distance leaves the given positions in their order,
  // which the binary search over the wall relies on.
  const nearest = positions
    .filter(({ y, height }) => y + height >= from && y <= to)
    .sort((a, b) => Math.abs(a.y - top) - Math.abs(b.y - top) || a.y - b.y)
    .slice(0, high);
  const line = top + Math.min(720, 0.75 * viewportHeight);
  // The preloaded tiles are always among the high ones, and must begin above the line: 600 below
  // the top for a window 800 high.
  const first = nearest.filter(({ y }) => y < line).slice(0, Math.max(0, preload));
  return { high: new Set(nearest.map(({ key }) => key)), preload: new Set(first.map(({ key }) => key)) };
}

const threads = globalThis.navigator?.hardwareConcurrency || 2;
/**
 * 2 threads give 4 decodes at once, 4 give 8, and from 8 on it stays at 16. Near pictures may take
 * half of that.
 */
const atOnce = Math.min(16, Math.max(4, 2 * threads));
export const DECODE_LIMITS = {
  total: atOnce,
  near: Math.max(2, Math.floor(atOnce / 2)),
  lazy: 4,
  slotMs: 1200,
  promiseMs: 4000,
  idleMs: 180,
} as const;

interface DecodeTask {
  image: HTMLImageElement;
  priority: DecodePriority;
  done: () => void;
}
const RANKS: Record<DecodePriority, number> = { high: 2, near: 1, lazy: 0 };
const waiting: Record<DecodePriority, DecodeTask[]> = { high: [], near: [], lazy: [] };
/**
 * High tasks count in the total only; the other two also have a limit of their own.
 */
const running = { total: 0, near: 0, lazy: 0 };
/**
 * Holds a task from its request until it is finished, so that a second request for the same
 * element shares the promise.
 */
const tasks = new WeakMap<HTMLImageElement, { promise: Promise<void>; task: DecodeTask }>();
let frame = 0;
let idle: ReturnType<typeof setTimeout> | undefined;

function schedulePump(): void {
  const isUrgent = waiting.high.length > 0 || waiting.near.length > 0;
  // Urgent work doesn't wait for the idle timer: the timer is dropped and a frame takes its place.
  // Otherwise one pending frame or timer is enough, and further calls do nothing.
  if (isUrgent && idle !== undefined) {
    clearTimeout(idle);
    idle = undefined;
  }
  if (frame || idle !== undefined) return;
  if (isUrgent) {
    frame = requestAnimationFrame(() => {
      frame = 0;
      pump();
    });
  } else if (waiting.lazy.length > 0) {
    idle = setTimeout(() => {
      idle = undefined;
      pump();
    }, DECODE_LIMITS.idleMs);
  }
}

function nextTask(): DecodeTask | undefined {
  if (waiting.high.length > 0) return waiting.high.shift();
  // When near is at its limit, a lazy task may still go ahead, so the remaining slots aren't left
  // empty.
  if (waiting.near.length > 0 && running.near < DECODE_LIMITS.near) return waiting.near.shift();
  return running.lazy < DECODE_LIMITS.lazy ? waiting.lazy.shift() : undefined;
}

function pump(): void {
  while (running.total < DECODE_LIMITS.total) {
    const task = nextTask();
    if (!task) break;
    run(task);
  }
  if (waiting.high.length + waiting.near.length + waiting.lazy.length > 0) schedulePump();
}

function run({ image, priority, done }: DecodeTask): void {
  const finish = () => {
    tasks.delete(image);
    done();
  };
  // An element that has left the page needs no decoding, but its promise must still be fulfilled
  // for whoever waits.
  if (!image.isConnected) {
    finish();
    return;
  }
  const count = (by: 1 | -1) => {
    running.total += by;
    if (priority !== "high") running[priority] += by;
  };
  count(1);
  let hasSlot = true;
  // Called by the timer and again when the decode ends; hasSlot makes sure that the slot is given
  // back once.
  const leave = () => {
    if (!hasSlot) return;
    hasSlot = false;
    count(-1);
    schedulePump();
  };
  // A slow decode gives up its slot after 1200 ms while it goes on, so it can't hold up the
  // others. Its promise is fulfilled after 4000 ms at the latest, counted from the start of the
  // decode.
  const slot = setTimeout(leave, DECODE_LIMITS.slotMs);
  const end = setTimeout(finish, DECODE_LIMITS.promiseMs);
  const settle = () => {
    clearTimeout(slot);
    clearTimeout(end);
    leave();
    finish();
  };
  // A picture that can't be decoded has its own error event.
  (image.decode?.() ?? Promise.resolve()).then(settle, settle);
}

/** Fulfils when a loaded picture can be shown without a pause, or can't be helped any more. */
export function scheduleImageDecode(
  image: HTMLImageElement,
  priority: DecodePriority = "near",
): Promise<void> {
  if (typeof window === "undefined" || !image.complete || !image.naturalWidth) return Promise.resolve();
  const known = tasks.get(image);
  if (known) {
    const { task, promise } = known;
    const queue = waiting[task.priority];
    const at = queue.indexOf(task);
    // A request can only raise the priority, and only while the task is still waiting. One that is
    // running keeps its priority, by which its slot is counted back.
    if (RANKS[priority] > RANKS[task.priority] && at >= 0) {
      queue.splice(at, 1);
      task.priority = priority;
      waiting[priority].push(task);
      schedulePump();
    }
    return promise;
  }
  // The function given to a Promise runs at once, so done is set before the task is made.
  let done!: () => void;
  const promise = new Promise<void>((resolve) => (done = resolve));
  const task = { image, priority, done };
  waiting[priority].push(task);
  tasks.set(image, { promise, task });
  schedulePump();
  return promise;
}

/** Whether a picture element can be shown. Its sources may change while it loads. */
export function createImageDecodeState({
  source,
  sources,
  priority,
  decode,
  release,
}: {
  source: () => string | undefined;
  sources?: () => string | undefined;
  priority: () => DecodePriority;
  decode: typeof scheduleImageDecode;
  release?: (image: HTMLImageElement) => void;
}) {
  const [loaded, setLoaded] = createSignal(false);
  const [failed, setFailed] = createSignal(false);
  const set = (isLoaded: boolean, hasFailed: boolean) => {
    setLoaded(isLoaded);
    setFailed(hasFailed);
  };
  let image: HTMLImageElement | undefined;
  // Rises with each attempt, change of source, error and cleanup. A decode that ends under an
  // older number is ignored.
  let generation = 0;
  let isAlive = true;

  async function ready(): Promise<void> {
    const element = image;
    if (!element?.complete || !element.naturalWidth) return;
    const own = ++generation;
    // The browser may choose another source during the decode, for instance after a resize.
    // Comparing these before and after keeps a decoded old picture from marking a new one as
    // loaded.
    const facts = () => [element.currentSrc, element.naturalWidth, source(), sources?.()].join("\n");
    const before = facts();
    const isCurrent = () => isAlive && own === generation;
    try {
      await decode(element, priority());
    } catch {
      if (isCurrent()) set(false, true);
      return;
    }
    if (isCurrent() && element.isConnected && element.naturalWidth && facts() === before) set(true, false);
  }
  // Deferred, since there is nothing to reset at first. A change hides the old result at once and
  // tries again, in case the element already holds a loaded picture.
  createEffect(
    on(
      () => [source(), sources?.()],
      () => {
        generation++;
        set(false, false);
        void ready();
      },
      { defer: true },
    ),
  );
  // Asking again lets the queue raise a waiting task when the tile comes nearer.
  createEffect(on(priority, () => !loaded() && void ready(), { defer: true }));
  onCleanup(() => {
    isAlive = false;
    generation++;
    if (image) release?.(image);
  });
  return {
    loaded,
    failed,
    ready,
    ref(element: HTMLImageElement) {
      image = element;
    },
    error() {
      generation++;
      set(false, true);
    },
  };
}

/** Lets go of a picture's pixels at once, not when the browser finds the time. */
export function releaseImageElement(image: HTMLImageElement): void {
  // The handlers go first, so that taking the address away can't call them. The srcset goes too,
  // or the browser could still choose a picture from it.
  image.onload = null;
  image.onerror = null;
  image.removeAttribute("srcset");
  // Chromium keeps pictures outside the page whose address was removed for as long as the page is open.
  image.src = "";
}
