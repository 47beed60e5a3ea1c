import { pause } from "@ground/basics";
import {
  apiStockSource,
  type StockBrowseState,
  type StockFilter,
  type StockImage,
  type StockPageCache,
  sameStockList,
} from "@library/stock";
import { createEndlessList, type ListPage } from "@orvel/lists/endless-list";
import { type Accessor, batch, createEffect, createMemo, createSignal, onCleanup, untrack } from "solid-js";
import { trackSearch } from "./view";

const STOCK_REFRESH_GAP_MS = 30_000;
const MOST_REFRESHED_PAGES = 6;
const FILL_MARGIN = 40;
const LOAD_MARGIN = 600;
const TILES_A_FRAME = 12;
/** Whoever presses "Retry" again and again doesn't keep a service down that is just coming back. */
const RETRY_MS = 1000;

/** How far the pictures are scrolled. */
export interface StockScroll {
  top: number;
  /** The height of what stood above the pictures. */
  above?: number;
}

/** As lists want it. */
type StockTile = StockImage & { aspectRatio: number };
const tileOf = (image: StockImage): StockTile => ({ ...image, aspectRatio: image.width / image.height });

/** Sets the place again once the tiles have theirs, without the browser holding on to one of them. */
function restoreScroll(area: HTMLElement, top: number): void {
  const { overflowAnchor } = area.style;
  area.style.overflowAnchor = "none";
  area.scrollTop = top;
  requestAnimationFrame(() => {
    area.scrollTop = top;
    requestAnimationFrame(() => {
      area.style.overflowAnchor = overflowAnchor;
    });
  });
}

/** So many pages as the service has them by now. */
async function readAgain(filter: StockFilter, pages: number, signal: AbortSignal): Promise<StockImage[]> {
  const found: StockImage[] = [];
  for (let at = 0, more = true; more && at < pages; at++) {
    const next = await apiStockSource.getImages(at, filter);
    signal.throwIfAborted();
    found.push(...next.images);
    more = next.hasMore;
  }
  return found;
}

/** Looks whether what is shown is still the same, one look at a time. */
function createUpdateCheck(isSame: (signal: AbortSignal) => Promise<boolean>) {
  const [hasUpdates, setUpdates] = createSignal(false);
  const [refreshFailed, setRefreshFailed] = createSignal(false);
  let running: AbortController | null = null;
  function drop() {
    running?.abort();
    running = null;
    batch(() => {
      setUpdates(false);
      setRefreshFailed(false);
    });
  }
  async function look() {
    if (running || hasUpdates()) return;
    running = new AbortController();
    const { signal } = running;
    setRefreshFailed(false);
    try {
      const same = await isSame(signal);
      if (!signal.aborted) setUpdates(!same);
    } catch {
      if (!signal.aborted) setRefreshFailed(true);
    }
    if (!signal.aborted) running = null;
  }
  onCleanup(() => running?.abort());
  return { hasUpdates, refreshFailed, drop, look };
}

