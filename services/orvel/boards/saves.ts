import { z } from "zod";
import type { Database } from "../../db";
import { isSeenBy } from "../media/record";
import { orvelRoute } from "../session";
import { noBoard, touchBoard } from "./record";

const MOST_AT_ONCE = 100;

/** On which of the person's boards a picture is. */
export const readSaves = orvelRoute(
  "GET /orvel/api/saves",
  { query: z.object({ mediaId: z.uuid() }) },
  async ({ db, person, query }) => {
    const rows = await db.query<{ board_id: string }>(
      `select board_id from orvel_saves join orvel_boards board on board.id = board_id
       where media_id = $2 and (owner_id = $1 or exists (
         select from orvel_board_members member where member.board_id = board.id and person_id = $1))`,
      [person.id, query.mediaId],
    );
    return { boardIds: rows.map(({ board_id }) => board_id) };
  },
);

/** Answers those that are now as wanted, and which of them weren't before. Pictures that have gone are in neither. */
export async function saveToBoard(
  db: Database,
  personId: string,
  { boardId, mediaIds, isSaved }: { boardId: string; mediaIds: readonly string[]; isSaved: boolean },
) {
  return db.transaction(async (queries) => {
    const { query } = queries;
    const [board] = await query(
      `select from orvel_boards board where id = $2 and (owner_id = $1 or exists (
         select from orvel_board_members where board_id = board.id and person_id = $1)) for update`,
      [personId, boardId],
    );
    if (!board) return noBoard();
    const changed = isSaved
      ? await query<{ media_id: string }>(
          `insert into orvel_saves (board_id, media_id, saver_id)
           select $2, id, $1 from orvel_media media where id = any($3) and ${isSeenBy("$1")} on conflict do nothing returning media_id`,
          [personId, boardId, mediaIds],
        )
      : await query<{ media_id: string }>(
          "delete from orvel_saves where board_id = $1 and media_id = any($2) returning media_id",
          [boardId, mediaIds],
        );
    if (changed.length > 0) await touchBoard(queries, boardId);
    const there = isSaved
      ? await query<{ id: string }>(
          `select id from orvel_media media where id = any($2) and ${isSeenBy("$1")}`,
          [personId, mediaIds],
        )
      : mediaIds.map((id) => ({ id }));
    return { completed: there.map(({ id }) => id), changed: changed.map(({ media_id }) => media_id) };
  });
}

const action = z.enum(["save", "unsave"]);
const one = z.object({
  mediaId: z.uuid(),
  targetType: z.literal("media").optional(),
  boardId: z.uuid(),
  action,
});
const many = z.object({ mediaIds: z.array(z.uuid()).min(1).max(MOST_AT_ONCE), boardId: z.uuid(), action });

/** Asking again for what is done already changes nothing, and is no mistake. */
export const changeSaves = orvelRoute(
  "POST /orvel/api/saves",
  { body: z.union([one, many]) },
  async ({ db, person, body }) => {
    const isSaved = body.action === "save";
    const mediaIds = "mediaId" in body ? [body.mediaId] : body.mediaIds;
    const { completed, changed } = await saveToBoard(db, person.id, {
      boardId: body.boardId,
      mediaIds,
      isSaved,
    });
    if ("mediaIds" in body) return { completed, changed };
    return { persisted: completed.length > 0, didMutate: changed.length > 0 };
  },
);
