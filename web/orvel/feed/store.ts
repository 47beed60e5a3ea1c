import type { FeedPreference } from "@contracts/orvel-feed";
import { type Accessor, batch, createEffect, createMemo, createSignal, onCleanup, untrack } from "solid-js";
import { CHANGE_MS, createLatestRun, READ_MS, TimeoutError } from "../changes/latest";
import type { OrvelClient } from "../client";
import { createPageCache, type KeptPage, PageChangedError } from "../lists/page-cache";
import { type FeedOutcome, later } from "./events";
import {
  FEED_PAGE_LIMIT,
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
  /** The service wants to be asked for the rest a little later. */
  deferred: boolean;
  followingCount: number;
  suggestedUsers: readonly FeedSuggestion[];
}
const EMPTY: Omit<FeedState, "items"> = {
  ...{ pending: false, error: "", nextCursor: null, hasMore: false, ready: false },
  ...{ expired: false, deferred: false, followingCount: 0, suggestedUsers: [] },
};
export const FEED_EXPIRED = "This Feed session expired. Refresh to continue.";
const TOO_LONG = "The feed took too long to load. Try again.";
const FEED_WINDOW_LIMIT = 240;
/** People to follow stand behind this card. */
export const SUGGESTED_AFTER = 8;
const BOARD_RATIO = 4 / 3;
/** So many pages without anything new are loaded before the person has to ask for more. */
const MOST_EMPTY = 3;
const RETRY_MS = { least: 1000, usual: 10_000, most: 30_000 };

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

interface Likes {
  liked: boolean;
  count: number;
}

