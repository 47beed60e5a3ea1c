import { ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import { describePerson } from "../../auth/people";
import { notifyPeople } from "../../data";
import type { Queries } from "../../db";
import type { BoardRow } from "./record";

/** How many boards a person can add to. */
export async function countBoards({ query }: Queries, personId: string): Promise<number> {
  const [found] = await query<{ count: number }>(
    `select (select count(*) from orvel_boards where owner_id = $1)
       + (select count(*) from orvel_board_members where person_id = $1) as count`,
    [personId],
  );
  return found!.count;
}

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
         and (select count(*) from orvel_boards where owner_id = $2)
           + (select count(*) from orvel_board_members where person_id = $2) < ${ORVEL_BOARD_LIMITS.boards}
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
