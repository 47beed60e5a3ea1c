import { type EditorWorld, noneOf, queryEntities } from "@document/world/core";

/** An untouched editor ticks ten times a second; whatever the person or the world does wakes it. */

const ACTIVE_FOR_MS = 1500;
const RESTING_INTERVAL_MS = 100;
const ACTIVITY_EVENTS = [
  "pointerdown",
  "pointermove",
  "pointerup",
  "wheel",
  "keydown",
  "keyup",
  "input",
  "dragover",
  "drop",
  "focus",
];

let lastActivity = Number.NEGATIVE_INFINITY;
/** The same without the frames of a scene that plays by itself. */
let lastTouch = Number.NEGATIVE_INFINITY;
let listening = false;

/** Who waits at rest for the next frame. */
const sleepers = new Set<() => void>();

/** For work that wants the full frame rate without an event, such as a running preview. */
export function markActivity(): void {
  lastTouch = performance.now();
  stayAwake();
}

function stayAwake(): void {
  lastActivity = performance.now();
  for (const wake of sleepers) wake();
}

/**
 * Calls back with the next frame of the screen; at rest only after a while, or when something happens. A frame
 * keeps the browser busy even if nothing is drawn in it, so at rest none is asked for. Returns what takes the wish
 * back.
 */
export function onNextFrame(callback: FrameRequestCallback): () => void {
  listenForActivity();
  let request = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const ask = () => {
    clearTimeout(timer);
    sleepers.delete(ask);
    request = requestAnimationFrame(callback);
  };
  if (performance.now() - lastActivity < ACTIVE_FOR_MS) ask();
  else {
    sleepers.add(ask);
    timer = setTimeout(() => {
      // A page that nobody sees has no frames.
      if (document.hidden) return ask();
      sleepers.delete(ask);
      callback(performance.now());
    }, RESTING_INTERVAL_MS);
  }
  return () => {
    clearTimeout(timer);
    sleepers.delete(ask);
    cancelAnimationFrame(request);
  };
}

function listenForActivity(): void {
  if (listening) return;
  listening = true;
  markActivity();
  for (const type of ACTIVITY_EVENTS)
    window.addEventListener(type, markActivity, { capture: true, passive: true });
}

function isPlaying(world: EditorWorld): boolean {
  const { Playback, Deleted } = world.components;
  return queryEntities(world, [Playback, noneOf(Deleted)]).some((eid) => Playback.playing[eid] === 1);
}

export function createIdleThrottle(world: EditorWorld) {
  let lastTick = Number.NEGATIVE_INFINITY;
  let undoCount = world.history.undoCount;
  let resting = false;
  return {
    get resting() {
      return resting;
    },
    /** Whether the display over the picture stays as it is unless the picture changes: at rest, or while a scene plays. */
    isUntouched: (now: number): boolean => now - lastTouch >= ACTIVE_FOR_MS,
    /** Whether the frame at this time is to be skipped. */
    skips(now: number): boolean {
      if (world.mode !== "realtime") return false;
      listenForActivity();
      const hasEdited = world.history.undoCount !== undoCount;
      undoCount = world.history.undoCount;
      if (hasEdited || world.hudMode !== "idle") markActivity();
      else if (isPlaying(world)) stayAwake();
      resting = now - lastActivity >= ACTIVE_FOR_MS;
      if (resting && now - lastTick < RESTING_INTERVAL_MS) return true;
      lastTick = now;
      return false;
    },
  };
}
