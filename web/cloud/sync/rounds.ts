/** Does something again and again, never twice at once. Each round answers after how long the next one is due. */
export function createRounds(round: () => Promise<number>) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let running: Promise<void> | null = null;
  /** When somebody first asked for the round that comes next. */
  let askedAt: number | null = null;
  /** How soon the next round was asked for while this one ran. */
  let soonestMs = Infinity;
  let isStopped = false;

  function later(delayMs: number): void {
    if (running) {
      soonestMs = Math.min(soonestMs, delayMs);
      return;
    }
    clearTimeout(timer);
    if (!isStopped) timer = setTimeout(now, delayMs);
  }
  /** Settles with the round that is on its way, else with one that begins at once. */
  function now(): Promise<void> {
    if (running) return running;
    clearTimeout(timer);
    askedAt = null;
    soonestMs = Infinity;
    running = Promise.resolve()
      .then(round)
      .finally(() => {
        running = null;
      })
      .then((nextMs) => later(Math.min(nextMs, soonestMs)));
    return running;
  }
  return {
    now,
    later,
    /** Waits for a pause of so long, though not much longer than `longestMs` where there is none. */
    afterPause(delayMs: number, longestMs: number): void {
      if (running) return;
      askedAt ??= Date.now();
      later(Math.min(delayMs, Math.max(0, askedAt + longestMs - Date.now())));
    },
    get running(): Promise<void> | null {
      return running;
    },
    /** Whether the next round is awaited, and not only due some time. */
    get isAwaited(): boolean {
      return askedAt !== null;
    },
    stop(): void {
      isStopped = true;
      clearTimeout(timer);
    },
  };
}
