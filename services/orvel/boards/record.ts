import { ORVEL_API_BASE, ORVEL_BOARD_LIMITS, ORVEL_INBOX } from "@contracts/orvel";
import type { BoardVisibility } from "@contracts/orvel-boards";
import { z } from "zod";
import type { Queries } from "../../db";
import { refuse } from "../../server";
import { isFoundBy } from "../media/audience";
import { describeMember, PEOPLE, PERSON_COLUMNS, type PersonRow } from "../people";

/** A row of `selectBoards`. */
export interface BoardRow {
  id: string;
  owner_id: string;
  slug: string;
  name: string;
  visibility: BoardVisibility;
  updated_at: Date;
  /** Of whoever asks; null for a stranger. */
  role: "owner" | "editor" | null;
  count: number;
  covers: string[];
  others: number;
}

/** The newest one is shown; the other where it can't be had. */
const COVERS = 2;
const SHOWN_PEOPLE = 3;

/** What is on boards, as far as the person $1 sees it. */
const SEEN_SAVES = `orvel_saves save join orvel_media media on media.id = media_id where ${isFoundBy("$1")}`;

/** Boards as the person $1 sees them: those of a condition, in an order. */
export const selectBoards = (condition: string, order = "board.id"): string =>
  `with chosen as materialized (
     select board.*,
       case when board.owner_id = $1 then 'owner' when own.person_id is not null then 'editor' end as role,
       row_number() over (order by ${order}) as rank
     from orvel_boards board
     left join orvel_board_members own on own.board_id = board.id and own.person_id = $1
     where ${condition}
   ), saves as (
     select board_id, count(*) as count from ${SEEN_SAVES}
     and board_id in (select id from chosen) group by board_id
   ), others as (
     select board_id, count(*) as count from orvel_board_members
     where board_id in (select id from chosen) group by board_id
   )
   select chosen.*, coalesce(saves.count, 0) as count, coalesce(others.count, 0) as others,
     array(select media_id from ${SEEN_SAVES} and board_id = chosen.id
       order by saved_at desc, media_id desc limit ${COVERS}) as covers
   from chosen left join saves on saves.board_id = id left join others on others.board_id = id order by rank`;

/** Whether the person $1 has a row of `orvel_boards board` among their boards, be it somebody else's. */
export const IS_OWN_OR_OPENED = `(board.owner_id = $1 or exists (
  select from orvel_board_members member where member.board_id = board.id and person_id = $1 and opened_at is not null))`;

/** Those that the person can add to: their own in their order, then those of others, as many as pages take. */
export const listBoards = ({ query }: Queries, viewerId: string): Promise<BoardRow[]> =>
  query<BoardRow>(
    `${selectBoards(
      "board.owner_id = $1 or own.opened_at is not null",
      "board.owner_id <> $1, case when board.owner_id = $1 then place end, joined_at desc, board.id",
    )} limit ${ORVEL_BOARD_LIMITS.boards}`,
    [viewerId],
  );

export const noBoard = (): never =>
  refuse(404, "no_such_board", { message: "This board is no longer there, or not for you." });

/** Refuses boards that the person may not see just like those that don't exist. */
export async function findBoard({ query }: Queries, viewerId: string, id: string): Promise<BoardRow> {
  if (!z.uuid().safeParse(id).success) return noBoard();
  const [board] = await query<BoardRow>(selectBoards("board.id = $2"), [viewerId, id]);
  return board && (board.role || board.visibility !== "private") ? board : noBoard();
}

const coverOf = (id: string) => `${ORVEL_API_BASE}/media/${id}/object?variant=thumb&width=160`;

/** What pages learn of boards. */
export async function describeBoards({ query }: Queries, viewerId: string, boards: readonly BoardRow[]) {
  const shared = boards.filter(({ others }) => others > 0).map(({ id }) => id);
  const people =
    shared.length === 0
      ? []
      : await query<PersonRow & { board_id: string }>(
          `select ${PERSON_COLUMNS}, board_id from (
             select board_id, person_id, row_number() over (partition by board_id order by since, person_id) as rank
             from (
               select id as board_id, owner_id as person_id, created_at as since from orvel_boards
               union all select board_id, person_id, joined_at from orvel_board_members
             ) as everybody where board_id = any($2) and person_id <> $1
           ) as ranked join (${PEOPLE}) on people.id = person_id
           where rank <= ${SHOWN_PEOPLE} order by rank`,
          [viewerId, shared],
        );
  return boards.map((board) => ({
    id: board.id,
    slug: board.slug,
    name: board.name,
    visibility: board.visibility,
    ...(board.role && { viewerRole: board.role }),
    ownerId: board.owner_id,
    count: board.count,
    updatedAt: board.updated_at.toISOString(),
    coverUrl: board.covers[0] ? coverOf(board.covers[0]) : null,
    coverUrls: board.covers.map(coverOf),
    // Strangers see what is on a board, not who is.
    ...(board.role && {
      memberCount: 1 + board.others,
      memberPreviews: people.filter(({ board_id }) => board_id === board.id).map(describeMember),
    }),
  }));
}
export const describeBoard = async (queries: Queries, viewerId: string, board: BoardRow) =>
  (await describeBoards(queries, viewerId, [board]))[0]!;

export const touchBoard = ({ query }: Queries, id: string) =>
  query(
    `update orvel_boards
     set updated_at = greatest(clock_timestamp(), updated_at + interval '1 millisecond') where id = $1`,
    [id],
  );

/** Plain letters: anything else is written anew on its way through addresses. */
export function slugOf(name: string): string {
  const plain = name
    .normalize("NFKD")
    .replace(/[\u0300-\u036f]/g, "")
    .toLowerCase()
    .replace(/[^a-z\d]+/g, "-")
    .replace(/^-+|-+$/g, "")
    .slice(0, 60);
  return !plain || plain === ORVEL_INBOX ? `board${plain && `-${plain}`}` : plain;
}
