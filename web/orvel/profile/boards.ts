import { type BoardRecord, isInbox } from "../boards/record";
import type { BoardRoster } from "../boards/roster";

type Boards = readonly BoardRecord[];
const SHOWN_PEOPLE = 3;

/** What a person's list of boards becomes when one of them has changed. */
export const withUpdated = (boards: Boards, board: BoardRecord): Boards =>
  boards.map((old) => {
    if (old.id !== board.id) return old;
    const { viewerRole = board.viewerRole } = old;
    const coverUrl = board.coverUrl ?? old.coverUrl ?? null;
    return { ...old, ...board, coverUrl, ...(viewerRole && { viewerRole }) };
  });

/** The same when its people have. */
export const withRoster = (
  boards: Boards,
  { boardId, members }: Pick<BoardRoster, "boardId" | "members">,
  viewerId: string | undefined,
): Boards =>
  boards.map((board) => {
    if (board.id !== boardId) return board;
    const others = members.filter(({ id }) => id !== viewerId).slice(0, SHOWN_PEOPLE);
    return { ...board, memberCount: members.length, memberPreviews: others };
  });

/** The same when the service has told all of them anew: the same list where nothing has changed. */
export function withListed(boards: Boards, listed: Boards): Boards {
  const told = new Map(listed.map((board) => [board.id, board]));
  const known = new Set(boards.map(({ id }) => id));
  const added = listed.filter(
    (board) => !known.has(board.id) && !isInbox(board) && board.viewerRole !== "editor",
  );
  const updated = boards.map((board) => {
    const { count, coverUrl, coverUrls } = told.get(board.id) ?? board;
    const cover = coverUrl ?? board.coverUrl ?? null;
    if (count === board.count && cover === (board.coverUrl ?? null)) return board;
    return { ...board, count, coverUrl: cover, ...(coverUrls && { coverUrls }) };
  });
  const isSame = added.length === 0 && updated.every((board, at) => board === boards[at]);
  return isSame ? boards : [...added, ...updated];
}
