/*
 * Turns loose filter input into a strict form that can be compared, and works out which filters
 * the loaded items can offer. Hosts and ids that normalizeSearchFilters has lower-cased are what
 * searchKey puts into its key and what searchFilterOptions looks for among the hosts and owners of
 * items. Nothing is kept between calls; results come from the arguments and the build's list of
 * image stores.
 */
import { IMAGE_STORES } from "@ground/settings/build";
import type { MediaItem, SearchRequest } from "../client";
import { hostOf } from "./suggest";

export interface SearchFilters {
  type: "all" | "image" | "video";
  /** The site that pictures come from. */
  source: string | null;
  owner: { id: string; label: string } | null;
}
export const NO_FILTERS: SearchFilters = { type: "all", source: null, owner: null };

const LONGEST = 120;
/**
 * The lookahead caps the whole name at 120 characters. At least one dot is needed, so "localhost"
 * fails, as does a name with a port or path. There is no i flag, so the text must be lower-cased
 * first.
 */
const HOST = /^(?=.{1,120}$)[a-z\d](?:[a-z\d-]*[a-z\d])?(?:\.[a-z\d](?:[a-z\d-]*[a-z\d])?)+$/;
const ACCOUNT = /^[\da-f]{8}-[\da-f]{4}-[1-8][\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/;

interface RawFilters {
  type?: string | null | undefined;
  source?: string | null | undefined;
  owner?: { id: string; label?: string } | null | undefined;
}

/** Filters from an address or a control, without what can't be one. */
export function normalizeSearchFilters({ type, source, owner }: RawFilters): SearchFilters {
  const host =
    source
      ?.trim()
      .toLowerCase()
      .replace(/^www\./, "") ?? "";
  const id = owner?.id.trim().toLowerCase() ?? "";
  // Runs of white space shrink to one space before the cut, so they don't use up the 120
  // characters. An empty label gives way to "One person" below.
  const label = owner?.label?.replace(/\s+/g, " ").trim().slice(0, LONGEST);
  const filters: SearchFilters = {
    type: type === "image" || type === "video" ? type : "all",
    source: HOST.test(host) ? host : null,
    owner: ACCOUNT.test(id) ? { id, label: label || "One person" } : null,
  };
  // Without a filter the result is the shared NO_FILTERS object itself, so it must not be changed
  // in place.
  return isFiltered(filters) ? filters : NO_FILTERS;
}

export const isFiltered = ({ type, source, owner }: SearchFilters): boolean =>
  type !== "all" || !!source || !!owner;

/** The same for equal searches; how a person is called makes none another. */
export const searchKey = ({ query, color, filters }: SearchRequest): string =>
  JSON.stringify([query, color, filters.type, filters.source ?? null, filters.owner?.id ?? null]);

/** Whether a site only keeps pictures for others, and says nothing of where they come from. */
export const isBlockedSourceHost = (host: string) =>
  IMAGE_STORES.some((store) => host === store || host.endsWith(`.${store}`));

export interface SearchFilterOptions {
  sources: { host: string; count: number }[];
  people: { id: string; label: string; avatarUrl: string | null; count: number }[];
}
const MOST_OPTIONS = 8;

/** By what the pictures on screen can be narrowed down. What is chosen already can always be taken back. */
export function searchFilterOptions(
  items: readonly MediaItem[],
  filters: SearchFilters,
): SearchFilterOptions {
  const sources = new Map<string, SearchFilterOptions["sources"][number]>();
  const people = new Map<string, SearchFilterOptions["people"][number]>();
  for (const item of items) {
    const host = hostOf(item.sourceUrl).toLowerCase();
    // A name without a dot couldn't pass HOST as a filter either.
    if (host.includes(".") && !isBlockedSourceHost(host)) {
      sources.set(host, { host, count: (sources.get(host)?.count ?? 0) + 1 });
    }
    const id = item.ownerId?.trim().toLowerCase();
    const handle = item.ownerUsername?.trim().replace(/^@+/, "");
    const label = item.ownerDisplayName?.trim() || (handle ? `@${handle}` : "");
    // The item's source has been counted by now, so only the list of people passes it over.
    if (!id || !label) continue;
    const before = people.get(id);
    // The first label and the first avatar found for a person stay; later items only fill a
    // missing avatar and raise the count.
    people.set(id, {
      id,
      label: before?.label ?? label,
      avatarUrl: before?.avatarUrl ?? item.ownerAvatarUrl ?? null,
      count: (before?.count ?? 0) + 1,
    });
  }
  // Equal counts are ordered by name, so that the order of the items doesn't decide.
  const best = <Option extends { count: number }>(
    options: Map<string, Option>,
    nameOf: (one: Option) => string,
  ) =>
    [...options.values()]
      .sort((a, b) => b.count - a.count || nameOf(a).localeCompare(nameOf(b)))
      .slice(0, MOST_OPTIONS);
  const found = { sources: best(sources, ({ host }) => host), people: best(people, ({ label }) => label) };
  const { source, owner } = filters;
  // This runs after the cut to eight, so a chosen host that fell off comes back on top and the
  // list can hold nine.
  if (source && !found.sources.some(({ host }) => host === source)) {
    found.sources.unshift({ host: source, count: 0 });
  }
  if (owner && !found.people.some(({ id }) => id === owner.id)) {
    found.people.unshift({ ...owner, avatarUrl: null, count: 0 });
  }
  return found;
}
