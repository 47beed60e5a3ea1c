import { type Accessor, batch, createEffect, createMemo, createSignal, untrack } from "solid-js";
import { createLatestRun, READ_MS, TimeoutError } from "../changes/latest";
import type { OrvelClient } from "../client";
import { createEarlyAnswer } from "../lists/early";
import { createPageCache, type KeptPage, PageChangedError } from "../lists/page-cache";
import {
  type FeedEntry,
  type FeedPage,
  type FeedSuggestion,
  feedErrorText,
  feedTargetKey,
  parseFeedPage,
} from "./format";

export interface FeedState {
  /** Those in memory. */
  items: readonly FeedEntry[];
  pending: boolean;
  error: string;
  nextCursor: string | null;
  hasMore: boolean;
  ready: boolean;
  /** The service no longer knows where the person was. */
  expired: boolean;
  followingCount: number;
  suggestedUsers: readonly FeedSuggestion[];
}
const EMPTY: Omit<FeedState, "items"> = {
  ...{ pending: false, error: "", nextCursor: null, hasMore: false, ready: false },
  ...{ expired: false, followingCount: 0, suggestedUsers: [] },
};
export const FEED_EXPIRED = "This feed session expired. Refresh to continue.";
const explain = (error: unknown, further: boolean) => {
  if (error instanceof PageChangedError) return FEED_EXPIRED;
  return error instanceof TimeoutError
    ? "The feed took too long to load. Try again."
    : feedErrorText(error, further);
};
const KEPT_PAGES = 10;
/** People to follow stand behind this card. */
export const SUGGESTED_AFTER = 8;
const BOARD_RATIO = 4 / 3;
/** So many pages without anything new are loaded before the person has to ask for more. */
const MOST_EMPTY = 3;

/** What is known of a card whose page isn't in memory. */
interface FeedSlot {
  /** Of the card's target. */
  id: string;
  /** Width by height. */
  ratio: number;
}
export type FeedPageRecord = KeptPage<FeedSlot>;
const slotOf = (entry: FeedEntry): FeedSlot => ({
  id: feedTargetKey(entry),
  ratio: entry.targetType === "board" ? BOARD_RATIO : entry.item.aspectRatio || 1,
});

/**
 * All pages with the places of their cards, and of the cards those that somebody sees, is about to see, has the keyboard in
 * or changes, and those with people to follow.
 */
function createFeedPageWindow() {
  const cache = createPageCache(KEPT_PAGES, slotOf);
  const itemCount = (): number => {
    const last = cache.pages().at(-1);
    return last ? last.start + last.slots.length : 0;
  };
  const [near, focused] = [new Set<number>(), new Set<number>()];
  /** Targets whose cards are needed, wherever they are. */
  const held = new Set<string>();
  function keep(): void {
    const rail = Math.min(SUGGESTED_AFTER, itemCount()) - 1;
    const railPage = cache.pages().findLast(({ start }) => start <= rail)?.index ?? 0;
    const changed = [...held].flatMap((key) => cache.owner(key) ?? []);
    cache.hold([...near, ...focused, ...changed, railPage]);
  }
  const mark =
    <Key>(set: Set<Key>) =>
    (key: Key, isIn: boolean) => {
      if (set.has(key) === isIn) return;
      if (isIn) set.add(key);
      else set.delete(key);
      untrack(keep);
    };
  return {
    ...cache,
    itemCount,
    /** The first page whose cards are wanted and not there. */
    missing: (isRefused: (index: number) => boolean): number | undefined =>
      [...near, ...focused].find((index) => !cache.itemsOf(index) && !isRefused(index)),
    near: mark(near),
    focused: mark(focused),
    /** Keeps the card of a target. */
    hold: mark(held),
    /** Nobody looks at what was there. */
    forget(): void {
      near.clear();
      focused.clear();
      cache.clear();
    },
  };
}

