import { isDesktopApp, watchForRefresh } from "@engine/page";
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
  setStockShuffleSeed,
  setStockViewer,
  stockPrefetchAllowed,
  stockShuffleSeed,
  stockViewerKey,
  thumbsSigned,
} from "@library/stock";
import { createEndlessList, type ListPage } from "@orvel/lists/endless-list";
import { type KeptInEntry, keepInEntry, useAuth } from "@ui/controls";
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
  const place: KeptInEntry<StockPlace> = keepInEntry("stock", () => ({
    viewer: userId(),
    seed: stockShuffleSeed(),
    view: pickView(view),
    ...(target ?? { top: scroller().scrollTop, above: above() }),
  }));
  /** What stands above the pictures comes and goes. */
  const above = () => scroller().querySelector<HTMLElement>("[data-stock-wall]")?.offsetTop ?? 0;
  /** Where the person was at this entry of the history. */
  const last = place.kept?.viewer === untrack(userId) ? place.kept : undefined;
  if (last) setStockShuffleSeed(last.seed);
  const memory = readStockBrowseState(untrack(viewer), Date.now());
  const remembered = memory && (!last || isSameView(last.view, memory)) ? memory : null;

  const [view, setView] = createStore<View>({
    ...FIRST_VIEW,
    ...pickView(last?.view ?? remembered ?? FIRST_VIEW),
  });
  const [savedIds, setSavedIds] = createSignal<ReadonlySet<string>>(new Set(remembered?.savedIds));
  const [detail, setDetail] = createSignal<StockImage | null>(null);
  const [hasUpdates, setUpdates] = createSignal(false);
  const [refreshFailed, setRefreshFailed] = createSignal(false);
  const [isFirstPageShown, setFirstPageShown] = createSignal(false);
  /** Where the pictures are to stand once there are enough of them. */
  let target: Pick<StockPlace, "top" | "above"> | null =
    last ?? (remembered && { top: remembered.scrollTop });
  let page = remembered?.page ?? 0;
  let fetchedAt = remembered?.fetchedAt ?? 0;
  let failedAt = 0;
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
      setUpdates(false);
      setRefreshFailed(false);
    });
  }

  const list = createEndlessList<StockTile>({
    keptPages: Number.POSITIVE_INFINITY,
    start: remembered
      ? { items: remembered.images.map(tileOf), next: remembered.hasMore ? String(page + 1) : null }
      : undefined,
    async ask(cursor, signal): Promise<ListPage<StockTile>> {
      const asked = untrack(filter);
      const at = Number(cursor ?? 0);
      const wait = failedAt + RETRY_MS - Date.now();
      if (wait > 0) await new Promise((done) => setTimeout(done, wait));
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
        return old && sameStockImages([old], [now]) ? old : now;
      };
      return { items: found.images.map(shown), next: found.hasMore ? String(at + 1) : null };
    },
    // A reading that breaks off changes nothing of what is shown.
    take(_, cursor) {
      page = Number(cursor ?? 0);
    },
    explain: () => "Couldn’t load more images.",
  });
  const { state } = list;

  /** So many of them have their tiles: a few more come in each frame, so that none takes long. */
  const [drawn, setDrawn] = createSignal(target ? Number.POSITIVE_INFINITY : 0);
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
      if (!target) return;
      const { top, above: before = above() } = target;
      restoreScroll(area, top && top + above() - before);
      target = null;
      setDrawn(images().length);
    });
    images();
    onCleanup(() => cancelAnimationFrame(frame));
  });

  function reload() {
    dropUpdates();
    target = null;
    setDrawn(0);
    scroller().scrollTo(0, 0);
    void list.load();
  }

  function noteScroll() {
    place.note();
    const { scrollHeight, scrollTop, clientHeight } = scroller();
    const { nextCursor, error } = state();
    // Whoever scrolls on among what is there has given up to come back.
    if (error && scrollTop > 0) target = null;
    const isNear = scrollHeight - scrollTop - clientHeight < LOAD_MARGIN;
    if (target || isLoading() || !nextCursor || error || !isNear) return;
    dropUpdates();
    void list.load(true);
  }

  /** Goes on after a failure, with whatever is missing. */
  function retry() {
    loadLists();
    list.retry();
  }

  /** Looks whether the pictures are still the same. */
  async function refresh() {
    const isDue = Date.now() - fetchedAt >= REFRESH_MS && page < MOST_REFRESHED_PAGES;
    if (!isRemembering || document.hidden || isRefreshing || isLoading() || hasUpdates() || !isDue) return;
    const mine = ++refreshes;
    const [asker, asked, last] = [viewer(), filter(), page];
    const isOver = () => isGone || mine !== refreshes || viewer() !== asker;
    isRefreshing = true;
    setRefreshFailed(false);
    try {
      const found: StockImage[] = [];
      for (let at = 0, more = true; more && at <= last; at++) {
        const next = await apiStockSource.getImages(at, asked);
        if (isOver()) return;
        found.push(...next.images);
        more = next.hasMore;
      }
      if (sameStockImages(found.map(tileOf), list.items())) fetchedAt = Date.now();
      else setUpdates(true);
    } catch {
      if (!isOver()) setRefreshFailed(true);
    } finally {
      if (mine === refreshes) isRefreshing = false;
    }
  }

  /** What the person keeps has changed: shows it as it is now, at the same place. */
  function reloadInPlace() {
    dropUpdates();
    void list.refresh(page + 1);
  }

  function showUpdated() {
    cache.forgetFirstPage(filter());
    dropUpdates();
    scroller().scrollTo(0, 0);
    void list.load(false, true);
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
      place.note();
      if (!isFirstRun) reload();
      else if (remembered) void refresh();
      else void list.load();
      isFirstRun = false;
    }),
  );

  onMount(() => {
    loadLists();
    // Another tab or device may have made or deleted some.
    onCleanup(
      watchForRefresh(
        () => void boards.reload(),
        () => userId() !== null,
      ),
    );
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
    refreshes++;
    cache.dispose();
    if (!isRemembering || state().error || isLoading()) return;
    rememberStockBrowseState(viewer(), {
      ...pickView(view),
      images: list.items(),
      savedIds: [...savedIds()],
      page,
      hasMore: !!state().nextCursor,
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
    hasFailed: () => !!state().error,
    detail,
    hasUpdates,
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

    loadMoreNearEnd: noteScroll,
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

/** What an entry of the history holds of the page. */
interface StockPlace {
  viewer: string | null;
  /** Of the order in which the pictures stand. */
  seed: string;
  view: View;
  top: number;
  /** The height of what stood above the pictures. */
  above?: number;
}
const isSameView = (a: View, b: View) => JSON.stringify(pickView(a)) === JSON.stringify(pickView(b));

/** As lists want it. */
type StockTile = StockImage & { aspectRatio: number };
const tileOf = (image: StockImage): StockTile => ({ ...image, aspectRatio: image.width / image.height });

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
