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
import { parseMediaDetail } from "./detail-check";
import {
  MediaRequestError,
  OrvelResponseError,
  OwnerRequestError,
  ReportRequestError,
  SearchRequestError,
} from "./errors";
import type { MediaItem } from "./record";
import { createRelated } from "./related";
import {
  clampLimit,
  NO_STORE_JSON,
  normalizeProfileList,
  ORVEL_PAGE_SIZES,
  type OrvelClientOptions,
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
export type { SimilarMode };

/** Whoever asks for a change makes sure that it was the wanted one. */
type Receipt = Record<string, unknown>;

const LONGEST_TOLD_ERROR = 200;

/** One picture or film, and finding them. */
export function createMediaClient(requests: Requests, options: OrvelClientOptions) {
  const { ask, send } = requests;
  const detail = async (id: string, signal?: AbortSignal) =>
    parseMediaDetail(await ask(contract.readMedia, { path: { id }, signal }), id);
  const withItems = <Body extends object>(
    body: Body,
    items: MediaItem[],
  ): Omit<Body, "items"> & { items: MediaItem[] } => ({ ...body, items });

  return {
    async image(id: string, signal?: AbortSignal): Promise<MediaItem> {
      const asked = { path: { id }, signal };
      return parseMediaDetail(await ask(contract.readMedia, asked, MediaRequestError, NO_STORE_JSON), id);
    },
    update: (
      id: string,
      body: Question<typeof contract.editMedia>["body"],
      signal?: AbortSignal,
    ): Promise<Receipt> => ask(contract.editMedia, { path: { id }, body, signal }, OwnerRequestError),
    remove: (id: string, signal?: AbortSignal): Promise<Receipt> =>
      ask(contract.removeMedia, { path: { id }, signal }, OwnerRequestError, {
        headers: { "content-type": "application/json" },
      }),
    viewed: async (id: string, signal?: AbortSignal): Promise<unknown> =>
      (await ask(contract.countView, { path: { id }, signal }, OrvelResponseError, { body: "{}" })).viewCount,
    savedCount: async (id: string, signal?: AbortSignal) => (await detail(id, signal)).savedCount ?? 0,
    async savers(id: string, signal?: AbortSignal, cursor?: string) {
      const body = await ask(contract.listSavers, { path: { id }, query: { cursor }, signal });
      return { ...body, users: normalizeProfileList(body.users) };
    },
    share: async (id: string, signal?: AbortSignal) =>
      (await ask(contract.shareMedia, { path: { id }, signal })).url,
    async reaction(id: string, signal?: AbortSignal) {
      const { likeCount, viewerReacted } = await detail(id, signal);
      return { count: likeCount ?? 0, liked: viewerReacted ?? false };
    },
    async react(id: string, like: boolean, signal?: AbortSignal, feedEvent?: unknown) {
      const action = like ? "like" : "remove";
      const body = { targetId: id, targetType: "media", action, feedEvent } as const;
      const told = await ask(contract.reactToMedia, { body, signal });
      return { count: told.reactionCount, liked: told.viewerReacted, didMutate: told.didMutate === true };
    },
    async likers(id: string, signal?: AbortSignal) {
      const query = { targetType: "media", targetId: id, limit: ORVEL_PAGE_SIZES.likers } as const;
      const body = await ask(contract.listLikers, { query, signal });
      return { ...body, likers: normalizeProfileList(body.likers) };
    },
    report: (
      id: string,
      body: Question<typeof contract.reportMedia>["body"],
      signal?: AbortSignal,
    ): Promise<Receipt> => ask(contract.reportMedia, { path: { id }, body, signal }, ReportRequestError),
    related: createRelated(requests, options),
    async similar(id: string, signal?: AbortSignal, mode?: SimilarMode) {
      const asked = { path: { id }, query: { similar: mode }, signal };
      const body = await ask(listSimilar, asked, SearchRequestError, NO_STORE_JSON);
      return withItems(body, readMediaList(body, "items", ORVEL_PAGE_SIZES.similar, { strict: true }));
    },
    async search(
      { query, color, filters }: SearchRequest,
      signal?: AbortSignal,
      cursor?: string,
      limit: number = ORVEL_PAGE_SIZES.search,
      purpose?: "prefetch",
    ) {
      const asked = {
        limit: clampLimit(limit, ORVEL_PAGE_SIZES.search),
        q: query || undefined,
        color: color?.slice(1) || undefined,
        cursor: cursor || undefined,
        type: filters.type === "all" ? undefined : filters.type,
        source: filters.source || undefined,
        owner: filters.owner?.id || undefined,
        purpose,
      };
      const body = await ask(searchOrvel, { query: asked, signal }, SearchRequestError, NO_STORE_JSON);
      return withItems(body, readMediaList(body, "items", ORVEL_PAGE_SIZES.search, { strict: true }));
    },
    async suggest(q: string, signal?: AbortSignal) {
      const query = { q, limit: ORVEL_PAGE_SIZES.suggestions };
      const body = await ask(suggestSearches, { query, signal }, SearchRequestError, NO_STORE_JSON);
      return { ...body, suggestions: normalizeProfileList(body.suggestions) };
    },
    async uploadSearch(file: File, signal?: AbortSignal, mode?: SimilarMode) {
      const body = new FormData();
      body.set("image", file);
      const answer = await send(
        searchByImage,
        { query: { similar: mode }, signal },
        { body, headers: { Accept: "application/json" } },
      );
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
