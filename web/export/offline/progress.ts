import type { ExportProgressSample } from "./job";

const WINDOW_MS = 5000;
/** A shorter look at the frames says little of those to come. */
const SETTLED_MS = 1000;

/**
 * Estimates the time left from the frames of the last seconds. The first frame doesn't count: it waits for fonts,
 * media and encoders as no other does.
 */
export function createExportProgressTracker(
  total: number,
  preview: () => CanvasImageSource | null = () => null,
) {
  const seen: { time: number; drawn: number }[] = [];
  let estimate = Number.POSITIVE_INFINITY;
  let hasEncoderBegun = false;
  const sampleOf = (
    progress: number,
    milliseconds: number,
    phase: ExportProgressSample["phase"],
  ): ExportProgressSample => ({
    total,
    progress,
    remaining: { milliseconds },
    phase,
    preview: preview(),
  });

  return {
    /** Encoders hold frames back: those that were `drawn` tell the speed, those that are done the progress. */
    sample(done: number, drawn = done, now = performance.now()): ExportProgressSample {
      if (!hasEncoderBegun && done > 1 && drawn > done) {
        // The frames before waited for it to start.
        hasEncoderBegun = true;
        seen.length = 0;
      }
      if (drawn > 0) seen.push({ time: now, drawn });
      while (seen.length > 2 && now - seen[1]!.time > WINDOW_MS) seen.shift();
      const [first] = seen;
      if (first && drawn > first.drawn && now - first.time >= SETTLED_MS) {
        estimate = (Math.max(0, total - drawn) * (now - first.time)) / (drawn - first.drawn);
      }
      return sampleOf(done, Math.round(estimate), "encoding");
    },
    finalizing: (): ExportProgressSample => sampleOf(total, 0, "finalizing"),
  };
}

export function timeLeftText(remainingMs: number, framesDone: number): string {
  if (!(framesDone > 0) || !Number.isFinite(remainingMs)) return "";
  const seconds = Math.max(0, remainingMs / 1000);
  if (seconds >= 90) return `about ${Math.round(seconds / 60)} min left`;
  if (seconds >= 10) return `${Math.round(seconds / 5) * 5} s left`;
  return "a few seconds left";
}

/** Calls at once, then drops every call until the interval has passed since the last that went through. */
export function createThrottledCallback<Value>(
  callback: ((value: Value) => void) | undefined,
  intervalMs: number,
): (value: Value) => void {
  let last = Number.NEGATIVE_INFINITY;
  return (value) => {
    const now = performance.now();
    if (now - last < intervalMs) return;
    last = now;
    callback?.(value);
  };
}
