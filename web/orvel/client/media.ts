/*
 * Turns calls about a single media item, and searches for items, into typed requests. A typical
 * method names a contract, fills in its path, query or body, and leaves sending and failures to
 * requestTyped, with an error class that fits the subject. The small questions about saves and
 * reactions read the whole item and pick their fields from it. Searching by an uploaded picture
 * goes through send instead, since it sends a form and reads the service's words on failure.
 */
import type { Question } from "@contracts/endpoint";
import * as contract from "@contracts/orvel-media";
import {
  listSimilar,
  type SimilarMode,
  searchByImage,
  searchOrvel,
  suggestSearches,
} from "@contracts/orvel-search";
import { isRecord } from "@contracts/values";
import { MediaRequestError, OwnerRequestError, ReportRequestError, SearchRequestError } from "./errors";
import type { MediaItem } from "./record";
import { createRelated } from "./related";
import {
  type Listed,
  NO_STORE_JSON,
  ORVEL_PAGE_SIZES,
  type OrvelClientOptions,
  type Requests,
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
export type { SimilarMode };

/** One picture or film, and finding them. */
export function createMediaClient(requests: Requests, options: OrvelClientOptions) {
  const { requestTyped, send } = requests;
  // Read past all stores, because savedCount and reaction take their numbers from this answer and
  // an old copy would give old counts.
  const image = async (id: string, signal?: AbortSignal): Promise<MediaItem> => {
    const asked = { path: { id }, signal };
    return (await requestTyped(contract.readMedia, asked, MediaRequestError, NO_STORE_JSON)).media;
  };

  return {
    image,
    update: (id: string, body: Question<typeof contract.editMedia>["body"], signal?: AbortSignal) =>
      requestTyped(contract.editMedia, { path: { id }, body, signal }, OwnerRequestError),
    remove: (id: string, signal?: AbortSignal): Promise<unknown> =>
      requestTyped(contract.removeMedia, { path: { id }, signal }, OwnerRequestError),
    viewed: async (id: string, signal?: AbortSignal) =>
      (await requestTyped(contract.countView, { path: { id }, signal })).viewCount,
    savedCount: async (id: string, signal?: AbortSignal) => (await image(id, signal)).savedCount ?? 0,
    savers: (id: string, signal?: AbortSignal, cursor?: string) =>
      requestTyped(contract.listSavers, { path: { id }, query: { cursor }, signal }),
    share: async (id: string, signal?: AbortSignal) =>
      (await requestTyped(contract.shareMedia, { path: { id }, signal })).url,
    // Both fields may be missing from an item, which then counts as no likes and not liked.
    async reaction(id: string, signal?: AbortSignal) {
      const { likeCount = 0, viewerReacted = false } = await image(id, signal);
      return { count: likeCount, liked: viewerReacted };
    },
    // Taking a like back is the action remove at the same endpoint. The count and state returned
    // are the service's own, so callers need not add or subtract.
    async react(id: string, like: boolean, signal?: AbortSignal, feedEvent?: unknown) {
      const action = like ? "like" : "remove";
      const body = { targetId: id, targetType: "media", action, feedEvent } as const;
      const { reactionCount, viewerReacted, didMutate } = await requestTyped(contract.reactToMedia, {
        body,
        signal,
      });
      return { count: reactionCount, liked: viewerReacted, didMutate };
    },
    likers: (id: string, signal?: AbortSignal) =>
      requestTyped(contract.listLikers, {
        query: { targetType: "media", targetId: id, limit: ORVEL_PAGE_SIZES.likers },
        signal,
      }),
    report: (id: string, body: Question<typeof contract.reportMedia>["body"], signal?: AbortSignal) =>
      requestTyped(contract.reportMedia, { path: { id }, body, signal }, ReportRequestError),
    related: createRelated(requests, options),
    similar: (id: string, signal?: AbortSignal, mode?: SimilarMode): Promise<Listed<typeof listSimilar>> =>
      requestTyped(
        listSimilar,
        { path: { id }, query: { similar: mode }, signal },
        SearchRequestError,
        NO_STORE_JSON,
      ),
    search(
      { query, color, filters }: SearchRequest,
      signal?: AbortSignal,
      cursor?: string | null,
      limit: number = ORVEL_PAGE_SIZES.search,
      purpose?: "prefetch",
    ): Promise<Listed<typeof searchOrvel>> {
      // Whatever is empty becomes undefined, so an empty query, a null cursor and the type "all"
      // count as not asked. The colour loses its first character: "#26221f" goes out as "26221f".
      const asked = {
        limit,
        q: query || undefined,
        color: color?.slice(1) || undefined,
        cursor: cursor || undefined,
        type: filters.type === "all" ? undefined : filters.type,
        source: filters.source || undefined,
        owner: filters.owner?.id || undefined,
        purpose,
      };
      return requestTyped(searchOrvel, { query: asked, signal }, SearchRequestError, NO_STORE_JSON);
    },
    suggest: (q: string, signal?: AbortSignal) =>
      requestTyped(
        suggestSearches,
        { query: { q, limit: ORVEL_PAGE_SIZES.suggestions }, signal },
        SearchRequestError,
        NO_STORE_JSON,
      ),
    async uploadSearch(
      file: File,
      signal?: AbortSignal,
      mode?: SimilarMode,
    ): Promise<Listed<typeof searchByImage>> {
      // The form travels in init, because the question holds only the query here, and send falls
      // back to init.body when there is no other. No content type is named with it, as fetch
      // writes the multipart boundary itself.
      const body = new FormData();
      body.set("image", file);
      const answer = await send(
        searchByImage,
        { query: { similar: mode }, signal },
        { ...NO_STORE_JSON, body },
      );
      if (answer.ok) return answer.json();
      // What is wrong with the picture, in a sentence.
      const told: unknown = await answer.json().catch(() => null);
      // An answer that isn't JSON, or has no text under error, gives an empty text here, and the
      // error is then built from the status alone.
      const text = isRecord(told) && typeof told.error === "string" ? told.error : "";
      throw new SearchRequestError(answer.status, text || undefined);
    },
  };
}
