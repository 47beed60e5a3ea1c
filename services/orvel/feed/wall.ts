import * as contract from "@contracts/orvel-feed";
import { refuse, route } from "../../server";
import { describeMediaFor, MEDIA, MEDIA_COLUMNS, type MediaRow } from "../media/record";

/**
 * Everything in an order that the seed alone decides. A cursor names the last picture's place in it and the moment of
 * the first page: what comes later changes no page that somebody has seen.
 */
export const readWall = route(contract.readWall, async ({ db, person, query }) => {
  const seed = query.seed ?? Math.floor(Math.random() * 1e9) / 1e9;
  const [, time, place] = /^(\d{13})_([\da-f]{32})$/.exec(query.cursor ?? "") ?? [];
  if (query.cursor && !place) refuse(400, "invalid_cursor");
  // By the clock that also dates the pictures.
  const [clock] = time ? [] : await db.query<{ now: Date }>("select now()::timestamptz(3) as now");
  const begun = clock?.now.getTime() ?? Number(time);
  const rows = await db.query<MediaRow & { place: string }>(
    `select ${MEDIA_COLUMNS}, place from (
         select id, md5($1 || ' ' || id) as place from orvel_media where created_at <= $2
       ) as placed join (${MEDIA}) on media.id = placed.id
       where place > $3 order by place limit $4`,
    [String(seed), new Date(begun), place ?? "", query.limit + 1],
  );
  const hasMore = rows.length > query.limit;
  const items = rows.slice(0, query.limit);
  return {
    items: await describeMediaFor(db, person.id, items),
    seed,
    hasMore,
    nextCursor: hasMore ? `${begun}_${items.at(-1)!.place}` : null,
  };
});
