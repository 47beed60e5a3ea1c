/*
 * Keeps for each picture whether it is saved, and reads missing answers for watched pictures, a
 * few at a time. Before the first `invalidate` nothing is read, and a picture's own word counts
 * unless `confirm` has given an answer. The maps are not reactive, so `revision` is raised to make
 * readers look again. When a read ends, `pump` fills the free place.
 */
import { type Accessor, createComputed, createMemo, createSignal, on, onCleanup, untrack } from "solid-js";
import type { OrvelClient } from "../client";
import { readMembership } from "./save-mutation";

/**
 * Not a hard limit: answers for watched pictures are kept beyond it.
 */
const MOST_ANSWERS = 512;
const MOST_READS = 4;
const TIMEOUT_MS = 10_000;

/**
 * Whether the person has saved a picture anywhere. Pictures say so themselves, until something is known to have changed
 * elsewhere: then those on screen are asked about anew.
 */
export function createSavedStateTracker(
  client: Pick<OrvelClient, "membership">,
  viewerId: Accessor<string | null | undefined>,
) {
  const watched = new Map<string, number>();
  /** Undefined is the answer of a read that failed. */
  const known = new Map<string, boolean | undefined>();
  const reads = new Map<string, { abort: AbortController; timer: ReturnType<typeof setTimeout> }>();
  const [revision, setRevision] = createSignal(0);
  const advance = () => setRevision((before) => before + 1);
  let [isStarted, isAlive] = [false, true];

  // Once the entry is gone, a late answer or the abort's own rejection no longer matches in
  // `settle` and is dropped.
  function endRead(id: string): void {
    const read = reads.get(id);
    if (!read) return;
    reads.delete(id);
    clearTimeout(read.timer);
    read.abort.abort();
  }
  // A map runs in order of insertion, so the oldest unwatched answers go first: of 514 unwatched
  // ones, two are dropped.
  function prune(): void {
    for (const id of known.keys()) {
      if (known.size <= MOST_ANSWERS) return;
      if (!watched.has(id)) known.delete(id);
    }
  }
  function pump(): void {
    if (!isAlive || !isStarted || !untrack(viewerId)) return;
    for (const id of watched.keys()) {
      if (reads.size >= MOST_READS) return;
      // A failed read counts as known too, or it would be repeated without end; watching the
      // picture anew clears it.
      if (!known.has(id) && !reads.has(id)) read(id);
    }
  }
  function read(id: string): void {
    const abort = new AbortController();
    const settle = (value: boolean | undefined) => {
      if (!isAlive || reads.get(id)?.abort !== abort) return;
      endRead(id);
      known.set(id, value);
      prune();
      advance();
      pump();
    };
    reads.set(id, { abort, timer: setTimeout(() => settle(undefined), TIMEOUT_MS) });
    advance();
    readMembership(client, id, abort.signal).then(
      (boards) => settle(boards.length > 0),
      () => settle(undefined),
    );
  }
  function invalidate(): void {
    for (const id of [...reads.keys()]) endRead(id);
    isStarted = true;
    known.clear();
    advance();
    pump();
  }
  // Answers belong to one person. Deferred, because running at creation would start the reads and
  // end the use of fallbacks.
  createComputed(on(createMemo(viewerId), invalidate, { defer: true }));
  onCleanup(() => {
    isAlive = false;
    for (const id of [...reads.keys()]) endRead(id);
  });

  return {
    /** `fallback` is what the picture says itself. */
    value(id: string, fallback: boolean | undefined): boolean | undefined {
      revision();
      return known.has(id) || isStarted ? known.get(id) : fallback;
    },
    pending(id: string): boolean {
      revision();
      return reads.has(id);
    },
    /** For what shows the picture; answers how to end it. */
    watch(id: string): () => void {
      // With two tiles showing one picture the count is 2; only when both have ended does its read
      // stop.
      watched.set(id, (watched.get(id) ?? 0) + 1);
      if (known.has(id) && known.get(id) === undefined) known.delete(id);
      pump();
      let isWatching = true;
      return () => {
        if (!isWatching) return;
        isWatching = false;
        const left = watched.get(id)! - 1;
        if (left > 0) watched.set(id, left);
        else {
          watched.delete(id);
          endRead(id);
        }
        prune();
        pump();
      };
    },
    confirm(id: string, isSaved: boolean): void {
      // A read still under way could bring an older answer and overwrite this one.
      endRead(id);
      known.set(id, isSaved);
      prune();
      advance();
      pump();
    },
    invalidate,
  };
}
export type SavedStateTracker = ReturnType<typeof createSavedStateTracker>;