/** The pictures that `filter` leaves: more of them come as the person scrolls through them in `scroller`. */
export function createStockPictures(options: {
  filter: Accessor<StockFilter>;
  cache: StockPageCache;
  scroller: () => HTMLElement;
  /** What was shown when the page was left. */
  remembered: StockBrowseState | null;
  scroll: StockScroll | null;
}) {
  const { filter, cache, scroller, remembered } = options;
  /** Where the pictures are to stand once there are enough of them. */
  let target = options.scroll;
  let page = remembered?.page ?? 0;
  let fetchedAt = remembered?.fetchedAt ?? 0;
  let failedAt = 0;
  /** What stands above the pictures comes and goes. */
  const above = () => scroller().querySelector<HTMLElement>("[data-stock-wall]")?.offsetTop ?? 0;

  const list = createEndlessList<StockTile>({
    keptPages: Number.POSITIVE_INFINITY,
    start: remembered
      ? { items: remembered.images.map(tileOf), nextCursor: remembered.hasMore ? String(page + 1) : null }
      : undefined,
    async ask(cursor, signal): Promise<ListPage<StockTile>> {
      const asked = untrack(filter);
      const at = Number(cursor ?? 0);
      const wait = failedAt + RETRY_MS - Date.now();
      if (wait > 0) await pause(wait);
      signal.throwIfAborted();
      const from = cache.readyFirstPage(asked)?.at ?? Date.now();
      const found = await (at === 0 ? cache.firstPage(asked) : apiStockSource.getImages(at, asked)).catch(
        (error) => {
          failedAt = Date.now();
          throw error;
        },
      );
      signal.throwIfAborted();
      if (at === 0) fetchedAt = from;
      if (at === 0 && asked.query && found.images.length === 0)
        trackSearch("stock_search_empty", asked.query);
      // What hasn't changed keeps its tile.
      const shown = (image: StockImage): StockTile => {
        const [old, now] = [untrack(() => list.item(image.id)), tileOf(image)];
        return old && sameStockList([old], [now]) ? old : now;
      };
      return { items: found.images.map(shown), nextCursor: found.hasMore ? String(at + 1) : null };
    },
    // A reading that breaks off changes nothing of what is shown.
    take(_, cursor) {
      page = Number(cursor ?? 0);
    },
    explain: () => "Couldn’t load more images.",
  });
  const { state } = list;

  const updates = createUpdateCheck(async (signal) => {
    const found = await readAgain(filter(), page + 1, signal);
    const isSame = sameStockList(found.map(tileOf), list.items());
    if (isSame) fetchedAt = Date.now();
    return isSame;
  });

  /** So many of them have their tiles: a few more come in each frame, so that none takes long. */
  const [drawn, setDrawn] = createSignal(target ? Number.POSITIVE_INFINITY : 0);
  const [isFirstPageShown, setFirstPageShown] = createSignal(false);
  const images = createMemo(() => list.items().slice(0, drawn() + TILES_A_FRAME));
  const isDrawing = () => images().length < list.items().length;
  const isLoading = () => state().pending || isDrawing();
  createEffect(() => {
    const { pending, error, ready, nextCursor } = state();
    const frame = requestAnimationFrame(() => {
      if (isDrawing()) return setDrawn(images().length);
      if (pending || error || !ready) return;
      if (page === 0) setFirstPageShown(true);
      const area = scroller();
      if (nextCursor && area.scrollHeight < (target?.top ?? 0) + area.clientHeight + FILL_MARGIN) {
        return void list.load(true);
      }
      // Whoever has scrolled to the end meanwhile can't scroll on, and nothing else would tell of them.
      if (!target) return void (area.scrollTop > 0 && loadMoreNearEnd());
      const { top, above: before = above() } = target;
      restoreScroll(area, top && top + above() - before);
      target = null;
      setDrawn(images().length);
    });
    images();
    onCleanup(() => cancelAnimationFrame(frame));
  });

  function loadMoreNearEnd() {
    const { scrollHeight, scrollTop, clientHeight } = scroller();
    const { nextCursor, error } = state();
    // Whoever scrolls on among what is there has given up to come back.
    if (error && scrollTop > 0) target = null;
    const isNear = scrollHeight - scrollTop - clientHeight < LOAD_MARGIN;
    if (target || isLoading() || !nextCursor || error || !isNear) return;
    updates.drop();
    void list.load(true);
  }

  return {
    images,
    isLoading,
    hasFailed: () => !!state().error,
    isFirstPageShown,
    hasUpdates: updates.hasUpdates,
    refreshFailed: updates.refreshFailed,
    scroll: (): StockScroll => target ?? { top: scroller().scrollTop, above: above() },
    /** What is there, so that it can be shown again later; null while something is missing. */
    toRemember: () =>
      state().error || isLoading()
        ? null
        : {
            images: list.items(),
            page,
            hasMore: !!state().nextCursor,
            scrollTop: scroller().scrollTop,
            fetchedAt,
          },

    load: () => list.load(),
    retry: list.retry,
    reload() {
      updates.drop();
      target = null;
      setDrawn(0);
      scroller().scrollTo(0, 0);
      void list.load();
    },
    /** What the person keeps has changed: shows it as it is now, at the same place. */
    reloadInPlace() {
      updates.drop();
      void list.refresh(page + 1);
    },
    loadMoreNearEnd,

    /** The next look doesn't wait until what is shown has grown old. */
    expire() {
      updates.drop();
      fetchedAt = Math.min(fetchedAt, Date.now() - STOCK_REFRESH_GAP_MS);
    },
    /** Looks whether the pictures are still the same, unless they have just come. */
    async refresh() {
      const isDue = Date.now() - fetchedAt >= STOCK_REFRESH_GAP_MS && page < MOST_REFRESHED_PAGES;
      if (!document.hidden && !isLoading() && isDue) await updates.look();
    },
    showUpdated() {
      cache.forgetFirstPage(filter());
      updates.drop();
      scroller().scrollTo(0, 0);
      void list.load(false, true);
    },
  };
}
