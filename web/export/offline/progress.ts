import type { ExportProgressSample } from "./job";

const WINDOW_MS = 5000;
/** Below this span, the rate since the start says more. */
const SETTLED_MS = 1500;

/** Estimates the time left from the frames of the last seconds. */
export function createExportProgressTracker(
  total: number,
  startTime = performance.now(),
  preview: () => CanvasImageSource | null = () => null,
) {
  const seen = [{ time: startTime, done: 0 }];
  let estimate = 0;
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
    sample(done: number, now = performance.now()): ExportProgressSample {
      seen.push({ time: now, done });
      while (seen.length > 2 && now - seen[1].time > WINDOW_MS) seen.shift();
      const span = now - seen[0].time;
      const recent = done - seen[0].done;
      const sinceStart = now - startTime;
      const rate = span >= SETTLED_MS && recent > 0 ? recent / span : sinceStart > 0 ? done / sinceStart : 0;
      if (rate > 0) estimate = Math.max(0, total - done) / rate;
      return sampleOf(done, Math.max(0, Math.round(estimate)), "encoding");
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
