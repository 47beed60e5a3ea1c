/*
 * Fetches things before they are needed and measures the scrolling that tells how far ahead to
 * look. One queue loads pictures into elements of its own, another runs any keyed fetch; both
 * replace their waiting list with each call of ahead and start the next entry when one settles.
 * The scroll motion turns samples of the position into a rounded speed, from which the reach ahead
 * is worked out.
 */
import { createSignal } from "solid-js";
import { releaseImageElement, type ScrollLead } from "./loading";
import { takePictureTurn } from "./turns";

const HELD_PICTURES = 20;
const KNOWN_PICTURES = 600;
const PICTURES_AT_ONCE = 6;
/** After all that is on screen. */
const AHEAD_RANK = 6;

interface Held {
  image: HTMLImageElement;
  isLoaded: boolean;
  settle: () => void;
}

/**
 * Removes one entry at most, so it has to be called after each addition to keep the set within its
 * limit.
 */
function forgetOldest(set: Set<string>, most: number): void {
  if (set.size > most) set.delete(set.keys().next().value!);
}

/** Loads pictures that will soon be on screen. */
export function createImagePrewarmer(makeImage = () => new Image(), release = releaseImageElement) {
  const held = new Map<string, Held>();
  const known = new Set<string>();
  let queue: string[] = [];
  let running = 0;

  function evict(address: string): void {
    const entry = held.get(address);
    if (!entry) return;
    // Removed before settling, because settle may start the next picture, which looks at and adds
    // to this map.
    held.delete(address);
    release(entry.image);
    entry.settle();
  }
  // Tells whether a load has begun. With false, onSettled is never called, so the caller must not
  // count it as running.
  function start(address: string, onSettled?: () => void): boolean {
    if (!address || held.has(address) || known.has(address)) return false;
    const image = makeImage();
    let isSettled = false;
    let endTurn = () => {};
    const entry: Held = {
      image,
      isLoaded: false,
      settle() {
        // Loading, failing and eviction can all end the same entry; only the first may end the
        // turn and lower the count.
        if (isSettled) return;
        isSettled = true;
        endTurn();
        onSettled?.();
      },
    };
    held.set(address, entry);
    image.decoding = "async";
    image.fetchPriority = "low";
    image.onload = () => {
      entry.isLoaded = true;
      known.add(address);
      forgetOldest(known, KNOWN_PICTURES);
      entry.settle();
    };
    image.onerror = () => {
      // The address may have been evicted and started again since, and the newer entry must stay.
      // A failed address isn't added to known, so it can be tried again.
      if (held.get(address) === entry) held.delete(address);
      release(image);
      entry.settle();
    };
    const load = () => {
      image.src = address;
    };
    // Pictures from the queue wait for their turn; those asked for with now load at once.
    if (onSettled) endTurn = takePictureTurn(() => AHEAD_RANK, load);
    else load();
    while (held.size > HELD_PICTURES) {
      // Pictures that have loaded go first, as giving up one that is still loading would waste its
      // work. If none has loaded, the oldest goes.
      const oldest = [...held].find(([, { isLoaded }]) => isLoaded)?.[0] ?? held.keys().next().value!;
      evict(oldest);
    }
    return true;
  }
  function pump(): void {
    while (running < PICTURES_AT_ONCE && queue.length > 0) {
      const isStarted = start(queue.shift()!, () => {
        running--;
        pump();
      });
      if (isStarted) running++;
    }
  }

  return {
    now: (address: string) => void start(address),
    ahead(addresses: readonly string[]): void {
      queue = addresses.filter((address) => address && !held.has(address) && !known.has(address));
      pump();
    },
    clear(): void {
      // Emptied first, since each eviction settles its entry and so calls pump, which would start
      // what is still waiting.
      queue = [];
      for (const address of [...held.keys()]) evict(address);
      known.clear();
    },
    held: () => held.size,
    running: () => running,
    waiting: () => queue.length,
  };
}

const FETCHES_AT_ONCE = 3;
const FINISHED_KEYS = 60;
const STARTS_A_MINUTE = 120;
const MINUTE_MS = 60_000;

