/*
 * Checks, stores and reads back the images that one owner has searched by, and makes their small
 * previews. What imageSearchStorage.read gives is unknown data from localStorage, and
 * readImageSearchHistory turns it into entries one by one, dropping or mending what doesn't fit.
 * Reading and writing share one limit on the text, so a list that was written is short enough to
 * be read.
 */
import { normalizeSearchQuery, ORVEL_LONGEST_QUERY } from "@contracts/orvel";
import { isRecord } from "@contracts/values";
import type { MediaItem } from "../client";
import { userScopedStorageKey } from "../lists/validate";

/** A picture that somebody has searched by, with what was found. */
export interface ImageSearchEntry {
  /** In milliseconds, when the search began. */
  createdAt: number;
  id: string;
  items: MediaItem[];
  name: string;
  previewUrl: string;
  query: string;
  resultCount: number;
  terms: string[];
}

const IMAGE_SEARCH_HISTORY_KEY_PREFIX = "velk-orvel:image-search-history:v2:";
export const MOST_ENTRIES = 8;
export const MOST_KEPT_ITEMS = 18;
const IMAGE_SEARCH_HISTORY_MAX_TEXT = 2_000_000;
/**
 * Five previews of this length alone make 2,000,000 characters, the limit for the whole stored
 * text, so eight entries don't have to fit.
 */
const IMAGE_PREVIEW_MAX_LENGTH = 400_000;
/** Phones take 50 megapixels. */
const MAX_PREVIEW_PIXELS = 64e6;
const PREVIEW_SIDE = 320;

export const isPreview = (value: unknown): value is string =>
  typeof value === "string" && value.length <= IMAGE_PREVIEW_MAX_LENGTH && value.startsWith("data:image/");
/**
 * A path may begin with one slash only, since "//b" would lead to another host. Schemes other than
 * http and https are refused.
 */
const isAddress = (value: unknown) =>
  typeof value === "string" &&
  value.length <= 4096 &&
  (/^\/(?!\/)/.test(value) || (/^https?:/i.test(value) && URL.canParse(value)));

const isText = (value: unknown, most: number): value is string =>
  typeof value === "string" && value.length <= most;
/**
 * What isn't text or normalizes to nothing is dropped before the cut, so it takes no place among
 * the 18.
 */
export const readTerms = (terms: unknown): string[] =>
  (Array.isArray(terms) ? terms : [])
    .flatMap((term) => (typeof term === "string" ? normalizeSearchQuery(term) || [] : []))
    .slice(0, MOST_KEPT_ITEMS);

/**
 * A wrong id, name, preview, query, time or count costs the whole entry, while bad items and terms
 * are only left out of it.
 */
function readEntry(value: unknown): ImageSearchEntry | null {
  const isEntry =
    isRecord(value) &&
    Number.isFinite(value.createdAt) &&
    isText(value.id, 100) &&
    value.id !== "" &&
    isText(value.name, 160) &&
    (isPreview(value.previewUrl) || isAddress(value.previewUrl)) &&
    isText(value.query, ORVEL_LONGEST_QUERY) &&
    typeof value.resultCount === "number";
  if (!isEntry) return null;
  const entry = value as unknown as ImageSearchEntry;
  const items = (Array.isArray(entry.items) ? entry.items : [])
    .filter(
      (item: unknown) =>
        isRecord(item) &&
        isText(item.id, 128) &&
        (item.mediaType === "image" || item.mediaType === "video") &&
        typeof item.src === "string",
    )
    .slice(0, MOST_KEPT_ITEMS)
    .map((item) => ({ ...item, previewUrl: item.previewUrl || item.src }));
  // Kept items decide the count. Without them the stored number stands, rounded and at least 0: 3
  // stays 3 and -2 becomes 0.
  return {
    ...entry,
    items,
    query: normalizeSearchQuery(entry.query),
    resultCount: items.length || Math.max(0, Math.round(entry.resultCount) || 0),
    terms: readTerms(entry.terms),
  };
}

/** The used images out of what was stored, without what can't be one. */
export function readImageSearchHistory(value: unknown): ImageSearchEntry[] {
  // The first entry with an id wins. The cut to eight comes last, so broken and repeated entries
  // take no places.
  const found = new Map<string, ImageSearchEntry>();
  for (const stored of Array.isArray(value) ? value : []) {
    const entry = readEntry(stored);
    if (entry && !found.has(entry.id)) found.set(entry.id, entry);
  }
  return [...found.values()].slice(0, MOST_ENTRIES);
}

const keyOf = (owner: string) => userScopedStorageKey(IMAGE_SEARCH_HISTORY_KEY_PREFIX, owner);

/** A small copy of a file's picture, as a data address. */
async function makeImagePreview(file: File): Promise<string> {
  const bitmap = await createImageBitmap(file);
  try {
    const { width, height } = bitmap;
    if (width * height > MAX_PREVIEW_PIXELS) throw new Error("Image dimensions unavailable or too large");
    // A picture of 4000 by 3000 gets 0.08 and becomes 320 by 240. The 1 keeps small pictures from
    // being enlarged.
    const scale = Math.min(1, PREVIEW_SIDE / Math.max(width, height));
    const canvas = document.createElement("canvas");
    canvas.width = Math.max(1, Math.round(width * scale));
    // A strip of 10000 by 10 would round to a height of 0, and an empty canvas gives no image
    // data, so a side is at least 1.
    canvas.height = Math.max(1, Math.round(height * scale));
    const drawing = canvas.getContext("2d");
    if (!drawing) throw new Error("Preview unavailable");
    drawing.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
    return canvas.toDataURL("image/jpeg", 0.78);
  } finally {
    // The decoded pixels are let go even when the size is refused or drawing fails.
    bitmap.close();
  }
}

/** Where this browser keeps them. Reading throws when something else stands there, writing when there is no room. */
export const imageSearchStorage = {
  read(owner: string): unknown {
    const text = localStorage.getItem(keyOf(owner));
    // Nothing stored and too long a text both read as an empty list; broken JSON throws.
    return text && text.length <= IMAGE_SEARCH_HISTORY_MAX_TEXT ? JSON.parse(text) : [];
  },
  /** The oldest ones are left out where all together couldn't be read back. */
  write(owner: string, entries: readonly ImageSearchEntry[]): void {
    let kept = entries;
    let text = JSON.stringify(kept);
    // Entries go from the end of the list, so callers must put the newest first. The loop ends at
    // the latest with "[]".
    while (text.length > IMAGE_SEARCH_HISTORY_MAX_TEXT) {
      kept = kept.slice(0, -1);
      text = JSON.stringify(kept);
    }
    localStorage.setItem(keyOf(owner), text);
  },
  preview: makeImagePreview,
};
export type ImageSearchStorage = typeof imageSearchStorage;
