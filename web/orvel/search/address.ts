import { normalizeHexColor, normalizeSearchQuery, ORVEL_LONGEST_QUERY } from "@contracts/orvel";
import type { ViewAddress } from "../root/place";
import type { OrvelRoutes } from "../root/routes";
import { isFiltered, NO_FILTERS, normalizeSearchFilters, type SearchFilters } from "./filters";
import { isActiveSearch, type SearchQuestion } from "./pager";

/** A search as the page's address tells it. */
export interface AddressedSearch extends SearchQuestion {
  /** The person's words, also those that nothing can be found by. */
  text: string;
}

const PARTS = ["q", "color", "type", "source", "owner"] as const;
export const NO_SEARCH: AddressedSearch = { text: "", query: "", color: null, filters: NO_FILTERS };

export function readSearch({ searchParams }: URL): AddressedSearch {
  const [text, color, type, source, owner] = PARTS.map((name) => searchParams.get(name) ?? "") as [
    ...[string, string, string, string, string],
  ];
  const question = { query: normalizeSearchQuery(text), color: normalizeHexColor(color) };
  const filters = isActiveSearch(question)
    ? normalizeSearchFilters({ type, source, owner: { id: owner } })
    : NO_FILTERS;
  return { text: text.trim().slice(0, ORVEL_LONGEST_QUERY), ...question, filters };
}

/** Notes a search in an address, in the form in which searches are compared. */
export function writeSearch(
  url: URL,
  { text, color, filters }: { text: string; color: string | null; filters: SearchFilters },
): void {
  const query = normalizeSearchQuery(text);
  const isActive = isActiveSearch({ query, color });
  const told = isActive && isFiltered(filters) ? filters : NO_FILTERS;
  const values = [
    query || text.replace(/\s+/g, " ").trim(),
    color?.slice(1),
    told.type !== "all" && told.type,
    told.source,
    told.owner?.id,
  ];
  for (const [at, name] of PARTS.entries()) {
    const value = values[at];
    if (value) url.searchParams.set(name, value);
    else url.searchParams.delete(name);
  }
}

const isHome = (path: string, routes: OrvelRoutes) => path.replace(/\/+$/, "") === routes.home();

/** The results stand in the wall's place and at its address, which tells besides what was searched for. */
export const resultsAddress: ViewAddress = {
  path: (routes) => routes.home(),
  shows: (path, routes, query) => isHome(path, routes) && !!(query.get("q")?.trim() || query.get("color")),
  carry: null,
};
