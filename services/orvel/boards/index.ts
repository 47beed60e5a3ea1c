/*
 * Answers requests to list, read, make and order boards and to search for people, and joins these
 * routes with those for members, settings and saves into one area. Rows come from the queries in
 * `record.ts` as the asking person sees them, and `describeBoards` turns them into answers. Making
 * and ordering boards both lock the owner's row in `people` first, so they take turns for one
 * owner. The inbox is made on demand, by the first listing or the first board.
 */
import { randomUUID } from "node:crypto";
import { ORVEL_BOARD_LIMITS, ORVEL_INBOX } from "@contracts/orvel";
import * as contract from "@contracts/orvel-boards";
import type { z } from "zod";
import { type Database, isTaken, type Queries } from "../../db";
import { type Area, readNewest, refuse, route } from "../../server";
import { isFoundBy } from "../media/audience";
import { describeMediaFor, MEDIA_COLUMNS, type MediaRow, mediaFor } from "../media/record";
import { describeMember, PEOPLE, PERSON_COLUMNS, type PersonRow } from "../people";
import tables from "./boards.sql?raw";
import { acceptBoard, addToBoard, countBoards } from "./members";
import { nameTaken } from "./names";
import {
  describeBoard,
  describeBoards,
  findBoard,
  IS_OWN_OR_OPENED,
  listBoards,
  noBoard,
  slugOf,
} from "./record";
import { changeSaves, readSaves } from "./saves";
import { addMember, deleteBoard, editBoard, readMembers, removeMember } from "./settings";

/** Everybody has a first board, for what they save without choosing. */
async function makeInbox({ query }: Queries, ownerId: string): Promise<void> {
  // Two first requests may both find no inbox; the second insert then does nothing.
  await query(
    `insert into orvel_boards (id, owner_id, slug, name, name_key, visibility, place)
     values ($1, $2, $3, 'Inbox', 'inbox', 'private', 0) on conflict do nothing`,
    [randomUUID(), ownerId, ORVEL_INBOX],
  );
}

const readBoards = route(contract.listBoards, async ({ db, person }) => {
  let boards = await listBoards(db, person.id);
  // The list also holds boards of others, so the slug alone wouldn't prove that the inbox is this
  // person's own.
  if (!boards.some(({ slug, role }) => slug === ORVEL_INBOX && role === "owner")) {
    await makeInbox(db, person.id);
    boards = await listBoards(db, person.id);
  }
  return { boards: await describeBoards(db, person.id, boards) };
});

/**
 * Counts the pictures that the person would lose with this board: not their own uploads, and none
 * that also lie on another board which they own or have opened. With 12 pictures here and 7 of
 * them elsewhere too, the answer is 5. The person must stay $1, since both inserted conditions
 * rely on it.
 */
async function countOnlyHere({ query }: Database, personId: string, boardId: string): Promise<number> {
  const [row] = await query<{ count: number }>(
    `select count(*) as count from orvel_saves save join orvel_media media on media.id = media_id
     where board_id = $2 and media.owner_id <> $1 and ${isFoundBy("$1")} and not exists (
       select from orvel_saves other join orvel_boards board on board.id = other.board_id
       where other.media_id = save.media_id and other.board_id <> $2 and ${IS_OWN_OR_OPENED})`,
    [personId, boardId],
  );
  return row!.count;
}

const readBoard = route(contract.readBoard, async ({ db, person, path, query }) => {
  const board = await findBoard(db, person.id, path.id);
  // Asked for public boards only, even the owner is told that a private or unlisted one isn't
  // there.
  if (query.publicOnly === "1" && board.visibility !== "public") return noBoard();
  // Opening is what accepts an invitation. Later visits change nothing, because only an empty
  // `opened_at` is filled.
  if (board.role === "editor") await acceptBoard(db, person.id, board.id);
  const { rows, ...page } = await readNewest<MediaRow & { media_id: string }>(
    db,
    {
      // By the save's own columns, which an index has in this order: long boards are read from there on.
      list: `select ${MEDIA_COLUMNS}, media_id, saved_at as listed_at
        from orvel_saves save join (${mediaFor("$1")}) on media.id = save.media_id
        where board_id = $2 and ${isFoundBy("$1")}`,
      values: [person.id, board.id],
      id: "media_id",
    },
    query.cursor,
    query.limit,
  );
  // Has to keep the rows' order and number, because each item's `savedAt` is taken from the row at
  // the same index.
  const media = await describeMediaFor(db, person.id, rows);
  return {
    board: await describeBoard(db, person.id, board),
    ...(query.countOnlyHere === "1" && { onlyHere: await countOnlyHere(db, person.id, board.id) }),
    media: media.map((item, at) => ({
      ...item,
      savedAt: rows[at]!.listed_at.toISOString(),
      canRemoveFromBoard: board.role !== null,
    })),
    ...page,
  };
});

/**
 * Answers whether everybody asked for could be added. The operation id serves as the board's id,
 * so a repeated request finds the first one's board and answers true without adding anybody again.
 */
