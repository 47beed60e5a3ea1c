import type { Queries } from "../../db";

/** How much one word of a picture tells about somebody who has done this with it. */
const DEEDS = `
  select media_id, 2 as weight, saved_at as at from orvel_saves where saver_id = $1
  union all select media_id, 2, liked_at from orvel_likes where person_id = $1
  union all select id, 1, created_at from orvel_media where owner_id = $1
  union all select media_id, case preference when 'more_like_this' then 4 when 'less_like_this' then -4
    when 'not_interested' then -1 else 0 end, since from orvel_feed_preferences where person_id = $1
  union all select target_id, 0.5, received_at from orvel_feed_events
    where person_id = $1 and (type in ('feed.open', 'feed.share') or type = 'feed.dwell' and visible_ms > 8000)`;
const NEWEST_DEEDS = 500;

/** What somebody likes, or wants no more of, word by word. */
export type Taste = ReadonlyMap<string, number>;

export async function readTaste({ query }: Queries, personId: string): Promise<Taste> {
  const deeds = await query<{ tags: string[]; weight: number }>(
    `select tags, weight::float8 from (${DEEDS}) as deeds join orvel_media media on media.id = media_id
     order by at desc limit ${NEWEST_DEEDS}`,
    [personId],
  );
  const taste = new Map<string, number>();
  for (const { tags, weight } of deeds) {
    for (const tag of tags) taste.set(tag, (taste.get(tag) ?? 0) + weight / tags.length);
  }
  return taste;
}

/** One deed says a little, many say nearly all. */
const ENOUGH = 6;

/** How well pictures go with a taste, from -1 to 1. Words that many of them have say little. */
export function compareTo(taste: Taste, all: readonly { tags: readonly string[] }[]) {
  const counts = new Map<string, number>();
  for (const { tags } of all) for (const tag of tags) counts.set(tag, (counts.get(tag) ?? 0) + 1);
  return (tags: readonly string[]): number => {
    const sum = tags.reduce(
      (sum, tag) => sum + (taste.get(tag) ?? 0) * Math.log(1 + all.length / counts.get(tag)!),
      0,
    );
    return Math.tanh(sum / ENOUGH);
  };
}
