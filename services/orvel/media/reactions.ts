/*
 * Records likes and tells who has liked or saved a picture. Each route first lets `findMedia`
 * refuse pictures that the person may not know of, then works with the id from its row. A like
 * that really changes something also adds or withdraws a notice to the owner. Savers are listed
 * only as far as the asker may see the boards concerned.
 */
import * as contract from "@contracts/orvel-media";
import type { Queries } from "../../db";
import { readNewest, route } from "../../server";
import { describeMember, PEOPLE, PERSON_COLUMNS, type PersonRow } from "../people";
import { tellOwners, untellOwners } from "./notices";
import { findMedia } from "./record";

const SHOWN_SAVERS = 36;

const countLikes = async ({ query }: Queries, id: string): Promise<number> => {
  const [row] = await query<{ count: number }>("select count(*) from orvel_likes where media_id = $1", [id]);
  // A count without grouping gives one row even where there are no likes.
  return row!.count;
};

const react = route(contract.reactToMedia, async ({ db, person, body }) => {
  const { id } = await findMedia(db, person.id, body.targetId);
  const isLiked = body.action === "like";
  // `returning` yields a row only if one was added or deleted, so repeating a like or a removal
  // leaves `changed` empty.
  const changed = await db.query(
    isLiked
      ? "insert into orvel_likes (media_id, person_id) values ($1, $2) on conflict do nothing returning media_id"
      : "delete from orvel_likes where media_id = $1 and person_id = $2 returning media_id",
    [id, person.id],
  );
  // Without this condition, repeated requests would reach the notices although nothing has
  // changed.
  if (changed.length > 0) await (isLiked ? tellOwners : untellOwners)(db, person.id, "like", [id]);
  return {
    reactionCount: await countLikes(db, id),
    viewerReacted: isLiked,
    didMutate: changed.length > 0,
  };
});

const listLikers = route(contract.listLikers, async ({ db, person, query }) => {
  const { id } = await findMedia(db, person.id, query.targetId);
  const likers = await db.query<PersonRow>(
    `select ${PERSON_COLUMNS} from orvel_likes join (${PEOPLE}) on people.id = person_id
       where media_id = $1 order by liked_at desc, person_id limit $2`,
    [id, query.limit],
  );
  // The total ignores the limit, so it can be larger than the list.
  return { likers: likers.map(describeMember), total: await countLikes(db, id) };
});

/** Who has it on a board that whoever asks may see, with the first time. */
const SAVERS = `select saver_id, min(saved_at) as listed_at from orvel_saves join orvel_boards board on board.id = board_id
  where media_id = $2 and saver_id is not null and (visibility = 'public' or owner_id = $1 or exists (
    select from orvel_board_members member where member.board_id = board.id and person_id = $1))
  group by saver_id`;

const listSavers = route(contract.listSavers, async ({ db, person, path, query }) => {
  const { id } = await findMedia(db, person.id, path.id);
  // `SAVERS` takes its values by position: $1 is who asks and $2 the picture, so `values` must
  // keep this order.
  const { rows, nextCursor } = await readNewest<PersonRow>(
    db,
    {
      list: `select ${PERSON_COLUMNS}, listed_at from (${SAVERS}) as savers join (${PEOPLE}) on people.id = saver_id`,
      values: [person.id, id],
      id: "person_id",
    },
    query.cursor,
    SHOWN_SAVERS,
  );
  return { users: rows.map(describeMember), nextCursor };
});

export const reactionRoutes = [react, listLikers, listSavers];
