/*
 * Keeps short histories of searches, colours and media in localStorage, one list for each person
 * and kind. A shared builder takes a reader, which checks and tidies an unknown value, and a key,
 * which decides what counts as the same entry. Stored values pass through the reader again on each
 * load, so a single bad entry drops out without spoiling the rest. Remembering and forgetting both
 * return the list as it then stands.
 */
import { normalizeHexColor, ORVEL_LONGEST_QUERY } from "@contracts/orvel";
import { isRecord } from "@contracts/values";
import type { MediaItem } from "../client";
import { userScopedStorageKey } from "../lists/validate";

/** A list that this browser keeps for one person, the newest first. It never fails: without a place it is empty. */
function recentList<Entry>(
  prefix: string,
  most: number,
  { read, keyOf }: { read(value: unknown): Entry | null; keyOf(entry: Entry): string },
) {
  const list = (memberId: string): Entry[] => {
    try {
      const stored: unknown = JSON.parse(
        localStorage.getItem(userScopedStorageKey(prefix, memberId)) ?? "[]",
      );
      return Array.isArray(stored) ? unique(stored.map(read)) : [];
    } catch {
      return [];
    }
  };
  // The first of several equal keys stays, so an entry put in front moves up instead of standing
  // twice. The cut comes last, so duplicates use up no places.
  const unique = (entries: readonly (Entry | null)[]): Entry[] => {
    const found = new Map<string, Entry>();
    for (const entry of entries)
      if (entry !== null && !found.has(keyOf(entry))) found.set(keyOf(entry), entry);
    return [...found.values()].slice(0, most);
  };
  const write = (memberId: string, entries: Entry[]): Entry[] => {
    try {
      localStorage.setItem(userScopedStorageKey(prefix, memberId), JSON.stringify(entries));
    } catch {
      // It holds as long as the page is open.
    }
    return entries;
  };
  return {
    list,
    remember(memberId: string, value: unknown): Entry[] {
      const entry = read(value);
      // A value that the reader refuses leaves the stored list untouched.
      return entry === null ? list(memberId) : write(memberId, unique([entry, ...list(memberId)]));
    },
    /** Without an entry, all of them. */
    forget(memberId: string, entry?: Entry): Entry[] {
      // Compares keys, not objects, so a fresh copy of an entry removes the stored one.
      const rest = entry === undefined ? [] : list(memberId).filter((one) => keyOf(one) !== keyOf(entry));
      return write(memberId, rest);
    },
  };
}

const SHORTEST = 2;
export const recentSearches = recentList<string>("velk-orvel:recent-searches:v1:", 8, {
  read(value) {
    const text =
      typeof value === "string" ? value.replace(/\s+/g, " ").trim().slice(0, ORVEL_LONGEST_QUERY) : "";
    return text.length >= SHORTEST ? text : null;
  },
  // Remembering “cat” after “Cat” leaves one entry, in the newer spelling.
  keyOf: (text) => text.toLowerCase(),
});

export const recentColors = recentList<string>("velk-orvel:recent-search-colors:v2:", 6, {
  read: (value) => (typeof value === "string" ? normalizeHexColor(value) : null),
  keyOf: (color) => color,
});

export const recentMedia = recentList<MediaItem>("velk-orvel:recent-search-media:v3:", 16, {
  read(value) {
    const isWhole =
      isRecord(value) &&
      [value.id, value.title, value.src, value.mediaType].every((field) => typeof field === "string") &&
      Array.isArray(value.tags);
    if (!isWhole) return null;
    const item = value as unknown as MediaItem;
    // An empty preview address falls back to the full picture too, not just a missing one.
    return { ...item, previewUrl: item.previewUrl || item.src };
  },
  keyOf: ({ id }) => id,
});
export const rememberRecentSearchColor = recentColors.remember;
