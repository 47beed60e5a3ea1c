import * as z from "zod/mini";
import { endpoint } from "./endpoint";
import { cursor, limitTo, orvelMedia, orvelPerson } from "./orvel-media";

const text = z.nullable(z.string());

/** The wall: everything in an order that the seed alone decides. */
export const readWall = endpoint("GET /orvel/api/feed", {
  query: z.object({
    limit: limitTo(240, 80),
    /** Which other things may stand between the pictures, and how these are written: there is one way of each. */
    series: z.optional(z.string()),
    fmt: z.optional(z.string()),
    seed: z.optional(z.coerce.number<number>().check(z.minimum(0), z.lt(1))),
    cursor,
  }),
  answer: z.object({
    items: z.array(orvelMedia),
    seed: z.number(),
    hasMore: z.boolean(),
    nextCursor: text,
  }),
});

const shownBoard = z.object({
  kind: z.literal("board"),
  id: z.string(),
  ownerId: z.string(),
  name: z.string(),
  slug: z.string(),
  count: z.number(),
  visibility: z.string(),
  coverImages: z.array(orvelMedia),
});

const feedPage = z.object({
  items: z.array(
    z.object({
      eventId: z.string(),
      type: z.enum(["board", "save", "upload"]),
      targetType: z.enum(["board", "media"]),
      targetId: z.string(),
      createdAt: z.string(),
      actor: orvelPerson,
      item: z.union([orvelMedia, shownBoard]),
      reactionCount: z.number(),
      viewerReacted: z.boolean(),
      viewerSaved: z.boolean(),
      /** For what the person has not asked for by following somebody. */
      reason: z.optional(z.enum(["community", "explore", "fresh", "similar", "trending"])),
      score: z.number(),
      placement: z.object({
        placementId: z.string(),
        requestId: z.string(),
        snapshotId: z.string(),
        position: z.number(),
      }),
    }),
  ),
  hasMore: z.boolean(),
  nextCursor: text,
  followingCount: z.number(),
  suggestedUsers: z.array(
    z.object({ actor: orvelPerson, previewItems: z.array(orvelMedia), reason: z.string() }),
  ),
  meta: z.object({ snapshotId: z.string() }),
});

/** What the people have done whom somebody follows, and what else they may like. */
export const readFeed = endpoint("GET /orvel/api/social-feed", {
  query: z.object({
    cursor: z.optional(z.string().check(z.maxLength(2048))),
    refresh: z.optional(z.literal("1")),
  }),
  answer: z.union([
    feedPage,
    /** The feed that the cursor belongs to has gone. */
    z.object({ cursorExpired: z.literal(true) }),
  ]),
});

const preference = z.enum(["more_like_this", "less_like_this", "not_now", "not_interested"]);
export type FeedPreference = z.infer<typeof preference>;

/** More or less like a picture that somebody has been shown. */
export const changeFeedPreference = endpoint("POST /orvel/api/feed/preferences", {
  body: z.object({
    preference,
    action: z.enum(["set", "undo"]),
    feedEvent: z.object({
      placement: z.object({
        placementId: z.string().check(z.maxLength(160)),
        snapshotId: z.string().check(z.maxLength(160)),
      }),
    }),
  }),
  answer: z.object({ ok: z.boolean(), didMutate: z.boolean() }),
});

const LONGEST_MS = 24 * 60 * 60 * 1000;

/** What somebody has looked at. One that comes again is the same. */
export const takeFeedEvents = endpoint("POST /orvel/api/feed/events", {
  body: z.object({
    events: z
      .array(
        z.object({
          eventId: z.uuid(),
          type: z.enum([
            "feed.dwell",
            "feed.impression",
            "feed.open",
            "feed.profile_open",
            "feed.share",
            "feed.similar",
            "feed.source_open",
          ]),
          visibleMs: z._default(z.int().check(z.minimum(0), z.maximum(LONGEST_MS)), 0),
          placement: z.object({ targetId: z.uuid() }),
        }),
      )
      .check(z.maxLength(32)),
  }),
  answer: z.object({ ok: z.boolean() }),
});

/** Nobody is asked for first choices; whoever has never saved anything is shown how. */
export const readOnboarding = endpoint("GET /orvel/api/feed/onboarding/state", {
  answer: z.object({
    firstSaveGuidance: z.boolean(),
    options: z.array(orvelMedia),
    onboarding: z.nullable(z.object({ status: z.string(), version: z.number() })),
  }),
});
