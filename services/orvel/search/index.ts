/*
 * Answers searches for pictures page by page, offers suggestions, and joins these routes with the
 * likeness routes and the table script in one area. The server keeps nothing between pages: the
 * cursor carries the start time, the last picture's score and id, and any mended words, and the
 * next request repeats the search from there.
 */
import * as contract from "@contracts/orvel-search";
import { type Area, refuse, route } from "../../server";
import { describeMediaFor } from "../media/record";
import { searchMedia } from "./find";
import { similarRoutes } from "./similar-routes";
import { suggest } from "./suggest";
import tables from "./words.sql?raw";

const SHORTEST_QUERY = 2;

/** When the search began, the last picture's place, and what was searched for in place of the person's words. */
const CURSOR = /^(\d{13})_(\d{1,10})_([\da-f-]{36})(?:_([a-z\d-]+))?$/;

const search = route(contract.searchOrvel, async ({ db, person, query }) => {
  const { q, color = null, limit } = query;
  const told = { query: q, color };
  if (q.length < SHORTEST_QUERY && !color) return { ...told, items: [], hasMore: false, nextCursor: null };
  const [, time, score, id, words] = CURSOR.exec(query.cursor ?? "") ?? [];
  const mended = words?.replaceAll("-", " ");
  // Without a cursor, and with one that doesn't match, the parts are all undefined; only the
  // second is an error.
  if (query.cursor && !id) refuse(400, "invalid_cursor");
  // The first page takes the database's clock, and later pages reuse that time from the cursor.
  const begun = time
    ? new Date(Number(time))
    : (await db.query<{ now: Date }>("select now() as now"))[0]!.now;
  const { rows, corrected } = await searchMedia(
    db,
    {
      query: mended ?? q,
      color,
      type: query.type ?? null,
      source: query.source ?? null,
      owner: query.owner ?? null,
    },
    { begun, after: id ? { id, score: Number(score) } : null, limit: limit + 1 },
  );
  // One row more than asked for was fetched: with a limit of 20, a 21st row isn't shown but sets
  // hasMore.
  const items = rows.slice(0, limit);
  const last = items.at(-1);
  const hasMore = rows.length > limit;
  const correctedQuery = mended ?? corrected;
  const place = [
    begun.getTime(),
    last?.score,
    last?.id,
    ...(correctedQuery ? [correctedQuery.replaceAll(" ", "-")] : []),
  ];
  return {
    ...told,
    items: await describeMediaFor(db, person.id, items),
    hasMore,
    nextCursor: hasMore ? place.join("_") : null,
    ...(correctedQuery && { correction: { correctedQuery, originalQuery: q } }),
  };
});

const suggestSearches = route(contract.suggestSearches, async ({ db, query }) => {
  const isLong = query.q.length >= SHORTEST_QUERY;
  return { query: query.q, suggestions: isLong ? await suggest(db, query.q, query.limit) : [] };
});

export const searchArea: Area = {
  name: "orvel-search",
  routes: [search, suggestSearches, ...similarRoutes],
  migrations: [tables],
};
