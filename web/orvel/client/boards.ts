import type { Question } from "@contracts/endpoint";
import * as contract from "@contracts/orvel-boards";
import { isRecord } from "@contracts/values";
import {
  BoardCreateError,
  BoardDeletionError,
  BoardOrderError,
  BoardRequestError,
  BoardUpdateError,
  OrvelResponseError,
} from "./errors";
import type { MediaItem } from "./record";
import {
  hasId,
  NO_STORE,
  normalizeBoardRecord,
  normalizeProfileList,
  ORVEL_PAGE_SIZES,
  type Requests,
  readMediaList,
} from "./requests";

type NewBoard = Question<typeof contract.createBoard>["body"];
type BoardChange = Question<typeof contract.editBoard>["body"];

/** What an address says of a board. */
export interface BoardTarget {
  id: string;
  slug: string;
  /** Shows it as strangers see it. */
  publicOnly: boolean;
}
/** As the service tells it: whoever asks checks all but the media. */
export interface BoardPageAnswer {
  board: unknown;
  media: MediaItem[];
  hasMore?: unknown;
  nextCursor?: unknown;
}
/** What went through, when a part of a batch failed. */
export interface BatchReceipt {
  completed: string[];
  /** Those that were not as wanted before. */
  changed?: string[];
}

function readBoard(body: unknown): unknown {
  const board = isRecord(body) ? body.board : null;
  if (!isRecord(board)) throw new Error("Invalid board");
  return normalizeBoardRecord(board);
}

/** The texts of a list that are among others, each once. */
const textsAmong = (list: unknown, known: readonly string[]): string[] =>
  Array.isArray(list) ? [...new Set(list)].filter((entry) => known.includes(entry)) : [];

/** Boards, the people on them, and what is saved there. */
export function createBoardClient({ ask, send }: Requests) {
  return {
    async boards(signal?: AbortSignal): Promise<unknown[]> {
      const body = await ask(contract.listBoards, { signal }, BoardRequestError, NO_STORE);
      if (!isRecord(body) || !Array.isArray(body.boards)) throw new Error("Invalid boards response");
      return body.boards.map(normalizeBoardRecord);
    },
    async board(
      { id, publicOnly }: Pick<BoardTarget, "id" | "publicOnly">,
      signal?: AbortSignal,
      cursor?: string | null,
    ): Promise<BoardPageAnswer> {
      const limit = ORVEL_PAGE_SIZES.board;
      const query = {
        limit,
        includeTotal: "1",
        cursor: cursor || undefined,
        publicOnly: publicOnly ? "1" : undefined,
      };
      const asked = { path: { id }, query, signal };
      const body = await ask(contract.readBoard, asked, BoardRequestError, NO_STORE);
      const isMedia = (item: unknown) =>
        hasId(item) && (item.mediaType === "image" || item.mediaType === "video");
      if (!Array.isArray(body.media) || !body.media.every(isMedia)) throw new Error("Invalid board media");
      return {
        ...body,
        board: readBoard(body),
        media: readMediaList(body, "media", limit, { strict: true }),
      };
    },
    async boardSettings(id: string, signal?: AbortSignal) {
      const asked = { path: { id }, query: { limit: 1, includeTotal: "1" }, signal };
      return readBoard(await ask(contract.readBoard, asked, BoardRequestError));
    },
    createBoard: async (body: NewBoard, signal?: AbortSignal) =>
      readBoard(await ask(contract.createBoard, { body, signal }, BoardCreateError)),
    async composeBoard(body: NewBoard, signal?: AbortSignal) {
      const told = await ask(contract.createBoard, { body, signal }, BoardCreateError);
      return { board: readBoard(told), warning: told.warning || undefined };
    },
    editBoard: async (id: string, body: BoardChange, signal?: AbortSignal) =>
      readBoard(await ask(contract.editBoard, { path: { id }, body, signal }, BoardUpdateError)),
    deleteBoard: (id: string, signal?: AbortSignal) =>
      ask(contract.deleteBoard, { path: { id }, signal }, BoardDeletionError),
    orderBoards: (body: { boardIds: string[]; previousBoardIds: string[] }, signal?: AbortSignal) =>
      ask(contract.orderBoards, { body, signal }, BoardOrderError),
    async boardMembers(id: string, signal?: AbortSignal) {
      const asked = { path: { id }, signal };
      const body = await ask(contract.readBoardMembers, asked, BoardRequestError, NO_STORE);
      return { ...body, members: normalizeProfileList(body.members) };
    },
    addBoardMember: (id: string, userId: string, signal?: AbortSignal) =>
      ask(contract.addBoardMember, { path: { id }, body: { userId }, signal }, BoardRequestError),
    removeBoardMember: (id: string, user: string, signal?: AbortSignal) =>
      ask(contract.removeBoardMember, { path: { id, user }, signal }, BoardRequestError),
    async searchProfiles(q: string, signal?: AbortSignal) {
      const body = await ask(contract.searchPeople, { query: { q }, signal }, BoardRequestError, NO_STORE);
      return { ...body, profiles: normalizeProfileList(body.profiles) };
    },
    /** The ids of the person's boards that hold an item. */
    membership: async (mediaId: string, signal?: AbortSignal): Promise<unknown> =>
      (await ask(contract.readSaves, { query: { mediaId }, signal })).boardIds,
    save: (mediaId: string, boardId: string, save: boolean, feedEvent?: unknown) =>
      ask(contract.changeSaves, {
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
      const answer = await send(contract.changeSaves, { body: { mediaIds, boardId, action }, signal });
      const told: unknown = await answer.json().catch(() => null);
      const { completed: saved, changed } = isRecord(told) ? told : {};
      const completed = textsAmong(saved, mediaIds);
      const receipt = {
        completed,
        ...(Array.isArray(changed) && { changed: textsAmong(changed, completed) }),
      };
      if (!answer.ok) throw Object.assign(new OrvelResponseError(answer.status), receipt);
      if (completed.length !== new Set(mediaIds).size) {
        throw Object.assign(new Error("Invalid batch save response"), receipt);
      }
      return receipt;
    },
  };
}
