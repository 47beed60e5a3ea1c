import { ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import { describePerson } from "../../auth/people";
import { notifyPeople } from "../../data";
import type { Queries } from "../../db";
import { LIMITS } from "../../server";
import type { BoardRow } from "./record";

/** Those of others don't count: anybody can put somebody on many. */
export async function countBoards({ query }: Queries, personId: string): Promise<number> {
  const [found] = await query<{ count: number }>("select count(*) from orvel_boards where owner_id = $1", [
    personId,
  ]);
  return found!.count;
}

/** Whoever opens a board that they were invited to has it among their own from then on. */
export const acceptBoard = ({ query }: Queries, personId: string, boardId: string) =>
  query(
    "update orvel_board_members set opened_at = now() where board_id = $2 and person_id = $1 and opened_at is null",
    [personId, boardId],
  );

/** Lets people add to a board, and tells them so. Answers whether all of them can now. */
export async function addToBoard(
  queries: Queries,
  board: Pick<BoardRow, "id" | "name" | "slug" | "owner_id">,
  people: readonly string[],
): Promise<boolean> {
  let areAllIn = true;
  for (const person of new Set(people)) {
    // The pictures that the program brings along belong to people who can't sign in.
    const [added] = await queries.query(
      `insert into orvel_board_members (board_id, person_id)
       select $1, id from people where id = $2 and id <> $3 and email like '%@%'
         and (select count(*) from account_notifications where user_id = $2 and actor_id = $3 and kind = 'board'
           and created_at > now() - interval '1 day') < ${LIMITS.boardInvitations}
         and (select count(*) from orvel_board_members where board_id = $1) < ${ORVEL_BOARD_LIMITS.people - 1}
       on conflict do nothing returning person_id`,
      [board.id, person, board.owner_id],
    );
    if (!added) {
      areAllIn = false;
      continue;
    }
    await notifyPeople(queries, [person], {
      ...{ source: "orvel", kind: "board", link: `/orvel/boards/${board.slug}?id=${board.id}` },
      actor: (await describePerson(queries, board.owner_id)) ?? undefined,
      title: `invited you to add to the board “${board.name}”`,
    });
  }
  return areAllIn;
}
