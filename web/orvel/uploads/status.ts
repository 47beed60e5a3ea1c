/*
 * Asks the service about uploads that are still being processed and hands each change to its
 * caller until none are left waiting. Calling watch() with a new set of ids ends the running cycle
 * and begins another, whose counts and time limit start afresh. Within a cycle, run() repeats
 * pass(), which asks in groups, counts ids missing from the answers and merges the rest into the
 * caller's items. Callers get merged copies and must store them themselves, since nothing here
 * changes an item.
 */
import type { MediaItem } from "../client";
import type { UploadIssue } from "./issue";
import type { UploadStatusClient } from "./transport";

export const UPLOAD_STATUS_POLLING = {
  batchSize: 20,
  initialDelayMs: 2500,
  maxDelayMs: 15_000,
  delayGrowth: 1.6,
  maxCycleMs: 20 * 60_000,
  missingLimit: 3,
  requestTimeoutMs: 12_000,
} as const;

export const UPLOAD_STATUS_MESSAGES = {
  timeout: "This upload is still processing after 20 minutes. Reload to check it or retry the file.",
  missing: "This upload no longer has a readable processing record. Reload the page or retry the file.",
} as const;

export interface UploadStatusItem {
  id: string;
  status: NonNullable<MediaItem["status"]>;
  failure?: UploadIssue;
  error?: string;
  media?: Partial<MediaItem>;
}

const isProcessing = ({ status }: Pick<MediaItem, "status">) => status === "processing";
const hasFailed = ({ failure, error }: UploadStatusItem) => !!failure || !!error;

/** The item with what the service has told of it since. */
export function mergeUploadStatus(item: MediaItem, told: UploadStatusItem): MediaItem {
  // Sizes count only together: one that is null, zero or not finite drops all three, so width and
  // height can't come to disagree with the ratio. Undefined ones are passed over.
  const { width, height, aspectRatio, ...rest } = told.media ?? {};
  const sizes = Object.entries({ width, height, aspectRatio }).filter(([, size]) => size !== undefined);
  const areSound = sizes.every(([, size]) => Number.isFinite(size) && size! > 0);
  return {
    ...item,
    ...rest,
    ...(areSound && Object.fromEntries(sizes)),
    id: item.id,
    ...(item.ownerId !== undefined && { ownerId: item.ownerId }),
    status: hasFailed(told) ? "failed" : told.status,
  };
}

interface Options {
  items(): readonly MediaItem[];
  onUpdate(item: MediaItem, told: UploadStatusItem): void;
  onFailure?(item: MediaItem, told: UploadStatusItem): void;
}

/** Follows what has been sent until it is ready, or has failed. */
export function createUploadStatusWatcher(
  client: UploadStatusClient,
  { items, onUpdate, onFailure }: Options,
) {
  // The sorted ids of the current set. It outlives a cycle that has ended by itself, so the same
  // ids start no second one before stop().
  let key = "";
  let stopCycle = () => {};
  let pending = () => [] as string[];

  function begin(ids: readonly string[]): void {
    const rules = UPLOAD_STATUS_POLLING;
    const start = client.now();
    const seen = new Map<string, string>();
    const absences = new Map<string, number>();
    const finished = new Set<string>();
    const requests = new Set<AbortController>();
    let isStopped = false;
    pending = () => ids.filter((id) => !finished.has(id));
    stopCycle = () => {
      isStopped = true;
      for (const request of requests) request.abort();
    };
    // Looked up at each use, because the caller may have replaced or removed the item while a
    // request was out.
    const itemOf = (id: string) => items().find((item) => item.id === id);

    function fail(id: string, code: keyof typeof UPLOAD_STATUS_MESSAGES): void {
      const item = itemOf(id);
      if (!item) return;
      finished.add(id);
      const message = UPLOAD_STATUS_MESSAGES[code];
      const failure = {
        code: `upload_status_${code}`,
        message,
        retryable: true,
        stage: "processing",
      } as const;
      const status = item.status ?? "processing";
      const told: UploadStatusItem = { error: message, failure, id, status };
      const merged = mergeUploadStatus(item, told);
      onUpdate(merged, told);
      onFailure?.(merged, told);
    }

    async function ask(group: readonly string[]) {
      const request = new AbortController();
      requests.add(request);
      const timer = setTimeout(() => request.abort(), rules.requestTimeoutMs);
      // The client answers null when a request fails. A timed-out one is made null below too, so
      // neither counts as an absence.
      const items = await client.status(group, request.signal);
      clearTimeout(timer);
      requests.delete(request);
      return { group, items: request.signal.aborted ? null : items };
    }

    function take(told: UploadStatusItem): boolean {
      const item = itemOf(told.id);
      const text = JSON.stringify(told);
      // An answer that repeats the last one word for word is no change, and lets the delay go on
      // growing.
      if (!item || seen.get(told.id) === text) return false;
      seen.set(told.id, text);
      const merged = mergeUploadStatus(item, told);
      onUpdate(merged, told);
      if (hasFailed(told) || !isProcessing(told)) finished.add(told.id);
      if (hasFailed(told) || told.status === "failed") onFailure?.(merged, told);
      return true;
    }

    /** Whether anything has changed. */
    async function pass(): Promise<boolean> {
      const waiting = pending();
      const groups = Array.from({ length: Math.ceil(waiting.length / rules.batchSize) }, (_, at) =>
        waiting.slice(at * rules.batchSize, (at + 1) * rules.batchSize),
      );
      const answers = await Promise.all(groups.map(ask));
      // The cycle may have been stopped during the request, and its answers must not reach the
      // caller then.
      if (isStopped) return false;
      for (const { group, items } of answers) {
        if (!items) continue;
        const told = new Set(items.map(({ id }) => id));
        for (const id of group) {
          // Only absences in a row count: being named once sets the count back to 0, and the third
          // miss gives the id up.
          absences.set(id, told.has(id) ? 0 : (absences.get(id) ?? 0) + 1);
          if (absences.get(id)! >= rules.missingLimit) fail(id, "missing");
        }
      }
      // Each answer goes through take() before some() looks, as some() alone would stop at the
      // first change and leave the others unreported.
      return answers
        .flatMap(({ items }) => items ?? [])
        .map(take)
        .some(Boolean);
    }

    async function run(): Promise<void> {
      let delayMs: number = rules.initialDelayMs;
      while (!isStopped && pending().length > 0) {
        if (client.now() - start >= rules.maxCycleMs) {
          for (const id of pending()) fail(id, "timeout");
          return;
        }
        const hasChanged = await pass();
        if (isStopped || pending().length === 0) return;
        // Without news the waits are 4000, 6400, 10240 and then 15000 ms, as 16384 is over the
        // limit. Any news brings back 2500.
        delayMs = hasChanged
          ? rules.initialDelayMs
          : Math.min(rules.maxDelayMs, Math.round(delayMs * rules.delayGrowth));
        await client.wait(delayMs);
      }
    }
    void run();
  }

  const stop = () => {
    key = "";
    pending = () => [];
    stopCycle();
  };
  return {
    watch(list: readonly MediaItem[]): void {
      const ids = [...new Set(list.filter(isProcessing).map(({ id }) => id))].sort();
      if (ids.join() === key) return;
      // Has to come before begin(), which replaces stopCycle; the old cycle would otherwise run on
      // with nothing left to end it.
      stop();
      key = ids.join();
      if (key) begin(ids);
    },
    pending: (): readonly string[] => pending(),
    stop,
  };
}
