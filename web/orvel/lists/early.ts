/*
 * Holds at most one request made in advance, under a key and for a limited time, until it is
 * taken, replaced or dropped.
 */
import { onCleanup } from "solid-js";

/** An answer that is asked for before anybody needs it. It is given once; one that has failed is none. */
export function createEarlyAnswer<Answer>(lifeMs = Number.POSITIVE_INFINITY) {
  let early: { key: string; at: number; abort: AbortController; answer: Promise<Answer | null> } | null =
    null;
  const has = (key: string | null) => early?.key === key && Date.now() - early.at < lifeMs;
  function drop(): void {
    early?.abort.abort();
    early = null;
  }
  onCleanup(drop);

  return {
    has,
    drop,
    ask(key: string, read: (signal: AbortSignal) => Promise<Answer>): void {
      if (has(key)) return;
      drop();
      const abort = new AbortController();
      // Caught here, so that a failure nobody has taken yet is no unhandled rejection.
      early = { key, at: Date.now(), abort, answer: read(abort.signal).catch(() => null) };
    },
    async take(key: string | null, signal: AbortSignal): Promise<Answer | null> {
      if (!has(key)) return null;
      const { abort, answer } = early!;
      // Let go before the wait: a second take gets null, and drop no longer aborts this request,
      // but the taker's signal does.
      early = null;
      signal.addEventListener("abort", () => abort.abort());
      const told = await answer;
      signal.throwIfAborted();
      return told;
    },
  };
}
