import { normalizeSearchQuery } from "@contracts/orvel";
import { COLOR_NAMES } from "@contracts/orvel-colors";
import { SEARCH_KEYWORDS } from "@contracts/orvel-keywords";
import type { SearchSuggestion } from "@contracts/orvel-search";
import { correctSearchQuery, matchesVariants, SEARCH_VOCABULARY, variantsOf } from "@contracts/orvel-words";
import type { MediaItem } from "../client";

const SHORTEST_QUERY = 2;
const MOST_TERMS = 12;
const MOST_VARIANTS = 8;
const MOST_PRIMARY = 10;
/** Of the pictures on screen, and of the tags of each. */
const READ_ITEMS = 60;
const READ_TAGS = 3;

const collapse = (text: string | null | undefined) => text?.replace(/\s+/g, " ").trim() ?? "";

/** A normalised search as lists show it. */
export function searchLabel(text: string): string {
  if (text === "ui" || text === "ux") return text.toUpperCase();
  return text.replace(/\bhighend\b/g, "high end").replace(/(^| )[a-z]/g, (start) => start.toUpperCase());
}

const { compare } = new Intl.Collator();
const byRank = (a: SearchSuggestion, b: SearchSuggestion) =>
  (b.rank ?? 0) - (a.rank ?? 0) || compare(a.label, b.label);

/** What a text gains when it fits the search so well; nothing when it doesn't fit. */
interface Gains {
  same: number;
  begins: number;
  hasWord: number;
  alike: number;
}
const OF_TABLES: Gains = { same: 40, begins: 34, hasWord: 28, alike: 20 };
const OF_MEDIA: Gains = { same: 32, begins: 24, hasWord: 16, alike: 16 };

/** Ranks texts by how they fit one search. All is normalised. */
function rankBy(query: string, { same, begins, hasWord, alike }: Gains) {
  const variants = query.split(" ").map(variantsOf);
  return (text: string, base: number): number => {
    if (text === query) return base + same;
    if (text.startsWith(query)) return base + begins;
    if (` ${text}`.includes(` ${query}`)) return base + hasWord;
    return matchesVariants(text, query, variants) ? base + alike : 0;
  };
}

/** Sites that many pictures come from, with the first part of other addresses of theirs. */
const SOURCES = [
  ["Pinterest", "pin", "pinimg"],
  ["Instagram", "cdninstagram"],
  ["Behance"],
  ["Dribbble"],
  ["Savee"],
  ["Cosmos"],
  ["X", "twitter", "twimg"],
].map((names) => ({
  label: names[0]!,
  value: normalizeSearchQuery(names[0]!),
  text: normalizeSearchQuery(names.join(" ")),
}));
const KEYWORD_TEXTS = SEARCH_KEYWORDS.map(({ label, related }) => ({
  label,
  value: normalizeSearchQuery(label),
  related: related.map((term) => ({ term, value: normalizeSearchQuery(term) })),
  text: normalizeSearchQuery([label, ...related].join(" ")),
}));
const COLOR_TEXTS = [...new Set(COLOR_NAMES.map(normalizeSearchQuery))];

/** What the person may mean, from the words that this page knows by itself. */
export function suggestSearchTerms(text: string, limit = 8): SearchSuggestion[] {
  const query = normalizeSearchQuery(text);
  if (query.length < SHORTEST_QUERY) return [];
  const found = new Map<string, SearchSuggestion>();
  const add = (
    kind: "correction" | "keyword" | "source",
    value: string,
    label: string,
    rank: number,
    matched: string,
  ) => {
    const key = `${kind}:${value}`;
    if (value && value !== matched && label.trim() && rank > (found.get(key)?.rank ?? -Infinity)) {
      found.set(key, { kind, label, rank, value });
    }
  };
  const asked = correctSearchQuery(query)?.correctedQuery ?? query;
  if (asked !== query) add("correction", asked, searchLabel(asked), 998, query);
  const rank = rankBy(asked, OF_TABLES);
  for (const { label, value, text } of SOURCES) {
    const score = rank(text, 104);
    if (score > 0) add("source", value, label, score, asked);
  }
  for (const keyword of KEYWORD_TEXTS) {
    const score = rank(keyword.text, 92);
    if (score === 0) continue;
    add("keyword", keyword.value, keyword.label, score, asked);
    for (const [at, { term, value }] of keyword.related.entries()) {
      add("keyword", value, searchLabel(term), Math.max(1, score - 10 - 3 * at), asked);
    }
  }
  for (const variants of asked.split(" ").map(variantsOf)) {
    const score = rank(variants.join(" "), 74);
    if (score === 0) continue;
    for (const [at, variant] of variants.slice(0, MOST_VARIANTS).entries()) {
      // Another form of the same word is no idea.
      if (!SEARCH_VOCABULARY.has(variant)) continue;
      add("keyword", normalizeSearchQuery(variant), searchLabel(variant), Math.max(1, score - 2 * at), asked);
    }
  }
  for (const name of COLOR_TEXTS) {
    const score = rank(name, 72);
    if (score > 0) add("keyword", name, searchLabel(name), score, asked);
  }
  const most = Number.isFinite(limit) ? Math.min(MOST_TERMS, Math.max(1, Math.floor(limit))) : 8;
  return [...found.values()].sort(byRank).slice(0, most);
}

