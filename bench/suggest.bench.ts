/*
 * Compares the search suggestions with a plain filter over word lists. `time` runs either function
 * over all beginnings of the searches, first without and then with the clock, and both functions
 * get their pictures from the same 60 made-up items.
 */
import { COLOR_NAMES } from "@contracts/orvel-colors";
import { SEARCH_KEYWORDS } from "@contracts/orvel-keywords";
import type { SearchSuggestion } from "@contracts/orvel-search";
import { SEARCH_SYNONYMS } from "@contracts/orvel-words";
import type { MediaItem } from "@orvel/client";
import { mergeSuggestionLists, resultSuggestions } from "@orvel/search/suggest";
import type { Comparison } from "./comparison";

/** Typed letter by letter, two of them with a wrong one. */
const SEARCHES = [
  "misty mountains",
  "skincare packaging",
  "portreit",
  "geometrik pattern",
  "retro camera",
  "night",
];
/**
 * "night" becomes "n", "ni", "nig", "nigh" and "night", as a person would type it.
 */
const TYPED = SEARCHES.flatMap((text) => [...text].map((_, at) => text.slice(0, at + 1)));
/**
 * The first rounds aren't timed; they let the engine warm up on the code.
 */
const [FIRST_ROUNDS, ROUNDS] = [10, 10];

const words = SEARCH_SYNONYMS.flat();
/**
 * The 60 items share 12 people and 7 sites, so their suggestions contain duplicates. Neighbors
 * also share a tag: item 0 takes words 0 to 7, item 1 words 7 to 14.
 */
const items = Array.from({ length: 60 }, (_, at) => ({
  id: String(at),
  creator: `Person ${at % 12}`,
  ownerId: String(at % 12),
  ownerUsername: `person${at % 12}`,
  ownerDisplayName: `Person ${at % 12}`,
  sourceUrl: `https://site${at % 7}.example/picture`,
  tags: words.slice(at * 7, at * 7 + 8),
  viewCount: at,
})) as MediaItem[];

function time(suggest: (text: string) => SearchSuggestion[]): number {
  let found = 0;
  for (let round = 0; round < FIRST_ROUNDS; round++) for (const text of TYPED) found += suggest(text).length;
  const from = performance.now();
  for (let round = 0; round < ROUNDS; round++) for (const text of TYPED) found += suggest(text).length;
  // The sum keeps the results in use, and a zero would mean that the time was taken of lists that
  // are all empty.
  if (found === 0) throw new Error("Nothing was suggested.");
  return performance.now() - from;
}

/** The same lists, of which whatever contains the typed text is merged as it stands. */
function peer(text: string): SearchSuggestion[] {
  // Only the labels are lowercased, so `text` has to be in lower case already, as all of `TYPED`
  // is. Each list gives one fixed rank to all its labels.
  const listOf = (labels: readonly string[], rank: number) =>
    labels
      .filter((label) => label.toLowerCase().includes(text))
      .map((label): SearchSuggestion => ({ kind: "keyword", label, value: label, rank }));
  return mergeSuggestionLists(
    listOf(
      SEARCH_KEYWORDS.flatMap(({ label, related }) => [label, ...related]),
      92,
    ),
    listOf(words, 74),
    listOf(COLOR_NAMES, 72),
    ...items.map(({ creator, ownerDisplayName, sourceUrl, tags }) =>
      listOf([creator!, ownerDisplayName!, new URL(sourceUrl!).hostname, ...tags!.slice(0, 3)], 60),
    ),
  );
}

/** What the search field suggests for each typed letter, with 60 pictures on screen. */
export default {
  peerName: "merging the same lists without correcting or ranking",
  atMost: 3,
  where: "page",
  ours: () => time((text) => resultSuggestions(text, items)),
  peer: () => time(peer),
} satisfies Comparison;
