/*
 * Turns the desktop's cursor samples into pointer samples placed within the recorded area and
 * timed from a given zero. Batches arrive through a subscription opened on creation, gather in one
 * shared array and leave when the caller takes them. Nothing is kept until start sets the zero.
 */
import { type CursorSample, mapPointerIntoArea, type RecorderArea } from "@contracts/recorder";
import { isDesktopApp } from "@ground/page";
import { POINTER_KINDS, type PointerSample } from "@templates/families/recording/pointer-track";
import { followCursor, onCursorSamples } from "./desktop";

export interface CursorRecorder {
  /** Times count from here, in milliseconds since the epoch. */
  start(zeroMs: number): void;
  /** Where it has been since the last call. */
  takeSamples(): PointerSample[];
  stop(): Promise<void>;
}

const INTERACTIONS = { down: "click", up: "mouseup" } as const;

export function pointerSampleOf(
  { timeMs, x, y, event, cursor }: CursorSample,
  bounds: RecorderArea,
  zeroMs: number,
): PointerSample {
  // Without a place in the area the sample still counts, hidden at 0, 0, so its time and any click
  // survive.
  const place = mapPointerIntoArea({ x, y }, bounds);
  const kind = POINTER_KINDS.find((known) => known === cursor);
  return {
    timeMs: timeMs - zeroMs,
    ...(place ?? { cx: 0, cy: 0, visible: false }),
    ...(event && { interactionType: INTERACTIONS[event] }),
    ...(kind && { cursorType: kind }),
  };
}

/** Follows the pointer over the recorded part of the desktop; null where nobody tells. */
export function createCursorRecorder(bounds: RecorderArea): CursorRecorder | null {
  if (!isDesktopApp()) return null;
  let samples: PointerSample[] = [];
  let zeroMs = Number.POSITIVE_INFINITY;
  const forget = onCursorSamples((batch) => {
    for (const sample of batch) {
      // With a zero of 1000, a sample at 1250 is kept as 250 and one at 990 is dropped.
      if (sample.timeMs >= zeroMs) samples.push(pointerSampleOf(sample, bounds, zeroMs));
    }
  });
  return {
    start(startMs) {
      zeroMs = startMs;
      void followCursor(true);
    },
    takeSamples() {
      const taken = samples;
      // A new array leaves the taken one to the caller.
      samples = [];
      return taken;
    },
    async stop() {
      await followCursor(false);
      // Unsubscribes last, so batches that arrive during the wait can still be taken.
      forget();
    },
  };
}