async function makeBoard(
  db: Database,
  ownerId: string,
  asked: z.infer<typeof contract.createBoard.body>,
): Promise<boolean> {
  const { operationId: id, name, visibility, collaboratorIds } = asked;
  return db.transaction(async (queries) => {
    // One after another, or two at once could go beyond the limit.
    await queries.query("select from people where id = $1 for update", [ownerId]);
    // Looked up only after the lock: of two equal requests at once, the second waits and then sees
    // the board of the first.
    const [known] = await queries.query<{ owner_id: string }>(
      "select owner_id from orvel_boards where id = $1",
      [id],
    );
    if (known) return known.owner_id === ownerId || refuse(409, "operation_used");
    // The insert below takes its place from the inbox's row and would add nothing without one.
    await makeInbox(queries, ownerId);
    // The inbox counts towards the limit as well.
    if ((await countBoards(queries, ownerId)) >= ORVEL_BOARD_LIMITS.boards) {
      refuse(409, "too_many_boards", { message: `You can have ${ORVEL_BOARD_LIMITS.boards} boards.` });
    }
    const slug = slugOf(name);
    // The newest stands first, behind the inbox.
    await queries.query(
      `update orvel_boards set place = place + 1 where owner_id = $1 and slug <> '${ORVEL_INBOX}'`,
      [ownerId],
    );
    // With the inbox at 0 and others at 1 and 2, those have just moved to 2 and 3, and the new
    // board takes 1. The insert has to follow the move, or the new board would be moved too. A
    // clash of names fails here and undoes the whole transaction, including the move.
    await queries.query(
      `insert into orvel_boards (id, owner_id, slug, name, name_key, visibility, place)
       select $1, $2, $3, $4, $5, $6, place + 1 from orvel_boards where owner_id = $2 and slug = '${ORVEL_INBOX}'`,
      [id, ownerId, slug, name, name.toLowerCase(), visibility],
    );
    return addToBoard(queries, { id, name, slug, owner_id: ownerId }, collaboratorIds);
  });
}

const createBoard = route(contract.createBoard, async ({ db, person, body }) => {
  const isWhole = await makeBoard(db, person.id, body).catch((error) =>
    isTaken(error) ? nameTaken() : Promise.reject(error),
  );
  // Read back from the table, so a first request and its repeat are described in the same way.
  const board = await findBoard(db, person.id, body.operationId);
  return {
    board: await describeBoard(db, person.id, board),
    ...(!isWhole && { warning: "Some people could not be added to the board." }),
  };
});

const orderBoards = route(contract.orderBoards, async ({ db, person, body }) => {
  await db.transaction(async ({ query }) => {
    // The same lock as in `makeBoard`, so no board can be made between reading the order and
    // writing it.
    await query("select from people where id = $1 for update", [person.id]);
    const owned = await query<{ id: string; slug: string }>(
      "select id, slug from orvel_boards where owner_id = $1 order by place, id",
      [person.id],
    );
    const ids = owned.map(({ id }) => id);
    const isAs = (order: readonly string[]) => order.join() === ids.join();
    // Comes before the check of the previous order, so that repeating a request that already
    // worked succeeds.
    if (isAs(body.boardIds)) return;
    if (!isAs(body.previousBoardIds)) refuse(409, "order_changed");
    const inbox = owned.findIndex(({ slug }) => slug === ORVEL_INBOX);
    // Comparing sorted copies catches missing, foreign and doubled ids alike: a, a is not a, b.
    const isSameSet = [...body.boardIds].sort().join() === [...ids].sort().join();
    if (!isSameSet || body.boardIds[inbox] !== ids[inbox]) refuse(400, "invalid_order");
    // Ordinality counts from 1, so an inbox in front gets 1 and the next board 2. That agrees with
    // `makeBoard`, which goes by the inbox's place and not by a fixed number.
    await query(
      `update orvel_boards set place = wanted.place
         from unnest($1::uuid[]) with ordinality as wanted (id, place) where orvel_boards.id = wanted.id`,
      [body.boardIds],
    );
  });
  return { boardIds: body.boardIds };
});

const FOUND_PEOPLE = 8;

/**
 * Matches the beginning of a handle or any part of a name. An exact handle comes first, then names
 * that begin with the words; `nulls last` keeps people without a handle from leading. Accounts
 * whose email has no @ are left out.
 */
const searchPeople = route(contract.searchPeople, async ({ db, person, query }) => {
  const rows = await db.query<PersonRow>(
    `select ${PERSON_COLUMNS} from ${PEOPLE},
         orvel_plain(concat_ws(' ', metadata ->> 'first_name', metadata ->> 'last_name', metadata ->> 'full_name'))
           as name, orvel_plain($2) as asked
       where people.id <> $1 and email like '%@%' and (starts_with(handle, asked) or position(asked in name) > 0)
       order by handle = asked desc nulls last, starts_with(name, asked) desc, name, people.id limit ${FOUND_PEOPLE}`,
    [person.id, query.q],
  );
  return { profiles: rows.map(describeMember) };
});

export const boardsArea: Area = {
  name: "orvel-boards",
  routes: [
    readBoards,
    readBoard,
    createBoard,
    orderBoards,
    editBoard,
    deleteBoard,
    readMembers,
    addMember,
    removeMember,
    searchPeople,
    readSaves,
    changeSaves,
  ],
  migrations: [tables],
};
