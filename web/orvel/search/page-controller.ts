/*
 * Turns typed text and a picked color into one search question and hands it to a pager after a
 * short pause. Changes to text or color go through one batched setter; a memo derives the question
 * from both, and an effect keyed on its search key asks at once or starts the timer. What the page
 * shows is derived from the pager's results and the waiting flag.
 */
import { normalizeHexColor, normalizeSearchQuery, ORVEL_LONGEST_QUERY } from "@contracts/orvel";
import { type Accessor, batch, createEffect, createMemo, createSignal, on, onCleanup } from "solid-js";
import type { OrvelClient } from "../client";
import { NO_FILTERS, searchKey } from "./filters";
import { createSearchPager, isActiveSearch } from "./pager";
import { rememberRecentSearchColor } from "./recents";

const PAUSE_MS = 160;

/** The search of the phone's page, which finds while somebody types. */
export function createSearchPageController(client: Pick<OrvelClient, "search">, viewerId: Accessor<string>) {
  const pager = createSearchPager(client, viewerId, { pageSize: 80, keptPages: 5 });
  const [query, setText] = createSignal("");
  const [color, setColor] = createSignal<string | null>(null);
  const [sheetOpen, setSheetOpen] = createSignal(false);
  /** Since the last key too little time has passed to ask. */
  const [isWaiting, setWaiting] = createSignal(false);
  const question = createMemo(() => {
    const normalized = normalizeSearchQuery(query());
    // The length is tested on the words alone, so a color can't carry a too short word along: one
    // letter beside "#ff0000" asks for the color only.
    const isLong = isActiveSearch({ query: normalized, color: null });
    return { query: isLong ? normalized : "", color: color(), filters: NO_FILTERS };
  });
  const canSearch = () => isActiveSearch(question());
  let pause: ReturnType<typeof setTimeout> | undefined;
  onCleanup(() => clearTimeout(pause));
  createEffect(
    on(
      createMemo(() => searchKey(question())),
      () => {
        clearTimeout(pause);
        const ask = () =>
          batch(() => {
            setWaiting(false);
            // The pager skips a question whose key it already holds, unless that search has
            // failed. A letter typed and deleted within the pause therefore sends nothing new.
            pager.setSearch(question());
          });
        // With nothing to look for there is no pause: old results go at once, and a waiting flag
        // raised by the previous key is lowered.
        if (!canSearch()) return ask();
        setWaiting(true);
        pause = setTimeout(ask, PAUSE_MS);
      },
    ),
  );

  const results = pager.results;
  // A pending load over ready results that aren't stale doesn't count as searching, so the status
  // keeps its number.
  const searching = () => isWaiting() || (results().pending && (results().stale || !results().ready));
  const status = () => {
    const { items, error, nextCursor } = results();
    if (!canSearch()) return "Keep typing to search.";
    if (searching()) return "Searching your visual world…";
    if (error) return "Search could not load. Try again.";
    return items.length > 0
      ? `${items.length}${nextCursor ? "+" : ""} references`
      : "No references found yet.";
  };
  const change = (text: string, next: string | null) =>
    batch(() => {
      setText(text.slice(0, ORVEL_LONGEST_QUERY));
      setColor(next);
      setSheetOpen(false);
    });

  return {
    pager,
    query,
    color,
    sheetOpen,
    canSearch,
    searching,
    hasIntent: () => query().trim() !== "" || !!color(),
    status,
    /** Whether the status is shown, and not only read out. The wall itself says what has failed. */
    statusVisible: () => !searching() && !results().error && (!canSearch() || results().items.length === 0),
    setQuery: (text: string) => change(text, color()),
    selectColor(text: string): void {
      const next = normalizeHexColor(text);
      if (next) rememberRecentSearchColor(viewerId(), next);
      change(query(), next);
    },
    removeColor: () => change(query(), null),
    clear: () => change("", null),
    openSheet: () => void setSheetOpen(true),
    closeSheet: () => void setSheetOpen(false),
    /** Takes over what the page's address says. */
    sync: change,
  };
}
export type SearchPageController = ReturnType<typeof createSearchPageController>;
