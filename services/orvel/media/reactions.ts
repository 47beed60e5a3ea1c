import * as contract from "@contracts/orvel-media";
import type { Queries } from "../../db";
import { refuse } from "../../server";
import { describeMember, PEOPLE, PERSON_COLUMNS, type PersonRow } from "../people";
import { orvelRoute } from "../session";
import { tellOwners, untellOwners } from "./notices";
import { findMedia } from "./record";

const SHOWN_SAVERS = 36;

const countLikes = async ({ query }: Queries, id: string): Promise<number> => {
  const [row] = await query<{ count: number }>("select count(*) from orvel_likes where media_id = $1", [id]);
  return row!.count;
};

const react = orvelRoute(contract.reactToMedia, async ({ db, person, body }) => {
  const { id } = await findMedia(db, person.id, body.targetId);
  const isLiked = body.action === "like";
  const changed = await db.query(
    isLiked
      ? "insert into orvel_likes (media_id, person_id) values ($1, $2) on conflict do nothing returning media_id"
      : "delete from orvel_likes where media_id = $1 and person_id = $2 returning media_id",
    [id, person.id],
  );
  if (changed.length > 0) await (isLiked ? tellOwners : untellOwners)(db, person.id, "like", [id]);
  return {
    reactionCount: await countLikes(db, id),
    viewerReacted: isLiked,
    didMutate: changed.length > 0,
  };
});

const listLikers = orvelRoute(contract.listLikers, async ({ db, person, query }) => {
  const { id } = await findMedia(db, person.id, query.targetId);
  const likers = await db.query<PersonRow>(
    `select ${PERSON_COLUMNS} from orvel_likes join (${PEOPLE}) on people.id = person_id
       where media_id = $1 order by liked_at desc, person_id limit $2`,
    [id, query.limit],
  );
  return { likers: likers.map(describeMember), total: await countLikes(db, id) };
});

const CURSOR = /^(\d{13})_([\da-f-]{36})$/;
/** Who has it on a board that whoever asks may see, with the first time. */
const SAVERS = `select saver_id, min(saved_at) as since from orvel_saves join orvel_boards board on board.id = board_id
  where media_id = $2 and saver_id is not null and (visibility = 'public' or owner_id = $1 or exists (
    select from orvel_board_members member where member.board_id = board.id and person_id = $1))
  group by saver_id`;

const listSavers = orvelRoute(contract.listSavers, async ({ db, person, path, query }) => {
  const { id } = await findMedia(db, person.id, path.id);
  const [, time, last] = CURSOR.exec(query.cursor ?? "") ?? [];
  if (query.cursor && !last) refuse(400, "invalid_cursor");
  const rows = await db.query<PersonRow & { since: Date }>(
    `select ${PERSON_COLUMNS}, since from (${SAVERS}) as savers join (${PEOPLE}) on people.id = saver_id
       ${last ? "where (since, saver_id) < ($4, $5::uuid)" : ""} order by since desc, saver_id desc limit $3`,
    [person.id, id, SHOWN_SAVERS + 1, ...(last ? [new Date(Number(time)), last] : [])],
  );
  const shown = rows.slice(0, SHOWN_SAVERS);
  const end = rows.length > shown.length ? shown.at(-1)! : null;
  return {
    users: shown.map(describeMember),
    nextCursor: end && `${end.since.getTime()}_${end.person_id}`,
  };
});

export const reactionRoutes = [react, listLikers, listSavers];
