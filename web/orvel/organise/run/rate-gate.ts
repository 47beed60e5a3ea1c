import { statusOf } from "../../client/errors";

export interface RateOptions {
  /** The least time between two writes. */
  gapMs?: number;
  /** Writes that may begin within `WINDOW_MS`. */
  perMinute?: number;
  /** How long to wait when the service has had too many of them. */
  retryMs?: number;
  /** When the last writes began. Runs that share it keep to the limit together. */
  starts?: number[];
  now?: () => number;
  /** Hears that nothing can be written for a while. */
  onWait?(): void;
  /** Rejects as soon as the signal is aborted. */
  sleep?(ms: number, signal: AbortSignal): Promise<void>;
}
/** Runs a write when its turn has come. */
export type RateGate = <Answer>(write: () => Promise<Answer>) => Promise<Answer>;

/** A little more than a minute, so that the service counts no more than was meant. */
const WINDOW_MS = 61_000;
const MOST_TRIES = 3;

function sleepUnlessStopped(ms: number, signal: AbortSignal): Promise<void> {
  return new Promise((done, failed) => {
    const stop = () => {
      clearTimeout(timer);
      failed(signal.reason);
    };
    const timer = setTimeout(() => {
      signal.removeEventListener("abort", stop);
      done();
    }, ms);
    if (signal.aborted) stop();
    else signal.addEventListener("abort", stop, { once: true });
  });
}

/** Stopping keeps a write from beginning; one that has begun is never cut off. */
export function createRateGate(
  signal: AbortSignal,
  {
    gapMs = 0,
    perMinute = 50,
    retryMs = WINDOW_MS,
    starts = [],
    now = () => performance.now(),
    onWait,
    sleep = sleepUnlessStopped,
  }: RateOptions = {},
): RateGate {
  async function takeTurn(): Promise<void> {
    signal.throwIfAborted();
    const gap = (starts.at(-1) ?? Number.NEGATIVE_INFINITY) + gapMs - now();
    if (gap > 0) await sleep(gap, signal);
    while (starts.length > 0 && starts[0]! <= now() - WINDOW_MS) starts.shift();
    if (starts.length >= perMinute) {
      onWait?.();
      await sleep(starts[0]! + WINDOW_MS - now(), signal);
      return takeTurn();
    }
    signal.throwIfAborted();
    starts.push(now());
  }
  /** One after another, or several would see the same free place. */
  let turn: Promise<unknown> = Promise.resolve();

  return async (write) => {
    for (let tries = 1; ; tries++) {
      const mine = turn.then(takeTurn);
      turn = mine.catch(() => {});
      await mine;
      try {
        return await write();
      } catch (error) {
        if (statusOf(error) !== 429 || tries === MOST_TRIES) throw error;
        onWait?.();
        await sleep(retryMs, signal);
      }
    }
  };
}
