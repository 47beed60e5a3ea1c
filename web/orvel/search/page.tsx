/*
 * Draws the phone's search page and keeps it in step with the page's address. The field writes
 * words and a color into a shared controller, whose pager fills the wall; while neither is set,
 * recommendations stand there instead. Two reactions tie controller and address together: one
 * reads a changed address into the controller, the other writes a newly asked question back. Both
 * first check whether the two sides already agree, which keeps them from answering each other
 * without end.
 */
import { normalizeSearchQuery, ORVEL_LONGEST_QUERY } from "@contracts/orvel";
import { Icon } from "@ui/icons";
import { Button } from "@ui/kit";
import { createComputed, createEffect, createMemo, For, on, onMount, Show, untrack } from "solid-js";
import { sharedInOrvel, useOrvel } from "../root/context";
import { createViewScroll, type ListScroll, START } from "../root/list-scroll";
import type { OrvelView } from "../root/view";
import { ViewLink } from "../root/view-link";
import { OrvelWall } from "../tiles/media-wall";
import type { PictureList } from "../wall/wall";
import { readSearch, writeSearch } from "./address";
import { ColorSearchSheet } from "./color-sheet";
import { NO_FILTERS } from "./filters";
import { createSearchPageController } from "./page-controller";
import { PersonCard } from "./panel";
import { peopleFromMedia } from "./people";
import { useSearch } from "./state";

const SHOWN_PICTURES = 48;

/**
 * The page, field, recommendations and results each call this hook and rely on getting the same
 * controller: text set in the field has to reach the results. The viewer goes in as a function, so
 * the id is read when it is needed.
 */
const useSearchPage = sharedInOrvel(({ client, viewer }) =>
  createSearchPageController(client, () => viewer().id),
);

const SearchResultsGrid = (props: { of: PictureList; scroll: ListScroll }) => (
  <OrvelWall
    list={props.of}
    scroll={props.scroll}
    loadingLabel="Loading search results"
    retryLabel="Retry search"
    empty=""
  />
);

/** Searching on a phone: a page that finds while somebody types. */
export function SearchPage() {
  const { place, routes } = useOrvel();
  const search = useSearchPage();
  const { pager } = search;
  const isHere = () => routes.match.search.test(place.url().pathname);
  // Words are compared in normalized form. Typed text that differs from the address only in what
  // normalizing takes away counts as equal, so the field isn't overwritten under somebody's hands.
  const isAsTold = (url: URL) => {
    const { query, color } = readSearch(url);
    return query === normalizeSearchQuery(search.query()) && color === search.color();
  };
  // createComputed runs at once, before the markup below is built, so the first rendering already
  // has the search from the address. An effect would come after it.
  createComputed(
    on(place.url, (url) => {
      const { text, color } = readSearch(url);
      // Only an address of the search page is taken over. Going to another page leaves the words
      // and color in the controller as they are.
      untrack(() => isHere() && !isAsTold(url) && search.sync(text, color));
    }),
  );
  // The search is there again when the person comes back, or loads the page anew.
  createEffect(
    on(
      pager.question,
      () => {
        // A copy, because writeSearch changes the URL it is given and the one held by the place
        // must stay untouched.
        const url = new URL(place.url());
        // After a sync from the address both sides agree, so the question that follows ends here
        // and the scroll position isn't reset. A question that changes while another page is open
        // must not rewrite that page's address.
        if (!isHere() || isAsTold(url)) return;
        list.restore(START);
        writeSearch(url, { text: search.query(), color: search.color(), filters: NO_FILTERS });
        // Replacing the entry keeps the Back button from stepping through every half-typed word
        // that lasted longer than the pause.
        place.navigateOrvel(url.pathname + url.search, {}, { replace: true });
      },
      { defer: true },
    ),
  );
  // The effect above uses this before its declaration. That works because its callback is
  // deferred: it first runs on a later change of the question, when the list exists.
  const list = createViewScroll();

  return (
    <main
      data-color-open={search.sheetOpen() || undefined}
      class="flex h-[calc(100%-var(--app-header-height))] flex-col"
    >
      <h1 class="sr-only">Search</h1>
      <Field />
      <div
        ref={list.ref}
        class="feed-scroll min-h-0 flex-1 overflow-y-auto overscroll-contain max-[821px]:pb-22"
      >
        <Show when={search.hasIntent()} fallback={<Recommendations scroll={list} />}>
          <Results scroll={list} />
        </Show>
      </div>
      <ColorSearchSheet
        open={search.sheetOpen()}
        active={search.color()}
        onSelect={search.selectColor}
        onRemove={search.removeColor}
        onClose={search.closeSheet}
      />
    </main>
  );
}

