/*
 * Stands in for the service in tests: a client whose calls read and change an array of boards in
 * memory. Reads answer directly, while writes go through `write`, which logs them, lets `faultOf`
 * choose a fault by their number and only then applies the change. Refusals use the client's own
 * error classes, so code under test meets them as it would in use. The array passed in is changed
 * in place, and a test can look at it or alter it between calls.
 */
import { boardNameKey } from "../boards/record";
import {
  BoardCreateError,
  BoardDeletionError,
  BoardOrderError,
  BoardRequestError,
  BoardUpdateError,
  type MediaItem,
  type OrvelClient,
  OrvelResponseError,
} from "../client";
import type { OrganiseClient } from "./run/boards";

/**
 * `idOf(12)` ends in `000000000012`. The numbers 0 and 999,999 are taken by the inbox and the
 * viewer.
 */
export const idOf = (at: number) => `00000000-0000-4000-8000-${String(at).padStart(12, "0")}`;
export const VIEWER = idOf(999_999);
export const INBOX = idOf(0);

export interface ModelBoard {
  id: string;
  name: string;
  visibility: "public" | "private" | "unlisted";
  /**
   * Without the viewer, whom `describe` and `boardMembers` add: an empty list gives a member count
   * of 1.
   */
  people: string[];
  /** The newest last. */
  saves: string[];
}
/** What happens to a write: it is refused, gets lost on its way there, or its answer on the way back. */
export type Fault = "busy" | "lost" | "unanswered" | "down";

/**
 * Eight saves already take two pages, of 7 and 1.
 */
const PAGE = 7;
const mediaOf = (id: string) =>
  ({
    id,
    mediaType: "image",
    title: "Untitled",
    src: "",
    previewUrl: "",
    dominantColor: "#000000",
  }) as MediaItem;

