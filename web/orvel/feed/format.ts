import { isCount, isRecord } from "@contracts/values";
import type { MediaItem } from "../client";
import type { RawRecord } from "../client/compact";
import { SocialFeedUnavailableError } from "../client/errors";
import { FEED_ERRORS } from "../lists/grid-feed";

export interface FeedActor {
  id: string;
  displayName: string;
  initials: string;
  username: string | null;
  avatarUrl: string | null;
}
export interface FeedBoard {
  kind: "board";
  id: string;
  ownerId?: string;
  name: string;
  slug: string;
  /** Of saves. */
  count: number;
  visibility: "public" | "private" | "unlisted";
  coverImages: MediaItem[];
}
/** Which card of which page this is: it goes back to the service with all that is done there. */
export interface FeedPlacement {
  placementId: string;
  requestId: string;
  snapshotId: string;
  position: number;
  candidateSource: string;
  modelVersion: string;
  experimentKey: string;
  experimentVariant: string;
}
interface EntryFields {
  actor: FeedActor;
  createdAt: string;
  eventId: string;
  targetId: string;
  type: "board" | "save" | "upload";
  reactionCount: number;
  viewerReacted: boolean;
  viewerSaved: boolean;
  reason?: (typeof REASONS)[number];
  placement?: FeedPlacement;
  score: number;
}
export type FeedMediaEntry = EntryFields & { targetType: "media"; item: MediaItem };
export type FeedBoardEntry = EntryFields & { targetType: "board"; item: FeedBoard };
/** A card: what somebody has done. */
export type FeedEntry = FeedMediaEntry | FeedBoardEntry;
export interface FeedSuggestion {
  actor: FeedActor;
  previewItems: MediaItem[];
  reason: string;
}
export interface FeedPage {
  items: FeedEntry[];
  nextCursor: string | null;
  hasMore: boolean;
  followingCount: number;
  suggestedUsers: FeedSuggestion[];
  /** Fetches this very page again. */
  replayCursor?: string;
  /** The service no longer knows the cursor. */
  cursorExpired?: true;
  /** The service wants to be asked later. */
  refreshDeferred?: true;
  retryAfterMs?: number;
}

export const FEED_PAGE_LIMIT = 24;
const LONGEST_CURSOR = 2048;
const REASONS = ["board", "community", "explore", "fresh", "similar", "trending"] as const;
const TYPES = ["board", "save", "upload"] as const;
const VISIBILITIES = ["public", "private", "unlisted"] as const;

const isText = (value: unknown, longest = Number.POSITIVE_INFINITY, least = 0): value is string =>
  typeof value === "string" && value.length >= least && value.length <= longest;
const isId = (value: unknown): value is string => isText(value, 160, 1);
const isTextOrNull = (value: unknown) => value === null || typeof value === "string";
const isOneOf = (list: readonly unknown[], value: unknown) => list.includes(value);

export const isFeedMediaItem = (value: unknown): value is MediaItem =>
  isRecord(value) &&
  isId(value.id) &&
  isText(value.src) &&
  isText(value.previewUrl) &&
  Number.isFinite(value.aspectRatio);

/** Throws unless all of it is right. */
function demand(isRight: boolean, name: string): asserts isRight {
  if (!isRight) throw new Error(`Invalid feed ${name}`);
}

export function parseFeedActor(value: unknown): FeedActor {
  const isRight =
    isRecord(value) &&
    isId(value.id) &&
    isText(value.displayName) &&
    isText(value.initials) &&
    isTextOrNull(value.username) &&
    isTextOrNull(value.avatarUrl);
  demand(isRight, "actor");
  const { id, displayName, initials, username, avatarUrl } = value as unknown as FeedActor;
  return { id, displayName, initials, username, avatarUrl };
}

export function parseFeedPlacement(value: unknown): FeedPlacement | undefined {
  if (value === null || value === undefined) return undefined;
  const isRight =
    isRecord(value) &&
    [value.placementId, value.requestId, value.snapshotId].every((id) => isText(id, 512, 1)) &&
    isCount(value.position);
  demand(isRight, "placement");
  const { placementId, requestId, snapshotId, position, ...more } = value as unknown as FeedPlacement;
  const textOf = (text: unknown) => (typeof text === "string" ? text : "");
  return {
    placementId,
    requestId,
    snapshotId,
    position,
    candidateSource: textOf(more.candidateSource),
    modelVersion: textOf(more.modelVersion),
    experimentKey: textOf(more.experimentKey),
    experimentVariant: textOf(more.experimentVariant),
  };
}

export function parseFeedBoard(value: unknown): FeedBoard {
  const isRight =
    isRecord(value) &&
    value.kind === "board" &&
    isId(value.id) &&
    isText(value.name) &&
    isText(value.slug, 200, 1) &&
    isCount(value.count) &&
    isOneOf(VISIBILITIES, value.visibility) &&
    Array.isArray(value.coverImages) &&
    value.coverImages.every(isFeedMediaItem);
  demand(isRight, "board");
  const { kind, id, ownerId, name, slug, count, visibility, coverImages } = value as unknown as FeedBoard;
  const owner = isText(ownerId) && { ownerId };
  return { kind, id, ...owner, name, slug, count, visibility, coverImages };
}

