import type { Question } from "@contracts/endpoint";
import * as contract from "@contracts/orvel-profiles";
import { isRecord } from "@contracts/values";
import type { RawRecord } from "./compact";
import { FollowRequestError, ProfileDetailsError, ProfileRequestError } from "./errors";
import { type MediaItem, normalizeMediaUrl } from "./record";
import {
  hasId,
  jsonRequestInit,
  NO_STORE,
  NO_STORE_JSON,
  normalizeAvatarRecord,
  normalizeBoardRecord,
  ORVEL_PAGE_SIZES,
  type Requests,
  readMediaList,
} from "./requests";

type LibraryQuery = Question<typeof contract.readLibrary>["query"];
export type LibraryTab = "uploads" | "saves";
/** Words by which an assistant knows a picture. */
export interface OrganiseLabels {
  title?: string;
  description?: string;
  tags: string[];
}
const LIBRARY_PAGE = 96;

function labelsOf(labels: RawRecord): OrganiseLabels {
  const text = (value: unknown, most: number) =>
    typeof value === "string" ? value.trim().slice(0, most) : "";
  const [title, description] = [text(labels.title, 120), text(labels.description, 300)];
  const tags = Array.isArray(labels.tags)
    ? labels.tags.map((tag) => text(tag, 40).toLowerCase()).filter(Boolean)
    : [];
  return {
    ...(title && { title }),
    ...(description && { description }),
    tags: [...new Set(tags)].slice(0, 24),
  };
}

function attachOrganiseLabels(raw: unknown, items: MediaItem[]) {
  const labels = new Map(
    (Array.isArray(raw) ? raw : [])
      .filter((item) => hasId(item) && isRecord(item.labels))
      .map((item) => [item.id, labelsOf(item.labels)]),
  );
  return items.map((item) => (labels.has(item.id) ? { ...item, organiseLabels: labels.get(item.id) } : item));
}

/** People, what they show of themselves, and their libraries. */
export function createProfileClient({ ask, requestTyped }: Requests) {
  const library = (query: LibraryQuery, signal?: AbortSignal) =>
    ask(contract.readLibrary, { query, signal }, ProfileRequestError, NO_STORE);
  const readyOnly = (tab: LibraryTab) => (tab === "uploads" ? "true" : undefined);

  return {
    profileDetails: (signal?: AbortSignal) =>
      requestTyped("platform/profile", ProfileDetailsError, { ...NO_STORE, signal: signal ?? null }),
    editProfileDetails: (body: unknown, signal?: AbortSignal) =>
      requestTyped("platform/profile", ProfileDetailsError, {
        ...jsonRequestInit(body, "POST", signal),
        ...NO_STORE,
      }),
    async profile(id: string, signal?: AbortSignal) {
      const asked = { path: { id }, signal };
      const body = await ask(contract.readPerson, asked, ProfileRequestError, NO_STORE_JSON);
      const { profile, boards, libraryCoverUrls: covers } = body;
      return {
        ...body,
        ...(isRecord(profile) && { profile: normalizeAvatarRecord(profile) }),
        ...(Array.isArray(boards) && { boards: boards.map(normalizeBoardRecord) }),
        ...(Array.isArray(covers) && {
          libraryCoverUrls: covers.map((url) => (typeof url === "string" ? normalizeMediaUrl(url) : url)),
        }),
      };
    },
    followProfile: (id: string, follow: boolean, signal?: AbortSignal) =>
      ask(
        follow ? contract.followPerson : contract.unfollowPerson,
        { path: { id }, signal },
        FollowRequestError,
        NO_STORE,
      ),
    async profileUploads(profileId: string, signal?: AbortSignal, cursor?: string, includeAll = false) {
      const limit = ORVEL_PAGE_SIZES.profileUploads;
      const body = await library(
        {
          profileId,
          tab: "uploads",
          readyOnly: includeAll ? undefined : "1",
          limit,
          cursor: cursor || undefined,
        },
        signal,
      );
      const isUpload = (item: unknown) =>
        hasId(item) &&
        (item.mediaType === "image" || item.mediaType === "video") &&
        (includeAll ? item.status !== "deleted" : item.status === undefined || item.status === "ready");
      if (!Array.isArray(body.items) || !body.items.every(isUpload)) {
        throw new Error("Invalid profile uploads");
      }
      return { ...body, items: readMediaList(body, "items", limit, { strict: !includeAll }) };
    },
    profileLibrary: async (tab: LibraryTab, limit: number, signal?: AbortSignal) =>
      readMediaList(await library({ tab, limit, readyOnly: readyOnly(tab) }, signal), "items", limit),
    async viewerLibrary(signal?: AbortSignal) {
      const tabs: LibraryTab[] = ["uploads", "saves"];
      const lists = await Promise.all(tabs.map((tab) => library({ tab, limit: LIBRARY_PAGE }, signal)));
      return lists.flatMap((body) => readMediaList(body, "items", LIBRARY_PAGE)).slice(0, LIBRARY_PAGE);
    },
    async profileLibraryPage(
      tab: LibraryTab,
      signal?: AbortSignal,
      cursor?: string,
      { labels, profileId }: { labels?: boolean; profileId?: string } = {},
    ) {
      const body = await library(
        {
          tab,
          limit: LIBRARY_PAGE,
          readyOnly: readyOnly(tab),
          cursor: cursor || undefined,
          labels: labels ? "1" : undefined,
          profileId: profileId || undefined,
        },
        signal,
      );
      const items = readMediaList(body, "items", LIBRARY_PAGE, { strict: true });
      return {
        items: labels ? attachOrganiseLabels(body.items, items) : items,
        hasMore: body.hasMore,
        nextCursor: body.nextCursor,
      };
    },
  };
}
