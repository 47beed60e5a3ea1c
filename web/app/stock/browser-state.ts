/*
 * Holds the state behind the stock page: the current view, its pictures, the lists beside them and
 * what the person has saved. A change of filter or user runs one effect that loads the pictures,
 * and a change of user first empties the cache and the kept lists and starts the view anew. Where
 * the person was comes back from the history entry or from a remembered state, so viewer, seed and
 * start view are settled before pictures are loaded. Saves are reported through noteSave, and
 * menus report their opening so that a reload can wait for them.
 */
import { isDesktopApp, watchForRefresh } from "@ground/page";
import {
  apiStockSource,
  createStockPageCache,
  forgetStockState,
  rememberStockState,
  runWhenIdle,
  type StockBoard,
  type StockCollectionEntry,
  type StockFilter,
  type StockOrientation,
  type StockPageCache,
  type StockSaveState,
  setStockShuffleSeed,
  setStockViewer,
  stockPrefetchAllowed,
  stockShuffleSeed,
  stockViewerKey,
  takeRememberedStockState,
  thumbsSigned,
} from "@library/stock";
import { closeOnBack, type KeptInEntry, keepInEntry, useAuth } from "@ui/controls";
import {
  type Accessor,
  batch,
  createEffect,
  createMemo,
  createSignal,
  on,
  onCleanup,
  onMount,
  untrack,
} from "solid-js";
import { createStockPictures, type StockScroll } from "./pictures";
import { ALL_ASSETS_BOARD, createStockView, FIRST_VIEW, isSameView, pickView, type StockView } from "./view";

/** What an entry of the history holds of the page. */
interface StockPlace extends StockScroll {
  viewer: string | null;
  /** Of the order in which the pictures stand. */
  seed: string;
  view: StockView;
}

/** A list beside the pictures. When it can't be had, the one before stays. */
function createList<T>(load: () => Promise<T[]>) {
  const [items, setItems] = createSignal<T[]>([]);
  const [isLoading, setLoading] = createSignal(true);
  // Number of the newest call. With calls 1 and 2 under way, the answer to 1 finds 2 here and is
  // dropped, whichever comes first.
  let last = 0;
  // Makes answers still under way out of date once the owner is gone.
  onCleanup(() => last++);
  const reload = async () => {
    const mine = ++last;
    const found = await load().catch(() => null);
    if (mine !== last) return;
    if (found) setItems(found);
    // Also after a failure, so that nothing waits for ever on a list that can't be had.
    setLoading(false);
  };
  return { items, setItems, isLoading, reload };
}

/** What stands beside the pictures. */
function createStockLists(userId: Accessor<string | null>, known: readonly string[] | undefined) {
  const categories = createList(apiStockSource.listCategories);
  const collections = createList<StockCollectionEntry>(apiStockSource.listCollections);
  const boards = createList<StockBoard>(apiStockSource.listBoards);
  const [savedIds, setSavedIds] = createSignal<ReadonlySet<string>>(new Set(known));
  async function loadSavedIds() {
    const asker = userId();
    const found = await apiStockSource.listSavedIds().catch(() => null);
    // An answer that was asked for another user would put their saves in place of this one's.
    if (found && userId() === asker) setSavedIds(new Set(found));
  }
  return {
    categories,
    collections,
    boards,
    savedIds,
    noteSaved(id: string, isSaved: boolean) {
      // A copy, since a signal that is given the same Set again tells nobody of the change.
      const next = new Set(savedIds());
      if (isSaved) next.add(id);
      else next.delete(id);
      setSavedIds(next);
      void boards.reload();
    },
    /** What somebody else keeps. */
    forgetKept() {
      setSavedIds(new Set<string>());
      boards.setItems([]);
    },
    load() {
      void categories.reload();
      void collections.reload();
      void boards.reload();
      void loadSavedIds();
    },
  };
}