/** Adds a suggestion to a list in which each stands once, with the higher rank and all that is known of a person. */
export function mergeSuggestion(found: Map<string, SearchSuggestion>, suggestion: SearchSuggestion): void {
  const kind = suggestion.kind === "tag" ? "keyword" : suggestion.kind;
  const label = collapse(suggestion.label);
  const value = normalizeSearchQuery(suggestion.value) || normalizeSearchQuery(label);
  if (!label || !value) return;
  const rank = Number.isFinite(suggestion.rank) ? suggestion.rank! : 0;
  const one: SearchSuggestion = { kind, label, rank, value };
  let key = `${kind}:${value}`;
  if (kind === "uploader") {
    const handle = collapse(suggestion.secondaryLabel).replace(/^@+/, "");
    const avatarUrl = suggestion.avatarUrl?.trim();
    const { profileId } = suggestion;
    if (profileId) one.profileId = profileId;
    if (handle) one.secondaryLabel = `@${handle}`;
    if (avatarUrl) one.avatarUrl = avatarUrl;
    if (profileId || handle) key = `uploader:${profileId || normalizeSearchQuery(handle)}`;
  }
  const before = found.get(key);
  // What is known of a person comes from both.
  if (!before) found.set(key, one);
  else if (before.rank! >= rank) found.set(key, { ...one, ...before });
  else found.set(key, { ...before, ...one });
}

/** Several lists as one, the highest rank first. */
export function mergeSuggestionLists(...lists: readonly (readonly SearchSuggestion[])[]): SearchSuggestion[] {
  const found = new Map<string, SearchSuggestion>();
  for (const list of lists) for (const suggestion of list) mergeSuggestion(found, suggestion);
  return [...found.values()].sort(byRank);
}

/** The site that a picture comes from. */
export function hostOf(address: string | null | undefined): string {
  return address && URL.canParse(address) ? new URL(address).hostname.replace(/^www\./, "") : "";
}

/** What a picture may have suggested, and the normalised text that must fit for it. */
type Offer = SearchSuggestion & { rank: number; text: string };
const offers = new WeakMap<MediaItem, readonly Offer[]>();

/** Asked for with each letter that is typed, for pictures that don't change. */
function offersOf(item: MediaItem): readonly Offer[] {
  const known = offers.get(item);
  if (known) return known;
  const list: Offer[] = [];
  const offer = (
    label: string,
    rank: number,
    more: Omit<SearchSuggestion, "label" | "value" | "rank">,
    of = label,
  ) => {
    if (label) list.push({ label, value: label, rank, text: normalizeSearchQuery(of), ...more });
  };
  const liked =
    Math.min(item.savedCount ?? 0, 80) / 20 +
    Math.min(item.likeCount ?? 0, 80) / 28 +
    Math.min(item.viewCount ?? 0, 240) / 80;
  const name = collapse(item.ownerDisplayName);
  const handle = collapse(item.ownerUsername).replace(/^@+/, "");
  if (collapse(item.creator) !== name) {
    offer(collapse(item.creator), 68 + liked, { kind: "source" });
  }
  offer(
    name || (handle && `@${handle}`),
    74 + liked,
    {
      kind: "uploader",
      ...(name && handle && { secondaryLabel: `@${handle}` }),
      profileId: item.ownerId ?? null,
      avatarUrl: item.ownerAvatarUrl ?? null,
    },
    `${name} ${handle}`,
  );
  offer(hostOf(item.sourceUrl) || hostOf(item.originUrl), 62 + liked, { kind: "source" });
  for (const tag of item.tags?.slice(0, READ_TAGS) ?? [])
    offer(collapse(tag), 54 + liked, { kind: "keyword" });
  offers.set(item, list);
  return list;
}

/** What fits out of the pictures that the person sees, besides what this page knows by itself. */
export function resultSuggestions(text: string, items: readonly MediaItem[]): SearchSuggestion[] {
  const query = normalizeSearchQuery(text);
  if (query.length < SHORTEST_QUERY) return [];
  const found = new Map<string, SearchSuggestion>();
  for (const suggestion of suggestSearchTerms(query, 10)) mergeSuggestion(found, suggestion);
  const rankOf = rankBy(query, OF_MEDIA);
  for (const item of items.slice(0, READ_ITEMS)) {
    for (const { text: of, ...offer } of offersOf(item)) {
      const rank = rankOf(of, offer.rank);
      if (rank) mergeSuggestion(found, { ...offer, rank });
    }
  }
  return [...found.values()].sort(byRank);
}

/** What the arrow keys move through: first the person's own words. */
export function primarySuggestions(text: string, options: readonly SearchSuggestion[]): SearchSuggestion[] {
  const value = normalizeSearchQuery(text);
  if (!value) return [];
  const own: SearchSuggestion = {
    kind: "keyword",
    label: collapse(text) || value,
    rank: Number.MAX_SAFE_INTEGER,
    value,
  };
  const found = new Map([[value, own]]);
  for (const option of options) {
    const key = normalizeSearchQuery(option.value);
    if (key && !found.has(key)) found.set(key, option);
  }
  return [...found.values()].slice(0, MOST_PRIMARY);
}
