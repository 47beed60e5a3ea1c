/*
 * Turns what pages want of boards, their members and their saves into requests that the endpoint
 * contracts describe. Requests usually go through requestTyped, often with an error class that
 * tells callers which kind of step failed, and the methods then pick out the part of the answer
 * that is wanted. The batch save is different: it takes the raw answer from send, because it needs
 * the body of a refusal too. Nothing is remembered between calls, so callers keep lists and order
 * their requests themselves.
 */
import type { Question } from "@contracts/endpoint";
import * as contract from "@contracts/orvel-boards";
import {
  BoardCreateError,
  BoardDeletionError,
  BoardOrderError,
  BoardRequestError,
  BoardUpdateError,
  OrvelResponseError,
} from "./errors";
import { NO_STORE, ORVEL_PAGE_SIZES, type Requests } from "./requests";

/**
 * Taken from the contract, so a change to the endpoint's body shows up as a type error at the
 * callers.
 */
type NewBoard = Question<typeof contract.createBoard>["body"];
type BoardChange = Question<typeof contract.editBoard>["body"];

/** What an address says of a board. */
export interface BoardTarget {
  id: string;
  slug: string;
  /** Shows it as strangers see it. */
  publicOnly: boolean;
}
/** What went through, when a part of a batch failed. */
interface BatchReceipt {
  /**
   * Ids of items, not a count, so that a caller can tell which ones are left.
   */
  completed: string[];
  /** Those that were not as wanted before. */
  changed?: string[];
}

/** Boards, the people on them, and what is saved there. */
export function createBoardClient({ requestTyped, send }: Requests) {
  /** With a warning where not everybody could be invited. */
  const composeBoard = (body: NewBoard, signal?: AbortSignal) =>
    requestTyped(contract.createBoard, { body, signal }, BoardCreateError);

  return {
    boards: async (signal?: AbortSignal) =>
      (await requestTyped(contract.listBoards, { signal }, BoardRequestError, NO_STORE)).boards,
    board(
      { id, publicOnly }: Pick<BoardTarget, "id" | "publicOnly">,
      signal?: AbortSignal,
      cursor?: string | null,
    ) {
      // A null or empty cursor becomes undefined, which asks for the first page. publicOnly is "1"
      // or undefined, never "0".
      const query = {
        limit: ORVEL_PAGE_SIZES.board,
        includeTotal: "1",
        cursor: cursor || undefined,
        publicOnly: publicOnly ? "1" : undefined,
      };
      return requestTyped(contract.readBoard, { path: { id }, query, signal }, BoardRequestError, NO_STORE);
    },
    async boardSettings(id: string, signal?: AbortSignal) {
      // Uses the endpoint that also lists the board's items, and limits them to one since only the
      // board itself is returned.
      const asked = { path: { id }, query: { limit: 1, includeTotal: "1" }, signal };
      return (await requestTyped(contract.readBoard, asked, BoardRequestError)).board;
    },
    /** How many saves would go with the board. */
    async savesOnlyOn(id: string) {
      // Again one item at most, as only the count matters. A count of 0 is kept, while a missing
      // one becomes null, so callers can tell "none" from "not told".
      const asked = { path: { id }, query: { limit: 1, countOnlyHere: "1" } };
      return (await requestTyped(contract.readBoard, asked, BoardRequestError)).onlyHere ?? null;
    },
    composeBoard,
    // Drops everything but the board, including the warning about invitations. Whoever has to show
    // that calls composeBoard instead.
    createBoard: async (body: NewBoard, signal?: AbortSignal) => (await composeBoard(body, signal)).board,
    editBoard: async (id: string, body: BoardChange, signal?: AbortSignal) =>
      (await requestTyped(contract.editBoard, { path: { id }, body, signal }, BoardUpdateError)).board,
    deleteBoard: (id: string, signal?: AbortSignal): Promise<unknown> =>
      requestTyped(contract.deleteBoard, { path: { id }, signal }, BoardDeletionError),
    orderBoards: (body: { boardIds: string[]; previousBoardIds: string[] }, signal?: AbortSignal) =>
      requestTyped(contract.orderBoards, { body, signal }, BoardOrderError),
    boardMembers: (id: string, signal?: AbortSignal) =>
      requestTyped(contract.readBoardMembers, { path: { id }, signal }, BoardRequestError, NO_STORE),
    addBoardMember: (id: string, userId: string, signal?: AbortSignal) =>
      requestTyped(contract.addBoardMember, { path: { id }, body: { userId }, signal }, BoardRequestError),
    removeBoardMember: (id: string, user: string, signal?: AbortSignal) =>
      requestTyped(contract.removeBoardMember, { path: { id, user }, signal }, BoardRequestError),
    searchProfiles: (q: string, signal?: AbortSignal) =>
      requestTyped(contract.searchPeople, { query: { q }, signal }, BoardRequestError, NO_STORE),
    /** The ids of the person's boards that hold an item. */
    membership: async (mediaId: string, signal?: AbortSignal) =>
      (await requestTyped(contract.readSaves, { query: { mediaId }, signal })).boardIds,
    // The flag picks the action, so the same call saves and takes back. It accepts no signal: a
    // caller can't call it off once it has begun. Without an error class of its own, a failure is
    // whatever requestTyped throws by default.
    save: (mediaId: string, boardId: string, save: boolean, feedEvent?: unknown): Promise<unknown> =>
      requestTyped(contract.changeSaves, {
        body: { mediaId, boardId, targetType: "media", action: save ? "save" : "unsave", feedEvent },
      }),
    /** An error carries the receipt of what went through. */
    async saveMany(
      mediaIds: readonly string[],
      boardId: string,
      save: boolean,
      signal?: AbortSignal,
    ): Promise<BatchReceipt> {
      const action = save ? "save" : "unsave";
      // The answer's status is looked at only after its body has been read, since a refusal may
      // still list items that went through.
      const answer = await send(contract.changeSaves, { body: { mediaIds, boardId, action }, signal });
      // A body that isn't JSON counts as an empty object: completed is then empty and changed
      // stays undefined.
      const { completed = [], changed }: Partial<BatchReceipt> = await answer.json().catch(() => ({}));
      const receipt = { completed, changed };
      // The receipt's fields lie directly on the error, next to its status, so a caller can read
      // completed from what it catches.
      if (!answer.ok) throw Object.assign(new OrvelResponseError(answer.status), receipt);
      // Repeated ids count once: for a, a, b two completed ids are enough, and with only one this
      // throws even though the service answered with success. That error is a plain one, for which
      // statusOf gives 0. An empty list of ids passes, with an empty receipt.
      if (completed.length < new Set(mediaIds).size) {
        throw Object.assign(new Error("Some have gone"), receipt);
      }
      return receipt;
    },
  };
}