/** Boards and saves by the rules of the service; the inbox stands first. */
export function createServiceModel(
  boards: ModelBoard[],
  faultOf: (write: number) => Fault | undefined = () => undefined,
) {
  const gone = new Set<string>();
  // Holds refused and lost writes too, as the name is added before the fault is looked up. Its
  // length is therefore the number of the write, from 1.
  const writes: string[] = [];
  const describe = ({ id, name, visibility, people, saves }: ModelBoard) => ({
    ...{ id, name, visibility, count: saves.length, slug: id === INBOX ? "inbox" : "board" },
    ...{ viewerRole: "owner", ownerId: VIEWER, memberCount: people.length + 1, updatedAt: "1" },
  });
  const find = (id: string, Failed: new (status: number) => Error) => {
    const board = boards.find((board) => board.id === id);
    if (!board) throw new Failed(404);
    return board;
  };
  // A board may keep its own name, or change only its spelling within the same key, since its own
  // id is left out.
  function takeName(id: string, name: string, Failed: new (status: number) => Error): void {
    const isTaken = boards.some(
      (board) => board.id !== id && boardNameKey(board.name) === boardNameKey(name),
    );
    if (isTaken) throw Object.assign(new Failed(409), { nameTaken: true });
  }
  async function write<Answer>(name: string, change: () => Answer): Promise<Answer> {
    writes.push(name);
    const fault = faultOf(writes.length);
    await Promise.resolve();
    if (fault === "busy") throw new OrvelResponseError(429);
    if (fault === "down") throw new OrvelResponseError(503);
    if (fault === "lost") throw new TypeError("Failed to fetch");
    // The first three faults leave the boards as they were. “unanswered” strikes after the change,
    // yet throws the same error as “lost”, so the caller can't tell the two apart without reading.
    const answer = change();
    await Promise.resolve();
    if (fault === "unanswered") throw new TypeError("Failed to fetch");
    return structuredClone(answer);
  }

  // The cursor is an offset written as text. For 14 ids, the cursor "7" gives the last 7 and null
  // as the next one.
  function pageOf(ids: readonly string[], cursor = "0") {
    const end = Number(cursor) + PAGE;
    const hasMore = end < ids.length;
    const items = ids.slice(Number(cursor), end).map(mediaOf);
    return { items, hasMore, nextCursor: hasMore ? String(end) : null };
  }

  const client = {
    boards: async () => structuredClone(boards.map(describe)),
    async board({ id }: { id: string }, _signal?: AbortSignal, cursor?: string) {
      const board = find(id, BoardRequestError);
      const { items, ...page } = pageOf(board.saves.toReversed(), cursor);
      return { ...page, board: describe(board), media: items };
    },
    profileLibraryPage: async (tab: "saves" | "uploads", _signal?: AbortSignal, cursor?: string) =>
      pageOf(tab === "saves" ? [...new Set(boards.flatMap(({ saves }) => saves))] : [], cursor),
    boardMembers: async (id: string) => ({
      members: [VIEWER, ...find(id, BoardRequestError).people].map((id) => ({ id })),
    }),
    createBoard: (asked: {
      operationId: string;
      name: string;
      visibility: "public" | "private";
      collaboratorIds?: string[];
    }) =>
      write(`create ${asked.name}`, () => {
        const { operationId: id, name, visibility, collaboratorIds: people = [] } = asked;
        // An id that exists already gives back its board unchanged, so a repeated call is
        // harmless. A new board goes right behind the inbox.
        if (!boards.some((board) => board.id === id)) {
          takeName(id, name, BoardCreateError);
          boards.splice(1, 0, { id, name, visibility, people, saves: [] });
        }
        return describe(find(id, BoardRequestError));
      }),
    editBoard: (id: string, change: Partial<Pick<ModelBoard, "name" | "visibility">>) =>
      write(`edit ${change.name ?? change.visibility}`, () => {
        const board = find(id, BoardUpdateError);
        // Checked before anything is assigned, so a refused edit changes nothing.
        if (change.name) takeName(id, change.name, BoardUpdateError);
        return describe(Object.assign(board, change));
      }),
    deleteBoard: (id: string) =>
      write(`delete ${boards.find((board) => board.id === id)?.name}`, () => {
        boards.splice(boards.indexOf(find(id, BoardDeletionError)), 1);
      }),
    orderBoards: ({ boardIds, previousBoardIds }: { boardIds: string[]; previousBoardIds: string[] }) =>
      write("order", () => {
        const now = boards.map(({ id }) => id);
        // Must be compared before the next check, which sorts `now` in place.
        if (previousBoardIds.join() !== now.join()) throw new BoardOrderError(409);
        if ([...boardIds].sort().join() !== now.sort().join() || boardIds[0] !== INBOX) {
          throw new BoardOrderError(400);
        }
        boards.sort((a, b) => boardIds.indexOf(a.id) - boardIds.indexOf(b.id));
        return { boardIds };
      }),
    saveMany: (ids: string[], boardId: string, isSaved: boolean) =>
      write(isSaved ? "save" : "unsave", () => {
        const board = find(boardId, OrvelResponseError);
        // Pictures that have gone can't be saved, but can still be taken off.
        const completed = ids.filter((id) => !isSaved || !gone.has(id));
        // Only these alter the board: a picture that is on it already keeps its place.
        const changed = completed.filter((id) => board.saves.includes(id) !== isSaved);
        board.saves = isSaved
          ? [...board.saves, ...changed]
          : board.saves.filter((id) => !changed.includes(id));
        if (completed.length === ids.length) return { completed, changed };
        // The others are saved all the same. Of 3 pictures with 1 gone, 2 are saved and the error
        // carries their ids.
        throw Object.assign(new Error("Invalid batch save response"), { completed, changed });
      }),
  };
  return {
    client: client as unknown as OrganiseClient & OrvelClient,
    boards,
    /** Pictures that are no longer in Orvel. */
    gone,
    writes,
  };
}