/** The cards of somebody's feed, as far as they have looked. All places stay, the cards only around what is seen. */
export function createFeedPages(
  client: Pick<OrvelClient, "socialFeed">,
  viewerId: Accessor<string | null | undefined>,
  /** The feed is read from its start on. */
  onBegin: () => void,
) {
  const cache = createFeedPageWindow();
  const [told, setTold] = createSignal(EMPTY);
  const state = createMemo((): FeedState => ({ ...told(), items: cache.items() }));
  const patch = (fields: Partial<typeof EMPTY>) => setTold((before) => ({ ...before, ...fields }));
  const [pageErrors, setPageErrors] = createSignal<Readonly<Record<number, string>>>({});
  const [active, setActive] = createSignal(false);
  /** What the person has done since changes what comes next. */
  let [isDirty, changes] = [false, 0];
  /** The end of the list is close to the window. */
  let isNear = false;
  let emptyRun = 0;
  let loadedAt = 0;
  /** A feed that was begun before, by the cursor of its first page. */
  let begun: string | null = null;

  const latest = createLatestRun(viewerId, () => {
    reset();
    if (active()) void load(false);
  });
  const read = async (cursor: string | null, refresh: boolean, signal: AbortSignal): Promise<FeedPage> => {
    const page = parseFeedPage(await client.socialFeed({ cursor, refresh }, signal), cursor);
    signal.throwIfAborted();
    return page;
  };
  const early = createEarlyAnswer<FeedPage>();
  const readAhead = (cursor: string) =>
    early.ask(cursor, async (signal) => {
      const page = await read(cursor, false, signal);
      if (page.cursorExpired) throw new Error("No page yet");
      return page;
    });

  function reset(): void {
    latest.stop();
    early.drop();
    begun = null;
    [isDirty, emptyRun] = [false, 0];
    batch(() => {
      cache.forget();
      setPageErrors({});
      setTold(EMPTY);
    });
  }

  function apply(page: FeedPage, cursor: string | null): void {
    const { items, nextCursor, hasMore, followingCount, suggestedUsers, replayCursor = null } = page;
    batch(() => {
      if (cursor === null) {
        begun = replayCursor;
        cache.clear();
        setPageErrors({});
        loadedAt = Date.now();
      }
      cache.put(items, replayCursor ?? cursor, nextCursor);
      patch({
        ...{ nextCursor, hasMore, followingCount },
        ...{ pending: false, error: "", ready: true, expired: false },
        ...(cursor === null && { suggestedUsers }),
      });
    });
    emptyRun = cursor !== null && untrack(cache.pages).at(-1)!.slots.length === 0 ? emptyRun + 1 : 0;
    if (nextCursor && !isDirty) readAhead(nextCursor);
  }
  const goesOn = () => emptyRun > 0 && emptyRun < MOST_EMPTY && state().hasMore;

  async function load(further: boolean): Promise<void> {
    const { pending, nextCursor } = untrack(state);
    if (pending || (further && !nextCursor)) return;
    if (!untrack(viewerId)) return void patch({ error: "Sign in to Velk to browse the feed." });
    const refresh = further && isDirty;
    if (refresh) early.drop();
    const known = changes;
    let cursor = further ? nextCursor : null;
    let isApplied = false;
    patch({ pending: true, error: "" });
    if (!further) onBegin();
    await latest.run(
      async (signal) => {
        const from = cursor ?? begun;
        let page = (await early.take(from, signal)) ?? (await read(from, refresh, signal));
        if (from && page.cursorExpired) {
          cursor = null;
          page = await read(null, false, signal);
        }
        if (page.cursorExpired) return void patch({ pending: false, error: FEED_EXPIRED, expired: true });
        if (refresh && changes === known) isDirty = false;
        apply(page, cursor);
        isApplied = true;
      },
      (error) => patch({ pending: false, error: explain(error, further) }),
      READ_MS,
    );
    if (isApplied && isNear && (isDirty || goesOn())) await load(true);
  }

  /** Brings back the cards of a page that had to make room. */
  async function replay(index: number): Promise<void> {
    const page = untrack(cache.pages)[index];
    if (!page || untrack(state).pending) return;
    const tell = (text: string) => setPageErrors((before) => ({ ...before, [index]: text }));
    tell("");
    patch({ pending: true });
    await latest.run(
      async (signal) => {
        const answer = await read(page.cursor, false, signal);
        if (answer.cursorExpired) throw new PageChangedError();
        batch(() => {
          cache.put(answer.items, page.cursor, answer.nextCursor, index);
          patch({ pending: false });
        });
      },
      (error) => {
        tell(explain(error, true));
        patch({ pending: false });
      },
      READ_MS,
    );
    const { error, hasMore } = untrack(state);
    if (isNear && !error && hasMore) await load(true);
  }
  /** A page whose cards are wanted and gone. */
  const missing = () => (state().pending ? undefined : cache.missing((index) => !!pageErrors()[index]));
  createEffect(() => {
    const index = missing();
    if (index === undefined) return;
    // Pages come near and go again while the person scrolls.
    queueMicrotask(() => untrack(missing) === index && void replay(index));
  });

  function refresh(): Promise<void> {
    reset();
    return load(false);
  }

  return {
    state,
    itemCount: cache.itemCount,
    pages: cache.pages,
    pageEntries: cache.itemsOf,
    pageError: (index: number): string => pageErrors()[index] ?? "",
    pageNear: cache.near,
    pageFocused: cache.focused,
    hold: cache.hold,
    update: cache.update,
    active,
    /** The cursor of the first page, by which the same feed can be had again. */
    begun: () => (state().ready ? begun : null),
    /** `force` begins anew; `from` is the feed that the person comes back to. */
    activate(force = false, from: string | null = null): void {
      setActive(true);
      const isOther = !force && from !== null && from !== begun;
      if (force || isOther) reset();
      if (isOther) begun = from;
      const { ready, pending } = untrack(state);
      if (!ready && !pending) void load(false);
    },
    deactivate(): void {
      setActive(false);
      isNear = false;
    },
    loadedAt: () => loadedAt,
    load,
    /** The cards of a page, or whatever comes next. A feed that is over begins anew. */
    retry(index?: number): Promise<void> {
      if (index === undefined) return load(untrack(state).items.length > 0);
      return untrack(pageErrors)[index] === FEED_EXPIRED ? refresh() : replay(index);
    },
    refresh,
    /** Tries again what has failed. */
    resume(): void {
      setPageErrors({});
      if (untrack(state).error) void load(untrack(state).items.length > 0);
    },
    /** The end of the list is close to the window, or has left it. */
    near(isClose: boolean): void {
      isNear = isClose;
      if (isClose && untrack(state).hasMore && emptyRun < MOST_EMPTY) void load(true);
    },
    /** What the person has done changes what comes next. */
    markDirty(): void {
      isDirty = true;
      changes++;
      early.drop();
      if (isNear) void load(true);
    },
  };
}