/** What one person is shown in the feed, as far as they have looked. */
export function createFeedStore(
  client: Pick<OrvelClient, "socialFeed" | "feedPreference" | "feedOnboarding" | "react" | "reaction">,
  viewerId: Accessor<string | null | undefined>,
  {
    outcome,
    onLike,
    pageLimit = FEED_PAGE_LIMIT,
    windowLimit = FEED_WINDOW_LIMIT,
    schedule = later,
  }: {
    outcome: FeedOutcome;
    /** The service has said how a picture's likes stand. */
    onLike?: (id: string, likes: Likes) => void;
    pageLimit?: number;
    windowLimit?: number;
    schedule?: typeof later;
  },
) {
  const pages = createPageCache(Math.ceil(windowLimit / pageLimit), slotOf);
  const [told, setTold] = createSignal(EMPTY);
  const state = createMemo((): FeedState => ({ ...told(), items: pages.items() }));
  const [pageErrors, setPageErrors] = createSignal<Readonly<Record<number, string>>>({});
  const [preferences, setPreferences] = createSignal<Readonly<Record<string, FeedPreference>>>({});
  const [active, setActive] = createSignal(false);
  // The same words once more are news.
  const [notice, setNotice] = createSignal("", { equals: false });
  const [wantsFirstSave, setWantsFirstSave] = createSignal(false);
  const patch = (fields: Partial<typeof EMPTY>) => setTold((before) => ({ ...before, ...fields }));

  /** Raised whenever late answers must no longer count. */
  let generation = 0;
  let changes = 0;
  let [isDirty, isNear, hasSaved, emptyRun] = [false, false, false, 0];
  let loadedAt = 0;
  let cancelRetry = () => {};
  /** A feed that was begun before, by the cursor of its first page. */
  let begun: string | null = null;
  let ahead: { cursor: string; abort: AbortController; page: Promise<FeedPage> } | null = null;
  const [near, focused] = [new Set<number>(), new Set<number>()];
  /** Pictures whose like is on its way. */
  const liking = new Set<string>();

  const latest = createLatestRun(viewerId, () => {
    hasSaved = false;
    reset();
    if (active()) void load(false);
  });
  const read = async (cursor: string | null, refresh: boolean, signal: AbortSignal): Promise<FeedPage> =>
    parseFeedPage(await client.socialFeed({ cursor, refresh }, signal), pageLimit, cursor);

  function dropAhead(): void {
    ahead?.abort.abort();
    ahead = null;
  }
  /** Loads the next page before anybody needs it. */
  function readAhead(cursor: string | null): void {
    if (!cursor || isDirty || ahead?.cursor === cursor) return;
    dropAhead();
    const abort = new AbortController();
    const own = { cursor, abort, page: read(cursor, false, abort.signal) };
    ahead = own;
    const forget = () => {
      if (ahead === own) ahead = null;
    };
    own.page.then(({ cursorExpired, refreshDeferred }) => {
      if (cursorExpired || refreshDeferred) forget();
    }, forget);
  }
  /** The page that was loaded early, or one that is loaded now. */
  function take(cursor: string | null, refresh: boolean, signal: AbortSignal): Promise<FeedPage> {
    if (refresh || ahead?.cursor !== cursor) return read(cursor, refresh, signal);
    const { abort, page } = ahead!;
    ahead = null;
    signal.addEventListener("abort", () => abort.abort());
    return page;
  }

  function reset(): void {
    begun = null;
    generation++;
    latest.stop();
    dropAhead();
    cancelRetry();
    [isDirty, emptyRun] = [false, 0];
    near.clear();
    focused.clear();
    liking.clear();
    batch(() => {
      pages.clear();
      setPageErrors({});
      setPreferences({});
      setWantsFirstSave(false);
      setTold(EMPTY);
    });
  }

  function apply(page: FeedPage, cursor: string | null): void {
    const { items: list, nextCursor, hasMore, followingCount, suggestedUsers, replayCursor } = page;
    batch(() => {
      if (cursor === null) {
        begun = replayCursor ?? null;
        pages.clear();
        setPageErrors({});
        loadedAt = Date.now();
      }
      pages.put(list, replayCursor ?? cursor, nextCursor);
      patch({
        ...{ nextCursor, hasMore, followingCount },
        ...{ pending: false, error: "", ready: true, expired: false, deferred: false },
        ...(cursor === null && { suggestedUsers }),
      });
    });
    emptyRun = cursor !== null && untrack(pages.pages).at(-1)!.slots.length === 0 ? emptyRun + 1 : 0;
    readAhead(nextCursor);
  }
  const goesOn = () => emptyRun > 0 && emptyRun < MOST_EMPTY && state().hasMore;

  function defer({ retryAfterMs = RETRY_MS.usual }: FeedPage): void {
    patch({ pending: false, deferred: true });
    cancelRetry();
    const delay = Math.min(RETRY_MS.most, Math.max(RETRY_MS.least, retryAfterMs));
    cancelRetry = schedule(() => isNear && void load(true), delay);
  }

  /** The feed doesn't wait for it. */
  function readGuidance(): void {
    const own = generation;
    client.feedOnboarding().then(
      ({ firstSaveGuidance }) => {
        if (own === generation) setWantsFirstSave(firstSaveGuidance && !hasSaved);
      },
      () => {},
    );
  }

  async function load(further: boolean): Promise<void> {
    const { pending, nextCursor } = untrack(state);
    if (pending || (further && !nextCursor)) return;
    if (!untrack(viewerId)) return void patch({ error: "Sign in to Velk to browse the feed." });
    cancelRetry();
    const refresh = further && isDirty;
    if (refresh) dropAhead();
    const [own, known] = [generation, changes];
    let cursor = further ? nextCursor : null;
    let isApplied = false;
    patch({ pending: true, error: "", deferred: false });
    if (!further) readGuidance();
    await latest.run(
      async (signal) => {
        let page = await take(cursor ?? begun, refresh, signal);
        signal.throwIfAborted();
        if ((further || begun) && page.cursorExpired) {
          cursor = null;
          page = await read(null, false, signal);
          signal.throwIfAborted();
        }
        if (page.cursorExpired) return void patch({ pending: false, error: FEED_EXPIRED, expired: true });
        if (page.refreshDeferred) return defer(page);
        if (refresh && changes === known) isDirty = false;
        apply(page, cursor);
        isApplied = true;
      },
      (error) => {
        const text = error instanceof TimeoutError ? TOO_LONG : feedErrorText(error, further);
        patch({ pending: false, error: text });
      },
      READ_MS,
    );
    if (isApplied && own === generation && isNear && (isDirty || goesOn())) await load(true);
  }

  /** Brings back the cards of a page that had to make room. */
  async function replay(index: number): Promise<void> {
    const page = untrack(pages.pages)[index];
    if (!page || untrack(state).pending) return;
    const own = generation;
    const tell = (text: string) => setPageErrors((before) => ({ ...before, [index]: text }));
    tell("");
    patch({ pending: true });
    await latest.run(
      async (signal) => {
        const answer = await read(page.cursor, false, signal);
        signal.throwIfAborted();
        if (answer.cursorExpired) throw new PageChangedError();
        if (answer.refreshDeferred) throw new Error("Deferred replay");
        batch(() => {
          pages.put(answer.items, page.cursor, answer.nextCursor, index);
          patch({ pending: false });
        });
      },
      (error) => {
        const isOther = error instanceof PageChangedError;
        tell(isOther ? FEED_EXPIRED : error instanceof TimeoutError ? TOO_LONG : feedErrorText(error, true));
        patch({ pending: false });
      },
      READ_MS,
    );
    const { error, hasMore } = untrack(state);
    if (own === generation && isNear && !error && hasMore) await load(true);
  }
  /** A page whose cards are wanted and gone. */
  const missing = () =>
    state().pending
      ? undefined
      : [...near, ...focused].find((index) => !pages.itemsOf(index) && !pageErrors()[index]);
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

  const itemCount = () => {
    const last = pages.pages().at(-1);
    return last ? last.start + last.slots.length : 0;
  };
  /** Keeps the cards that somebody sees, is about to see, has the keyboard in or likes, and those with people to follow. */
  function protect(): void {
    const liked = [...liking].flatMap((id) => pages.owner(`media:${id}`) ?? []);
    const rail = Math.min(SUGGESTED_AFTER, itemCount()) - 1;
    const railPage = pages.pages().findLast(({ start }) => start <= rail)?.index ?? 0;
    pages.hold([...near, ...focused, ...liked, railPage]);
  }
  const mark = (set: Set<number>) => (index: number, isIn: boolean) => {
    if (set.has(index) === isIn) return;
    if (isIn) set.add(index);
    else set.delete(index);
    untrack(protect);
  };

  /** What the person did changes what comes next. */
  function markDirty(): void {
    isDirty = true;
    changes++;
    cancelRetry();
    dropAhead();
    if (isNear) void load(true);
  }

  /** Shown at once; in the end stands what the service says. */
  async function react(entry: FeedEntry): Promise<void> {
    const { targetId: id, targetType, viewerReacted: was, reactionCount: before } = entry;
    if (targetType !== "media" || liking.has(id)) return;
    const own = generation;
    const show = (liked: boolean, count: number) =>
      pages.update(feedTargetKey(entry), (now) => ({ ...now, viewerReacted: liked, reactionCount: count }));
    liking.add(id);
    protect();
    show(!was, Math.max(0, before + (was ? -1 : 1)));
    try {
      const { count, liked, didMutate } = await client
        .react(id, !was, AbortSignal.timeout(CHANGE_MS), outcome(entry))
        // An answer that is lost doesn't say that nothing was done.
        .catch(async () => {
          const now = await client.reaction(id, AbortSignal.timeout(READ_MS));
          if (now.liked === was) throw new Error("Like not taken");
          return { ...now, didMutate: true };
        });
      if (own !== generation) return;
      const isCount = Number.isSafeInteger(count) && (count as number) >= 0;
      const shown = {
        liked: typeof liked === "boolean" ? liked : !was,
        count: isCount ? (count as number) : before,
      };
      show(shown.liked, shown.count);
      onLike?.(id, shown);
      if (didMutate) markDirty();
    } catch {
      if (own !== generation) return;
      show(was, before);
      setNotice("Could not update like.");
    } finally {
      if (own === generation) {
        liking.delete(id);
        protect();
      }
    }
  }
  onCleanup(() => {
    generation++;
    dropAhead();
    cancelRetry();
  });

  return {
    state,
    itemCount,
    pages: pages.pages,
    pageEntries: pages.itemsOf,
    pageError: (index: number): string => pageErrors()[index] ?? "",
    pageNear: mark(near),
    pageFocused: mark(focused),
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
      if (untrack(pageErrors)[index] !== FEED_EXPIRED) return replay(index);
      return refresh();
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
    react,
    /** Somebody has said elsewhere on the page how a picture's likes stand. */
    liked(id: string, { liked, count }: Likes): void {
      const alter = (entry: FeedEntry) => ({ ...entry, viewerReacted: liked, reactionCount: count });
      if (!liking.has(id)) pages.update(`media:${id}`, alter);
    },
    async preference(entry: FeedEntry, preference: FeedPreference, action: "set" | "undo" = "set") {
      const feedEvent = outcome(entry);
      if (!feedEvent) return false;
      const own = generation;
      try {
        const { didMutate } = await client.feedPreference({ preference, action, feedEvent });
        if (own !== generation) return true;
        const key = feedTargetKey(entry);
        setPreferences(({ [key]: _, ...others }) =>
          action === "set" ? { ...others, [key]: preference } : others,
        );
        if (didMutate) markDirty();
        return true;
      } catch {
        if (own === generation) setNotice("Could not update Feed preferences.");
        return false;
      }
    },
    preferences,
    /** The person has saved a picture, here or elsewhere. */
    saved(id: string, isSaved: boolean): void {
      pages.update(`media:${id}`, (entry) => ({ ...entry, viewerSaved: isSaved }));
      if (isSaved && untrack(wantsFirstSave)) setNotice("Reference saved.");
      hasSaved ||= isSaved;
      if (hasSaved) setWantsFirstSave(false);
    },
    markDirty,
    notice,
    setNotice,
    /** The picture by which somebody who has never saved one is shown how. */
    guidanceTarget(): string | undefined {
      if (!wantsFirstSave()) return undefined;
      return state().items.find(({ targetType, viewerSaved }) => targetType === "media" && !viewerSaved)
        ?.targetId;
    },
  };
}
export type FeedStore = ReturnType<typeof createFeedStore>;
