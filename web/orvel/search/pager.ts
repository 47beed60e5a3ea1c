import { normalizeHexColor, normalizeSearchQuery, ORVEL_LONGEST_QUERY } from "@contracts/orvel";
import { type Accessor, batch, createSignal, onCleanup, untrack } from "solid-js";
import { createLatestRun, READ_MS } from "../changes/latest";
import type { MediaItem, OrvelClient, SearchRequest } from "../client";
import { createPageCache, PageChangedError } from "../lists/page-cache";
import { readCursor, validateSearchItems } from "../lists/validate";
import { isRefused, searchErrorText } from "./errors";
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

export interface SearchResults {
  items: MediaItem[];
  pending: boolean;
  /** The pictures are those of the search before. */
  stale: boolean;
  error: string;
  nextCursor: string | null;
  /** What was searched for in place of the person's words. */
  correction: string | null;
  /** At least one page is there. */
  ready: boolean;
}
const EMPTY: SearchResults = {
  ...{ items: [], pending: false, stale: false, error: "", nextCursor: null, correction: null, ready: false },
};

/** What else an answer has isn't checked yet. */
type Answer = Awaited<ReturnType<OrvelClient["search"]>> & {
  query?: unknown;
  color?: unknown;
  hasMore?: unknown;
  nextCursor?: unknown;
  correction?: { correctedQuery?: unknown; originalQuery?: unknown };
};

/** Throws unless a page answers the question that was asked. Answers where the list goes on. */
function checkSearchPage(answer: Answer, { query, color }: SearchQuestion, seen: ReadonlySet<string> | null) {
  const { query: told, color: toldColor } = answer;
  const answered =
    toldColor === null || toldColor === undefined ? null : normalizeHexColor(String(toldColor));
  const next = readCursor(answer);
  const isRight =
    told === query &&
    answered === color &&
    (answered !== null || !toldColor) &&
    next !== undefined &&
    (next === null || !seen?.has(next));
  if (!isRight) throw new Error("Invalid search page");
  return next;
}

function readCorrection(answer: Answer, query: string): string | null {
  const { correction } = answer;
  if (!correction) return null;
  const { correctedQuery: text, originalQuery } = correction;
  const isRight =
    typeof text === "string" && text !== "" && text.length <= ORVEL_LONGEST_QUERY && originalQuery === query;
  if (!isRight) throw new Error("Invalid search correction");
  return text;
}

/** The results of one search at a time, page by page. */
export function createSearchPager(
  client: Pick<OrvelClient, "search">,
  viewerId: Accessor<string>,
  { pageSize = 120, keptPages = 8 } = {},
) {
  const cache = createPageCache(keptPages);
  const [question, setQuestion] = createSignal<SearchQuestion>({
    query: "",
    color: null,
    filters: NO_FILTERS,
  });
  const [results, setResults] = createSignal(EMPTY);
  const seen = new Set<string>();
  let refetching: number | null = null;
  const latest = createLatestRun(viewerId, () => {
    forget();
    setResults(EMPTY);
    void load();
  });
  /** Asked for before the person has finished typing. */
  let early: { key: string; at: number; abort: AbortController; answer: Promise<Answer> } | null = null;
  let earlyTimer: ReturnType<typeof setTimeout> | undefined;
  const isFresh = (key: string) =>
    early?.key === key && Date.now() - early.at < EARLY_LIFE_MS && !early.abort.signal.aborted;
  onCleanup(() => {
    clearTimeout(earlyTimer);
    early?.abort.abort();
  });

  function forget(): void {
    seen.clear();
    cache.clear();
    refetching = null;
  }

  async function ask(now: SearchQuestion, signal: AbortSignal, cursor: string | null): Promise<Answer> {
    const request: SearchRequest = now;
    if (!cursor && isFresh(searchKey(request))) {
      const { answer, abort } = early!;
      early = null;
      signal.addEventListener("abort", () => abort.abort());
      const told = await answer.catch(() => null);
      if (told || signal.aborted) return told!;
    }
    return client.search(request, signal, cursor ?? undefined, pageSize);
  }

  function take(answer: Answer, now: SearchQuestion, cursor: string | null, index: number | null): void {
    const next = checkSearchPage(answer, now, index === null ? seen : null);
    const correction = readCorrection(answer, now.query);
    const items = validateSearchItems(answer.items, pageSize);
    batch(() => {
      const before = results();
      if (before.stale) forget();
      const all = cache.put(items, cursor, next, index ?? undefined);
      if (index === null && next) seen.add(next);
      refetching = null;
      setResults({
        ...EMPTY,
        items: all,
        nextCursor: index === null ? next : before.nextCursor,
        correction: cursor ? before.correction : correction,
        ready: true,
      });
    });
  }

  async function load(isMore = false, index: number | null = isMore ? refetching : null): Promise<void> {
    const now = untrack(question);
    const before = untrack(results);
    if (!isActiveSearch(now) || (isMore && (before.pending || (index === null && !before.nextCursor))))
      return;
    const cursor = index !== null ? cache.cursor(index) : isMore ? before.nextCursor : null;
    if (isMore) refetching = index;
    const isKept = before.items.length > 0;
    if (!isMore) {
      seen.clear();
      refetching = null;
      if (!isKept) cache.clear();
    }
    setResults(
      isMore
        ? { ...before, pending: true, error: "" }
        : { ...EMPTY, items: before.items, stale: isKept, pending: true },
    );
    await latest.run(
      async (signal) => {
        const answer = await ask(now, signal, cursor);
        if (!signal.aborted) untrack(() => take(answer, now, cursor, index));
      },
      (error) => {
        const hasChanged = error instanceof PageChangedError;
        const isLost = !isMore || hasChanged || isRefused(error);
        batch(() => {
          if (isLost) forget();
          setResults((shown) => ({
            ...(isLost ? EMPTY : shown),
            pending: false,
            error: hasChanged ? "" : searchErrorText(error),
          }));
        });
        if (hasChanged) void load();
      },
      READ_MS,
    );
  }

  return {
    question,
    results,
    slots: cache.slots,
    item: cache.get,
    load,
    /** Told what is on screen, so that it stays or comes back. */
    ensure(ids: readonly string[]): void {
      untrack(() => {
        const missing = cache.missing(ids);
        if (missing !== null && !results().pending && !results().error) void load(true, missing);
      });
    },
    retry(): void {
      untrack(() => void (results().pending || load(results().items.length > 0)));
    },
    /** Shows the results of a search; one that looks for nothing has none. */
    setSearch(next: SearchQuestion): void {
      untrack(() => {
        const isSame = searchKey(next) === searchKey(question());
        setQuestion(next);
        if (isSame && !(results().error && !results().pending)) return;
        latest.stop();
        seen.clear();
        refetching = null;
        if (isActiveSearch(next)) void load();
        else
          batch(() => {
            forget();
            setResults(EMPTY);
          });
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
