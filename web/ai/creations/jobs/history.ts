import { watchForRefresh } from "@ground/page";
import { mayReachService } from "@service/session";
import { toast } from "@ui/kit";
import { createSignal, onCleanup } from "solid-js";
import { hiddenRunsKey, readHiddenRuns, withoutHiddenRuns } from "../records";
import type { GenerationService } from "./client";
import { endInterrupted } from "./interrupted";
import { type CoveredWindow, mergeJobLists, reuseUnchangedJobs } from "./merge";
import {
  type GenerationJob,
  isFinishedJob,
  jobHistoryKey,
  newestFirst,
  parseJobList,
  serializeJobList,
} from "./record";

type Jobs = readonly GenerationJob[];

/** Works alone in all tabs of the person, where the browser can say so. */
const alone = <T>(name: string, work: () => Promise<T> | T): Promise<T> =>
  navigator.locks ? (navigator.locks.request(name, work) as Promise<T>) : Promise.resolve().then(work);

/**
 * All that a person has made and is making, the newest first: what this device knows, which all tabs share, together
 * with what the account has. Ends with the component that makes it.
 */
export function createHistory(ownerId: string, service: GenerationService) {
  const key = jobHistoryKey(ownerId);
  const closing = new AbortController();
  onCleanup(() => closing.abort());

  /** Of this device; null when the text there is none of ours. */
  const readStored = (enforcesDeadline = false) => parseJobList(localStorage.getItem(key), enforcesDeadline);
  const readFirst = (): Jobs => {
    try {
      return readStored(true) ?? [];
    } catch {
      return [];
    }
  };
  const [hidden, setHidden] = createSignal(readHiddenRuns(ownerId));
  const [jobs, setJobs] = createSignal<Jobs>(withoutHiddenRuns(readFirst().toSorted(newestFirst), hidden()));
  const [recoveryAvailable, setRecoveryAvailable] = createSignal(true);
  const [serverReady, setServerReady] = createSignal(false);
  const [nextCursor, setNextCursor] = createSignal<string | null>(null);
  const [loadingMore, setLoadingMore] = createSignal(false);
  const [historyMessage, setHistoryMessage] = createSignal<string | null>(null);
  /** All finished ones that the account has told of: more than this device keeps. */
  let accountJobs: Jobs = [];
  let oldestLoaded: string | null = null;

  /** Shows a list, with what only the account has, and what is on its way here without room on this device. */
  function showJobs(list: Jobs): void {
    const known = new Set(list.flatMap(({ id, generationId }) => (generationId ? [id, generationId] : [id])));
    const others = [...accountJobs, ...jobs().filter((job) => !isFinishedJob(job))].filter(
      ({ id, generationId }) => !known.has(id) && !(generationId && known.has(generationId)),
    );
    const all = withoutHiddenRuns([...list, ...others].sort(newestFirst), hidden());
    setJobs((before) => reuseUnchangedJobs(before, all));
  }

  /** Changes the list on this device, after reading it anew; answers whether it could be written. */
  async function updateHistory(
    change: (jobs: Jobs) => Jobs,
    { applyOnFailure = true, failureMessage = "" } = {},
  ): Promise<boolean> {
    const isWritten = await alone(`velk-production-history:${ownerId}`, () => {
      const next = withoutHiddenRuns(change(readStored() ?? []), hidden());
      localStorage.setItem(key, serializeJobList(next));
      showJobs(next);
      return true;
    }).catch(() => false);
    if (!isWritten) {
      if (applyOnFailure) showJobs(change(jobs()));
      if (failureMessage) toast.error(failureMessage);
    }
    setRecoveryAvailable(isWritten);
    return isWritten;
  }

  /**
   * Changes one job while it is as the caller expects: another tab or an answer may have moved it on. Answers whether it
   * was changed, and whether that is safe on this device.
   */
  async function updateJob(
    id: string,
    isExpected: (job: GenerationJob) => boolean,
    patch: Partial<GenerationJob>,
  ): Promise<{ isChanged: boolean; isStored: boolean }> {
    let isChanged = false;
    const isStored = await updateHistory((list) => {
      // One that this device has no room for is kept by this page alone.
      const all = list.some((job) => job.id === id)
        ? list
        : [...list, ...jobs().filter((job) => job.id === id)];
      return all.map((job) => {
        if (job.id !== id || !isExpected(job)) return job;
        isChanged = true;
        return { ...job, ...patch, updatedAt: new Date().toISOString() };
      });
    });
    return { isChanged, isStored };
  }

  async function loadHistoryPage(cursor: string | null = null): Promise<void> {
    if (loadingMore()) return;
    setLoadingMore(true);
    const requestedAt = new Date().toISOString();
    try {
      const page = await service.history(cursor, closing.signal);
      if (!page) {
        setServerReady(false);
        setHistoryMessage(
          "Review mode | generation will unlock after the secure server rollout. Device recovery is active.",
        );
        return;
      }
      const { items, nextCursor: next } = page;
      const complete = next === null;
      const window: CoveredWindow | null = cursor
        ? oldestLoaded === null
          ? null
          : { requestedAt, before: oldestLoaded, complete }
        : { requestedAt, complete };
      const merged = mergeJobLists(accountJobs, items, window);
      accountJobs = withoutHiddenRuns(merged, hidden()).filter(isFinishedJob);
      await updateHistory((list) => mergeJobLists(list, items, window));
      // A look at the newest ones again must not lead back to their end.
      if (cursor || !oldestLoaded) setNextCursor(next);
      for (const { createdAt } of items) {
        if (!oldestLoaded || Date.parse(createdAt) < Date.parse(oldestLoaded)) oldestLoaded = createdAt;
      }
      setServerReady(true);
      setHistoryMessage(null);
    } catch {
      if (closing.signal.aborted) return;
      setHistoryMessage(
        navigator.onLine
          ? "Couldn’t load your creations from Velk, so this list may be out of date. Reload to try again."
          : "Offline | your creations will refresh when you’re back online.",
      );
    } finally {
      if (!closing.signal.aborted) setLoadingMore(false);
    }
  }

  endInterrupted(jobs, updateHistory);

  /** What other tabs have written. */
  const follow = (event: StorageEvent) => {
    if (event.key === hiddenRunsKey(ownerId)) {
      setHidden(readHiddenRuns(ownerId));
      showJobs(jobs());
    } else if (event.key === key && event.newValue !== null) {
      const list = parseJobList(event.newValue, false);
      setRecoveryAvailable(list !== null);
      if (list) showJobs(list);
    }
  };
  window.addEventListener("storage", follow, { signal: closing.signal });
  // Other devices make and delete, too.
  onCleanup(
    watchForRefresh(
      () => void loadHistoryPage(),
      () => true,
      { isOnline: mayReachService },
    ),
  );
  void loadHistoryPage();

  return {
    jobs,
    recoveryAvailable,
    serverReady,
    nextCursor,
    loadingMore,
    historyMessage,
    updateHistory,
    updateJob,
    loadHistoryPage,
    /** Takes one away that was deleted. */
    async dropJob(job: GenerationJob): Promise<boolean> {
      accountJobs = accountJobs.filter(({ id }) => id !== job.id);
      setHidden(readHiddenRuns(ownerId));
      return updateHistory((list) => list.filter(({ id }) => id !== job.id), {
        failureMessage:
          "Removed from your account, but this device could not update its copy. Reload to refresh.",
      });
    },
  };
}

export type CreationHistory = ReturnType<typeof createHistory>;
