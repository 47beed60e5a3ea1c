/*
 * Completes a search while it is typed, with people, sites and tags from the kept vocabulary, and
 * with pairs that are queried anew each time. Every suggestion gets a rank, and one sort mixes the
 * kinds: a mended search (998), tags (above 121, up to 123), people (120), sites (110), then pairs
 * (from 100 down). The limit cuts after that sort, so low ranks go first.
 */
import { normalizeSearchQuery } from "@contracts/orvel";
import type { SearchSuggestion } from "@contracts/orvel-search";
import type { Database } from "../../db";
import { ON_WALL } from "../media/audience";
import { mendQuery, readVocabulary } from "./vocabulary";

const MOST_PEOPLE = 3;
const MOST_SITES = 2;
const MOST_PAIRS = 3;

const titleOf = (text: string) => text.replace(/(^| )[a-z]/g, (start) => start.toUpperCase());

/** What is seen besides on the pictures of a search. */
async function pairs(db: Database, query: string): Promise<string[]> {
  // All words must match: “blue sky” is asked as “blue & sky”, which needs a normalised query
  // without stray signs.
  const tags = await db.query<{ tag: string }>(
    `select tag from ${ON_WALL}, unnest(tags) as tag where words @@ to_tsquery('orvel', $1)
     group by tag having count(*) > 1 order by count(*) desc, tag limit 12`,
    [query.replaceAll(" ", " & ")],
  );
  return tags
    .map(({ tag }) => normalizeSearchQuery(tag))
    .filter((tag) => tag && !query.includes(tag) && !tag.includes(query))
    .slice(0, MOST_PAIRS)
    .map((tag) => `${query} ${tag}`);
}

/** What begins as the person types, out of all that pictures on the wall are found by. */
export async function suggest(db: Database, query: string, limit: number): Promise<SearchSuggestion[]> {
  const vocabulary = await readVocabulary(db);
  // Matches at the start of any word: “ch” finds “blue chair” but not “beach”.
  const begins = (text: string) => text.startsWith(query) || text.includes(` ${query}`);
  const best = (counts: Iterable<[string, number]>, most: number) =>
    [...counts]
      .filter(([text]) => text !== query && begins(text))
      .sort((a, b) => b[1] - a[1])
      .slice(0, most);
  // Whoever is left has a name that matched, so the first name used below exists.
  const people = vocabulary.owners.filter(({ names }) => names.some(begins)).slice(0, MOST_PEOPLE);
  const mended = mendQuery(query, vocabulary);
  const found: (SearchSuggestion & { rank: number })[] = [
    ...people.map((person) => ({
      kind: "uploader" as const,
      value: person.names[0]!,
      label: person.displayName,
      secondaryLabel: person.username && `@${person.username}`,
      profileId: person.id,
      avatarUrl: person.avatarUrl,
      rank: 120,
    })),
    ...best(vocabulary.hosts, MOST_SITES).map(([host]) => ({
      kind: "source" as const,
      value: normalizeSearchQuery(host),
      label: host,
      rank: 110,
    })),
    ...best(vocabulary.tags, limit).map(([tag, count]) => ({
      kind: "tag" as const,
      value: tag,
      label: titleOf(tag),
      rank: 121 + Math.min(20, count) / 10,
    })),
    ...(await pairs(db, query)).map((pair, at) => ({
      kind: "keyword" as const,
      value: pair,
      label: titleOf(pair),
      rank: 100 - at,
    })),
  ];
  if (mended) found.push({ kind: "correction", value: mended, label: titleOf(mended), rank: 998 });
  return found.sort((a, b) => b.rank - a.rank).slice(0, limit);
}
