/*
 * Takes one chosen file to a finished media item: it is converted where needed, measured, given a
 * place by its hash, then transferred. Findings are patched into the entry, so a further call with
 * the same entry skips what is known, up to the intent itself. The steps read the entry anew
 * because an earlier one may have replaced the file. The local `stage` follows the work and marks
 * errors that have none of their own.
 */
import { ORVEL_UPLOAD_LIMITS, titleOfFile } from "@contracts/orvel";
import type { MediaItem } from "../client";
import type { UploadEntry } from "./entry";
import { UploadIssueError, type UploadStage, uploadFailure, uploadIssueFromResponse } from "./issue";
import { isExistingMedia, type KnownMedia, mediaFromNewUpload, type UploadIntent } from "./records";
import { createIntentWithRecovery, type RetryGate, transferWithRetry, uploadIssueFrom } from "./recovery";
import {
  isHeic,
  UPLOAD_TRANSFER_LIMITS,
  type UploadDimensions,
  type UploadIntentRequest,
  type UploadTransport,
} from "./transport";

/** A result that comes in time, or null. */
const within = <T>(work: Promise<T>, timeoutMs: number): Promise<T | null> => {
  let timer: ReturnType<typeof setTimeout>;
  const late = new Promise<null>((resolve) => (timer = setTimeout(resolve, timeoutMs, null)));
  // The work isn't stopped when time runs out, only no longer waited for. A rejection gives null
  // too, so callers can't tell it from a late result.
  return Promise.race([work, late])
    .catch(() => null)
    .finally(() => clearTimeout(timer));
};

/** What somebody has said of a file. */
export type UploadDetails = Pick<UploadIntentRequest, "title" | "attributionUrl" | "boardId">;

/** The entry of the file that is sent: what is found out about it stays there for another try. */
interface OpenEntry {
  read(): UploadEntry;
  patch(fields: Partial<UploadEntry>): void;
}

/** The file as it is sent, with its size. */
async function prepare(transport: UploadTransport, { read, patch }: OpenEntry, signal: AbortSignal) {
  const chosen = read();
  if (isHeic(chosen.file)) {
    const file = await transport.prepare(chosen.file);
    // Comes before the old preview is revoked, so a cancelled conversion leaves the entry as it
    // was.
    signal.throwIfAborted();
    transport.revokePreviewUrl(chosen.previewUrl);
    patch({ file, previewUrl: transport.previewUrl(file) });
  }
  const { file, dimensions } = read();
  const isFilm = file.type.startsWith("video/");
  let size = dimensions;
  if (!size) {
    const probing: Promise<UploadDimensions | null> = transport.dimensions(file);
    // A film is waited for without a limit and its failure ends the sending, as its length is
    // checked below. For an image, null will do.
    const found = isFilm ? await probing : await within(probing, UPLOAD_TRANSFER_LIMITS.dimensionTimeoutMs);
    signal.throwIfAborted();
    // Each missing value is filled by itself: an image that couldn't be measured counts as 900 by
    // 900, a film without measures as 900 by 720.
    size = {
      width: found?.width ?? 900,
      height: found?.height ?? (isFilm ? 720 : 900),
      durationSeconds: found?.durationSeconds ?? null,
    };
    patch({ dimensions: size });
  }
  const { filmSeconds } = ORVEL_UPLOAD_LIMITS;
  // An unknown length counts as 0 and passes. The check stands outside the block above, so it also
  // holds for dimensions kept from an earlier try.
  if (isFilm && (size.durationSeconds ?? 0) > filmSeconds) {
    const message = `A film may last at most ${filmSeconds / 60} minutes.`;
    const [code, stage] = ["upload_video_too_long", "validation"] as const;
    throw new UploadIssueError({ code, message, retryable: false, stage });
  }
  return { file, size };
}

/** A place for the file, or what it is already. */
async function findPlace(
  transport: UploadTransport,
  { read, patch }: OpenEntry,
  details: UploadDetails,
  signal: AbortSignal,
): Promise<UploadIntent | KnownMedia> {
  const { file, intent } = read();
  if (intent) return intent;
  // Undefined means not yet hashed; null means it was tried in vain, and isn't tried again.
  if (read().sourceFileHash === undefined) {
    const hash = await within(transport.hash(file), UPLOAD_TRANSFER_LIMITS.hashTimeoutMs);
    signal.throwIfAborted();
    patch({ sourceFileHash: hash });
  }
  // Without a hash the intent is asked for only once, as a repeat couldn't be recognized.
  const sourceFileHash = read().sourceFileHash ?? undefined;
  const { ok, status, payload } = await createIntentWithRecovery(
    transport,
    {
      ...details,
      fileName: file.name,
      mediaType: file.type.startsWith("video/") ? "video" : "image",
      size: file.size,
      sourceFileHash,
    },
    !!sourceFileHash,
    signal,
  );
  signal.throwIfAborted();
  if (!ok) throw new UploadIssueError(uploadIssueFromResponse(payload, status, "preparing"));
  if (!payload) throw uploadFailure("upload_intent_invalid_response", { status });
  const place = payload as UploadIntent | KnownMedia;
  // Kept so that another try goes on with this intent and asks for no second one.
  if (!isExistingMedia(place)) patch({ intent: place });
  return place;
}

/** Sends a file, and answers what it has become, or is already. Whatever goes wrong is an `UploadIssueError`. */
export async function sendFile(
  transport: UploadTransport,
  entry: OpenEntry,
  details: UploadDetails,
  gate: RetryGate,
  signal: AbortSignal,
): Promise<{ item: MediaItem; isKnown: boolean }> {
  let stage: UploadStage = "preparing";
  const advance = (next: "preparing" | "uploading") =>
    entry.patch({ stage: next, progress: 0, issue: undefined });
  try {
    signal.throwIfAborted();
    advance("preparing");
    const { file, size } = await prepare(transport, entry, signal);
    const place = await findPlace(transport, entry, details, signal);
    if (isExistingMedia(place)) return { item: place, isKnown: true };
    advance("uploading");
    const send = () => {
      signal.throwIfAborted();
      // Set back on each attempt, as the one before may have broken off at `finalizing`.
      stage = "transfer";
      return transport.transfer(place, file, {
        signal,
        onProgress: (progress) => entry.patch({ progress }),
        onFinalizing() {
          stage = "finalizing";
          entry.patch({ stage, progress: 100 });
        },
      });
    };
    // The first attempt starts at once; later ones wait out their delay and then their turn in the
    // gate.
    const answer = await transferWithRetry((attempt) => (attempt === 1 ? send() : gate(send)), {
      issueFromError: (error) => uploadIssueFrom(error, stage),
      onRetry() {
        signal.throwIfAborted();
        advance("uploading");
      },
      wait: transport.wait,
      random: transport.random,
    });
    signal.throwIfAborted();
    if (isExistingMedia(answer)) return { item: answer, isKnown: true };
    const title = details.title?.trim() || titleOfFile(file.name);
    const sourceUrl = details.attributionUrl ?? null;
    return { item: mediaFromNewUpload(place, file, size, { title, sourceUrl }), isKnown: false };
  } catch (error) {
    // An `UploadIssueError` keeps its issue: a film that is too long stays at `validation`
    // although `stage` says `preparing`.
    throw new UploadIssueError(uploadIssueFrom(error, stage));
  }
}