/** Fetches what will probably be asked for next, never so much that it hurts. */
export function createPrefetchQueue(
  fetch: (key: string, signal: AbortSignal) => Promise<unknown>,
  now: () => number = Date.now,
) {
  const running = new Map<string, AbortController>();
  const finished = new Set<string>();
  let starts: number[] = [];
  let queue: string[] = [];
  const isKnown = (key: string) => running.has(key) || finished.has(key);

  function pump(): void {
    // A sliding minute: with 120 starts in the last 60 seconds nothing new begins. No timer
    // resumes the queue; it goes on at the next ahead or when a fetch settles.
    starts = starts.filter((time) => now() - time < MINUTE_MS);
    while (running.size < FETCHES_AT_ONCE && queue.length > 0 && starts.length < STARTS_A_MINUTE) {
      const key = queue.shift()!;
      if (isKnown(key)) continue;
      const abort = new AbortController();
      running.set(key, abort);
      starts.push(now());
      const settle = () => {
        // After clear the same key may be running again under another controller, and an old fetch
        // must not remove it.
        if (running.get(key) !== abort) return;
        running.delete(key);
        pump();
      };
      // Only a success is remembered. A failed key can be asked for again.
      fetch(key, abort.signal).then(() => {
        if (!abort.signal.aborted) finished.add(key);
        forgetOldest(finished, FINISHED_KEYS);
        settle();
      }, settle);
    }
  }
  return {
    ahead(keys: readonly string[]): void {
      queue = keys.filter((key) => key && !isKnown(key));
      pump();
    },
    // The times of the starts are kept, so clearing doesn't renew the allowance for the minute.
    clear(): void {
      queue = [];
      for (const abort of running.values()) abort.abort();
      running.clear();
      finished.clear();
    },
    running: () => running.size,
    waiting: () => queue.length,
  };
}

const SPEED_STEP = 250;
const IDLE_MS = 120;
const PAUSE_MS = 240;

interface Motion {
  direction: 1 | -1;
  /** In pixels a second. */
  speed: number;
}

/** How fast the wall moves, and where to. */
export function createScrollMotion() {
  const [motion, setMotion] = createSignal<Motion>(
    { direction: 1, speed: 0 },
    { equals: (a, b) => a.direction === b.direction && a.speed === b.speed },
  );
  let exact: Motion = { direction: 1, speed: 0 };
  let before: { top: number; time: number } | null = null;
  let idle: ReturnType<typeof setTimeout> | undefined;
  // Rounding keeps small changes from waking the listeners: 1130 is published as 1250, and so is
  // 1300. The exact speed stays apart, so the average doesn't gather rounding errors.
  const publish = () => setMotion({ ...exact, speed: Math.round(exact.speed / SPEED_STEP) * SPEED_STEP });

  function stop(): void {
    clearTimeout(idle);
    exact = { ...exact, speed: 0 };
    before = null;
    publish();
  }
  return {
    motion,
    stop,
    sample(top: number, viewportHeight: number, time = performance.now()): void {
      clearTimeout(idle);
      const distance = before ? top - before.top : 0;
      if (before && distance !== 0) {
        const direction = distance > 0 ? 1 : -1;
        const elapsed = time - before.time;
        // A long pause or a leap of more than three windows says nothing about speed, so it counts
        // as 0, though the direction is still taken over.
        const isJump = elapsed <= 0 || elapsed >= PAUSE_MS || Math.abs(distance) > 3 * viewportHeight;
        const instant = isJump ? 0 : (Math.abs(distance) / elapsed) * 1000;
        const isSteady = !isJump && direction === exact.direction && exact.speed !== 0;
        // Steady movement is averaged: 100 pixels in 50 ms are 2000 a second, and after 1000 this
        // gives 1500. A start or a turn takes the new speed whole.
        exact = { direction, speed: isSteady ? (instant + exact.speed) / 2 : instant };
      }
      before = { top, time };
      publish();
      // No event tells that scrolling has ended, so 120 ms without a sample count as standing
      // still.
      idle = setTimeout(stop, IDLE_MS);
    },
  };
}

/** How far ahead pictures have to load at a speed. */
export function leadOf({ direction, speed }: Motion, viewportHeight: number): ScrollLead {
  // At 2000 pixels a second the lead is 900. In a window 800 high it never passes 1600, however
  // fast the wall moves.
  return speed > 0
    ? { direction, leadPx: Math.min(2 * viewportHeight, speed * 0.45) }
    : { direction: 1, leadPx: 0 };
}
/** The same for the tiles themselves, which have to be there before their pictures. */
export const forwardReachOf = ({ direction, speed }: Motion, viewportHeight: number): number =>
  direction > 0 ? Math.min(6 * viewportHeight, speed) : 0;
