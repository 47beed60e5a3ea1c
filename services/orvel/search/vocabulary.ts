import { normalizeSearchQuery } from "@contracts/orvel";
import {
  correctSearchQuery,
  damerauLevenshteinDistance,
  isKnownWord,
  SEARCH_VOCABULARY,
  variantsOf,
} from "@contracts/orvel-words";
import type { Database } from "../../db";
import { ON_WALL } from "../media/audience";
import { describeMember, PEOPLE, PERSON_COLUMNS, type PersonRow } from "../people";

const KEPT_MS = 60_000;
/** Older than this it lacks too much: the first search after a pause waits. */
const STALE_MS = 5 * KEPT_MS;

export interface Vocabulary {
  /** What pictures are tagged with, and how many are. */
  tags: ReadonlyMap<string, number>;
  words: ReadonlyMap<string, number>;
  /** Whoever has pictures on the wall, with the names that a search may use. */
  owners: readonly (ReturnType<typeof describeMember> & { names: string[]; count: number })[];
  /** Sites that pictures come from. */
  hosts: ReadonlyMap<string, number>;
  /** How many pictures have each shade. */
  shades: ReadonlyMap<string, number>;
}

/** The part of a picture's source that tells the site. */
export const HOST = "substring(lower(source_url) from '^https?://(?:www\\.)?([^/:?#]+)')";

async function read({ query }: Database): Promise<Vocabulary> {
  const tags = new Map<string, number>();
  const words = new Map<string, number>();
  const count = (counts: Map<string, number>, key: string, more: number) =>
    counts.set(key, (counts.get(key) ?? 0) + more);
  for (const { tag, pictures } of await query<{ tag: string; pictures: number }>(
    `select tag, count(*) as pictures from ${ON_WALL}, unnest(tags) as tag group by tag`,
  )) {
    const plain = normalizeSearchQuery(tag);
    if (!plain) continue;
    count(tags, plain, pictures);
    for (const word of plain.split(" ")) count(words, word, pictures);
  }
  const owners = await query<PersonRow & { pictures: number }>(
    `select ${PERSON_COLUMNS}, pictures from (${PEOPLE})
     join (select owner_id, count(*) as pictures from ${ON_WALL} group by owner_id) as own on owner_id = people.id`,
  );
  const hosts = await query<{ host: string; pictures: number }>(
    `select ${HOST} as host, count(*) as pictures from ${ON_WALL} where source_url is not null group by host`,
  );
  const shades = await query<{ shade: string; pictures: number }>(
    `select shade, count(*) as pictures from ${ON_WALL}, unnest(shades) as shade group by shade`,
  );
  return {
    tags,
    words,
    shades: new Map(shades.map(({ shade, pictures }) => [shade, pictures])),
    owners: owners.map((row) => {
      const person = describeMember(row);
      const names = [person.displayName, person.username ?? ""].map(normalizeSearchQuery).filter(Boolean);
      return { ...person, names, count: row.pictures };
    }),
    hosts: new Map(hosts.flatMap(({ host, pictures }) => (host ? [[host, pictures]] : []))),
  };
}

const known = new WeakMap<Database, { readAt: number; vocabulary: Promise<Vocabulary> }>();
/** What can be searched for. It is read anew once a minute at most; nobody who searches in the midst of others waits. */
export function readVocabulary(db: Database): Promise<Vocabulary> {
  const last = known.get(db);
  const ageMs = last ? Date.now() - last.readAt : Number.POSITIVE_INFINITY;
  if (last && ageMs < KEPT_MS) return last.vocabulary;
  const before = ageMs < STALE_MS ? last : undefined;
  const vocabulary = read(db);
  const entry = { readAt: Date.now(), vocabulary: before?.vocabulary ?? vocabulary };
  known.set(db, entry);
  vocabulary.then(
    () => known.set(db, { ...entry, vocabulary }),
    () => known.delete(db),
  );
  return entry.vocabulary;
}

/** The most alike of these shades, until so many pictures have them. */
export function nearestShades(
  shades: Readonly<Record<string, number>> | null,
  { shades: counts }: Vocabulary,
  most: number,
): { shade: string; fit: number }[] {
  let found = 0;
  return Object.entries(shades ?? {})
    .map(([shade, fit]) => ({ shade, fit }))
    .filter(({ shade }) => counts.has(shade))
    .sort((a, b) => b.fit - a.fit)
    .filter(({ shade }) => {
      const isNeeded = found < most;
      found += counts.get(shade)!;
      return isNeeded;
    });
}

const SHORTEST_MENDED = 5;
/** The word that somebody probably meant, by the letters and then by how often it is used. */
export function mendWord(token: string, { words }: Vocabulary): string | null {
  if (token.length < SHORTEST_MENDED || isKnownWord(token)) return null;
  const known = correctSearchQuery(token);
  if (known) return known.correctedQuery;
  const allowed = token.length >= 8 ? 2 : 1;
  let best: { word: string; rank: number } | null = null;
  for (const word of new Set([...words.keys(), ...SEARCH_VOCABULARY])) {
    if (word.length < SHORTEST_MENDED - 1 || Math.abs(word.length - token.length) > allowed) continue;
    const distance = damerauLevenshteinDistance(token, word);
    if (distance > allowed) continue;
    const rank = 1000 * distance + (word[0] === token[0] ? 0 : 500) - Math.min(400, words.get(word) ?? 0);
    if (!best || rank < best.rank) best = { word, rank };
  }
  return best?.word ?? null;
}

/** The same for a whole search that somebody may still be typing; null when nothing in it looks wrong. */
export function mendQuery(query: string, vocabulary: Vocabulary): string | null {
  const { words } = vocabulary;
  const isKnown = (token: string) =>
    variantsOf(token).some((one) => words.has(one)) ||
    [...words.keys()].some((word) => word.startsWith(token));
  const tokens = query.split(" ");
  const mended = tokens.map((token) => (isKnown(token) ? token : (mendWord(token, vocabulary) ?? token)));
  return mended.some((token, at) => token !== tokens[at]) ? mended.join(" ") : null;
}
