import { allowsPrefetch } from "@ground/page/connection";
import { serviceTrouble } from "@service/session";
import { keepAnswers } from "../answers";
import type { StockImage } from "./image";
import type { StockFilter, StockImagePage } from "./page";

const PAGE_MS = 5 * 60_000;
const MOST_PAGES = 40;
const SIMILAR_MS = 10 * 60_000;
const MOST_SIMILAR = 120;

/** Filters with the same key show the same pictures. */
const stockBrowseKey = ({ category, collectionId, query, color, orientation }: StockFilter): string =>
  JSON.stringify([
    category ?? null,
    collectionId ?? null,
    query?.trim() || null,
    color ?? null,
    orientation ?? "all",
  ]);

/** What a person keeps changes with every save. */
const isCacheableStockFilter = ({ savedOnly, boardId }: StockFilter): boolean => !savedOnly && !boardId;

export interface StockPageCacheParts {
  page(filter: StockFilter): Promise<StockImagePage>;
  similar(id: string): Promise<StockImage[]>;
  /** Whether a list is worth keeping. */
  keep?(images: readonly StockImage[]): boolean;
}

export type StockPageCache = ReturnType<typeof createStockPageCache>;

/** First pages and similar pictures that were shown or guessed a short while ago. */
export function createStockPageCache(
  { page, similar, keep = () => true }: StockPageCacheParts,
  clock: () => number = Date.now,
) {
  const pages = keepAnswers(
    {
      keyOf: stockBrowseKey,
      load: page,
      accept: ({ images }) => keep(images),
      lifeMs: PAGE_MS,
      most: MOST_PAGES,
    },
    clock,
  );
  const alike = keepAnswers<string, StockImage[]>(
    { keyOf: (id: string) => id, load: similar, accept: keep, lifeMs: SIMILAR_MS, most: MOST_SIMILAR },
    clock,
  );
  let isDisposed = false;
  const keeps = (filter: StockFilter) => !isDisposed && isCacheableStockFilter(filter);
  const clear = () => {
    pages.clear();
    alike.clear();
  };
  return {
    firstPage: (filter: StockFilter) => (keeps(filter) ? pages.get(filter) : page(filter)),
    /** What is there already. */
    readyFirstPage: (filter: StockFilter) => (keeps(filter) ? pages.ready(filter) : null),
    prefetchFirstPage(filter: StockFilter) {
      if (keeps(filter)) pages.get(filter).catch(() => {});
    },
    similar: (id: string) => (isDisposed ? similar(id) : alike.get(id)),
    readySimilar: (id: string) => (isDisposed ? null : (alike.ready(id)?.value ?? null)),
    prefetchSimilar(id: string) {
      if (!isDisposed) alike.get(id).catch(() => {});
    },
    forgetFirstPage: pages.forget,
    clear,
    dispose() {
      isDisposed = true;
      clear();
    },
  };
}

const CHAINS = 4;
const IDLE_TIMEOUT_MS = 300;
const TURN_MS = 50;

/** Runs tasks while the page has nothing better to do, a few at a time, for as long as they are wanted. */
export function runWhenIdle(
  tasks: readonly (() => Promise<unknown>)[],
  stillWanted: () => boolean,
  chains: number = CHAINS,
): void {
  const queue = [...tasks];
  const schedule = () => {
    if ("requestIdleCallback" in globalThis) requestIdleCallback(step, { timeout: IDLE_TIMEOUT_MS });
    else setTimeout(step, TURN_MS);
  };
  const step = () => {
    const task = stillWanted() && queue.shift();
    if (task) task().then(schedule, schedule);
  };
  for (let chain = 0; chain < chains; chain++) schedule();
}

/** Whether guesses may be loaded. While the service is away they would only fail. */
export const stockPrefetchAllowed = (): boolean => !serviceTrouble() && allowsPrefetch();
