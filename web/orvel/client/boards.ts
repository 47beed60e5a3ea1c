import { isRecord } from "@contracts/values";
import {
  type AnswerErrorClass,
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
  jsonRequestInit,
  NO_STORE,
  normalizeBoardRecord,
  normalizeProfileList,
  ORVEL_PAGE_SIZES,
  queryOf,
  type Requests,
  readMediaList,
} from "./requests";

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
export function createBoardClient({ request, requestTyped, requestJson }: Requests) {
  const at = (id: string, more = "") => `boards/${encodeURIComponent(id)}${more}`;
  const withProfiles = async (path: string, name: "members" | "profiles", signal?: AbortSignal) => {
    const body = await requestTyped(path, BoardRequestError, { ...NO_STORE, signal: signal ?? null });
    return { ...body, [name]: normalizeProfileList(body[name]) };
  };
  const change = async (
    path: string,
    method: string,
    Failed: AnswerErrorClass,
    body: unknown,
    signal?: AbortSignal,
  ) => requestTyped(path, Failed, jsonRequestInit(body, method, signal));
  const remove = (path: string, Failed: AnswerErrorClass, signal?: AbortSignal) =>
    requestTyped(path, Failed, { method: "DELETE", signal: signal ?? null });

  return {
    async boards(signal?: AbortSignal): Promise<unknown[]> {
      const body = await requestTyped("boards", BoardRequestError, { ...NO_STORE, signal: signal ?? null });
      if (!isRecord(body) || !Array.isArray(body.boards)) throw new Error("Invalid boards response");
      return body.boards.map(normalizeBoardRecord);
    },
    async board(
      { id, publicOnly }: Pick<BoardTarget, "id" | "publicOnly">,
      signal?: AbortSignal,
      cursor?: string | null,
    ): Promise<BoardPageAnswer> {
      const limit = ORVEL_PAGE_SIZES.board;
      const query = queryOf({ limit, includeTotal: 1, cursor, publicOnly: publicOnly && 1 });
      const init = { ...NO_STORE, signal: signal ?? null };
      const body = await requestTyped(at(id, query), BoardRequestError, init);
      const isMedia = (item: unknown) =>
        hasId(item) && (item.mediaType === "image" || item.mediaType === "video");
      if (!Array.isArray(body.media) || !body.media.every(isMedia)) throw new Error("Invalid board media");
      return {
        ...body,
        board: readBoard(body),
        media: readMediaList(body, "media", limit, { strict: true }),
      };
    },
    boardSettings: async (id: string, signal?: AbortSignal) =>
      readBoard(
        await requestTyped(at(id, "?limit=1&includeTotal=1"), BoardRequestError, { signal: signal ?? null }),
      ),
    createBoard: async (body: unknown, signal?: AbortSignal) =>
      readBoard(await change("boards", "POST", BoardCreateError, body, signal)),
    async composeBoard(body: unknown, signal?: AbortSignal) {
      const told = await change("boards", "POST", BoardCreateError, body, signal);
      const warning = typeof told.warning === "string" && told.warning ? told.warning : undefined;
      return { board: readBoard(told), warning };
    },
    editBoard: async (id: string, body: unknown, signal?: AbortSignal) =>
      readBoard(await change(at(id), "PATCH", BoardUpdateError, body, signal)),
    deleteBoard: (id: string, signal?: AbortSignal) => remove(at(id), BoardDeletionError, signal),
    orderBoards: (body: { boardIds: string[]; previousBoardIds: string[] }, signal?: AbortSignal) =>
      change("boards/order", "PATCH", BoardOrderError, body, signal),
    boardMembers: (id: string, signal?: AbortSignal) => withProfiles(at(id, "/members"), "members", signal),
    addBoardMember: (id: string, userId: string, signal?: AbortSignal) =>
      change(at(id, "/members"), "POST", BoardRequestError, { userId }, signal),
    removeBoardMember: (id: string, userId: string, signal?: AbortSignal) =>
      remove(at(id, `/members/${encodeURIComponent(userId)}`), BoardRequestError, signal),
    searchProfiles: (query: string, signal?: AbortSignal) =>
      withProfiles(`profiles/search?q=${encodeURIComponent(query)}`, "profiles", signal),
    /** The ids of the person's boards that hold an item. */
    membership: async (mediaId: string, signal?: AbortSignal): Promise<unknown> =>
      (await requestJson(`saves?mediaId=${encodeURIComponent(mediaId)}`, { signal: signal ?? null }))
        .boardIds,
    save: (mediaId: string, boardId: string, save: boolean, feedEvent?: unknown) =>
      requestJson(
        "saves",
        jsonRequestInit({
          mediaId,
          boardId,
          targetType: "media",
          action: save ? "save" : "unsave",
          feedEvent,
        }),
      ),
    /** An error carries the receipt of what went through. */
    async saveMany(
      mediaIds: readonly string[],
      boardId: string,
      save: boolean,
      signal?: AbortSignal,
    ): Promise<BatchReceipt> {
      const body = { mediaIds, boardId, action: save ? "save" : "unsave" };
      const answer = await request("saves", jsonRequestInit(body, "POST", signal));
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
