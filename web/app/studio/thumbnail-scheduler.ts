const RETRY_MS = 2000;
const AFTER_CHANGE_MS = 750;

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
  let isWanted = false;
  let isCapturing = false;
  let isDisposed = false;
  let captures = 0;

  function plan(delayMs: number) {
    clearTimeout(timer);
    timer = setTimeout(() => {
      timer = undefined;
      void run(false);
    }, delayMs);
  }

  async function run(atOnce: boolean) {
    if (!isWanted || isDisposed || (isCapturing && !atOnce)) return;
    if (!isReady() || (isBusy() && !atOnce)) return plan(RETRY_MS);
    const rest = lastAt + gapMs - now();
    if (rest > 0 && !atOnce) return plan(rest);
    isWanted = false;
    isCapturing = true;
    lastAt = now();
    const own = ++captures;
    try {
      const image = await capture();
      // Something newer is on its way, unless this was the last look.
      if (image?.size && own === captures && (isDisposed || !isWanted)) await save(image);
    } catch {
      // The next change takes another one.
    }
    if (own !== captures) return;
    isCapturing = false;
    if (isWanted && !isDisposed) plan(AFTER_CHANGE_MS);
  }

  return {
    request(delayMs = AFTER_CHANGE_MS) {
      if (isDisposed) return;
      isWanted = true;
      plan(delayMs);
    },
    /** Takes a wanted picture now, whatever the gap. */
    flush(): Promise<void> {
      clearTimeout(timer);
      timer = undefined;
      return run(true);
    },
    defer(delayMs: number) {
      if (timer !== undefined || isWanted) plan(delayMs);
    },
    /** A capture that has begun still ends and is saved. */
    dispose() {
      isDisposed = true;
      clearTimeout(timer);
    },
  };
}
