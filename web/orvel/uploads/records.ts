import type { AnswerTo } from "@contracts/endpoint";
import type { promiseUpload } from "@contracts/orvel-uploads";
import { isRecord } from "@contracts/values";
import { FALLBACK_COLOR, type MediaItem } from "../client";

type Promised = AnswerTo<typeof promiseUpload>;
/** A picture or film that was there before. */
export type KnownMedia = Extract<Promised, { reused: boolean }>;
/** Where the bytes of a file go. */
export type UploadIntent = Exclude<Promised, KnownMedia>;

/** What is told at the end of files that were there already. */
export interface DuplicateInfo {
  reused?: boolean;
  reusedCount?: number;
  addedToBoard?: boolean;
  /** Though that isn't how it was before, or how it was wanted now. */
  everybodySees?: boolean;
}

/** Whether an answer tells of a picture or film that was there before. */
export const isExistingMedia = (answer: unknown): answer is KnownMedia =>
  isRecord(answer) && answer.reused === true;

export function duplicateInfoOf(known: readonly KnownMedia[]): DuplicateInfo {
  if (known.length === 0) return {};
  return {
    reused: true,
    reusedCount: known.length,
    addedToBoard: known.some(({ addedToBoard }) => addedToBoard),
    everybodySees: known.some(({ everybodySees }) => everybodySees),
  };
}

/** A file that has just been sent, as lists show it until the service tells more. */
export const mediaFromNewUpload = (
  { id, thumbUrl, mediaUrl, previewUrl }: UploadIntent,
  file: File,
  { width, height }: { width: number; height: number },
  words: { title: string; sourceUrl: string | null },
): MediaItem => ({
  ...{ id, ...words, tags: [], status: "processing", src: thumbUrl, mediaUrl, previewUrl },
  mediaType: file.type.startsWith("video/") ? "video" : "image",
  ...{ width, height, aspectRatio: width / height, dominantColor: FALLBACK_COLOR },
  createdAt: new Date().toISOString(),
});

/** Says how a batch has ended. */
export function uploadCompletionMessage(
  count: number,
  { reused, reusedCount = 0, addedToBoard, everybodySees }: DuplicateInfo,
): string {
  if (reused && reusedCount >= count) {
    const added = addedToBoard ? " Added to your board." : "";
    if (count > 1) return `${count} files already existed.${added}`;
    const seen = everybodySees ? " Everybody can see it." : "";
    return `Already in your library.${added}${seen}`;
  }
  if (reusedCount > 0) return `${count} files processed. ${reusedCount} already existed.`;
  return count > 1 ? `${count} files uploaded to your library.` : "Uploaded to your library.";
}
