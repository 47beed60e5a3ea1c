const RETRY_MS = 2000;

interface SchedulerOptions {
  isReady(): boolean;
  isBusy?(): boolean;
  capture(): Promise<Blob | null | undefined>;
  save(image: Blob): Promise<void>;
  now?(): number;
  /** Least time between two captures. */
  gapMs?: number;
}

/** Takes a picture soon after a change, but not one after each: capturing costs a frame. */
export function createThumbnailScheduler({
  isReady,
  isBusy = () => false,
  capture,
  save,
  now = () => performance.now(),
  gapMs = 15_000,
}: SchedulerOptions) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let lastAt = Number.NEGATIVE_INFINITY;
  let notBefore = 0;
  let isWanted = false;
  let isDisposed = false;

  function plan(delayMs: number) {
    clearTimeout(timer);
    timer = setTimeout(() => void run(false), Math.max(delayMs, lastAt + gapMs - now(), notBefore - now()));
  }

  async function run(atOnce: boolean) {
    if (!isWanted || isDisposed) return;
    if (!isReady() || (isBusy() && !atOnce)) {
      plan(RETRY_MS);
      return;
    }
    isWanted = false;
    lastAt = now();
    try {
      const image = await capture();
      if (image) await save(image);
    } catch {
      // The next change takes another one.
    }
  }

  return {
    request(delayMs = 750) {
      isWanted = true;
      if (!isDisposed) plan(delayMs);
    },
    /** Takes a wanted picture now, whatever the gap. */
    flush(): Promise<void> {
      clearTimeout(timer);
      return run(true);
    },
    defer(delayMs: number) {
      notBefore = now() + delayMs;
      if (isWanted) plan(0);
    },
    dispose() {
      isDisposed = true;
      clearTimeout(timer);
    },
  };
}
