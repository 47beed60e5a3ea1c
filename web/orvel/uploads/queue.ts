/*
 * Keeps the chosen files in a store and sends them through a few parallel workers, recording the
 * stage of each. A file is validated when it is selected, picked by start if it is actionable, and
 * ends as complete, duplicate or error. The uploading signal guards against overlapping runs and
 * against changes to the list under a run. Each run holds the signal of the abort controller it
 * began with; clear and stop abort that controller and put a new one in its place, so late work
 * can tell that it no longer owns the state.
 */
import { isRecord } from "@contracts/values";
import { batch, createSignal } from "solid-js";
import { createStore } from "solid-js/store";
import type { MediaItem } from "../client";
import { isActionable, isActive, isFinished, type UploadEntry, validateUploadFile } from "./entry";
import { toldMessage } from "./issue";
import { type DuplicateInfo, duplicateInfoOf, isExistingMedia } from "./records";
import { createRetryGate, type RetryGate, uploadIssueFrom } from "./recovery";
import { sendFile, type UploadDetails } from "./send";
import type { UploadTransport } from "./transport";

/**
 * Files beyond the first 20 are left out by select, and at most three are sent at a time by a run.
 */
export const UPLOAD_BATCH_LIMITS = { batchMaxFiles: 20, concurrency: 3 } as const;

export interface UploadQueueOptions {
  details(): UploadDetails;
  /** Whether title and source are those of one file. */
  perAssetDetails(): boolean;
  /** `reused`: it was there before. */
  onCreate(item: MediaItem, flags: { reused: boolean }): void;
  onComplete(count: number, first: MediaItem, info: DuplicateInfo): void;
  onAuthRequired(): void;
}

const signedOut = (what: string) => `Your session expired. Sign in, then retry this ${what}.`;
/** Why work was ended that the person may go on with. */
const STOPPED = "stopped";
const IMPORT_FAILED = "Could not import URL.";
/**
 * Shared by the queues of this module, so two of them never give out the same id.
 */
let lastId = 0;

