/*
 * Changes and deletes boards, and reads and changes who is on them. Each route looks the board up
 * first, with findShared for whoever is on it or findOwn for its owner, and a refusal there comes
 * before anything is written. The writes of one call then share a transaction, so that a board,
 * the audience of its pictures and its invitations change together. Answers that describe a board
 * or its people are read after that transaction.
 */
import { ORVEL_BOARD_LIMITS, ORVEL_INBOX } from "@contracts/orvel";
import * as contract from "@contracts/orvel-boards";
import { isTaken, type Queries } from "../../db";
import { refuse, route } from "../../server";
import { hideWithBoards, showToAll } from "../media/audience";
import { forgetInvitations } from "../media/notices";
import { describeMember, PEOPLE, PERSON_COLUMNS, type PersonRow } from "../people";
import { addToBoard } from "./members";
import { nameTaken } from "./names";
import { type BoardRow, describeBoard, findBoard, noBoard, slugOf, touchBoard } from "./record";

/** A board that the person is on. */
async function findShared(queries: Queries, personId: string, id: string): Promise<BoardRow> {
  // Whoever has no role on the board hears that there is none. The 403 of findOwn is thus only for
  // people who are on it.
  const board = await findBoard(queries, personId, id);
  return board.role ? board : noBoard();
}
/** A board that is the person's own, and may change. */
async function findOwn(queries: Queries, personId: string, id: string): Promise<BoardRow> {
  const board = await findShared(queries, personId, id);
  if (board.role !== "owner" || board.slug === ORVEL_INBOX) refuse(403, "not_allowed");
  return board;
}

/** Pictures that somebody has put on a board of theirs, and that go with it when others see more or less of it. */
const listKept = async ({ query }: Queries, { id, owner_id }: Pick<BoardRow, "id" | "owner_id">) => {
  // What others have saved there is left out: with three pictures from the owner and two from an
  // editor, this answers three.
  const kept = await query<{ media_id: string }>(
    "select media_id from orvel_saves where board_id = $1 and saver_id = $2",
    [id, owner_id],
  );
  return kept.map(({ media_id }) => media_id);
};

export const editBoard = route(contract.editBoard, async ({ db, person, path, body }) => {
  const board = await findOwn(db, person.id, path.id);
  const { id, name, visibility } = board;
  // A field that the body leaves out keeps its present value: { visibility: "private" } alone
  // leaves the name as it is.
  const next = { name, visibility, ...body };
  if (next.name !== name || next.visibility !== visibility) {
    // An error that isTaken recognises becomes the answer about a taken name; every other one is
    // passed on as it came.
    await db
      .transaction(async (queries) => {
        // The name, its lower-case key and the slug are written together, since the latter two are
        // derived from the first. "Trips" and "trips" have the same key.
        await queries.query(
          "update orvel_boards set name = $2, name_key = $3, slug = $4, visibility = $5 where id = $1",
          [id, next.name, next.name.toLowerCase(), slugOf(next.name), next.visibility],
        );
        // A new name alone leaves the audience of the pictures untouched.
        if (next.visibility !== visibility) {
          const change = next.visibility === "public" ? showToAll : hideWithBoards;
          await change(queries, person.id, await listKept(queries, board));
        }
        await touchBoard(queries, id);
      })
      .catch((error) => (isTaken(error) ? nameTaken() : Promise.reject(error)));
  }
  // Looked up again, because the board from above still has the old name, slug and visibility.
  return { board: await describeBoard(db, person.id, await findOwn(db, person.id, id)) };
});

export const deleteBoard = route(contract.deleteBoard, async ({ db, person, path }) => {
  // Not findOwn at once: it would answer an owner's first board with its general 403, before the
  // 409 below could say why.
  const board = await findShared(db, person.id, path.id);
  const { id, slug, role } = board;
  // Everybody keeps the first one.
  if (role === "owner" && slug === ORVEL_INBOX) refuse(409, "last_board");
  await findOwn(db, person.id, id);
  await db.transaction(async (queries) => {
    // Listed while the board is still there; the pictures are dealt with once it has gone.
    const kept = await listKept(queries, board);
    await queries.query("delete from orvel_boards where id = $1", [id]);
    // Without a person, this is about the board as a whole; removeMember names one.
    await forgetInvitations(queries, id);
    await hideWithBoards(queries, person.id, kept);
  });
  return { ok: true, deleted: true, id };
});

async function readRoster({ query }: Queries, board: BoardRow) {
  // The owner comes from the board's own row, without a time of joining, and so stands first. The
  // others follow by when they joined, and by id where the times are equal. The limit counts the
  // owner too.
  const rows = await query<PersonRow>(
    `select ${PERSON_COLUMNS} from (
       select owner_id as member_id, null::timestamptz as joined_at from orvel_boards where id = $1
       union all select person_id, joined_at from orvel_board_members where board_id = $1
     ) as members join (${PEOPLE}) on people.id = member_id
     order by joined_at nulls first, people.id limit ${ORVEL_BOARD_LIMITS.people}`,
    [board.id],
  );
  const members = rows.map((row) => ({
    ...describeMember(row),
    role: row.person_id === board.owner_id ? ("owner" as const) : ("editor" as const),
  }));
  return { boardId: board.id, ownerId: board.owner_id, viewerRole: board.role, members };
}

export const readMembers = route(contract.readBoardMembers, async ({ db, person, path }) =>
  readRoster(db, await findShared(db, person.id, path.id)),
);

export const addMember = route(contract.addBoardMember, async ({ db, person, path, body }) => {
  const board = await findOwn(db, person.id, path.id);
  const added = await db.transaction(async (queries) => {
    // One after another, or two at once could go beyond the limit.
    await queries.query("select from orvel_boards where id = $1 for update", [board.id]);
    // Looked for under the lock, so that a second call for the same person finds what the first
    // one added. It then answers added: false and doesn't touch the board.
    const known = await queries.query(
      "select from orvel_board_members where board_id = $1 and person_id = $2",
      [board.id, body.userId],
    );
    if (known.length > 0) return false;
    if (!(await addToBoard(queries, board, [body.userId]))) refuse(409, "cannot_be_added");
    await touchBoard(queries, board.id);
    return true;
  });
  // The roster is read after the transaction, so it already has whoever was added.
  return { added, ...(await readRoster(db, board)) };
});

export const removeMember = route(contract.removeBoardMember, async ({ db, person, path }) => {
  const board = await findShared(db, person.id, path.id);
  const userId = path.user;
  const isLeaving = userId === person.id;
  // Taking oneself off needs no more than being on the board; taking off somebody else needs its
  // owner.
  if (!isLeaving) await findOwn(db, person.id, board.id);
  const removed = await db.transaction(async (queries) => {
    // Compared as text, so that a path with something other than a UUID finds nobody instead of
    // failing in a cast.
    const gone = await queries.query(
      "delete from orvel_board_members where board_id = $1 and person_id::text = $2 returning person_id",
      [board.id, userId],
    );
    if (gone.length === 0) return false;
    await touchBoard(queries, board.id);
    await forgetInvitations(queries, board.id, userId);
    return true;
  });
  // Somebody who leaves twice gets left: false the second time, as nothing was removed then.
  return { boardId: board.id, ok: true, userId, removed, left: isLeaving && removed };
});
