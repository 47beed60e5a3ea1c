/*
 * Carries out what uploading needs from the network and the browser, and turns failures into
 * upload issues or null. A file is prepared, measured and hashed here, an intent is requested for
 * it, and its bytes then go to the address in that intent. An intent that is refused comes back as
 * an answer with its status, whereas a refused transfer rejects. A second, smaller client reads
 * the processing status for the watcher and supplies its clock and its pauses.
 */
import type { Question } from "@contracts/endpoint";
import { importLink, promiseUpload, readUploadStatus } from "@contracts/orvel-uploads";
import { pause } from "@ground/basics";
import type { OrvelClient } from "../client";
import { NO_STORE_JSON } from "../client/requests";
import { UploadIssueError, uploadFailure, uploadIssueFromResponse } from "./issue";
import { probeImageSize, probeVideoMetadata } from "./probe";
import type { UploadIntent } from "./records";
import type { UploadStatusItem } from "./status";

export const UPLOAD_TRANSFER_LIMITS = {
  transferMaxAttempts: 3,
  intentMaxAttempts: 4,
  intentTimeoutMs: 30_000,
  intentRetryMinDelayMs: 800,
  intentRetryJitterMs: 1200,
  dimensionTimeoutMs: 8000,
  hashTimeoutMs: 15_000,
  /** Its sentence names it, too. */
  stallTimeoutMs: 75_000,
  finalizationTimeoutMs: 120_000,
} as const;
/** A digest wants the whole file in memory. The service knows larger ones when they have arrived. */
const MOST_HASHED_BYTES = 64 * 2 ** 20;

export type UploadIntentRequest = Question<typeof promiseUpload>["body"];
export interface UploadAnswer {
  ok: boolean;
  status: number;
  payload: unknown;
}
export interface UploadDimensions {
  width?: number | undefined;
  height?: number | undefined;
  durationSeconds?: number | null;
}
export interface UploadTransferOptions {
  /** In whole percent. */
  onProgress(percent: number): void;
  /** The last byte has been sent. */
  onFinalizing(): void;
  signal: AbortSignal;
}

/**
 * Text that isn't JSON, an empty body included, gives null, so an error page from a server can't
 * throw here.
 */
const parseJson = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
};
const read = async (answer: Response): Promise<UploadAnswer> => ({
  ok: answer.ok,
  status: answer.status,
  payload: parseJson(await answer.text()),
});

/** Sends a file's bytes to where the intent says, and answers what the service makes of them. */
function transferUploadFile(
  intent: UploadIntent,
  file: File,
  { onProgress, onFinalizing, signal }: UploadTransferOptions,
): Promise<unknown> {
  return new Promise((resolve, reject) => {
    // A signal that is already aborted fires no further event, so the listener below would never
    // hear of it.
    if (signal.aborted) return reject(uploadFailure("upload_cancelled"));
    // A fetch tells nothing of its progress.
    const request = new XMLHttpRequest();
    // An abort looks the same whatever caused it. The timers leave their cause here for onabort,
    // and null stands for a cancellation by the caller.
    let reason: "upload_stalled" | "upload_finalization_timed_out" | null = null;
    let isSent = false;
    let timer: ReturnType<typeof setTimeout> | undefined;
    // There is one timer, and each call replaces the last. The cause is set before abort(), which
    // calls onabort at once.
    const endAfter = (timeoutMs: number, why: NonNullable<typeof reason>) => {
      clearTimeout(timer);
      timer = setTimeout(() => {
        reason = why;
        request.abort();
      }, timeoutMs);
    };
    const cancel = () => {
      reason = null;
      request.abort();
    };
    // Every ending passes through here, so no timer fires later and the signal, which may outlive
    // this transfer, keeps no listener.
    const settle = () => {
      clearTimeout(timer);
      signal.removeEventListener("abort", cancel);
    };
    const fail = (error: UploadIssueError) => {
      settle();
      reject(error);
    };
    const watch = () => endAfter(UPLOAD_TRANSFER_LIMITS.stallTimeoutMs, "upload_stalled");

    request.open(intent.method, intent.uploadUrl);
    request.withCredentials = true;
    if (file.type) request.setRequestHeader("content-type", file.type);
    request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
      // A late progress event would put the stall timer in place of the longer finalization timer.
      if (isSent) return;
      watch();
      // Stays at 99 until the upload's own load event: 997 of 1000 bytes would round to 100.
      if (lengthComputable && total > 0) onProgress(Math.min(99, Math.round((loaded / total) * 100)));
    };
    request.upload.onload = () => {
      isSent = true;
      onProgress(100);
      onFinalizing();
      endAfter(UPLOAD_TRANSFER_LIMITS.finalizationTimeoutMs, "upload_finalization_timed_out");
    };
    request.onload = () => {
      const payload = parseJson(request.responseText);
      // The load event comes with any HTTP status, so refusals have to be told apart here.
      if (request.status < 200 || request.status > 299) {
        return fail(new UploadIssueError(uploadIssueFromResponse(payload, request.status, "finalizing")));
      }
      settle();
      onProgress(100);
      resolve(payload);
    };
    // Once all bytes are sent, the service may have the file although its answer was lost, which
    // is a different issue from a broken sending.
    request.onerror = () =>
      fail(uploadFailure(isSent ? "upload_confirmation_failed" : "upload_connection_failed"));
    request.onabort = () => fail(uploadFailure(reason ?? "upload_cancelled"));
    signal.addEventListener("abort", cancel);
    // Runs before the first progress event, so a connection that never gets going ends after 75
    // seconds as well.
    watch();
    request.send(file);
  });
}