/** Asks for words and a color. */
function Field() {
  const search = useSearchPage();
  const { recents } = useSearch();
  let input!: HTMLInputElement;
  // The input exists only once the component is mounted. Focusing it without scrolling keeps the
  // page where it is.
  onMount(() => input.focus({ preventScroll: true }));
  return (
    <header class="mx-auto flex h-11 w-[calc(100%-16px)] max-w-160 shrink-0 items-center rounded-xl bg-background pl-2 text-base min-[821px]:mt-4 max-[821px]:mt-2">
      <Icon name="search" class="size-6 shrink-0 p-0 text-muted-foreground" />
      <input
        ref={input}
        type="search"
        aria-label="Search your visual world"
        placeholder="Search images, ideas, styles…"
        autocapitalize="none"
        autocomplete="off"
        autocorrect="off"
        spellcheck={false}
        enterkeyhint="search"
        maxLength={ORVEL_LONGEST_QUERY}
        value={search.query()}
        class="h-full min-w-0 flex-1 bg-transparent px-2 outline-none placeholder:text-muted-foreground [&::-webkit-search-cancel-button]:hidden"
        onInput={() => search.setQuery(input.value)}
        onKeyDown={(event) => {
          // While an input method is composing, Enter confirms a candidate and doesn't end the
          // search, so it is left alone.
          if (event.key !== "Enter" || event.isComposing) return;
          // Results come while typing, so Enter doesn't start a search. It marks the words as
          // meant, and this is the only place in the field that remembers them; half-typed words
          // don't end up among the recent searches.
          recents.remember(search.query());
          input.blur();
        }}
      />
      <Show when={search.hasIntent()}>
        <button
          type="button"
          aria-label="Clear search"
          class="grid size-11 place-items-center text-muted-foreground"
          onClick={() => {
            search.clear();
            // This button disappears with the last of the intent, and focus would be lost with it.
            // Moving it to the field lets the person type on.
            input.focus();
          }}
        >
          <Icon name="close-remove" />
        </button>
      </Show>
      <button
        type="button"
        aria-haspopup="dialog"
        aria-expanded={search.sheetOpen()}
        aria-label={search.color() ? "Change search color" : "Search by color"}
        class="grid size-11 place-items-center text-muted-foreground"
        onClick={search.openSheet}
      >
        <Show when={search.color()} fallback={<Icon name="palette" class="size-6 p-0" />}>
          {(color) => <span data-selected class="size-5 rounded-full" style={{ background: color() }} />}
        </Show>
      </button>
    </header>
  );
}

/** What others liked, for whoever hasn't asked for anything yet. */
function Recommendations(props: { scroll: ListScroll }) {
  const { collection, viewer } = useOrvel();
  const search = useSearchPage();
  const { recents } = useSearch();
  const recommended = createMemo(() => collection.items().slice(0, SHOWN_PICTURES));
  // People are drawn from the same cut list as the pictures, so nobody is offered whose pictures
  // lie beyond the first 48.
  const people = createMemo(() => peopleFromMedia(recommended(), viewer().id));
  // Dresses pictures already in memory as the list the wall expects, so one wall serves both
  // recommendations and results. It is ready, not pending and has no next cursor, which is why the
  // three loading methods do nothing.
  const offered: PictureList = {
    item: collection.get,
    state: () => ({ pending: false, error: "", nextCursor: null, ready: true }),
    slots: recommended,
    ensure() {},
    load() {},
    retry() {},
  };
  return (
    <section aria-label="Search recommendations">
      <div ref={props.scroll.head} class="mx-auto grid max-w-160 gap-4 px-4 pt-4">
        <Show when={recents.searches().length > 0}>
          <section>
            <h2 class="flex h-11 items-center justify-between font-medium text-base">
              Recent searches
              <Button variant="link" class="h-11 text-sm" onClick={() => recents.forget()}>
                Clear
              </Button>
            </h2>
            <For each={recents.searches()}>
              {(text) => (
                <div class="flex h-11 items-center">
                  <button
                    type="button"
                    class="h-full min-w-0 flex-1 truncate text-left text-base"
                    onClick={() => search.setQuery(text)}
                  >
                    {text}
                  </button>
                  <button
                    type="button"
                    aria-label={`Remove “${text}” from recent searches`}
                    class="-mr-3 grid size-11 place-items-center text-muted-foreground"
                    onClick={() => recents.forget(text)}
                  >
                    <Icon name="close-remove" />
                  </button>
                </div>
              )}
            </For>
          </section>
        </Show>
        <Show when={people().length > 0}>
          <section>
            <h2 class="flex h-11 items-center font-medium text-base">People</h2>
            <div class="grid grid-cols-2 gap-x-2 gap-y-3">
              <For each={people()}>
                {(person) => (
                  <PersonCard
                    person={{ ...person, meta: person.username ? `@${person.username}` : "Profile" }}
                  />
                )}
              </For>
            </div>
          </section>
        </Show>
        <h2 class="flex h-11 items-center font-medium text-base">Recommended</h2>
        <Show when={recommended().length === 0}>
          <p class="text-muted-foreground text-sm">Recommendations will appear here.</p>
        </Show>
      </div>
      <SearchResultsGrid of={offered} scroll={props.scroll} />
    </section>
  );
}

/**
 * The status paragraph stays in the document and is only hidden from sight, so that screen readers
 * notice when its text changes. One typed letter is an intent but not yet a search: this part
 * shows, the status asks for more typing, and the wall is left out. During a new search the
 * pictures already there are dimmed, not removed.
 */
function Results(props: { scroll: ListScroll }) {
  const search = useSearchPage();
  const { pager } = search;
  return (
    <section
      aria-label="Search results"
      aria-busy={search.searching()}
      data-refreshing={(search.searching() && pager.results().items.length > 0) || undefined}
      class="transition-opacity data-refreshing:opacity-60"
    >
      <p
        ref={props.scroll.head}
        role="status"
        classList={{ "sr-only": !search.statusVisible() }}
        class="px-4 pt-24 pb-4 text-center text-muted-foreground text-sm"
      >
        {search.status()}
      </p>
      <Show when={search.canSearch()}>
        <SearchResultsGrid of={pager} scroll={props.scroll} />
      </Show>
    </section>
  );
}

/**
 * The link's address and the test for the current page both come from the same routes, so they
 * can't drift apart when the route changes.
 */
export const searchPageView: OrvelView = {
  component: SearchPage,
  path: (routes) => routes.search(),
  shows: (path, routes) => routes.match.search.test(path),
  carry: "search",
};

/** In the phone's bar, where the field of the top bar has no room. */
export function SearchPageLink(props: { class: string }) {
  return (
    <ViewLink view={searchPageView} label="Search" class={props.class}>
      <Icon name="search" class="size-6 p-0" />
    </ViewLink>
  );
}
