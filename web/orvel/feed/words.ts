/*
 * Puts a feed entry's reason or type, a person's preference and an instant's age into short
 * English text, with record keys typed so that a new case needs words before it compiles.
 */
import type { FeedPreference } from "@contracts/orvel-feed";
import type { FeedEntry } from "./format";

const REASONS: Readonly<Record<NonNullable<FeedEntry["reason"]>, string>> = {
  community: "saved together by curators",
  explore: "a fresh direction",
  similar: "suggested for you",
  trending: "trending now",
  fresh: "fresh upload",
};
const DEEDS: Readonly<Record<FeedEntry["type"], string>> = {
  board: "created a board",
  upload: "uploaded a reference",
  save: "saved a reference",
};
/** Why a card is there. */
export const feedReasonText = ({ reason, type }: Pick<FeedEntry, "reason" | "type">): string =>
  reason ? REASONS[reason] : DEEDS[type];

export const PREFERENCE_NOTICES: Readonly<Record<FeedPreference, string>> = {
  less_like_this: "Showing fewer references like this",
  more_like_this: "Showing more references like this",
  not_interested: "This reference will stay out of your Feed",
  not_now: "This reference is paused for now",
};

const UNITS = [
  ["year", 31_536_000],
  ["month", 2_592_000],
  ["week", 604_800],
  ["day", 86_400],
  ["hour", 3600],
  ["minute", 60],
] as const;
/**
 * With numeric "auto" some near values become words, so -1 day reads "yesterday".
 */
const relative = new Intl.RelativeTimeFormat("en", { numeric: "auto", style: "narrow" });

/** "5d ago" */
export function formatRelativeTime(instant: string, now: number): string {
  const seconds = Math.round((Date.parse(instant) - now) / 1000);
  if (Number.isNaN(seconds)) return "";
  // Longest unit first, so the first match is the largest that fits. Five days ago is -432000
  // seconds: too short for a week, it divides by 86400 into -5. Under a minute nothing matches.
  const unit = UNITS.find(([, length]) => Math.abs(seconds) >= length);
  return unit ? relative.format(Math.round(seconds / unit[1]), unit[0]) : "now";
}
