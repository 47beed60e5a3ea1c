import type { AnswerTo, Endpoint, Question } from "@contracts/endpoint";
import { isRecord } from "@contracts/values";
import { requestOf } from "@service/session/request";
import { type AnswerErrorClass, OrvelResponseError } from "./errors";
import type { MediaItem } from "./record";
import type { Fetch } from "./session-fetch";

export const ORVEL_PAGE_SIZES = {
  feed: 80,
  search: 120,
  board: 72,
  profileUploads: 48,
  library: 96,
  related: 24,
  likers: 36,
  suggestions: 7,
} as const;

export interface OrvelClientOptions {
  fetch: Fetch;
  /** Whom cached and prefetched answers must belong to. */
  identity?: () => string;
}

/** An answer with pictures, of which callers need less than the service tells. */
export type Listed<E extends Endpoint> = Omit<AnswerTo<E>, "items"> & { items: MediaItem[] };

export const NO_STORE: RequestInit = { cache: "no-store" };
export const NO_STORE_JSON: RequestInit = { cache: "no-store", headers: { Accept: "application/json" } };

type Asked<E extends Endpoint> = Question<E> & { signal?: AbortSignal };

/** Answers come as the contracts promise them: the service's own tests hold it to that. */
export function createRequests({ fetch }: Pick<OrvelClientOptions, "fetch">) {
  /** `init` says how, such as past all stores. */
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

  return {
    send,
    /** The same, for the answer; one that says no is a `Failed`. */
    async requestTyped<E extends Endpoint>(
      endpoint: E,
      question: Asked<E>,
      Failed: AnswerErrorClass = OrvelResponseError,
      init?: RequestInit,
    ): Promise<AnswerTo<E>> {
      const answer = await send(endpoint, question, init);
      if (answer.ok) return answer.json();
      const error = new Failed(answer.status);
      const told: unknown = answer.status === 409 && (await answer.json().catch(() => null));
      if (isRecord(told) && told.code === "board_name_taken") error.nameTaken = true;
      throw error;
    },
  };
}
export type Requests = ReturnType<typeof createRequests>;
