import { createSignal } from "solid-js";
import { PageChangedError } from "../lists/page-cache";
import { type FeedEntry, feedTargetKey } from "./format";

export interface FeedSlot {
  /** Of the card's target. */
  key: string;
  /** Width by height. */
  ratio: number;
}
export interface PageLayout {
  width: number;
  height: number;
  /** Laid out as on a phone. */
  narrow: boolean;
}
/** What stays of every page that was ever loaded. */
export interface FeedPageRecord {
  index: number;
  /** How many cards stand before it. */
  start: number;
  /** Null for the first page. */
  cursor: string | null;
  replayCursor?: string | undefined;
  next: string | null;
  slots: readonly FeedSlot[];
  /** As it stood last. */
  layout?: PageLayout;
}

const BOARD_RATIO = 4 / 3;
/** People to follow stand behind this card. */
export const SUGGESTED_AFTER = 8;

const slotOf = (entry: FeedEntry): FeedSlot => ({
  key: feedTargetKey(entry),
  ratio: entry.targetType === "board" ? BOARD_RATIO : entry.item.aspectRatio || 1,
});

/** An endless feed of which only the cards of some pages are in memory. */
export function createFeedPageWindow(pageCap: number) {
  const [pages, setPages] = createSignal<readonly FeedPageRecord[]>([]);
  const [version, setVersion] = createSignal(0);
  /** By the number of their page, the one that was stored last at the end. */
  const resident = new Map<number, readonly FeedEntry[]>();
  const owners = new Map<string, number>();
  let near: ReadonlySet<number> = new Set();
  let focused: ReadonlySet<number> = new Set();
  /** Pages as they are now, also for whoever is called while they change. */
  let all: readonly FeedPageRecord[] = [];
  const change = () => void setVersion((before) => before + 1);

  function items(): FeedEntry[] {
    version();
    return [...resident].sort(([a], [b]) => a - b).flatMap(([, entries]) => entries);
  }

  /** The one with people to follow stays. */
  function railPage(): number | undefined {
    const last = all.at(-1);
    if (!last) return undefined;
    const position = Math.min(SUGGESTED_AFTER, last.start + last.slots.length) - 1;
    return all.find(({ start, slots }) => position >= start && position < start + slots.length)?.index;
  }
  function evict(spared: number | undefined): void {
    const kept = new Set([0, railPage(), spared, ...near, ...focused]);
    for (const index of [...resident.keys()]) {
      if (resident.size <= Math.max(2, pageCap)) return;
      if (!kept.has(index)) resident.delete(index);
    }
  }

  return {
    pages,
    entries(index: number): readonly FeedEntry[] | undefined {
      version();
      return resident.get(index);
    },
    items,
    clear(): void {
      resident.clear();
      owners.clear();
      [near, focused] = [new Set(), new Set()];
      all = [];
      setPages(all);
      change();
    },
    /** Adds a page, or brings back the cards of the one at `index`. */
    put(
      list: readonly FeedEntry[],
      cursor: string | null,
      next: string | null,
      index?: number,
      replayCursor?: string,
    ): FeedEntry[] {
      const at = index ?? all.length;
      const seen = new Set<string>();
      const kept = list.filter((entry) => {
        const key = feedTargetKey(entry);
        const isOwn = (owners.get(key) ?? at) === at && !seen.has(key);
        seen.add(key);
        return isOwn;
      });
      const slots = kept.map(slotOf);
      if (index !== undefined) {
        const before = all[index];
        // What was deleted since has gone from the page, too.
        const left = before?.slots.filter(({ key }) => slots.some((slot) => slot.key === key)) ?? [];
        const isSame =
          before?.cursor === cursor &&
          before.next === next &&
          slots.length > 0 &&
          left.length === slots.length &&
          left.every(({ key, ratio }, at) => slots[at]!.key === key && slots[at]!.ratio === ratio);
        if (!isSame) throw new PageChangedError();
        if (left.length < before.slots.length) all = all.with(index, { ...before, slots });
      } else {
        if (next && (next === cursor || all.some((page) => page.cursor === next))) {
          throw new Error("Repeated feed cursor");
        }
        for (const { key } of slots) owners.set(key, at);
        const last = all.at(-1);
        const start = last ? last.start + last.slots.length : 0;
        all = [...all, { index: at, start, cursor, replayCursor, next, slots }];
      }
      resident.delete(at);
      resident.set(at, kept);
      evict(at);
      setPages(all);
      change();
      return items();
    },
    /** Keeps the cards that somebody sees, is about to see, or has the keyboard in. */
    protect(nearPages: Iterable<number>, focusedPages: Iterable<number>): void {
      [near, focused] = [new Set(nearPages), new Set(focusedPages)];
      evict([...resident.keys()].at(-1));
      change();
    },
    /** A page whose cards are wanted and gone. Those that can't be had are left out. */
    missing: (failed: Readonly<Record<number, string>>): number | undefined => {
      version();
      return [...near, ...focused].find((index) => all[index] && !resident.has(index) && !failed[index]);
    },
    update(key: string, alter: (entry: FeedEntry) => FeedEntry): FeedEntry[] {
      const page = owners.get(key);
      const entries = page === undefined ? undefined : resident.get(page);
      if (page !== undefined && entries) {
        const altered = entries.map((entry) => (feedTargetKey(entry) === key ? alter(entry) : entry));
        resident.set(page, altered);
        change();
      }
      return items();
    },
    owner: (key: string): number | undefined => owners.get(key),
  };
}
export type FeedPageWindow = ReturnType<typeof createFeedPageWindow>;
