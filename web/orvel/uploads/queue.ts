import { ORVEL_UPLOAD_LIMITS, titleOfFile, uploadTooLarge } from "@contracts/orvel";
import { isRecord } from "@contracts/values";
import { batch, createSignal } from "solid-js";
import { createStore } from "solid-js/store";
import type { MediaItem } from "../client";
import type { RawRecord } from "../client/compact";
import {
  toldMessage,
  type UploadIssue,
  UploadIssueError,
  type UploadStage,
  uploadIssueFromResponse,
} from "./issue";
import {
  creatorOfLink,
  type DuplicateInfo,
  duplicateInfoOf,
  isExistingMedia,
  mediaFromNewUpload,
  mediaFromUploadRecord,
  mediaFromUrlImport,
} from "./records";
import { createIntentWithRecovery, createRetryGate, transferWithRetry, uploadIssueFrom } from "./recovery";
import {
  isHeic,
  UPLOAD_TRANSFER_LIMITS,
  type UploadDimensions,
  type UploadIntent,
  type UploadTransport,
} from "./transport";

export const UPLOAD_BATCH_LIMITS = { batchMaxFiles: 20, concurrency: 3 } as const;

export type EntryStage =
  "queued" | "preparing" | "uploading" | "finalizing" | "complete" | "duplicate" | "error";

/** One chosen file, with all that is achieved for it already: a retry goes on from there. */
export interface UploadEntry {
  id: string;
  file: File;
  previewUrl: string;
  stage: EntryStage;
  /** In whole percent. */
  progress: number;
  issue?: UploadIssue | undefined;
  dimensions?: { width: number; height: number; durationSeconds: number | null };
  intent?: UploadIntent | undefined;
  /** Null when it can't be had. */
  sourceFileHash?: string | null;
  mediaId?: string;
}

export interface UploadDetails {
  title?: string | undefined;
  attributionUrl?: string | undefined;
  boardId?: string | undefined;
}
export interface CreatedFlags {
  quiet: true;
  reused?: true;
  addedToBoard?: boolean;
}
export interface UploadQueueOptions {
  details(): UploadDetails;
  /** Whether title and source are those of one file. */
  perAssetDetails(): boolean;
  boardName(): string;
  onCreate(item: MediaItem, flags: CreatedFlags): void;
  onComplete(count: number, first: MediaItem, info: DuplicateInfo): void;
  onAuthRequired(): void;
}

export const isFinished = ({ stage }: UploadEntry): boolean => stage === "complete" || stage === "duplicate";
export const isActive = ({ stage }: UploadEntry): boolean =>
  stage === "preparing" || stage === "uploading" || stage === "finalizing";
const isActionable = ({ stage, issue }: UploadEntry) =>
  stage === "queued" || (stage === "error" && !!issue?.retryable);

export function uploadCounts(entries: readonly UploadEntry[]) {
  const count = (isIn: (entry: UploadEntry) => boolean) => entries.filter(isIn).length;
  const queued = count(({ stage }) => stage === "queued");
  const actionable = count(isActionable);
  const completed = count(isFinished);
  return {
    selected: entries.length,
    completed,
    failed: count(({ stage }) => stage === "error"),
    retryable: actionable - queued,
    queued,
    active: count(isActive),
    actionable,
    allFinished: entries.length > 0 && completed === entries.length,
  };
}
export type UploadCounts = ReturnType<typeof uploadCounts>;

/** Why a file can't be taken, as far as it can be seen before it is sent. */
function validateUploadFile(file: File): string | null {
  const isFilm = file.type.startsWith("video/");
  if (!isFilm && !file.type.startsWith("image/") && !isHeic(file)) return "Choose an image or a video.";
  if (file.size === 0) return "This file is empty.";
  const [kind, most] = isFilm
    ? (["film", ORVEL_UPLOAD_LIMITS.filmBytes] as const)
    : (["picture", ORVEL_UPLOAD_LIMITS.pictureBytes] as const);
  return file.size > most ? uploadTooLarge(kind, most) : null;
}

const failure = (
  code: string,
  message: string,
  { retryable = false, stage = "validation" as UploadStage, status }: Partial<UploadIssue> = {},
) => new UploadIssueError({ code, message, retryable, stage, ...(status !== undefined && { status }) });

/** A result that comes in time, or null. */
const within = <T>(work: Promise<T>, timeoutMs: number): Promise<T | null> => {
  let timer: ReturnType<typeof setTimeout>;
  const late = new Promise<null>((resolve) => (timer = setTimeout(resolve, timeoutMs, null)));
  return Promise.race([work, late])
    .catch(() => null)
    .finally(() => clearTimeout(timer));
};

