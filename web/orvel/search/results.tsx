/*
 * Draws what the shared search state holds: a hint when the words can't be searched for, otherwise
 * a wall of results, or an empty state when there are none. It keeps no search of its own; its
 * buttons call into the shared state, and the markup follows the signals that change. One scroll
 * object serves both the scrolling element and the wall, and is set anew when the search changes.
 */
import { Button, EmptyState } from "@ui/kit";
import { createEffect, on, Show } from "solid-js";
import { useOrvel } from "../root/context";
import { createViewScroll } from "../root/list-scroll";
import type { OrvelView } from "../root/view";
import { OrvelWall } from "../tiles/media-wall";
import { resultsAddress } from "./address";
import { isFiltered, NO_FILTERS, searchKey } from "./filters";
import { useSearch } from "./state";

/** In the place of results where there are none. */
export function SearchEmptyState(props: {
  query: string;
  color: string | null;
  filtered: boolean;
  /**
   * Any text here replaces the sentence about matches, and retrying is then the only action
   * offered.
   */
  error: string;
  onRetry(): void;
  onClear(): void;
  /**
   * Offered only when there are both words and a color and no filters are set; with filters,
   * removing those is offered in its place.
   */
  onDropColor(): void;
  onDropFilters(): void;
}) {
  // With “cat”, a color and filters it reads: Nothing matches “cat” in this color with these
  // filters yet. Without words the color becomes the thing that nothing matches, and isn't named a
  // second time.
  const sentence = () =>
    `Nothing matches ${props.query ? `“${props.query}”` : "this color"}${props.query && props.color ? " in this color" : ""}${props.filtered ? " with these filters" : ""} yet.`;
  return (
    <Show
      when={!props.error}
      fallback={
        <div role="alert">
          <EmptyState
            page
            class="pt-24"
            title={props.error}
            action={<Button onClick={() => props.onRetry()}>Try again</Button>}
          />
        </div>
      }
    >
      <EmptyState
        page
        class="mx-auto max-w-115 pt-24 text-balance"
        title={sentence()}
        action={
          <div class="flex gap-2">
            <Show
              when={props.filtered}
              fallback={
                <Show when={props.query && props.color}>
                  <Button onClick={() => props.onDropColor()}>Search without the color</Button>
                </Show>
              }
            >
              <Button onClick={() => props.onDropFilters()}>Remove filters</Button>
            </Show>
            <Button variant="secondary" onClick={() => props.onClear()}>
              Clear search
            </Button>
          </div>
        }
      />
    </Show>
  );
}

/**
 * Pending results count as something to show, so the wall stays in place while a search loads, and
 * the empty state appears only once loading has ended without items. An error therefore reaches
 * the empty state only when no items are held. The corrected words are offered only without a
 * color, and choosing them keeps the current filters, since `runSearch` falls back to those.
 */
function SearchResultsView() {
  const { place } = useOrvel();
  const { asked, searchActive, pager, runSearch, clear, dropColor, setFilters } = useSearch();
  // The effect below follows the search key alone: `on` doesn't track what its callback reads, and
  // `defer` skips the first run, so merely opening the view restores nothing through it.
  const list = createViewScroll();
  // Another search begins at its start, unless somebody comes back to it.
  createEffect(
    on(
      () => searchKey(asked()),
      () => list.restore(place.kept("page")),
      { defer: true },
    ),
  );
  // This is the accessor, not its value. It has to be called inside the markup, or the view would
  // not follow later results.
  const results = pager.results;
  return (
    <main
      aria-label="Search results"
      aria-busy={results().pending}
      class="flex h-[calc(100%-var(--app-header-height))] flex-col"
    >
      <Show
        when={searchActive()}
        fallback={
          <EmptyState
            page
            class="pt-24"
            title={`Nothing can be searched for in “${asked().text}”.`}
            action={
              <Button variant="secondary" onClick={clear}>
                Clear search
              </Button>
            }
          >
            Use at least two letters from a to z, or digits.
          </EmptyState>
        }
      >
        <Show when={!asked().color && results().correction}>
          {(corrected) => (
            <button
              type="button"
              class="mx-auto w-full max-w-130 shrink-0 px-2 pt-3 text-left text-muted-foreground text-sm hover:text-foreground"
              onClick={() => runSearch(corrected(), null)}
            >
              Showing results for <b class="font-medium text-foreground">{corrected()}</b>
            </button>
          )}
        </Show>
        <Show
          when={results().items.length > 0 || results().pending}
          fallback={
            <SearchEmptyState
              query={asked().query}
              color={asked().color}
              filtered={isFiltered(asked().filters)}
              error={results().error}
              onRetry={pager.retry}
              onClear={clear}
              onDropColor={dropColor}
              onDropFilters={() => setFilters(NO_FILTERS)}
            />
          }
        >
          <div
            ref={list.ref}
            data-search-refreshing={results().stale || undefined}
            class="feed-scroll min-h-0 flex-1 overflow-y-auto overscroll-contain transition-opacity data-search-refreshing:opacity-60"
          >
            <OrvelWall
              list={pager}
              scroll={list}
              loadingLabel="Loading search results"
              retryLabel="Try again"
            />
          </div>
        </Show>
      </Show>
    </main>
  );
}

export const resultsView: OrvelView = { ...resultsAddress, component: SearchResultsView };
