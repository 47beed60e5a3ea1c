/*
 * Keeps the list of product updates and which of them each person has seen. The list starts with
 * built-in entries and is replaced by a fetched feed once that has been read and checked. Seen
 * slugs live both in memory and in local storage, with a counter as the signal that makes readers
 * look again. The unseen ones follow from comparing the two, by slug and by date.
 */
import { APP_IDENTITY } from "@ground/settings";
import { createSignal, untrack } from "solid-js";

/** Something new in the product. */
export interface ProductUpdate {
  slug: string;
  title: string;
  /**
   * Year, month and day as in "2026-01-31", so that comparing the text compares the days.
   */
  date: string;
  dateLabel: string;
  summary?: string;
  image?: { src: string; alt: string };
}

/**
 * Stand until a feed has been read, which replaces them rather than adding to them.
 */
const BUILT_IN_UPDATES: ProductUpdate[] = [
  {
    slug: "first-release",
    title: "Welcome to Velk",
    date: "2026-12-31",
    dateLabel: "31 Dec 2026",
    summary: "Everything in one place.",
  },
];

const MOST_UPDATES = 100;
/**
 * Counted from the last successful read; a failed one may be repeated at once.
 */
const READ_EVERY_MS = 600_000;
const TIMEOUT_MS = 8000;

const trimmed = (value: unknown): string => (typeof value === "string" ? value.trim() : "");

/**
 * An image without a full https address is dropped, and the update goes on without it.
 */
function parseImage(value: unknown): ProductUpdate["image"] {
  const { src, alt } = (value ?? {}) as Record<string, unknown>;
  const isPublic = typeof src === "string" && URL.canParse(src) && new URL(src).protocol === "https:";
  return isPublic ? { src, alt: trimmed(alt) } : undefined;
}

function parseUpdate(value: unknown): ProductUpdate | null {
  if (value === null || typeof value !== "object") return null;
  const { slug, title, date, dateLabel, summary, image } = value as Record<string, unknown>;
  const isWhole =
    typeof slug === "string" &&
    /^[a-z\d][a-z\d-]{0,80}$/.test(slug) &&
    trimmed(title) !== "" &&
    typeof date === "string" &&
    /^\d{4}-\d\d-\d\d$/.test(date);
  if (!isWhole) return null;
  const [text, picture] = [trimmed(summary), parseImage(image)];
  // An empty summary or missing image leaves its key out altogether.
  return {
    ...{ slug, date, title: trimmed(title), dateLabel: trimmed(dateLabel) || date },
    ...(text && { summary: text }),
    ...(picture && { image: picture }),
  };
}

/** Null for what is no list of updates. */
export function parseUpdatesFeed(value: unknown): ProductUpdate[] | null {
  const entries = (value as { entries?: unknown } | null)?.entries;
  if (!Array.isArray(entries)) return null;
  // Entries that aren't whole are skipped before the cut, so they don't use up any of the 100
  // places. The feed's order is kept.
  return entries.flatMap((entry) => parseUpdate(entry) ?? []).slice(0, MOST_UPDATES);
}

const [updates, setUpdates] = createSignal(BUILT_IN_UPDATES);
/** The newest first. Reactive. */
export const productUpdates = updates;

/**
 * Zero until a read has succeeded.
 */
let readAt = 0;
let reading: Promise<void> | undefined;

async function read(page: string) {
  try {
    const response = await fetch(`${page}.json`, {
      credentials: "omit",
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
    const found = response.ok ? parseUpdatesFeed(await response.json()) : null;
    // An empty list passes here and clears the updates; only null leaves them as they were.
    if (!found) return;
    readAt = Date.now();
    setUpdates(found);
  } catch {
    // The next look tries again.
  }
}

export function refreshProductUpdates(): Promise<void> {
  const page = APP_IDENTITY.updatesPage;
  if (!page || (readAt > 0 && Date.now() - readAt < READ_EVERY_MS)) return reading ?? Promise.resolve();
  // Callers that come during a read get the same promise. Clearing it at the end, also after a
  // failure, lets a later call read again.
  reading ??= read(page).finally(() => {
    reading = undefined;
  });
  return reading;
}

// What somebody has seen

/** Updates that are older than all that the person has seen are no news. */
export function unseenUpdateSlugs(all: readonly ProductUpdate[], seen: readonly string[]): string[] {
  const dates = all.filter(({ slug }) => seen.includes(slug)).map(({ date }) => date);
  // With nothing seen this is empty text, which no date precedes, so everything is news. If the
  // earliest seen is of 2026-02-01, another of that day is news and one of 2026-01-31 is not.
  const earliest = dates.sort()[0] ?? "";
  return all.filter(({ slug, date }) => !seen.includes(slug) && date >= earliest).map(({ slug }) => slug);
}

export const notificationsSeenKey = (ownerId: string): string => `velk:2.0:notifications:seen:${ownerId}`;

/**
 * Neither the storage nor the map tells Solid of changes, so this count stands in as what readers
 * follow.
 */
const [seenRevision, setSeenRevision] = createSignal(0);
const lookAgain = () => setSeenRevision((count) => count + 1);
// Another window may have shown them.
addEventListener("storage", ({ key }) => key?.startsWith(notificationsSeenKey("")) && lookAgain());

/** Holds also where nothing can be stored. */
const seenHere = new Map<string, string[]>();

/** The updates that somebody has seen. Reactive. */
export function readSeenUpdates(ownerId: string): string[] {
  seenRevision();
  const here = seenHere.get(ownerId) ?? [];
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(notificationsSeenKey(ownerId)) ?? "[]");
    // The two lists may overlap; doubles are taken out when they are next written.
    return Array.isArray(stored) ? [...stored.filter((slug) => typeof slug === "string"), ...here] : here;
  } catch {
    return here;
  }
}

export function noteSeenUpdates(ownerId: string, slugs: readonly string[]): void {
  // Untracked, so an effect that notes updates doesn't come to follow the count that is raised
  // below.
  const all = [...new Set([...untrack(() => readSeenUpdates(ownerId)), ...slugs])];
  seenHere.set(ownerId, all);
  try {
    localStorage.setItem(notificationsSeenKey(ownerId), JSON.stringify(all));
  } catch {
    // They count as new on the next page.
  }
  // Last, because readers look at once and must find the new slugs.
  lookAgain();
}
