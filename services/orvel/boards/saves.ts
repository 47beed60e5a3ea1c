import { ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import * as contract from "@contracts/orvel-boards";
import type { Database, Queries } from "../../db";
import { refuse, route } from "../../server";
import { hideWithBoards, isKnownTo, showToAll } from "../media/audience";
import { tellOwners, untellOwners } from "../media/notices";
import { type BoardRow, IS_OWN_OR_OPENED, noBoard, touchBoard } from "./record";

export const readSaves = route(contract.readSaves, async ({ db, person, query }) => {
  const rows = await db.query<{ board_id: string }>(
    `select board_id from orvel_saves join orvel_boards board on board.id = board_id
       where media_id = $2 and ${IS_OWN_OR_OPENED} limit ${ORVEL_BOARD_LIMITS.boards}`,
    [person.id, query.mediaId],
  );
  return { boardIds: rows.map(({ board_id }) => board_id) };
});

type Board = Pick<BoardRow, "id" | "owner_id" | "slug" | "visibility">;

/** Refuses to show other people's private pictures to whoever is on a board, though they wouldn't see them there. */
async function refuseForeign({ query }: Queries, personId: string, board: Board, ids: readonly string[]) {
  if (board.owner_id === personId && board.visibility === "private") return;
  const [foreign] = await query(
    `select from orvel_media media where id = any($2) and is_private and owner_id <> $1 and ${isKnownTo("$1")}
       and not exists (select from orvel_saves where board_id = $3 and media_id = media.id)`,
    [personId, ids, board.id],
  );
  const message = "This picture is private. Save it to a private board of your own.";
  if (foreign) refuse(403, "private_picture", { message });
}

/** Answers the pictures that weren't there before. */
async function add(queries: Queries, personId: string, board: Board, ids: readonly string[]) {
  await refuseForeign(queries, personId, board, ids);
  // In the order in which they were told, one after another: boards show what was saved last at their top.
  const added = await queries.query<{ media_id: string }>(
    `insert into orvel_saves (board_id, media_id, saver_id, saved_at)
     select $2, media.id, $1, last.at + place * interval '1 millisecond'
     from unnest($3::uuid[]) with ordinality as told(media_id, place)
     join orvel_media media on media.id = told.media_id,
       (select greatest(clock_timestamp(), max(saved_at)) as at from orvel_saves where board_id = $2) as last
     where ${isKnownTo("$1")}
     on conflict do nothing returning media_id`,
    [personId, board.id, ids],
  );
  // A picture's own person keeps it there now, also where somebody else has brought it before.
  await queries.query(
    `update orvel_saves set saver_id = $1 where board_id = $2 and media_id = any($3) and saver_id is distinct from $1
       and media_id in (select id from orvel_media where owner_id = $1)`,
    [personId, board.id, ids],
  );
  if (board.visibility === "public") await showToAll(queries, personId, ids);
  else await hideWithBoards(queries, personId, ids);
  return added;
}

/** Answers the pictures that were there before. */
async function remove(queries: Queries, personId: string, board: Board, ids: readonly string[]) {
  const removed = await queries.query<{ media_id: string }>(
    "delete from orvel_saves where board_id = $1 and media_id = any($2) returning media_id",
    [board.id, ids],
  );
  await hideWithBoards(queries, personId, ids);
  return removed;
}

/** Answers those that are now as wanted, and which of them weren't before. Pictures that have gone are in neither. */
export async function saveToBoard(
  db: Database,
  personId: string,
  { boardId, mediaIds, isSaved }: { boardId: string; mediaIds: readonly string[]; isSaved: boolean },
) {
  return db.transaction(async (queries) => {
    const { query } = queries;
    const [board] = await query<Board>(
      `select id, owner_id, slug, visibility from orvel_boards board where id = $2 and (owner_id = $1 or exists (
         select from orvel_board_members where board_id = board.id and person_id = $1)) for update`,
      [personId, boardId],
    );
    if (!board) return noBoard();
    const changed = await (isSaved ? add : remove)(queries, personId, board, mediaIds);
    if (changed.length > 0) await touchBoard(queries, boardId);
    // What somebody keeps for themselves is nobody's business.
    if (board.visibility === "public") {
      const ids = changed.map(({ media_id }) => media_id);
      await (isSaved ? tellOwners : untellOwners)(queries, personId, "save", ids);
    }
    const there = isSaved
      ? await query<{ id: string }>(
          `select id from orvel_media media where id = any($2) and ${isKnownTo("$1")}`,
          [personId, mediaIds],
        )
      : mediaIds.map((id) => ({ id }));
    return { completed: there.map(({ id }) => id), changed: changed.map(({ media_id }) => media_id) };
  });
}

export const changeSaves = route(contract.changeSaves, async ({ db, person, body }) => {
  const isSaved = body.action === "save";
  const mediaIds = "mediaId" in body ? [body.mediaId] : body.mediaIds;
  const { completed, changed } = await saveToBoard(db, person.id, {
    boardId: body.boardId,
    mediaIds,
    isSaved,
  });
  if ("mediaIds" in body) return { completed, changed };
  return { persisted: completed.length > 0, didMutate: changed.length > 0 };
});
