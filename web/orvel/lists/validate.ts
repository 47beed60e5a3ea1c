import { isRecord } from "@contracts/values";
import type { MediaItem } from "../client/record";

/** A list of the service that can be laid out, each item once; throws when it isn't one. */
export function validateSearchItems(list: unknown, most: number, excludedId?: string): MediaItem[] {
  const isText = (value: unknown) => typeof value === "string";
  const isItem = (item: unknown) =>
    isRecord(item) &&
    isText(item.id) &&
    item.id !== "" &&
    [item.title, item.src, item.previewUrl].every(isText) &&
    Number.isFinite(item.aspectRatio) &&
    (item.aspectRatio as number) > 0;
  if (!Array.isArray(list) || list.length > most || !list.every(isItem)) {
    throw new Error("Invalid search items");
  }
  const items = new Map((list as MediaItem[]).map((item) => [item.id, item]));
  if (excludedId) items.delete(excludedId);
  return [...items.values()];
}

const LONGEST_CURSOR = 2048;

/** Where a page's list goes on: null at its end, undefined when the answer contradicts itself. */
export function readCursor(answer: { hasMore?: unknown; nextCursor?: unknown }): string | null | undefined {
  const next = answer.nextCursor ?? null;
  const isCursor = typeof next === "string" && next !== "" && next.length <= LONGEST_CURSOR;
  return (next === null || isCursor) && answer.hasMore === (next !== null)
    ? (next as string | null)
    : undefined;
}

/** What the order of a wall follows from. */
export const isSeed = (value: unknown): value is number =>
  typeof value === "number" && value >= 0 && value < 1;

/** A whole number that follows from a text. */
export function textHash(text: string): number {
  let hash = 2166136261;
  for (let at = 0; at < text.length; at++) {
    hash = Math.imul(hash ^ text.charCodeAt(at), 16777619) >>> 0;
  }
  return hash;
}

/** Under this key a browser keeps something for one of the people who use it. */
export const userScopedStorageKey = (prefix: string, memberId: string | null | undefined): string =>
  prefix + textHash(memberId?.trim() || "anonymous").toString(36);
