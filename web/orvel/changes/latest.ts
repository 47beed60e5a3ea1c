import { type Accessor, createComputed, createMemo, on, onCleanup } from "solid-js";

/** How long a change and the reading around it may take together. */
export const CHANGE_MS = 15_000;
/** How long reading a list may take. */
export const READ_MS = 12_000;

export class TimeoutError extends Error {
  override name = "TimeoutError";
}

/**
 * Work on the service of which only the newest counts. What it learns may be applied as long as its signal isn't
 * aborted: nothing newer has begun, the same person looks on, and the page still shows it.
 */
export function createLatestRun(viewerId: Accessor<string | null | undefined>, onNewViewer?: () => void) {
  let current: AbortController | null = null;
  let isDisposed = false;
  function stop(): void {
    current?.abort();
    current = null;
  }
  createComputed(
    on(
      // The same person's record may be told anew.
      createMemo(viewerId),
      () => {
        stop();
        onNewViewer?.();
      },
      { defer: true },
    ),
  );
  onCleanup(() => {
    isDisposed = true;
    stop();
  });

  return {
    stop,
    /** Ends what ran before. `onError` hears only of what still counts, also of a `TimeoutError`. */
    async run(
      work: (signal: AbortSignal) => Promise<void>,
      onError: (error: unknown) => void,
      timeoutMs = CHANGE_MS,
    ): Promise<void> {
      stop();
      if (isDisposed) return;
      const own = new AbortController();
      current = own;
      const { signal } = own;
      let timer: ReturnType<typeof setTimeout> | undefined;
      const ended = new Promise<never>((_, reject) => {
        timer = setTimeout(() => reject(new TimeoutError()), timeoutMs);
        signal.addEventListener("abort", () => reject(signal.reason));
      });
      try {
        await Promise.race([work(signal), ended]);
      } catch (error) {
        if (!signal.aborted) onError(error);
      } finally {
        clearTimeout(timer);
        if (current === own) current = null;
        // Steps of it that come late change nothing any more.
        own.abort();
      }
    },
  };
}
export type LatestRun = ReturnType<typeof createLatestRun>;
