/*
 * Turns sizes, counts and dates into short texts and holds the label and icon of each kind of
 * file.
 */
import { formatDay } from "@ground/basics";
import type { LibraryEntry } from "../assets/entries";

const KB = 1024;
const MB = KB * KB;

/** "—" for a size that nobody knows. */
export function formatFileSize(bytes: number | null | undefined): string {
  if (bytes === null || bytes === undefined || !Number.isFinite(bytes)) return "—";
  if (bytes < KB) return `${bytes} B`;
  // Rounds to whole KB: 1536 bytes are 1.5 KB and read "2 KB".
  if (bytes < MB) return `${Math.round(bytes / KB)} KB`;
  // One decimal below 10 MB, none from there on: 1_572_864 bytes read "1.5 MB", 10_485_760 read
  // "10 MB".
  return `${(bytes / MB).toFixed(bytes < 10 * MB ? 1 : 0)} MB`;
}

export function formatFileCount(count: number | null): string {
  if (count === null) return "";
  return count === 1 ? "1 file" : `${count} files`;
}

/** `time` counts milliseconds; an unknown one gives no text. */
export const formatAddedDate = (time: number): string =>
  Number.isFinite(time) && time > 0 ? formatDay(time) : "";

/**
 * `satisfies` demands an entry for each kind, while `as const` keeps the exact icon names.
 */
export const KINDS = {
  IMAGE: { label: "Image", icon: "media-image" },
  VIDEO: { label: "Video", icon: "video" },
  AUDIO: { label: "Audio", icon: "media-audio" },
  OTHER: { label: "Other", icon: "all-media-types" },
} as const satisfies Record<LibraryEntry["kind"], unknown>;
