/*
 * Checks the service's answer about one item field by field before it is normalized and parsed.
 * The first thing that doesn't fit throws, so the later steps see only a record that has passed
 * every check here.
 */
import { isRecord } from "@contracts/values";
import { MediaRequestError } from "./errors";
import { type MediaItem, normalizeMediaRecord, parseMediaItem } from "./record";

/**
 * Only undefined counts as absent; a null goes to the check and fails it where a number is wanted.
 */
const isAbsentOr = (value: unknown, isRight: (value: unknown) => boolean) =>
  value === undefined || isRight(value);

/** What the service says of one item, as a record that can be trusted. */
export function parseMediaDetail(body: unknown, id: string): MediaItem {
  const media = isRecord(body) ? body.media : null;
  if (!isRecord(media) || media.id !== id) throw new Error("Invalid media detail");
  // This and the next check carry a status that statusOf can read; the other failures thrown here
  // are plain errors, for which it gives 0.
  if (media.mediaType !== "image" && media.mediaType !== "video") throw new MediaRequestError(415);
  // Has to come before the list of statuses, which lacks "deleted" and would turn this into a
  // plain error.
  if (media.status === "deleted") throw new MediaRequestError(404);
  const statuses: unknown[] = ["pending", "processing", "ready", "failed"];
  if (!isAbsentOr(media.status, (status) => statuses.includes(status)))
    throw new Error("Invalid media status");
  const isNumber = (value: unknown) => typeof value === "number";
  if (
    !isNumber(media.height) ||
    !isNumber(media.aspectRatio) ||
    !isAbsentOr(media.width, isNumber) ||
    !isAbsentOr(media.palette, (palette) => Array.isArray(palette) && palette.length <= 32)
  ) {
    throw new Error("Invalid media dimensions");
  }
  // Lets 0 through, but not -1, 1.5 or anything beyond the safe integers.
  const isCount = (value: unknown) => Number.isSafeInteger(value) && (value as number) >= 0;
  if (![media.likeCount, media.viewCount, media.savedCount].every((count) => isAbsentOr(count, isCount))) {
    throw new Error("Invalid media count");
  }
  const isFlag = (value: unknown) => typeof value === "boolean";
  if (![media.animated, media.viewerReacted, media.viewerSaved].every((flag) => isAbsentOr(flag, isFlag))) {
    throw new Error("Invalid media flag");
  }
  const record = normalizeMediaRecord(media);
  return parseMediaItem({ ...record, previewUrl: record.previewUrl ?? record.src }, id);
}
