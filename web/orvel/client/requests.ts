import type { AnswerTo, Endpoint, Question } from "@contracts/endpoint";
import { ORVEL_API_BASE } from "@contracts/orvel";
import { isRecord } from "@contracts/values";
import { requestOf } from "@engine/cloud/request";
import type { RawRecord } from "./compact";
import { type AnswerErrorClass, OrvelResponseError } from "./errors";
import { type MediaItem, normalizeMediaRecord, normalizeMediaUrl } from "./record";
import type { Fetch } from "./session-fetch";

export const ORVEL_PAGE_SIZES = {
  feed: 80,
  search: 120,
  similar: 96,
  uploadSearch: 96,
  board: 72,
  profileUploads: 48,
  related: 24,
  likers: 36,
  suggestions: 7,
} as const;

export interface OrvelClientOptions {
  fetch: Fetch;
  /** Whom cached and prefetched answers must belong to. */
  identity?: () => string;
}

export const NO_STORE: RequestInit = { cache: "no-store" };
export const NO_STORE_JSON: RequestInit = { cache: "no-store", headers: { Accept: "application/json" } };

export const jsonRequestInit = (body: unknown, method = "POST", signal?: AbortSignal): RequestInit => ({
  method,
  signal: signal ?? null,
  headers: { "content-type": "application/json" },
  body: JSON.stringify(body),
});

export const clampLimit = (limit: number, most: number): number =>
  Math.min(most, Math.max(1, Math.floor(limit)));

type Asked<E extends Endpoint> = Question<E> & { signal?: AbortSignal };

export function createRequests({ fetch }: OrvelClientOptions) {
  const request = (path: string, init?: RequestInit) => fetch(`${ORVEL_API_BASE}/${path}`, init);

  async function read(answer: Response, ErrorClass: AnswerErrorClass) {
    if (answer.ok) return answer.json();
    const error = new ErrorClass(answer.status);
    if (answer.status === 409) {
      const told: unknown = await answer.json().catch(() => null);
      if (isRecord(told) && told.code === "board_name_taken") error.nameTaken = true;
    }
    throw error;
  }

  /** Sends what the contracts have a record of. `init` says how, such as past all stores. */
  function send<E extends Endpoint>(
    endpoint: E,
    question: Asked<E>,
    init: RequestInit = {},
  ): Promise<Response> {
    const { address, method, contentType, body } = requestOf(endpoint, question);
    const headers = { ...init.headers, ...(contentType && { "content-type": contentType }) };
    const signal = question.signal ?? null;
    return fetch(address, { ...init, method, headers, signal, body: body ?? init.body ?? null });
  }

  /** The same, for the answer; any other is a `Failed`. */
  async function ask<E extends Endpoint>(
    endpoint: E,
    question: Asked<E>,
    Failed: AnswerErrorClass = OrvelResponseError,
    init?: RequestInit,
  ): Promise<AnswerTo<E>> {
    return read(await send(endpoint, question, init), Failed);
  }

  return {
    ask,
    send,
    request,
    requestTyped: async (path: string, Failed: AnswerErrorClass, init?: RequestInit) =>
      read(await request(path, init), Failed),
  };
}
export type Requests = ReturnType<typeof createRequests>;

export function normalizeClientMedia(record: RawRecord): MediaItem {
  const item = normalizeMediaRecord(record);
  return item.previewUrl ? item : { ...item, previewUrl: item.src };
}
export const hasId = (value: unknown): value is RawRecord =>
  isRecord(value) && typeof value.id === "string" && value.id !== "";
/** Those of a list that are media at all. */
export const mediaIn = (list: unknown): MediaItem[] =>
  Array.isArray(list) ? list.filter(hasId).map(normalizeClientMedia) : [];

interface ListRules {
  /** Refuses the whole list when anything in it can't be shown yet. */
  strict?: boolean;
  imagesOnly?: boolean;
}

/** The media under `key` of an answer; throws when the list isn't what was asked for. */
export function readMediaList(
  body: unknown,
  key: string,
  most: number,
  { strict, imagesOnly }: ListRules = {},
): MediaItem[] {
  const list = isRecord(body) ? body[key] : null;
  if (!Array.isArray(list) || list.length > most || !list.every(hasId)) {
    throw new Error(`Invalid ${key} response`);
  }
  const isShown = ({ mediaType, status }: RawRecord) =>
    (mediaType === "image" || mediaType === "video") && (status === undefined || status === "ready");
  if (strict && !list.every(isShown)) throw new Error(`Invalid ${key} media`);
  const items = list.map(normalizeClientMedia);
  return imagesOnly ? items.filter(({ mediaType }) => mediaType === "image") : items;
}

export const normalizeAvatarRecord = <T extends RawRecord>(person: T): T =>
  typeof person.avatarUrl === "string"
    ? { ...person, avatarUrl: normalizeMediaUrl(person.avatarUrl) }
    : person;

export const normalizeProfileList = (list: unknown): unknown =>
  Array.isArray(list) ? list.map((entry) => (isRecord(entry) ? normalizeAvatarRecord(entry) : entry)) : list;

export function normalizeBoardRecord(board: unknown): unknown {
  if (!isRecord(board)) return board;
  const url = (value: unknown) => (typeof value === "string" ? normalizeMediaUrl(value) : value);
  return {
    ...board,
    ...("coverUrl" in board && { coverUrl: url(board.coverUrl) }),
    ...(Array.isArray(board.coverUrls) && { coverUrls: board.coverUrls.map(url) }),
    ...("memberPreviews" in board && { memberPreviews: normalizeProfileList(board.memberPreviews) }),
  };
}
