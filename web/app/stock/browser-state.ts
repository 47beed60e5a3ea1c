import { isDesktopApp } from "@engine/page";
import {
  apiStockSource,
  createStockPageCache,
  forgetStockBrowseState,
  readStockBrowseState,
  rememberStockBrowseState,
  runWhenIdle,
  type StockBoard,
  type StockBrowseState,
  type StockCollectionEntry,
  type StockFilter,
  type StockImage,
  type StockOrientation,
  type StockSaveState,
  sameStockImages,
  setStockViewer,
  stockPrefetchAllowed,
  stockViewerKey,
  thumbsSigned,
} from "@library/stock";
import { useAuth } from "@ui/controls";
import { batch, createEffect, createMemo, createSignal, on, onCleanup, onMount, untrack } from "solid-js";
import { createStore } from "solid-js/store";
import { trackEvent } from "../start/analytics";

/** Stands for everything that the person keeps, in the place of a board. */
export const ALL_ASSETS_BOARD = "__all_assets__";

const REFRESH_MS = 30_000;
const MOST_REFRESHED_PAGES = 6;
const FILL_MARGIN = 40;
const LOAD_MARGIN = 600;
const TRACKED_LETTERS = 60;
const TILES_A_FRAME = 12;
/** Whoever presses "Retry" again and again doesn't keep a service down that is just coming back. */
const RETRY_MS = 1000;

type View = Pick<
  StockBrowseState,
  "tab" | "category" | "collectionId" | "boardId" | "queryDraft" | "appliedQuery" | "orientation"
>;

const FIRST_VIEW: View = {
  tab: "library",
  category: null,
  collectionId: null,
  boardId: ALL_ASSETS_BOARD,
  queryDraft: "",
  appliedQuery: "",
  orientation: "all",
};

/** A list beside the pictures. When it can't be had, the one before stays. */
function createList<T>(load: () => Promise<T[]>) {
  const [items, setItems] = createSignal<T[]>([]);
  const [isLoading, setLoading] = createSignal(true);
  let last = 0;
  onCleanup(() => last++);
  const reload = async () => {
    const mine = ++last;
    const found = await load().catch(() => null);
    if (mine !== last) return;
    if (found) setItems(found);
    setLoading(false);
  };
  return { items, setItems, isLoading, reload };
}

export type StockBrowserState = ReturnType<typeof createStockBrowser>;

