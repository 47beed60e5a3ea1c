/*
 * Holds which part of the stock is looked at and which picture is open, and derives from it the
 * filter for a request. Typed text and searched text are separate fields, so typing leaves the
 * filter alone until the search is submitted or the text becomes blank. Choices of tab, category,
 * board or shape pass through one function that also closes the open picture.
 */
import type { StockBrowseState, StockFilter, StockImage, StockOrientation } from "@library/stock";
import { batch, createMemo, createSignal } from "solid-js";
import { createStore } from "solid-js/store";
import { trackEvent } from "../start/analytics";

/** Stands for everything that the person keeps, in the place of a board. */
export const ALL_ASSETS_BOARD = "__all_assets__";
const TRACKED_LETTERS = 60;

export type StockView = Pick<
  StockBrowseState,
  "tab" | "category" | "collectionId" | "boardId" | "queryDraft" | "appliedQuery" | "orientation"
>;

export const FIRST_VIEW: StockView = {
  tab: "library",
  category: null,
  collectionId: null,
  boardId: ALL_ASSETS_BOARD,
  queryDraft: "",
  appliedQuery: "",
  orientation: "all",
};

/**
 * Drops any further fields of a wider state, and writes the keys in a fixed order, which the
 * comparison by JSON below depends on.
 */
export const pickView = (state: StockView): StockView => ({
  tab: state.tab,
  category: state.category,
  collectionId: state.collectionId,
  boardId: state.boardId,
  queryDraft: state.queryDraft,
  appliedQuery: state.appliedQuery,
  orientation: state.orientation,
});

export const isSameView = (a: StockView, b: StockView) =>
  JSON.stringify(pickView(a)) === JSON.stringify(pickView(b));

export const trackSearch = (name: string, query: string) =>
  trackEvent(name, { query: query.toLowerCase().slice(0, TRACKED_LETTERS) });

/** What the person looks at: a part of the library or of what they keep, and one picture of it. */
export function createStockView(start: StockView) {
  // A store writes into the object it is given. The copy keeps the caller's object, such as
  // FIRST_VIEW, from being changed.
  const [view, setView] = createStore(pickView(start));
  const [detail, setDetail] = createSignal<StockImage | null>(null);
  // Each run builds a new object, so it is compared by content; otherwise a change that leads to
  // the same filter would still set off its readers.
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

  // In one batch, so nobody sees the new choice with the old picture still open.
  const choose = (change: Partial<StockView>) =>
    batch(() => {
      setView(change);
      setDetail(null);
    });
  const noSearch = { queryDraft: "", appliedQuery: "" };

  return {
    view,
    filter,
    detail,
    choices: {
      chooseTab: (tab: StockView["tab"]) => choose({ tab }),
      chooseCategory: (category: string | null) => choose({ category, collectionId: null, ...noSearch }),
      chooseCollection: (collectionId: string) => choose({ collectionId, category: null, ...noSearch }),
      chooseBoard: (boardId: string) => choose({ boardId }),
      toggleOrientation: (orientation: StockOrientation) =>
        choose({ orientation: view.orientation === orientation ? "all" : orientation }),
      // A draft of spaces alone counts as empty and ends the search at once. Other text leaves the
      // results, and the open picture, as they are.
      setQueryDraft(text: string) {
        setView({ queryDraft: text, ...(!text.trim() && { appliedQuery: "" }) });
      },
      submitSearch() {
        const appliedQuery = view.queryDraft.trim();
        // Submitting nothing ends the search but keeps the category or collection, and isn't
        // tracked.
        if (!appliedQuery) return choose({ appliedQuery });
        trackSearch("stock_search", appliedQuery);
        // A search covers the whole library: " Fog " becomes "Fog", and any category or collection
        // is dropped.
        choose({ appliedQuery, category: null, collectionId: null });
      },
      openImage(image: StockImage) {
        trackEvent("stock_image_viewed", { id: image.id });
        setDetail(image);
      },
      closeImage: () => setDetail(null),
    },
    startAnew: () => choose(FIRST_VIEW),
  };
}