/** Loads what the person may open next, for each of them and each shape once. */
function createWarmUp(options: {
  cache: StockPageCache;
  userId: Accessor<string | null>;
  orientation: Accessor<StockOrientation>;
  /** Null until the page has nothing more urgent to load. */
  entries: () => Partial<StockFilter>[] | null;
}) {
  const { cache, userId, orientation, entries } = options;
  // Fills in what an entry leaves out: one that names just a category gets no collection and the
  // shape now chosen.
  const entryFilter = (entry: Partial<StockFilter>): StockFilter => ({
    category: null,
    collectionId: null,
    orientation: orientation(),
    ...entry,
  });
  const key = createMemo(() => `${userId()}|${orientation()}`);
  let warmedUp = "";
  let isGone = false;
  onCleanup(() => {
    isGone = true;
  });
  createEffect(() => {
    // Both are read before the checks, so the effect runs again when either changes, even if it
    // stopped early the last time.
    const [mine, wanted] = [key(), entries()];
    if (!wanted || mine === warmedUp || !userId() || !stockPrefetchAllowed()) return;
    warmedUp = mine;
    // The condition goes along with the tasks, which are of no use once the page is gone or the
    // user or shape has changed.
    runWhenIdle(
      wanted.map(entryFilter).map((entry) => () => cache.firstPage(entry)),
      () => !isGone && untrack(key) === mine && stockPrefetchAllowed(),
    );
  });
  /** Somebody is about to open it. */
  return (entry: Partial<StockFilter>) => {
    if (stockPrefetchAllowed()) cache.prefetchFirstPage(entryFilter(entry));
  };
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
  // The function reads the view and the pictures, which are declared further down, so it must not
  // run before they exist.
  const place: KeptInEntry<StockPlace> = keepInEntry("stock", () => ({
    viewer: userId(),
    seed: stockShuffleSeed(),
    view: pickView(view),
    ...pictures.scroll(),
  }));
  /** Where the person was at this entry of the history. */
  const last = place.kept?.viewer === untrack(userId) ? place.kept : undefined;
  if (last) setStockShuffleSeed(last.seed);
  const memory = takeRememberedStockState(untrack(viewer), Date.now());
  // Beside a history entry the remembered state counts only if it has the same view, or its
  // pictures would stand under another filter.
  const remembered = memory && (!last || isSameView(last.view, memory)) ? memory : null;

  const cache = createStockPageCache({
    page: (filter) => apiStockSource.getImages(0, filter),
    similar: (id) => apiStockSource.getSimilar(id),
    keep: thumbsSigned,
  });
  const { view, filter, detail, choices, startAnew } = createStockView(
    last?.view ?? remembered ?? FIRST_VIEW,
  );
  closeOnBack(() => detail() !== null, choices.closeImage);
  const pictures = createStockPictures({
    filter,
    cache,
    scroller,
    remembered,
    scroll: last ?? (remembered && { top: remembered.scrollTop }),
  });

  const lists = createStockLists(userId, remembered?.savedIds);
  const { categories, collections, boards, savedIds } = lists;
  // Another device may have deleted the board that somebody looks at.
  createEffect(
    on(
      boards.items,
      (known) => {
        // The effect is deferred, so the empty list at the start doesn't throw out a restored
        // board before the real list has come.
        const { boardId } = view;
        const isThere = boardId === ALL_ASSETS_BOARD || known.some(({ id }) => id === boardId);
        if (!isThere) choices.chooseBoard(ALL_ASSETS_BOARD);
      },
      { defer: true },
    ),
  );
  const prefetchEntry = createWarmUp({
    cache,
    userId,
    orientation: () => view.orientation,
    // Null holds the warm-up back until the first page, the categories and the collections are
    // there. With two categories that count 5 and 0 and one collection it gives three entries:
    // everything, the first category and the collection.
    entries: () =>
      pictures.isFirstPageShown() && categories.items().length > 0 && !collections.isLoading()
        ? [
            {},
            ...categories.items().flatMap(({ id, count }) => (count > 0 ? { category: id } : [])),
            ...collections.items().map(({ id }) => ({ collectionId: id })),
          ]
        : null,
  });

  // Who looks, and at what

  let isFirstRun = true;
  let lastUser = userId();
  createEffect(
    on([filter, userId], () => {
      // The effect also runs for a new filter, which must not empty the cache or the lists.
      if (lastUser !== userId()) {
        lastUser = userId();
        // The order counts: the viewer changes first, then the old user's pages and lists go, and
        // only then are lists loaded for the new one.
        setStockViewer(viewer());
        cache.clear();
        batch(() => {
          lists.forgetKept();
          startAnew();
        });
        lists.load();
      }
      place.note();
      // On the first run remembered pictures are at hand and need just a refresh; without them the
      // page loads. Later runs follow a new filter or user and reload.
      if (!isFirstRun) pictures.reload();
      else if (remembered) void pictures.refresh();
      else void pictures.load();
      isFirstRun = false;
    }),
  );

  onMount(() => {
    lists.load();
    // Another tab or device may have made or deleted some.
    onCleanup(
      watchForRefresh(
        () => void boards.reload(),
        () => userId() !== null,
      ),
    );
    if (!isRemembering) return;
    // Passed whole as the options of both listeners, which read its signal property, so one abort
    // takes both off.
    const leaving = new AbortController();
    const look = () => void pictures.refresh();
    addEventListener("focus", look, leaving);
    document.addEventListener("visibilitychange", look, leaving);
    onCleanup(() => leaving.abort());
  });

  onCleanup(() => {
    cache.dispose();
    const shown = isRemembering && pictures.toRemember();
    if (shown) rememberStockState(viewer(), { ...pickView(view), ...shown, savedIds: [...savedIds()] });
  });

  // What the person keeps

  let openMenus = 0;
  // Set when a save under an open menu calls for a reload of the saved tab; several such saves
  // lead to one reload, when the last menu closes.
  let reloadsLater = false;

  return {
    ...{ view, detail, savedIds, ...choices },
    ...{ images: pictures.images, isLoading: pictures.isLoading, hasFailed: pictures.hasFailed },
    ...{ hasUpdates: pictures.hasUpdates, refreshFailed: pictures.refreshFailed },
    showUpdated: pictures.showUpdated,
    categories: categories.items,
    collections: collections.items,
    areCollectionsLoading: collections.isLoading,
    boards: boards.items,
    loadBoards: boards.reload,

    similar: async (id: string) => cache.readySimilar(id) ?? cache.similar(id),
    prefetchSimilar(id: string) {
      if (userId() && stockPrefetchAllowed()) cache.prefetchSimilar(id);
    },
    prefetchEntry,

    loadMoreNearEnd() {
      place.note();
      pictures.loadMoreNearEnd();
    },
    /** Goes on after a failure, with whatever is missing. */
    retry() {
      lists.load();
      pictures.retry();
    },
    refresh() {
      pictures.expire();
      void pictures.refresh();
    },

    noteSave(id: string, state: StockSaveState) {
      // The remembered state and the loaded pages were taken before this save and may no longer
      // agree with it.
      forgetStockState();
      pictures.expire();
      lists.noteSaved(id, state.saved);
      if (view.tab !== "saved") return;
      // The tile stays while its menu is in use.
      if (openMenus > 0) reloadsLater = true;
      else pictures.reloadInPlace();
    },
    noteMenu(open: boolean) {
      // Never below zero, or a close without its opening would cancel out the next opening.
      openMenus = Math.max(0, openMenus + (open ? 1 : -1));
      if (openMenus > 0 || !reloadsLater) return;
      reloadsLater = false;
      pictures.reloadInPlace();
    },
  };
}
