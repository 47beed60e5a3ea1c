import * as z from "zod/mini";
import { endpoint } from "./endpoint";
import { ORVEL_MEDIA_LIMITS } from "./orvel";

const text = z.nullable(z.string());

/** Somebody as Orvel's people know each other. */
export const orvelPerson = z.object({
  id: z.string(),
  displayName: z.string(),
  username: text,
  initials: z.string(),
  avatarUrl: text,
});

/** A picture or film as the service tells it. */
export const orvelMedia = z.object({
  id: z.string(),
  mediaType: z.enum(["image", "video"]),
  status: z.enum(["processing", "ready", "failed"]),
  title: z.string(),
  description: text,
  sourceUrl: text,
  width: z.number(),
  height: z.number(),
  aspectRatio: z.number(),
  src: z.string(),
  previewUrl: z.string(),
  posterUrl: z.optional(z.string()),
  videoColorScript: z.optional(z.array(z.object({ hex: z.string(), t: z.number(), weight: z.number() }))),
  dominantColor: z.string(),
  palette: z.array(z.string()),
  blurhash: z.string(),
  tags: z.array(z.string()),
  creator: z.string(),
  createdAt: z.string(),
  ownerId: z.string(),
  ownerUsername: text,
  ownerDisplayName: text,
  ownerAvatarUrl: text,
  likeCount: z.number(),
  savedCount: z.number(),
  viewCount: z.number(),
  viewerReacted: z.boolean(),
  viewerSaved: z.boolean(),
  animated: z.boolean(),
  /** Only people on the boards where its owner keeps it see it. */
  isPrivate: z.optional(z.boolean()),
  savedBy: z.array(z.unknown()),
});

export const limitTo = (most: number, otherwise: number) =>
  z._default(z.coerce.number<number>().check(z.int(), z.minimum(1), z.maximum(most)), otherwise);
/** Where a list goes on. */
export const cursor = z.optional(z.string().check(z.maxLength(100)));

export const readMedia = endpoint("GET /orvel/api/media/:id", { answer: z.object({ media: orvelMedia }) });

export const countView = endpoint("POST /orvel/api/media/:id/view", {
  answer: z.object({ viewCount: z.number() }),
});

/** What has the most in common with a picture. */
export const listRelated = endpoint("GET /orvel/api/media/:id/related", {
  query: z.object({ limit: limitTo(240, 24) }),
  answer: z.object({ seedId: z.string(), items: z.array(orvelMedia) }),
});

const words = (most: number) => z.string().check(z.trim(), z.maxLength(most));

/** For who has uploaded it. What isn't sent stays. */
export const editMedia = endpoint("PATCH /orvel/api/media/:id", {
  body: z.object({
    title: z.optional(words(ORVEL_MEDIA_LIMITS.title)),
    description: z.optional(words(ORVEL_MEDIA_LIMITS.description)),
    sourceUrl: z.optional(words(ORVEL_MEDIA_LIMITS.sourceUrl)),
  }),
  answer: z.object({
    ok: z.boolean(),
    media: z.object({ id: z.string(), title: z.string(), description: text, sourceUrl: text }),
  }),
});

export const removeMedia = endpoint("DELETE /orvel/api/media/:id", {
  answer: z.object({ ok: z.boolean(), id: z.string(), deleted: z.boolean() }),
});

/** The address that shows it to others. */
export const shareMedia = endpoint("POST /orvel/api/media/:id/share", {
  answer: z.object({ url: z.string() }),
});

/** Asking again for what is done already changes nothing, and is no mistake. */
export const reactToMedia = endpoint("POST /orvel/api/reactions", {
  body: z.object({
    targetId: z.string().check(z.maxLength(160)),
    targetType: z.literal("media"),
    action: z.enum(["like", "remove"]),
    /** Where in the feed it was done. */
    feedEvent: z.optional(z.unknown()),
  }),
  answer: z.object({ reactionCount: z.number(), viewerReacted: z.boolean(), didMutate: z.boolean() }),
});

export const listLikers = endpoint("GET /orvel/api/reactions", {
  query: z.object({
    targetType: z.literal("media"),
    targetId: z.string().check(z.maxLength(160)),
    limit: limitTo(36, 36),
  }),
  answer: z.object({ likers: z.array(orvelPerson), total: z.number() }),
});

/** Who has it on a board that whoever asks may see. */
export const listSavers = endpoint("GET /orvel/api/media/:id/savers", {
  query: z.object({ cursor }),
  answer: z.object({ users: z.array(orvelPerson), nextCursor: text }),
});

/** Why a picture may be reported, as the administrators read it. */
export const REPORT_REASONS = {
  spam: "Spam",
  unsafe: "Unsafe content",
  copyright: "Copyright",
  misattributed: "Misattributed",
  other: "Something else",
} as const;

export const reportMedia = endpoint("POST /orvel/api/media/:id/report", {
  body: z.object({
    reason: z.enum(Object.keys(REPORT_REASONS) as (keyof typeof REPORT_REASONS)[]),
    details: z._default(z.string().check(z.maxLength(1000)), ""),
  }),
  answer: z.object({ ok: z.boolean(), duplicate: z.boolean() }),
});