/** All that the stock page knows and does. `scroller` is what its pictures scroll in. */
export function createStockBrowser(scroller: () => HTMLElement) {
  const auth = useAuth();
  const userId = createMemo(() => auth.user()?.id ?? null);
  // A tab of the desktop application stays as it is, so there is nothing to come back to.
  const isRemembering = !isDesktopApp();
  const viewer = () => (isRemembering ? stockViewerKey(userId()) : null);
  setStockViewer(untrack(viewer));
  const remembered = readStockBrowseState(untrack(viewer), Date.now());

  const [view, setView] = createStore<View>({ ...FIRST_VIEW, ...(remembered && pickView(remembered)) });
  const [images, setImages] = createSignal<StockImage[]>(remembered?.images ?? []);
  const [hasMore, setHasMore] = createSignal(remembered?.hasMore ?? false);
  const [isLoading, setLoading] = createSignal(!remembered);
  const [hasFailed, setFailed] = createSignal(false);
  const [savedIds, setSavedIds] = createSignal<ReadonlySet<string>>(new Set(remembered?.savedIds));
  const [detail, setDetail] = createSignal<StockImage | null>(null);
  const [updated, setUpdated] = createSignal<{ images: StockImage[]; hasMore: boolean; page: number } | null>(
    null,
  );
  const [refreshFailed, setRefreshFailed] = createSignal(false);
  const [isFirstPageShown, setFirstPageShown] = createSignal(false);
  let page = remembered?.page ?? 0;
  let fetchedAt = remembered?.fetchedAt ?? 0;
  let failedAt = 0;
  let loads = 0;
  let refreshes = 0;
  let isRefreshing = false;
  let isGone = false;

  const cache = createStockPageCache({
    page: (filter) => apiStockSource.getImages(0, filter),
    similar: (id) => apiStockSource.getSimilar(id),
    keep: thumbsSigned,
  });

  const filter = createMemo(
    (): StockFilter => {
      // The buttons for a shape stand beside the library's search only.
      if (view.tab === "saved")
        return view.boardId === ALL_ASSETS_BOARD ? { savedOnly: true } : { boardId: view.boardId };
      const { category, collectionId, appliedQuery, orientation } = view;
      return { category, collectionId, query: appliedQuery || undefined, orientation };
    },
    undefined,
    { equals: (a, b) => JSON.stringify(a) === JSON.stringify(b) },
  );

  // Lists beside the pictures

  const categories = createList(apiStockSource.listCategories);
  const collections = createList<StockCollectionEntry>(apiStockSource.listCollections);
  const boards = createList<StockBoard>(apiStockSource.listBoards);

  async function loadSavedIds() {
    const asker = userId();
    const found = await apiStockSource.listSavedIds().catch(() => null);
    if (found && !isGone && userId() === asker) setSavedIds(new Set(found));
  }

  function loadLists() {
    void categories.reload();
    void collections.reload();
    void boards.reload();
    void loadSavedIds();
  }

  // The pictures

  function dropUpdates() {
    refreshes++;
    isRefreshing = false;
    batch(() => {
      setUpdated(null);
      setRefreshFailed(false);
    });
  }

  /** Adds pictures a few in a frame, so that none takes long. Answers whether anybody still wanted them at the end. */
  async function showMore(mine: number, shown: StockImage[], added: StockImage[]): Promise<boolean> {
    for (let end = TILES_A_FRAME; ; end += TILES_A_FRAME) {
      setImages([...shown, ...added.slice(0, end)]);
      if (end >= added.length) return true;
      await new Promise(requestAnimationFrame);
      if (mine !== loads) return false;
    }
  }

  async function load(wanted: number, isAppending: boolean): Promise<void> {
    const mine = ++loads;
    const asked = filter();
    batch(() => {
      setLoading(true);
      setFailed(false);
    });
    const wait = failedAt + RETRY_MS - Date.now();
    if (wait > 0) await new Promise((done) => setTimeout(done, wait));
    if (mine !== loads) return;
    try {
      const isFirst = wanted === 0 && !isAppending;
      const found = await (isFirst ? cache.firstPage(asked) : apiStockSource.getImages(wanted, asked));
      if (mine !== loads) return;
      page = wanted;
      if (!isAppending) fetchedAt = Date.now();
      const shown = isAppending ? images() : [];
      // What was saved or taken away meanwhile moves others from one page to the next.
      const known = new Set(shown.map(({ id }) => id));
      const added = found.images.filter(({ id }) => !known.has(id));
      if (!(await showMore(mine, shown, added))) return;
      batch(() => {
        setHasMore(found.hasMore);
        setLoading(false);
      });
      if (isFirst && asked.query && found.images.length === 0) trackSearch("stock_search_empty", asked.query);
      fill(mine);
    } catch {
      if (mine !== loads) return;
      failedAt = Date.now();
      batch(() => {
        if (!isAppending) setImages([]);
        setHasMore(false);
        setLoading(false);
        setFailed(true);
      });
    }
  }

  /** Goes on loading until the pictures fill more than the window. */
  function fill(mine: number) {
    if (page === 0) setFirstPageShown(true);
    requestAnimationFrame(() => {
      const area = scroller();
      const isShort = area.scrollHeight <= area.clientHeight + FILL_MARGIN;
      if (mine === loads && hasMore() && isShort) void load(page + 1, true);
    });
  }

  function reload() {
    dropUpdates();
    fetchedAt = 0;
    scroller().scrollTo(0, 0);
    const ready = cache.readyFirstPage(filter());
    if (!ready) {
      batch(() => {
        setImages([]);
        setHasMore(false);
      });
      return void load(0, false);
    }
    const mine = ++loads;
    page = 0;
    fetchedAt = ready.at;
    batch(() => {
      setLoading(true);
      setFailed(false);
    });
    void showMore(mine, [], ready.value.images).then((isWhole) => {
      if (!isWhole) return;
      batch(() => {
        setHasMore(ready.value.hasMore);
        setLoading(false);
      });
      fill(mine);
    });
  }

  function loadMoreNearEnd() {
    const { scrollHeight, scrollTop, clientHeight } = scroller();
    if (isLoading() || !hasMore() || scrollHeight - scrollTop - clientHeight >= LOAD_MARGIN) return;
    dropUpdates();
    void load(page + 1, true);
  }

  /** Goes on after a failure, with whatever is missing. */
  function retry() {
    loadLists();
    if (images().length > 0) void load(page + 1, true);
    else reload();
  }

  /** All pages up to a number, as they are now; null when nobody wants them any more. */
  async function collect(last: number, asked: StockFilter, isOver: () => boolean) {
    const found: StockImage[] = [];
    let at = -1;
    let more = true;
    while (more && at < last) {
      const next = await apiStockSource.getImages(++at, asked);
      if (isOver()) return null;
      found.push(...next.images);
      more = next.hasMore;
    }
    return { images: found, hasMore: more, page: at };
  }

  async function refresh() {
    const isDue = Date.now() - fetchedAt >= REFRESH_MS && page < MOST_REFRESHED_PAGES;
    if (!isRemembering || document.hidden || isRefreshing || isLoading() || updated() || !isDue) return;
    const mine = ++refreshes;
    const [asker, asked, last] = [viewer(), filter(), page];
    const isOver = () => isGone || mine !== refreshes || viewer() !== asker;
    isRefreshing = true;
    setRefreshFailed(false);
    try {
      const found = await collect(last, asked, isOver);
      if (!found) return;
      if (sameStockImages(found.images, images())) {
        setHasMore(found.hasMore);
        fetchedAt = Date.now();
      } else setUpdated(found);
    } catch {
      if (!isOver()) setRefreshFailed(true);
    } finally {
      if (mine === refreshes) isRefreshing = false;
    }
  }

  /** What the person keeps has changed: shows it as it is now, at the same place. */
  async function reloadInPlace() {
    dropUpdates();
    const mine = ++loads;
    const found = await collect(page, filter(), () => mine !== loads).catch(() => null);
    if (!found) {
      // It may have taken the place of a load that was still running.
      if (mine === loads) setLoading(false);
      return;
    }
    const shown = new Map(images().map((image) => [image.id, image]));
    page = found.page;
    fetchedAt = Date.now();
    batch(() => {
      // The same records keep their tiles.
      setImages(found.images.map((image) => shown.get(image.id) ?? image));
      setHasMore(found.hasMore);
      setLoading(false);
    });
    fill(mine);
  }

  function showUpdated() {
    const next = updated();
    if (!next) return;
    cache.forgetFirstPage(filter());
    loads++;
    page = next.page;
    fetchedAt = Date.now();
    batch(() => {
      setImages(next.images);
      setHasMore(next.hasMore);
      setLoading(false);
      setFailed(false);
    });
    dropUpdates();
    scroller().scrollTo(0, 0);
  }

  // Who looks, and at what

  let isFirstRun = true;
  let lastUser = userId();
  createEffect(
    on([filter, userId], () => {
      if (lastUser !== userId()) {
        lastUser = userId();
        setStockViewer(viewer());
        cache.clear();
        batch(() => {
          setSavedIds(new Set<string>());
          boards.setItems([]);
          setDetail(null);
          setView(FIRST_VIEW);
        });
        loadLists();
      }
      if (isFirstRun && remembered) void refresh();
      else reload();
      isFirstRun = false;
    }),
  );

  onMount(() => {
    loadLists();
    // The tiles get their size in this turn.
    if (remembered) queueMicrotask(() => isGone || restoreScroll(scroller(), remembered.scrollTop));
    if (!isRemembering) return;
    const look = () => void refresh();
    addEventListener("focus", look);
    document.addEventListener("visibilitychange", look);
    onCleanup(() => {
      removeEventListener("focus", look);
      document.removeEventListener("visibilitychange", look);
    });
  });

  onCleanup(() => {
    isGone = true;
    loads++;
    refreshes++;
    cache.dispose();
    if (!isRemembering || hasFailed() || isLoading()) return;
    rememberStockBrowseState(viewer(), {
      ...pickView(view),
      images: images(),
      savedIds: [...savedIds()],
      page,
      hasMore: hasMore(),
      scrollTop: scroller().scrollTop,
      fetchedAt,
    });
  });

  // What the person may open next

  const entryFilter = (entry: Partial<StockFilter>): StockFilter => ({
    category: null,
    collectionId: null,
    orientation: view.orientation,
    ...entry,
  });
  const prefetchEntry = (entry: Partial<StockFilter>) => {
    if (stockPrefetchAllowed()) cache.prefetchFirstPage(entryFilter(entry));
  };

  const warmUpKey = createMemo(() => `${userId()}|${view.orientation}`);
  let warmedUp = "";
  createEffect(() => {
    const key = warmUpKey();
    const isReady = isFirstPageShown() && categories.items().length > 0 && !collections.isLoading();
    if (!isReady || key === warmedUp || !userId() || !stockPrefetchAllowed()) return;
    warmedUp = key;
    const entries = [
      {},
      ...categories.items().flatMap(({ id, count }) => (count > 0 ? { category: id } : [])),
      ...collections.items().map(({ id }) => ({ collectionId: id })),
    ].map(entryFilter);
    runWhenIdle(
      entries.map((entry) => () => cache.firstPage(entry)),
      () => !isGone && untrack(warmUpKey) === key && stockPrefetchAllowed(),
    );
  });

  // What the person does

  const choose = (change: Partial<View>) =>
    batch(() => {
      setView(change);
      setDetail(null);
    });
  const noSearch = { queryDraft: "", appliedQuery: "" };

  let openMenus = 0;
  let reloadsLater = false;

  return {
    view,
    images,
    savedIds,
    isLoading,
    hasFailed,
    detail,
    hasUpdates: () => updated() !== null,
    refreshFailed,
    categories: categories.items,
    collections: collections.items,
    areCollectionsLoading: collections.isLoading,
    boards: boards.items,
    loadBoards: boards.reload,

    chooseTab: (tab: View["tab"]) => choose({ tab }),
    chooseCategory: (category: string | null) => choose({ category, collectionId: null, ...noSearch }),
    chooseCollection: (collectionId: string) => choose({ collectionId, category: null, ...noSearch }),
    chooseBoard: (boardId: string) => choose({ boardId }),
    toggleOrientation: (orientation: StockOrientation) =>
      choose({ orientation: view.orientation === orientation ? "all" : orientation }),
    setQueryDraft(text: string) {
      setView({ queryDraft: text, ...(!text.trim() && { appliedQuery: "" }) });
    },
    submitSearch() {
      const appliedQuery = view.queryDraft.trim();
      if (!appliedQuery) return choose({ appliedQuery });
      trackSearch("stock_search", appliedQuery);
      choose({ appliedQuery, category: null, collectionId: null });
    },

    openImage(image: StockImage) {
      trackEvent("stock_image_viewed", { id: image.id });
      setDetail(image);
    },
    closeImage: () => setDetail(null),
    similar: async (id: string) => cache.readySimilar(id) ?? cache.similar(id),
    prefetchSimilar(id: string) {
      if (userId() && stockPrefetchAllowed()) cache.prefetchSimilar(id);
    },
    prefetchEntry,

    loadMoreNearEnd,
    retry,
    refresh: () => {
      fetchedAt = Math.min(fetchedAt, Date.now() - REFRESH_MS);
      void refresh();
    },
    showUpdated,

    noteSave(id: string, state: StockSaveState) {
      forgetStockBrowseState();
      dropUpdates();
      fetchedAt = Math.min(fetchedAt, Date.now() - REFRESH_MS);
      const next = new Set(savedIds());
      if (state.saved) next.add(id);
      else next.delete(id);
      setSavedIds(next);
      void boards.reload();
      if (view.tab !== "saved") return;
      // The tile stays while its menu is in use.
      if (openMenus > 0) reloadsLater = true;
      else void reloadInPlace();
    },
    noteMenu(open: boolean) {
      openMenus = Math.max(0, openMenus + (open ? 1 : -1));
      if (openMenus > 0 || !reloadsLater) return;
      reloadsLater = false;
      void reloadInPlace();
    },
  };
}

const pickView = (state: View): View => ({
  tab: state.tab,
  category: state.category,
  collectionId: state.collectionId,
  boardId: state.boardId,
  queryDraft: state.queryDraft,
  appliedQuery: state.appliedQuery,
  orientation: state.orientation,
});

const trackSearch = (name: string, query: string) =>
  trackEvent(name, { query: query.toLowerCase().slice(0, TRACKED_LETTERS) });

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
