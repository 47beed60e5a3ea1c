import { normalizeHexColor, normalizeSearchQuery, ORVEL_LONGEST_QUERY } from "@contracts/orvel";
import { type Accessor, createMemo, createSignal, onCleanup, untrack } from "solid-js";
import type { MediaItem, OrvelClient } from "../client";
import { createEndlessList, type ListPage, type ListState } from "../lists/endless-list";
import { readCursor, validateSearchItems } from "../lists/validate";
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

/** What else an answer has isn't checked yet. */
type Answer = Awaited<ReturnType<OrvelClient["search"]>> & {
  query?: unknown;
  color?: unknown;
  hasMore?: unknown;
  nextCursor?: unknown;
  correction?: { correctedQuery?: unknown; originalQuery?: unknown };
};
interface SearchPage extends ListPage {
  correction: string | null;
}

function readCorrection({ correction }: Answer, query: string): string | null {
  if (!correction) return null;
  const { correctedQuery: text, originalQuery } = correction;
  const isRight =
    typeof text === "string" && text !== "" && text.length <= ORVEL_LONGEST_QUERY && originalQuery === query;
  if (!isRight) throw new Error("Invalid search correction");
  return text;
}

/** Throws unless a page answers the question that was asked. */
function readSearchPage(answer: Answer, { query, color }: SearchQuestion, most: number): SearchPage {
  const told = answer.color ? normalizeHexColor(String(answer.color)) : null;
  const next = readCursor(answer);
  const isRight = answer.query === query && told === color && (told !== null || !answer.color);
  if (!isRight || next === undefined) throw new Error("Invalid search page");
  return {
    items: validateSearchItems(answer.items, most),
    next,
    correction: readCorrection(answer, query),
  };
}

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
  let early: { key: string; at: number; abort: AbortController; answer: Promise<Answer> } | null = null;
  let earlyTimer: ReturnType<typeof setTimeout> | undefined;
  const isFresh = (key: string) =>
    early?.key === key && Date.now() - early.at < EARLY_LIFE_MS && !early.abort.signal.aborted;
  onCleanup(() => {
    clearTimeout(earlyTimer);
    early?.abort.abort();
  });

  async function request(now: SearchQuestion, cursor: string | null, signal: AbortSignal): Promise<Answer> {
    if (!cursor && isFresh(searchKey(now))) {
      const { answer, abort } = early!;
      early = null;
      signal.addEventListener("abort", () => abort.abort());
      const told = await answer.catch(() => null);
      signal.throwIfAborted();
      if (told) return told;
    }
    return client.search(now, signal, cursor ?? undefined, pageSize);
  }

  const list = createEndlessList<MediaItem, SearchPage>({
    viewer: viewerId,
    keptPages,
    isWanted: () => isActiveSearch(question()),
    async ask(cursor, signal) {
      const now = untrack(question);
      return readSearchPage(await request(now, cursor, signal), now, pageSize);
    },
    take(page, cursor) {
      if (!cursor) setCorrection(page.correction);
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
      if (!isActiveSearch(next) || isFresh(key) || isShown()) return;
      earlyTimer = setTimeout(() => {
        if (isShown()) return;
        early?.abort.abort();
        const abort = new AbortController();
        const answer = client.search(next, abort.signal, undefined, pageSize, "prefetch");
        answer.catch(() => {});
        early = { key, at: Date.now(), abort, answer };
      }, EARLY_PAUSE_MS);
    },
  };
}
export type SearchPager = ReturnType<typeof createSearchPager>;
