import { type BoardRecord, boardNameKey, ownedBoards } from "../../boards/record";
import type { OrvelClient } from "../../client";
import { ORGANISE_PLAN_LIMITS } from "../plan";

export type OrganiseClient = Pick<
  OrvelClient,
  | "boards"
  | "board"
  | "boardMembers"
  | "createBoard"
  | "editBoard"
  | "deleteBoard"
  | "orderBoards"
  | "saveMany"
>;

/** The person's own boards in their order, the inbox included. */
export const readOwnBoards = async (
  client: Pick<OrvelClient, "boards">,
  viewerId: string,
  signal: AbortSignal,
): Promise<BoardRecord[]> => ownedBoards(await client.boards(signal), viewerId);

/** A list of the service, page by page, as far as the caller reads on. */
export async function* readPages<Answer extends { nextCursor: string | null }>(
  signal: AbortSignal,
  read: (cursor: string | null) => Promise<Answer>,
): AsyncGenerator<Answer & { isLast: boolean }> {
  let cursor: string | null = null;
  do {
    signal.throwIfAborted();
    const page = await read(cursor);
    cursor = page.nextCursor;
    yield { ...page, isLast: cursor === null };
  } while (cursor);
}
export const readBoardPages = (client: Pick<OrvelClient, "board">, id: string, signal: AbortSignal) =>
  readPages(signal, (cursor) => client.board({ id, publicOnly: false }, signal, cursor));

/** All that is on a board, the newest first. */
export async function readBoardItemIds(
  client: Pick<OrvelClient, "board">,
  id: string,
  signal: AbortSignal,
): Promise<string[]> {
  const ids = new Set<string>();
  for await (const { media } of readBoardPages(client, id, signal))
    for (const item of media) ids.add(item.id);
  return [...ids];
}

/** The name, or with a number where a board has it. */
export function freeBoardName(name: string, taken: Iterable<string>): string {
  const keys = new Set([...taken].map(boardNameKey));
  for (let number = 1; ; number++) {
    const end = number === 1 ? "" : ` ${number}`;
    const free = `${name.slice(0, ORGANISE_PLAN_LIMITS.name - end.length)}${end}`;
    if (!keys.has(boardNameKey(free))) return free;
  }
}

interface NewName {
  board: string;
  name: string;
}
/**
 * Gives boards other names, each as soon as no other board has it. Where they only change names among themselves, one
 * makes a detour. `names` are those of all boards by id, and are kept up to date.
 */
export async function renameInTurn(
  names: Map<string, string>,
  wishes: readonly NewName[],
  rename: (wish: NewName) => Promise<void>,
  /** A board that keeps its name has the wanted one. */
  onTaken: (wish: NewName) => void,
): Promise<void> {
  let open = [...wishes];
  const ownerOf = ({ board, name }: NewName) =>
    [...names].find(([id, other]) => id !== board && boardNameKey(other) === boardNameKey(name))?.[0];
  while (open.length > 0) {
    const free = open.find((wish) => ownerOf(wish) === undefined);
    const taken = open.find((wish) => !open.some(({ board }) => board === ownerOf(wish)));
    const next = free ?? taken;
    if (next) {
      open = open.filter((wish) => wish !== next);
      if (!free) onTaken(next);
    }
    const wish = next ?? { ...open[0]!, name: freeBoardName(open[0]!.name, names.values()) };
    if (free || !next) {
      await rename(wish);
      names.set(wish.board, wish.name);
    }
  }
}
