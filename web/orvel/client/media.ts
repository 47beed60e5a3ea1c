import { isRecord } from "@contracts/values";
import { parseMediaDetail } from "./detail-check";
import { MediaRequestError, OwnerRequestError, ReportRequestError, SearchRequestError } from "./errors";
import type { MediaItem } from "./record";
import { createRelated } from "./related";
import {
  clampLimit,
  jsonRequestInit,
  NO_STORE_JSON,
  normalizeProfileList,
  ORVEL_PAGE_SIZES,
  type OrvelClientOptions,
  queryOf,
  type Requests,
  readMediaList,
} from "./requests";

export interface SearchRequest {
  query: string;
  /** "#rrggbb" */
  color: string | null;
  filters: {
    type: "all" | "image" | "video";
    source?: string | null;
    owner?: { id: string; label: string } | null;
  };
}
export type SimilarMode = "image" | "text" | "blend";

const LONGEST_TOLD_ERROR = 200;

/** One picture or film, and finding them. */
export function createMediaClient(requests: Requests, options: OrvelClientOptions) {
  const { request, requestJson, requestTyped } = requests;
  const at = (id: string, more = "") => `media/${encodeURIComponent(id)}${more}`;
  const detail = async (id: string, signal?: AbortSignal) =>
    parseMediaDetail(await requestJson(at(id), { signal: signal ?? null }), id);
  const withItems = (body: Record<string, unknown>, items: MediaItem[]) => ({ ...body, items });

  return {
    async image(id: string, signal?: AbortSignal): Promise<MediaItem> {
      const init = { ...NO_STORE_JSON, signal: signal ?? null };
      return parseMediaDetail(await requestTyped(at(id), MediaRequestError, init), id);
    },
    update: (id: string, body: unknown, signal?: AbortSignal) =>
      requestTyped(at(id), OwnerRequestError, jsonRequestInit(body, "PATCH", signal)),
    remove: (id: string, signal?: AbortSignal) =>
      requestTyped(at(id), OwnerRequestError, {
        method: "DELETE",
        headers: { "content-type": "application/json" },
        signal: signal ?? null,
      }),
    viewed: async (id: string, signal?: AbortSignal): Promise<unknown> =>
      (await requestJson(at(id, "/view"), { method: "POST", body: "{}", signal: signal ?? null })).viewCount,
    savedCount: async (id: string, signal?: AbortSignal) => (await detail(id, signal)).savedCount ?? 0,
    async savers(id: string, signal?: AbortSignal, cursor?: string) {
      const body = await requestJson(at(id, `/savers${queryOf({ cursor })}`), { signal: signal ?? null });
      return { ...body, users: normalizeProfileList(body.users) };
    },
    share: async (id: string, signal?: AbortSignal) =>
      (await requestJson(at(id, "/share"), { method: "POST", signal: signal ?? null })).url,
    async reaction(id: string, signal?: AbortSignal) {
      const { likeCount, viewerReacted } = await detail(id, signal);
      return { count: likeCount ?? 0, liked: viewerReacted ?? false };
    },
    async react(id: string, like: boolean, signal?: AbortSignal, feedEvent?: unknown) {
      const body = { targetId: id, targetType: "media", action: like ? "like" : "remove", feedEvent };
      const told = await requestJson("reactions", jsonRequestInit(body, "POST", signal));
      return { count: told.reactionCount, liked: told.viewerReacted, didMutate: told.didMutate === true };
    },
    async likers(id: string, signal?: AbortSignal) {
      const query = queryOf({ targetType: "media", targetId: id, limit: ORVEL_PAGE_SIZES.likers });
      const body = await requestJson(`reactions${query}`, { signal: signal ?? null });
      return { ...body, likers: normalizeProfileList(body.likers) };
    },
    report: (id: string, body: unknown, signal?: AbortSignal) =>
      requestTyped(at(id, "/report"), ReportRequestError, jsonRequestInit(body, "POST", signal)),
    related: createRelated(requests, options),
    async similar(id: string, signal?: AbortSignal, mode?: SimilarMode) {
      const body = await requestTyped(at(id, `/similar${queryOf({ similar: mode })}`), SearchRequestError, {
        ...NO_STORE_JSON,
        signal: signal ?? null,
      });
      return withItems(body, readMediaList(body, "items", ORVEL_PAGE_SIZES.similar, { strict: true }));
    },
    async search(
      { query, color, filters }: SearchRequest,
      signal?: AbortSignal,
      cursor?: string,
      limit: number = ORVEL_PAGE_SIZES.search,
      purpose?: "prefetch",
    ) {
      const asked = queryOf({
        limit: clampLimit(limit, ORVEL_PAGE_SIZES.search),
        q: query,
        color: color?.slice(1),
        cursor,
        type: filters.type !== "all" && filters.type,
        source: filters.source,
        owner: filters.owner?.id,
        purpose,
      });
      const body = await requestTyped(`search${asked}`, SearchRequestError, {
        ...NO_STORE_JSON,
        signal: signal ?? null,
      });
      return withItems(body, readMediaList(body, "items", ORVEL_PAGE_SIZES.search, { strict: true }));
    },
    async suggest(q: string, signal?: AbortSignal) {
      const query = new URLSearchParams({ q, limit: String(ORVEL_PAGE_SIZES.suggestions) });
      const init = { ...NO_STORE_JSON, signal: signal ?? null };
      const body = await requestTyped(`search/suggest?${query}`, SearchRequestError, init);
      return { ...body, suggestions: normalizeProfileList(body.suggestions) };
    },
    async uploadSearch(file: File, signal?: AbortSignal, mode?: SimilarMode) {
      const body = new FormData();
      body.set("image", file);
      const answer = await request(`search/image${queryOf({ similar: mode })}`, {
        method: "POST",
        body,
        headers: { Accept: "application/json" },
        signal: signal ?? null,
      });
      if (!answer.ok) {
        const told: unknown = await answer.json().catch(() => null);
        const text = isRecord(told) && typeof told.error === "string" ? told.error : "";
        throw new SearchRequestError(answer.status, text.slice(0, LONGEST_TOLD_ERROR) || undefined);
      }
      const found = await answer.json();
      const limit = ORVEL_PAGE_SIZES.uploadSearch;
      return withItems(found, readMediaList(found, "items", limit, { imagesOnly: true }));
    },
  };
}
