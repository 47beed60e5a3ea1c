import { ORVEL_UPLOAD_LIMITS, uploadTooLarge } from "@contracts/orvel";
import type { UploadIssue } from "./issue";
import type { UploadIntent } from "./records";
import { isHeic } from "./transport";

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

export const isFinished = ({ stage }: UploadEntry): boolean => stage === "complete" || stage === "duplicate";
export const isActive = ({ stage }: UploadEntry): boolean =>
  stage === "preparing" || stage === "uploading" || stage === "finalizing";
/** Whether it waits to be sent, or can be tried again. */
export const isActionable = ({ stage, issue }: UploadEntry): boolean =>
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
export function validateUploadFile(file: File): string | null {
  const isFilm = file.type.startsWith("video/");
  if (!isFilm && !file.type.startsWith("image/") && !isHeic(file)) return "Choose an image or a video.";
  if (file.size === 0) return "This file is empty.";
  const [kind, most] = isFilm
    ? (["film", ORVEL_UPLOAD_LIMITS.filmBytes] as const)
    : (["picture", ORVEL_UPLOAD_LIMITS.pictureBytes] as const);
  return file.size > most ? uploadTooLarge(kind, most) : null;
}