const isIntent = (payload: unknown): payload is UploadIntent & RawRecord =>
  isRecord(payload) &&
  [payload.id, payload.method, payload.uploadUrl].every((part) => !!part && typeof part === "string");

const SIGNED_OUT = "Your session expired. Sign in, then retry this file.";
let lastId = 0;

/** The files that somebody has chosen, and how far each has come. */
export function createUploadQueue(transport: UploadTransport, options: UploadQueueOptions) {
  const [entries, setEntries] = createStore<UploadEntry[]>([]);
  const [uploading, setUploading] = createSignal(false);
  const [error, setError] = createSignal<string | null>(null);
  const [importStage, setImportStage] = createSignal<"fetching" | "processing" | null>(null);
  const [importProgress, setImportProgress] = createSignal(0);
  let abort = new AbortController();
  let isDisposed = false;

  const find = (id: string) => entries.find((entry) => entry.id === id)!;
  const patch = (id: string, fields: Partial<UploadEntry>) => setEntries((entry) => entry.id === id, fields);
  const advance = (id: string, stage: EntryStage, progress: number) =>
    patch(id, { stage, progress, issue: undefined });
  const entryOf = (file: File): UploadEntry => ({
    id: `upload-${++lastId}`,
    file,
    previewUrl: transport.previewUrl(file),
    stage: "queued",
    progress: 0,
  });

  function clear(): void {
    abort.abort();
    abort = new AbortController();
    for (const { previewUrl } of entries) transport.revokePreviewUrl(previewUrl);
    batch(() => {
      setEntries([]);
      setUploading(false);
      setError(null);
      setImportStage(null);
      setImportProgress(0);
    });
  }

  /** The file as it is sent, with its size. */
  async function prepare(id: string, signal: AbortSignal) {
    const chosen = find(id);
    if (isHeic(chosen.file)) {
      const file = await transport.prepare(chosen.file);
      signal.throwIfAborted();
      transport.revokePreviewUrl(chosen.previewUrl);
      patch(id, { file, previewUrl: transport.previewUrl(file) });
    }
    const { file, dimensions } = find(id);
    const isFilm = file.type.startsWith("video/");
    let size = dimensions;
    if (!size) {
      const probing: Promise<UploadDimensions | null> = transport.dimensions(file);
      const found = isFilm ? await probing : await within(probing, UPLOAD_TRANSFER_LIMITS.dimensionTimeoutMs);
      signal.throwIfAborted();
      size = {
        width: found?.width ?? 900,
        height: found?.height ?? (isFilm ? 720 : 900),
        durationSeconds: found?.durationSeconds ?? null,
      };
      patch(id, { dimensions: size });
    }
    const { filmSeconds } = ORVEL_UPLOAD_LIMITS;
    if (isFilm && (size.durationSeconds ?? 0) > filmSeconds) {
      throw failure("upload_video_too_long", `A film may last at most ${filmSeconds / 60} minutes.`);
    }
    return { file, size };
  }

  /** A place for the file, or what it is already. */
  async function findPlace(
    id: string,
    { file, size }: Awaited<ReturnType<typeof prepare>>,
    { boardId, ...own }: UploadDetails,
    signal: AbortSignal,
  ): Promise<UploadIntent | (RawRecord & { id: string })> {
    if (find(id).sourceFileHash === undefined) {
      const hash = await within(transport.hash(file), UPLOAD_TRANSFER_LIMITS.hashTimeoutMs);
      signal.throwIfAborted();
      patch(id, { sourceFileHash: hash });
    }
    const sourceFileHash = find(id).sourceFileHash ?? undefined;
    const answer = await createIntentWithRecovery(
      transport,
      {
        contentType: file.type || "application/octet-stream",
        fileName: file.name,
        height: size.height,
        mediaType: file.type.startsWith("video/") ? "video" : "image",
        ...(own.attributionUrl && { attributionUrl: own.attributionUrl }),
        ...(boardId && { boardId }),
        ...(own.title && { title: own.title }),
        size: file.size,
        ...(sourceFileHash && { sourceFileHash }),
        sourceFileSize: file.size,
        width: size.width,
      },
      !!sourceFileHash,
      signal,
    );
    signal.throwIfAborted();
    const { ok, status, payload } = answer;
    const preparing = { retryable: true, stage: "preparing", status } as const;
    if (status === 401) {
      throw failure("upload_auth_required", SIGNED_OUT, preparing);
    }
    if (!ok) throw new UploadIssueError(uploadIssueFromResponse(payload, status, "preparing"));
    if (isExistingMedia(payload)) return payload;
    if (!isIntent(payload)) {
      const message = "The server returned an incomplete upload response. Retry this file.";
      throw failure("upload_intent_invalid_response", message, preparing);
    }
    patch(id, { intent: payload });
    return payload;
  }

  type Result = { record?: RawRecord; item: MediaItem };
  type Gate = ReturnType<typeof createRetryGate>;

  async function runUploadEntry(
    id: string,
    { isOne, gate, signal, results }: { isOne: boolean; gate: Gate; signal: AbortSignal; results: Result[] },
  ): Promise<void> {
    let stage: UploadStage = "preparing";
    try {
      const { title: givenTitle, attributionUrl, boardId } = options.details();
      const details = isOne ? { title: givenTitle, attributionUrl, boardId } : { boardId };
      const board = options.boardName();
      signal.throwIfAborted();
      advance(id, "preparing", 0);
      const prepared = await prepare(id, signal);
      const { file, size } = prepared;
      const title = (isOne && givenTitle?.trim()) || titleOfFile(file.name);
      const described = { title, sourceUrl: isOne ? attributionUrl : undefined, board };

      const finishAsKnown = (record: RawRecord & { id: string }) => {
        const item = mediaFromUploadRecord(record, { ...described, ...size, creator: "You" });
        batch(() => {
          patch(id, { mediaId: record.id });
          advance(id, "duplicate", 100);
          options.onCreate(item, { quiet: true, reused: true });
        });
        results.push({ record, item });
      };

      const place = find(id).intent ?? (await findPlace(id, prepared, details, signal));
      if (isExistingMedia(place)) return finishAsKnown(place);
      const intent = place as UploadIntent;
      stage = "transfer";
      advance(id, "uploading", 0);
      const send = () => {
        signal.throwIfAborted();
        stage = "transfer";
        return transport.transfer(intent, file, {
          signal,
          onProgress: (progress) => patch(id, { progress }),
          onFinalizing() {
            stage = "finalizing";
            patch(id, { stage: "finalizing", progress: 100 });
          },
        });
      };
      const answer = await transferWithRetry((attempt) => (attempt === 1 ? send() : gate(send)), {
        issueFromError: (error) => uploadIssueFrom(error, stage),
        onRetry() {
          signal.throwIfAborted();
          advance(id, "uploading", 0);
        },
        wait: transport.wait,
        random: transport.random,
      });
      signal.throwIfAborted();
      if (isExistingMedia(answer)) return finishAsKnown(answer);
      const item = mediaFromNewUpload(intent, file, size, described);
      batch(() => {
        patch(id, { mediaId: intent.id });
        advance(id, "complete", 100);
        options.onCreate(item, { addedToBoard: !!boardId, quiet: true });
      });
      results.push({ item });
    } catch (error) {
      if (signal.aborted) return;
      const issue = uploadIssueFrom(error, stage);
      // The place is no longer kept, or nobody knows whose it is: the next attempt asks for another one.
      const isGone = (issue.status === 404 || issue.status === 401) && !!find(id).intent;
      const message = issue.status === 401 ? SIGNED_OUT : issue.message;
      patch(id, { stage: "error", issue: isGone ? { ...issue, message, retryable: true } : issue });
      if (isGone) patch(id, { intent: undefined });
      if (issue.status === 401) options.onAuthRequired();
    }
  }

  return {
    entries: (): readonly UploadEntry[] => entries,
    uploading,
    error,
    importStage,
    importProgress,
    /** Takes these files in place of those before; answers how many were too many. */
    select(files: readonly File[]): number {
      if (uploading() || entries.some(({ intent, mediaId }) => intent || mediaId)) return 0;
      const { batchMaxFiles } = UPLOAD_BATCH_LIMITS;
      batch(() => {
        clear();
        setEntries(
          files.slice(0, batchMaxFiles).map((file) => {
            const message = validateUploadFile(file);
            if (!message) return entryOf(file);
            return { ...entryOf(file), stage: "error", issue: failure("upload_file_invalid", message).issue };
          }),
        );
      });
      return Math.max(0, files.length - batchMaxFiles);
    },
    add(files: readonly File[]): void {
      const { batchMaxFiles } = UPLOAD_BATCH_LIMITS;
      let told: string | null = null;
      const added: UploadEntry[] = [];
      for (const file of files) {
        const message = validateUploadFile(file);
        if (message) {
          told ??= message;
          continue;
        }
        if (entries.length + added.length >= batchMaxFiles) {
          told ??= `Add up to ${batchMaxFiles} files at a time.`;
          break;
        }
        added.push(entryOf(file));
      }
      batch(() => {
        setEntries((before) => [...before, ...added]);
        setError(told);
      });
    },
    remove(id: string): void {
      const entry = entries.find((one) => one.id === id);
      if (!entry || uploading() || isFinished(entry)) return;
      transport.revokePreviewUrl(entry.previewUrl);
      batch(() => {
        setEntries((before) => before.filter((one) => one.id !== id));
        setError(null);
      });
    },
    clear,
    dispose(): void {
      isDisposed = true;
      clear();
    },
    /** Sends what waits and what can be tried again; resolves when nothing more happens. */
    async start(ids?: readonly string[]): Promise<void> {
      if (isDisposed || uploading()) return;
      const picked = entries.filter((entry) => (!ids || ids.includes(entry.id)) && isActionable(entry));
      if (picked.length === 0) return;
      const { signal } = abort;
      const results: Result[] = [];
      const batchRun = { isOne: options.perAssetDetails(), gate: createRetryGate(signal), signal, results };
      batch(() => {
        setError(null);
        setUploading(true);
      });
      const waiting = picked.map(({ id }) => id).values();
      const work = async () => {
        for (const id of waiting) {
          if (signal.aborted) return;
          await runUploadEntry(id, batchRun);
        }
      };
      const workers = Math.min(UPLOAD_BATCH_LIMITS.concurrency, picked.length);
      await Promise.all(Array.from({ length: workers }, work));
      if (signal === abort.signal) setUploading(false);
      if (signal.aborted) return;
      if (results[0]) {
        const info = duplicateInfoOf(results.flatMap(({ record }) => (record ? [record] : [])));
        const addedToBoard = !!info.addedToBoard || !!options.details().boardId;
        options.onComplete(results.length, results[0].item, { ...info, addedToBoard });
      }
      const failed = entries.find((entry) => entry.stage === "error");
      if (failed) setError(failed.issue?.message ?? "This file could not be uploaded.");
    },
    /** Lets the service fetch one picture or film; true when it is there. */
    async importUrl(link: string): Promise<boolean> {
      if (isDisposed) return false;
      const { title, attributionUrl, boardId } = options.details();
      const { signal } = abort;
      batch(() => {
        setError(null);
        setImportStage("fetching");
        setImportProgress(18);
        setUploading(true);
      });
      const fail = (message: string) => {
        setError(message);
        return false;
      };
      try {
        const request = {
          url: link,
          ...(attributionUrl && { attributionUrl }),
          ...(boardId && { boardId }),
          ...(title && { title }),
        };
        const { ok, status, payload } = await transport.importUrl(request, signal);
        if (signal.aborted) return false;
        if (status === 401) {
          options.onAuthRequired();
          return fail("Your session expired. Sign in, then retry this link.");
        }
        const told = isRecord(payload) ? payload : {};
        if (!ok) return fail(toldMessage(told) ?? "Could not import URL.");
        setImportStage("processing");
        setImportProgress(92);
        const board = options.boardName();
        if (isExistingMedia(payload)) {
          const source = [told.sourceUrl, told.attributionUrl, told.sourcePageUrl].find(Boolean);
          const item = mediaFromUploadRecord(payload, {
            ...{ title: "", sourceUrl: String(source ?? link), board, width: 900, height: 900 },
            creator: creatorOfLink(String(source ?? link)),
          });
          options.onCreate(item, { quiet: true, reused: true });
          options.onComplete(1, item, duplicateInfoOf([payload]));
          return true;
        }
        if (typeof told.id !== "string") return fail("Could not import URL.");
        const item = mediaFromUrlImport(told, link, board);
        options.onCreate(item, { addedToBoard: !!boardId, quiet: true });
        options.onComplete(1, item, { addedToBoard: !!boardId });
        return true;
      } catch (error) {
        if (signal.aborted || (error as Error | null)?.name === "AbortError") return false;
        return fail((error instanceof Error && error.message) || "Could not import URL.");
      } finally {
        if (signal === abort.signal) {
          batch(() => {
            setUploading(false);
            setImportStage(null);
            setImportProgress(0);
          });
        }
      }
    },
  };
}
export type UploadQueue = ReturnType<typeof createUploadQueue>;
