/*
 * Serves a person's feed in pages of up to 24 entries, stored when first asked for so that the
 * same cursor brings the same entries again. A page is found by its snapshot and start, while the
 * walk joins the pages whose entries may not come twice, even across snapshots. A request without
 * a cursor ranks a new feed through makePage; one with a cursor goes to findPage, which reads a
 * stored page or makes the next. The placement ids given out with the entries are what findPlaced
 * turns back into an entry.
 */
import { randomUUID } from "node:crypto";
import * as contract from "@contracts/orvel-feed";
import { z } from "zod";
import type { Database, Queries } from "../../db";
import { route } from "../../server";
import { describeEntries, describeSuggestions } from "./describe";
import { type Entry, rankFeed, type Suggestion } from "./ranking";

const PAGE = 24;
const KEPT = "1 day";
/**
 * Reads "ranked" and "timeline" alike, though cursorOf writes only the first. The start has at
 * most seven digits and no leading zeros.
 */
const CURSOR = /^fy2\|(?:ranked|timeline)\|([\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12})\|(0|[1-9]\d{0,6})$/i;

interface Page {
  snapshot_id: string;
  start: number;
  /**
   * The snapshot id of the walk's first page. Once a refresh sets it to null, the page's entries
   * no longer count as shown and no page can follow it.
   */
  walk_id: string | null;
  entries: Entry[];
  has_more: boolean;
}
/** Where somebody stands in their feed. */
interface Place {
  snapshotId: string;
  start: number;
}

const cursorOf = ({ snapshotId, start }: Place) => `fy2|ranked|${snapshotId}|${start}`;

const readPages = ({ query }: Queries, viewerId: string, snapshotId: string) =>
  query<Page>(
    `select snapshot_id, start, walk_id, entries, has_more from orvel_feed_pages
     where viewer_id = $1 and snapshot_id = $2 and made_at > now() - interval '${KEPT}'`,
    [viewerId, snapshotId],
  );

/** Chooses a page and keeps it. Without a walk it is the first one of a new look through the feed. */
async function makePage(
  db: Database,
  viewerId: string,
  { snapshotId, start }: Place,
  walkId: string | null,
): Promise<{ page: Page; suggestions: Suggestion[] }> {
  // A null walk equals no row in SQL, so a new feed starts with nothing shown.
  const shown = await db.query<{ id: string }>(
    `select entry ->> 'targetId' as id from orvel_feed_pages, jsonb_array_elements(entries) as entry
     where walk_id = $1`,
    [walkId],
  );
  // One entry more than a page tells whether another follows: 25 found are stored as 24 with
  // has_more true.
  const { entries, suggestions } = await rankFeed(db, viewerId, {
    shown: shown.map(({ id }) => id),
    count: PAGE + 1,
  });
  // Whoever asks twice at once gets the same page.
  const [page] = await db.query<Page>(
    `insert into orvel_feed_pages (snapshot_id, start, viewer_id, walk_id, entries, has_more)
     values ($1, $2, $3, $4, $5::text::jsonb, $6)
     on conflict (snapshot_id, start) do update set start = excluded.start
     returning snapshot_id, start, walk_id, entries, has_more`,
    [
      ...[snapshotId, start, viewerId, walkId ?? snapshotId],
      JSON.stringify(entries.slice(0, PAGE)),
      entries.length > PAGE,
    ],
  );
  // The conflict clause updates instead of doing nothing, because only then does the insert return
  // a row that was already there.
  return { page: page!, suggestions: start === 0 ? suggestions : [] };
}

/** The page behind a cursor, as it was or for the first time; null when the feed that it belongs to has gone. */
async function findPage(db: Database, viewerId: string, place: Place, isNewOrder: boolean) {
  const pages = await readPages(db, viewerId, place.snapshotId);
  const known = pages.find(({ start }) => start === place.start);
  // The page that ends where this one starts: 24 entries from 24 on lead to 48.
  const before = pages.find(({ start, entries }) => start + entries.length === place.start);
  if (known && !isNewOrder) {
    const shown = known.entries.map(({ targetId }) => targetId);
    const isFirst = place.start === 0;
    // Suggestions aren't stored, so the first page works them out again; a count of 0 picks no
    // entries.
    return {
      page: known,
      suggestions: isFirst ? (await rankFeed(db, viewerId, { shown, count: 0 })).suggestions : [],
    };
  }
  const walkId = before?.walk_id;
  // A refresh at start 0 ends here too, as no page with more to come lies before it.
  if (!walkId || !before.has_more) return null;
  if (!isNewOrder) return makePage(db, viewerId, place, walkId);
  // What stood there has not been seen, and may come again.
  await db.query("update orvel_feed_pages set walk_id = null where walk_id = $1 and start >= $2", [
    walkId,
    place.start,
  ]);
  // The old snapshot may still hold a page at this start, which the insert would return instead of
  // the new one.
  return makePage(db, viewerId, { ...place, snapshotId: randomUUID() }, walkId);
}

/** The person's entry that an event or a preference is about. */
export async function findPlaced(
  db: Queries,
  viewerId: string,
  { snapshotId, placementId }: { snapshotId: string; placementId: string },
): Promise<Entry | null> {
  const position = Number(placementId.split(".")[1]);
  if (!z.uuid().safeParse(snapshotId).success || !placementId.startsWith(`${snapshotId}.`)) return null;
  const pages = await readPages(db, viewerId, snapshotId);
  // With a page stored from 24 on, position 30 is its entry 6. An index outside a page, or NaN,
  // finds nothing there.
  return pages.flatMap(({ start, entries }) => entries[position - start] ?? [])[0] ?? null;
}

const EXPIRED = { cursorExpired: true } as const;

export const readFeed = route(contract.readFeed, async ({ db, person, query }) => {
  const [, snapshotId, start] = CURSOR.exec(query.cursor ?? "") ?? [];
  if (query.cursor && !snapshotId) return EXPIRED;
  const found = snapshotId
    ? await findPage(db, person.id, { snapshotId, start: Number(start) }, query.refresh === "1")
    : await makePage(db, person.id, { snapshotId: randomUUID(), start: 0 }, null);
  if (!found) return EXPIRED;
  // Taken from the page and not from the cursor, since a refresh changes the snapshot and later
  // placements and cursors must name the new one.
  const { snapshot_id, start: first, entries, has_more } = found.page;
  const items = await describeEntries(db, person.id, entries, (index) => ({
    placementId: `${snapshot_id}.${first + index}`,
    requestId: `${snapshot_id}.${first}`,
    snapshotId: snapshot_id,
    position: first + index,
  }));
  const [follows] = await db.query<{ count: number }>(
    "select count(*) as count from orvel_follows where follower_id = $1",
    [person.id],
  );
  return {
    items,
    hasMore: has_more,
    nextCursor: has_more ? cursorOf({ snapshotId: snapshot_id, start: first + entries.length }) : null,
    followingCount: follows!.count,
    suggestedUsers: await describeSuggestions(db, person.id, found.suggestions),
    meta: { snapshotId: snapshot_id },
  };
});

/**
 * The same age as in readPages, so this deletes only what can't be read any more.
 */
export const removeOldPages = ({ query }: Queries) =>
  query(`delete from orvel_feed_pages where made_at < now() - interval '${KEPT}'`);
