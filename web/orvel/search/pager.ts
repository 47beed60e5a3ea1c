import { normalizeSearchQuery } from "@contracts/orvel";
import { type Accessor, createMemo, createSignal, onCleanup, untrack } from "solid-js";
import type { MediaItem, OrvelClient } from "../client";
import { createEarlyAnswer } from "../lists/early";
import { createEndlessList, type ListState } from "../lists/endless-list";
import { searchErrorText } from "./errors";
import { NO_FILTERS, type SearchFilters, searchKey } from "./filters";

const SHORTEST_QUERY = 2;
const EARLY_PAUSE_MS = 250;
const EARLY_LIFE_MS = 15_000;

export interface SearchQuestion {
  query: string;
  /** "#rrggbb" */
  color: string | null;
  filters: SearchFilters;
}
/** Whether there is anything to look for. */
export const isActiveSearch = ({ query, color }: Pick<SearchQuestion, "query" | "color">): boolean =>
  !!color || query.length >= SHORTEST_QUERY;

export interface SearchResults extends ListState {
  items: MediaItem[];
  /** What was searched for in place of the person's words. */
  correction: string | null;
}

type Answer = Awaited<ReturnType<OrvelClient["search"]>>;

/** The results of one search at a time, page by page. */
export function createSearchPager(
  client: Pick<OrvelClient, "search">,
  viewerId: Accessor<string>,
  { pageSize = 120, keptPages = 8 } = {},
) {
  const [question, setQuestion] = createSignal<SearchQuestion>({
    query: "",
    color: null,
    filters: NO_FILTERS,
  });
  const [correction, setCorrection] = createSignal<string | null>(null);
  /** Asked for before the person has finished typing. */
  const early = createEarlyAnswer<Answer>(EARLY_LIFE_MS);
  let earlyTimer: ReturnType<typeof setTimeout> | undefined;
  onCleanup(() => clearTimeout(earlyTimer));

  const list = createEndlessList<MediaItem, Answer>({
    viewer: viewerId,
    keptPages,
    isWanted: () => isActiveSearch(question()),
    async ask(cursor, signal) {
      const now = untrack(question);
      const ready = cursor ? null : await early.take(searchKey(now), signal);
      const page = ready ?? (await client.search(now, signal, cursor, pageSize));
      if (page.query !== now.query || page.color !== now.color)
        throw new Error("An answer to another search");
      return page;
    },
    take({ correction }, cursor) {
      if (!cursor) setCorrection(correction?.correctedQuery ?? null);
    },
    explain: searchErrorText,
  });
  /** What was found before stays until the answer is there. */
  const begin = () => list.load(false, true);

  return {
    ...list,
    question,
    results: createMemo((): SearchResults => {
      const state = list.state();
      return { ...state, items: list.items(), correction: state.ready ? correction() : null };
    }),
    load: (isMore = false) => (isMore ? list.load(true) : begin()),
    /** Shows the results of a search; one that looks for nothing has none. */
    setSearch(next: SearchQuestion): void {
      untrack(() => {
        const isSame = searchKey(next) === searchKey(question());
        setQuestion(next);
        const { error, pending } = list.state();
        if (isSame && !(error && !pending)) return;
        if (isActiveSearch(next)) void begin();
        else list.clear();
      });
    },
    /** Asks for the first page of what the person is typing, so that it is there when they are done. */
    prefetch(text: string): void {
      const next = { ...untrack(question), query: normalizeSearchQuery(text) };
      const key = searchKey(next);
      clearTimeout(earlyTimer);
      const isShown = () => key === searchKey(untrack(question));
      if (!isActiveSearch(next) || early.has(key) || isShown()) return;
      earlyTimer = setTimeout(() => {
        if (isShown()) return;
        early.ask(key, (signal) => client.search(next, signal, null, pageSize, "prefetch"));
      }, EARLY_PAUSE_MS);
    },
  };
}
export type SearchPager = ReturnType<typeof createSearchPager>;
