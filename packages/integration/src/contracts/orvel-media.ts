import * as z from "zod/mini";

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