/** Nothing for what this version of the pages doesn't know. */
export function parseFeedEntry(value: unknown): FeedEntry | undefined {
  demand(isRecord(value), "entry");
  const { targetType, targetId, reason, viewerSaved } = value;
  if (targetType !== "media" && targetType !== "board") return undefined;
  const isRight =
    isText(value.createdAt) &&
    !Number.isNaN(Date.parse(value.createdAt)) &&
    isId(value.eventId) &&
    isId(targetId) &&
    isOneOf(TYPES, value.type) &&
    isCount(value.reactionCount) &&
    typeof value.viewerReacted === "boolean" &&
    (viewerSaved === undefined || typeof viewerSaved === "boolean") &&
    (reason === undefined || isOneOf(REASONS, reason)) &&
    Number.isFinite(value.score);
  demand(isRight, "entry");
  const item =
    targetType === "board" ? parseFeedBoard(value.item) : isFeedMediaItem(value.item) ? value.item : null;
  demand(item?.id === targetId, "entry");
  const { createdAt, eventId, type, reactionCount, viewerReacted, score } = value as unknown as FeedEntry;
  const actor = parseFeedActor(value.actor);
  const placement = parseFeedPlacement(value.placement);
  return {
    ...{ actor, createdAt, eventId, type, reactionCount, viewerReacted, score },
    viewerSaved: viewerSaved === true,
    ...(reason !== undefined && { reason }),
    ...(placement && { placement }),
    targetId,
    targetType,
    item,
  } as FeedEntry;
}

export function parseFeedSuggestion(value: unknown): FeedSuggestion {
  const isRight =
    isRecord(value) &&
    isText(value.reason) &&
    Array.isArray(value.previewItems) &&
    value.previewItems.every(isFeedMediaItem);
  demand(isRight, "suggestion");
  const { previewItems, reason } = value as unknown as FeedSuggestion;
  return { actor: parseFeedActor(value.actor), previewItems, reason };
}

const UUID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i;
const POSITION = /^(?:0|[1-9]\d{0,6})$/;
const LAST_POSITION = 1_000_000;

/** The rest of the feed may have been ranked anew for this page: then it belongs to the snapshot that came with it. */
function replayCursorOf({ meta }: RawRecord, requested: string | null): string | undefined {
  const [version, mode, snapshot, position] = requested?.split("|") ?? ["fy2", "ranked", undefined, "0"];
  const isKnown =
    requested === null ||
    (version === "fy2" && (mode === "ranked" || mode === "timeline") && UUID.test(snapshot ?? ""));
  if (!isKnown || !POSITION.test(position ?? "") || Number(position) > LAST_POSITION) return undefined;
  const id = isRecord(meta) ? meta.snapshotId : undefined;
  return isText(id) && UUID.test(id) ? `fy2|ranked|${id}|${position}` : undefined;
}

const EMPTY: FeedPage = {
  items: [],
  nextCursor: null,
  hasMore: false,
  followingCount: 0,
  suggestedUsers: [],
};

/** Refuses an answer as a whole when anything in it is wrong. `requested` is the cursor that was sent. */
export function parseFeedPage(answer: unknown, limit: number, requested: string | null): FeedPage {
  demand(isRecord(answer), "page");
  if (answer.cursorExpired === true) return { ...EMPTY, cursorExpired: true };
  if (answer.refreshDeferred === true) {
    const { retryAfterMs } = answer;
    const delay = Number.isFinite(retryAfterMs) && { retryAfterMs: retryAfterMs as number };
    return { ...EMPTY, refreshDeferred: true, ...delay };
  }
  const { items, hasMore, nextCursor, followingCount = 0, suggestedUsers = [] } = answer;
  const isRight =
    Array.isArray(items) &&
    items.length <= limit &&
    typeof hasMore === "boolean" &&
    (nextCursor === null || isText(nextCursor, LONGEST_CURSOR, 1)) &&
    hasMore === (nextCursor !== null) &&
    isCount(followingCount) &&
    Array.isArray(suggestedUsers);
  demand(isRight, "page");
  const replayCursor = replayCursorOf(answer, requested);
  return {
    items: (items as unknown[]).flatMap((entry) => parseFeedEntry(entry) ?? []),
    nextCursor: nextCursor as string | null,
    hasMore: hasMore as boolean,
    followingCount: followingCount as number,
    ...(replayCursor && { replayCursor }),
    suggestedUsers: (suggestedUsers as unknown[]).map(parseFeedSuggestion),
  };
}

/** By this the pages know the target of a card. */
export const feedTargetKey = ({ targetType, targetId }: Pick<FeedEntry, "targetType" | "targetId">): string =>
  `${targetType}:${targetId}`;

/** What is said of a page that didn't come; `further` is one behind the first. */
export const feedErrorText = (error: unknown, further: boolean): string =>
  (error instanceof SocialFeedUnavailableError && FEED_ERRORS[error.status]) ||
  (further ? "Could not load more feed items." : "Could not load feed.");
