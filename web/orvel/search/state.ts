import { normalizeSearchQuery } from "@contracts/orvel";
import { colorVariantsForName } from "@contracts/orvel-colors";
import { createComputed, createEffect, createMemo, createSignal, on, untrack } from "solid-js";
import type { MediaItem } from "../client";
import { sharedInOrvel } from "../root/context";
import { type AddressedSearch, NO_SEARCH, readSearch, writeSearch } from "./address";
import { NO_FILTERS, type SearchFilters, searchFilterOptions } from "./filters";
import { createSearchPager, isActiveSearch } from "./pager";
import { mergePeople, rankSearchPeople, type SearchPerson } from "./people";
import { recentColors, recentMedia, recentSearches } from "./recents";
import { createSearchSuggestions } from "./suggestions";

const SHORTEST_QUERY = 2;
/** People to look at for whoever doesn't know what to search for, by their names. */
const RECOMMENDED = ["halfmoon"];

/**
 * Searching from the top bar. The address alone says what is searched for: field and results follow it, whichever way
 * it has changed.
 */
export const useSearch = sharedInOrvel((root) => {
  const { client, place, routes, collection, viewer } = root;
  const viewerId = () => viewer().id;
  const [ownerNames, setOwnerNames] = createSignal<Readonly<Record<string, string>>>({});

  const asked = createMemo<AddressedSearch>(
    () => {
      const url = place.url();
      const isHere =
        routes.match.mediaPrefix.test(url.pathname) || url.pathname.replace(/\/+$/, "") === routes.home();
      // Below a picture may lie the search page, which has a search of its own.
      if (!isHere || url.searchParams.has("search")) return NO_SEARCH;
      const search = readSearch(url);
      const { owner } = search.filters;
      const label = owner && ownerNames()[owner.id];
      return label ? { ...search, filters: { ...search.filters, owner: { ...owner, label } } } : search;
    },
    NO_SEARCH,
    { equals: (a, b) => JSON.stringify(a) === JSON.stringify(b) },
  );
  const pager = createSearchPager(client, viewerId);
  createComputed(() => pager.setSearch(asked()));
  const searchActive = () => isActiveSearch(asked());

  const items = createMemo(() => (searchActive() ? pager.results().items : collection.items()));
  const suggestions = createSearchSuggestions(client, items);
  // Words that were typed and not searched for don't outlive the place they were typed at.
  createComputed(on(place.url, () => suggestions.commit(untrack(asked).text)));
  // An address knows people by their ids only.
  createEffect(() => {
    const { owner } = asked().filters;
    const name = owner && pager.results().items.find(({ ownerId }) => ownerId === owner.id)?.ownerDisplayName;
    if (name && !untrack(ownerNames)[owner.id]) setOwnerNames((names) => ({ ...names, [owner.id]: name }));
  });

  const [recommended, setRecommended] = createSignal<readonly SearchPerson[]>([]);
  createEffect(() => {
    if (!suggestions.open() || untrack(recommended).length > 0) return;
    const found = RECOMMENDED.map(async (name) => {
      const { id, username, displayName, avatarUrl } = (await client.profile(name)).profile;
      return { id, username, displayName, avatarUrl, rank: 0, meta: "Recommended" };
    });
    // Whoever isn't there isn't offered, and looked for again the next time.
    void Promise.allSettled(found).then((all) =>
      setRecommended(all.flatMap((one) => (one.status === "fulfilled" ? one.value : []))),
    );
  });

  /** Tells that a list of recents has changed. */
  const [version, raise] = createSignal(0);
  const changed = () => void raise((before) => before + 1);
  createEffect(
    on(place.mediaId, (id) => {
      const item = id && (collection.get(id) ?? pager.item(id));
      if (!item) return;
      recentMedia.remember(untrack(viewerId), item);
      changed();
    }),
  );
  /** Pictures that couldn't be loaded for a small place, though lists hold them. */
  const [broken, setBroken] = createSignal<ReadonlySet<string>>(new Set());
  const seen = createMemo(() => {
    version();
    return recentMedia.list(viewerId());
  });

  function runSearch(text: string, color: string | null, filters: SearchFilters = asked().filters): void {
    untrack(() => {
      const query = normalizeSearchQuery(text);
      if (color) recentColors.remember(viewerId(), color);
      if (query.length >= SHORTEST_QUERY) recentSearches.remember(viewerId(), query);
      changed();
      if (filters.owner) {
        const { id, label } = filters.owner;
        setOwnerNames((names) => ({ ...names, [id]: label }));
      }
      const url = new URL(routes.home(), place.url());
      writeSearch(url, { text, color, filters });
      if (!url.search) return root.openView(null);
      suggestions.commit(url.searchParams.get("q") ?? "");
      if (url.href === place.url().href) void pager.load();
      else place.navigateOrvel(url.pathname + url.search, {}, { carry: false });
    });
  }

  return {
    asked,
    searchActive,
    pager,
    suggestions,
    options: createMemo(() => searchFilterOptions(pager.results().items, asked().filters)),
    runSearch,
    clear: () => runSearch("", null, NO_FILTERS),
    dropColor: () => runSearch(asked().text, null),
    setFilters: (filters: SearchFilters) => runSearch(asked().text, asked().color, filters),
    recents: {
      searches: createMemo(() => {
        version();
        return recentSearches.list(viewerId());
      }),
      remember(text: string): void {
        recentSearches.remember(viewerId(), normalizeSearchQuery(text));
        changed();
      },
      /** Without a text, all of them. */
      forget(text?: string): void {
        recentSearches.forget(viewerId(), text);
        changed();
      },
      /** Those who fit what is typed, or whom the person may like to look at. */
      people(query: string) {
        const told = query.length >= SHORTEST_QUERY ? suggestions.people() : [];
        const recentIds = seen().map(({ id }) => id);
        return mergePeople(
          viewerId(),
          told,
          rankSearchPeople([...seen(), ...items()], recentIds, query, viewerId()),
          query.length < SHORTEST_QUERY ? recommended() : [],
        );
      },
      media(): { label: "Recent" | "Feed"; items: readonly MediaItem[] } {
        const isThere = ({ id }: MediaItem) => !collection.isDeleted(id) && !broken().has(id);
        const recent = seen().filter(isThere);
        const all = new Map(
          [...recent, ...collection.items().filter(isThere)].map((item) => [item.id, item]),
        );
        return { label: recent.length > 0 ? "Recent" : "Feed", items: [...all.values()].slice(0, 16) };
      },
      drop(item: MediaItem): void {
        setBroken((before) => new Set([...before, item.id]));
        recentMedia.forget(viewerId(), item);
        changed();
      },
      colors(query: string): readonly string[] {
        version();
        return query ? colorVariantsForName(query).map(({ hex }) => hex) : recentColors.list(viewerId());
      },
    },
  };
});
export type OrvelSearch = ReturnType<typeof useSearch>;
