import type { AnswerTo } from "@contracts/endpoint";
import type { readFeed } from "@contracts/orvel-feed";
import { type MediaItem, statusOf } from "../client";
import { FEED_ERRORS } from "../lists/grid-feed";

type Answer = AnswerTo<typeof readFeed>;
type Told = Extract<Answer, { items: unknown }>;
type Card = Told["items"][number];

export type FeedActor = Card["actor"];
export type FeedSuggestion = Omit<Told["suggestedUsers"][number], "previewItems"> & {
  previewItems: MediaItem[];
};
type Deed = Omit<Card, "targetType" | "item">;
export type FeedMediaEntry = Deed & { targetType: "media"; item: MediaItem };
export type FeedBoardEntry = Deed & { targetType: "board"; item: Extract<Card["item"], { kind: "board" }> };
/** A card: what somebody has done. */
export type FeedEntry = FeedMediaEntry | FeedBoardEntry;

export interface FeedPage extends Pick<Told, "hasMore" | "nextCursor" | "followingCount"> {
  items: FeedEntry[];
  suggestedUsers: FeedSuggestion[];
  /** Fetches this very page again. */
  replayCursor?: string;
  /** The service no longer knows the cursor. */
  cursorExpired?: true;
}
const EMPTY: FeedPage = {
  items: [],
  nextCursor: null,
  hasMore: false,
  followingCount: 0,
  suggestedUsers: [],
};

/**
 * An answer as a page; one that only says why there is none has no cards. `requested` is the cursor that was sent: the
 * rest of the feed may have been ranked anew for this page, which then belongs to the snapshot that came with it.
 */
export function parseFeedPage(answer: Answer, requested: string | null): FeedPage {
  const page = { ...EMPTY, ...answer } as FeedPage;
  if (!("meta" in answer)) return page;
  const position = requested?.split("|")[3] ?? "0";
  return { ...page, replayCursor: `fy2|ranked|${answer.meta.snapshotId}|${position}` };
}

/** By this the pages know the target of a card. */
export const feedTargetKey = ({ targetType, targetId }: Pick<FeedEntry, "targetType" | "targetId">): string =>
  `${targetType}:${targetId}`;

/** What is said of a page that didn't come; `further` is one behind the first. */
export const feedErrorText = (error: unknown, further: boolean): string =>
  FEED_ERRORS[statusOf(error)] ?? (further ? "Could not load more feed items." : "Could not load feed.");