/** The files that somebody has chosen, and how far each has come. */
export function createUploadQueue(transport: UploadTransport, options: UploadQueueOptions) {
  const [entries, setEntries] = createStore<UploadEntry[]>([]);
  const [uploading, setUploading] = createSignal(false);
  const [error, setError] = createSignal<string | null>(null);
  // Replaced after each abort, because an aborted signal can't be used again.
  let abort = new AbortController();
  let isDisposed = false;

  // The entry must still be in the list; after clear this finds nothing, so callers look at the
  // abort signal first.
  const find = (id: string) => entries.find((entry) => entry.id === id)!;
  // Matches by id, not by index, so an id that is gone changes nothing.
  const patch = (id: string, fields: Partial<UploadEntry>) => setEntries((entry) => entry.id === id, fields);
  const entryOf = (file: File): UploadEntry => ({
    id: `upload-${++lastId}`,
    file,
    previewUrl: transport.previewUrl(file),
    stage: "queued",
    progress: 0,
  });

  // Aborts without the STOPPED reason, so a run in progress ends without touching the new state.
  // The preview addresses are released before the entries that hold them are dropped.
  function clear(): void {
    abort.abort();
    abort = new AbortController();
    for (const { previewUrl } of entries) transport.revokePreviewUrl(previewUrl);
    batch(() => {
      setEntries([]);
      setUploading(false);
      setError(null);
    });
  }

  /** Sends one of the files, and answers what it is then, if it has arrived. */
  async function runUploadEntry(id: string, details: UploadDetails, gate: RetryGate, signal: AbortSignal) {
    // Reads by id at each call, so sendFile sees the present entry and not a copy from the start.
    const entry = { read: () => find(id), patch: (fields: Partial<UploadEntry>) => patch(id, fields) };
    try {
      const { item, isKnown } = await sendFile(transport, entry, details, gate, signal);
      batch(() => {
        patch(id, { mediaId: item.id, stage: isKnown ? "duplicate" : "complete", progress: 100 });
        options.onCreate(item, { reused: isKnown });
      });
      return item;
    } catch (error) {
      // Whoever aborted has already reset or removed the entry; an error written now would spoil
      // that.
      if (signal.aborted) return null;
      const issue = uploadIssueFrom(error, "finalizing");
      const isSignedOut = issue.status === 401;
      // The place is no longer kept, or nobody knows whose it is: the next attempt asks for another one.
      const isGone = isSignedOut || (issue.status === 404 && !!find(id).intent);
      // A 401 can be retried after signing in, whatever the issue said. A 404 becomes retryable
      // just when an intent was held, and that intent is dropped here.
      patch(id, {
        stage: "error",
        issue: {
          ...issue,
          ...(isSignedOut && { message: signedOut("file") }),
          retryable: isGone || issue.retryable,
        },
        ...(isGone && { intent: undefined }),
      });
      if (isSignedOut) options.onAuthRequired();
      return null;
    }
  }

  return {
    entries: (): readonly UploadEntry[] => entries,
    uploading,
    error,
    /** Takes these files in place of those before; answers how many were too many. */
    select(files: readonly File[]): number {
      // Once a file has an intent or a mediaId the list is no longer replaced. The answer is then
      // 0, the same as when no file was too many.
      if (uploading() || entries.some(({ intent, mediaId }) => intent || mediaId)) return 0;
      const { batchMaxFiles } = UPLOAD_BATCH_LIMITS;
      batch(() => {
        clear();
        setEntries(
          files.slice(0, batchMaxFiles).map((file) => {
            const message = validateUploadFile(file);
            if (!message) return entryOf(file);
            const issue = {
              code: "upload_file_invalid",
              message,
              retryable: false,
              stage: "validation",
            } as const;
            // A refused file stays in the list with its reason, but is not retryable, so start
            // passes it over.
            return { ...entryOf(file), stage: "error", issue };
          }),
        );
      });
      // With 23 files the first 20 are taken and the answer is 3.
      return Math.max(0, files.length - batchMaxFiles);
    },
    remove(id: string): void {
      const entry = entries.find((one) => one.id === id);
      // Refused during a run, as a worker may still look up the entry by its id.
      if (!entry || uploading() || isFinished(entry)) return;
      transport.revokePreviewUrl(entry.previewUrl);
      batch(() => {
        setEntries((before) => before.filter((one) => one.id !== id));
        setError(null);
      });
    },
    clear,
    dispose(): void {
      // Set for good: start and importUrl give up from here on.
      isDisposed = true;
      clear();
    },
    /** Sends what waits and what can be tried again; resolves when nothing more happens. */
    async start(ids?: readonly string[]): Promise<void> {
      if (isDisposed || uploading()) return;
      const picked = entries.filter((entry) => (!ids || ids.includes(entry.id)) && isActionable(entry));
      if (picked.length === 0) return;
      // Taken once, because stop and clear put another controller in abort while this run is still
      // unwinding.
      const { signal } = abort;
      const { title, attributionUrl, boardId } = options.details();
      // Read once for the run, so edits made meanwhile don't reach its later files. Without
      // per-file details only the board is passed on.
      const details = options.perAssetDetails() ? { title, attributionUrl, boardId } : { boardId };
      const gate = createRetryGate(signal);
      const arrived: MediaItem[] = [];
      batch(() => {
        setError(null);
        setUploading(true);
      });
      // One iterator is shared by the workers, so each id is handed out once. With five files,
      // three start at once and the fourth goes to whichever worker is free first.
      const waiting = picked.map(({ id }) => id).values();
      const work = async () => {
        for (const id of waiting) {
          if (signal.aborted) return;
          const item = await runUploadEntry(id, details, gate, signal);
          if (item) arrived.push(item);
        }
      };
      const workers = Math.min(UPLOAD_BATCH_LIMITS.concurrency, picked.length);
      await Promise.all(Array.from({ length: workers }, work));
      const isStopped = signal.reason === STOPPED;
      // After clear the list and flags belong to something newer, so nothing is reported. After
      // stop the files that did arrive are still announced below.
      if (signal.aborted && !isStopped) return;
      // A stopped run leaves the flag alone: stop has already lowered it, and a new run may have
      // raised it again.
      if (!isStopped) setUploading(false);
      // The order is that of arrival, so the first item here need not be the first in the list.
      if (arrived[0]) {
        const info = duplicateInfoOf(arrived.filter(isExistingMedia));
        options.onComplete(arrived.length, arrived[0], {
          ...info,
          addedToBoard: !!info.addedToBoard || !!boardId,
        });
      }
      if (isStopped) return;
      // Looks through the whole list, so a file refused at selection can supply the message too.
      const failed = entries.find((entry) => entry.stage === "error");
      if (failed) setError(failed.issue?.message ?? "This file could not be uploaded.");
    },
    /** Ends what is on its way. What has arrived stays, and the rest can still be sent. */
    stop(): void {
      if (!uploading()) return;
      // The reason is what lets start tell a stop from a clear.
      abort.abort(STOPPED);
      abort = new AbortController();
      batch(() => {
        // Entries under way go back to "queued", where start picks them up again; the other
        // fields, such as an intent, are kept.
        setEntries(isActive, { stage: "queued", progress: 0, issue: undefined });
        setUploading(false);
      });
    },
    /** Lets the service fetch one picture or film; true when it is there, null when the person has thought better of it. */
    async importUrl(link: string): Promise<boolean | null> {
      if (isDisposed) return false;
      const { signal } = abort;
      const details = options.details();
      batch(() => {
        setError(null);
        setUploading(true);
      });
      try {
        const { ok, status, payload } = await transport.importUrl({ url: link, ...details }, signal);
        // An abort during the request lands in the catch below and answers null, before any
        // callback is called.
        signal.throwIfAborted();
        if (status === 401) options.onAuthRequired();
        if (status === 401) throw new Error(signedOut("link"));
        // An empty or absent message falls through to IMPORT_FAILED in the catch.
        if (!ok || !isRecord(payload)) throw new Error(isRecord(payload) ? toldMessage(payload) : "");
        const item = payload as unknown as MediaItem;
        const addedToBoard = !!details.boardId;
        options.onCreate(item, { reused: isExistingMedia(item) });
        options.onComplete(1, item, isExistingMedia(item) ? duplicateInfoOf([item]) : { addedToBoard });
        return true;
      } catch (error) {
        if (signal.aborted) return null;
        setError((error instanceof Error && error.message) || IMPORT_FAILED);
        return false;
      } finally {
        // After an abort the flag was already lowered by stop or clear, and may now belong to
        // another run.
        if (!signal.aborted) setUploading(false);
      }
    },
  };
}
export type UploadQueue = ReturnType<typeof createUploadQueue>;