/** All that adding files asks of the service and of the browser. */
export function createUploadTransport({ send }: Pick<OrvelClient, "send">) {
  return {
    async intent(body: UploadIntentRequest, timeoutMs: number, signal: AbortSignal): Promise<UploadAnswer> {
      // Kept apart from the caller's signal, so that the catch can tell a timeout from a
      // cancellation. If both have happened, the cancellation wins.
      const late = AbortSignal.timeout(timeoutMs);
      try {
        // The inner await matters: without it a rejection would pass by the catch below.
        return await read(await send(promiseUpload, { body, signal: AbortSignal.any([signal, late]) }));
      } catch {
        if (signal.aborted) throw uploadFailure("upload_cancelled", { stage: "preparing" });
        throw uploadFailure(late.aborted ? "upload_intent_timed_out" : "upload_intent_connection_failed");
      }
    },
    transfer: transferUploadFile,
    importUrl: async (
      body: Question<typeof importLink>["body"],
      signal: AbortSignal,
    ): Promise<UploadAnswer> => read(await send(importLink, { body, signal })),
    /** A file that browsers can show: photos of some phones are changed into such. */
    async prepare(file: File): Promise<File> {
      if (!isHeic(file)) return file;
      // It brings much of the editor along, which Orvel's pages would load before they show anything.
      const { normalizeImageFile } = await import("@picture/media/import");
      return normalizeImageFile(file, "image/heic");
    },
    async dimensions(file: File): Promise<UploadDimensions | null> {
      if (!file.type.startsWith("video/")) return probeImageSize(file);
      const found = await probeVideoMetadata(file, UPLOAD_TRANSFER_LIMITS.dimensionTimeoutMs);
      // The probe's null sizes become undefined, as UploadDimensions wants them; a result of null
      // stays null.
      return found && { ...found, width: found.width ?? undefined, height: found.height ?? undefined };
    },
    /** Null where it can't be had. */
    async hash(file: File): Promise<string | null> {
      // Browsers offer crypto.subtle only in secure contexts. A file of exactly 64 MiB is still
      // hashed.
      if (!globalThis.crypto?.subtle || file.size > MOST_HASHED_BYTES) return null;
      const digest = await crypto.subtle.digest("SHA-256", await file.arrayBuffer());
      // Two digits for each byte, so 10 becomes "0a" and the digest has 64 characters.
      return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, "0")).join("");
    },
    // The address keeps the file's data alive until revokePreviewUrl is called with it.
    previewUrl: (file: File): string => URL.createObjectURL(file),
    revokePreviewUrl: (address: string): void => URL.revokeObjectURL(address),
    wait: pause,
    random: (): number => Math.random(),
  };
}
export type UploadTransport = ReturnType<typeof createUploadTransport>;

/**
 * The name decides only when the browser gives no type: "a.HEIC" without one counts, but not with
 * "image/jpeg".
 */
export const isHeic = ({ type, name }: File): boolean =>
  /^image\/hei[cf]/i.test(type) || (!type && /\.hei[cf]$/i.test(name));

/** How one learns what has become of files that were sent. */
export function createUploadStatusClient({ requestTyped }: Pick<OrvelClient, "requestTyped">) {
  // Failed and aborted requests both resolve to null rather than reject, which keeps the watcher's
  // loop running.
  return {
    /** Null where it can't be had. */
    status: (ids: readonly string[], signal: AbortSignal): Promise<UploadStatusItem[] | null> =>
      requestTyped(
        readUploadStatus,
        { query: { ids: ids.join(",") }, signal },
        undefined,
        NO_STORE_JSON,
      ).then(
        ({ items }) => items,
        () => null,
      ),
    wait: pause,
    now: (): number => Date.now(),
  };
}
export type UploadStatusClient = ReturnType<typeof createUploadStatusClient>;
