import * as z from "zod/mini";
import { DETAIL_COLUMNS, type ShownDetail, shownDetailOf } from "./account";
import { endpoint } from "./endpoint";
import { orvelBoard } from "./orvel-boards";
import { cursor, limitTo, orvelMedia, orvelPerson } from "./orvel-media";

const text = z.nullable(z.string());
const details = Object.fromEntries(DETAIL_COLUMNS.map((column) => [shownDetailOf(column), text])) as Record<
  ShownDetail,
  typeof text
>;
const follows = { followerCount: z.number(), followingCount: z.number() };

/** By id or by name, with an "@" or without. */
export const readPerson = endpoint("GET /orvel/api/profiles/:id", {
  answer: z.object({
    profile: z.extend(orvelPerson, {
      bio: text,
      ...details,
    }),
    boards: z.array(orvelBoard),
    ...follows,
    isFollowing: z.boolean(),
    uploadCount: z.number(),
    /** Besides the uploads: together they are the whole library. */
    savedCount: z.number(),
    libraryCoverUrls: z.optional(z.array(z.string())),
  }),
});

const answer = z.object({ ok: z.boolean(), didMutate: z.boolean(), following: z.boolean(), ...follows });
export const followPerson = endpoint("POST /orvel/api/profiles/:id/follow", { answer });
export const unfollowPerson = endpoint("DELETE /orvel/api/profiles/:id/follow", { answer });

const flag = z.optional(z.enum(["1", "true"]));

/** What somebody has uploaded or saved, the newest first. */
export const readLibrary = endpoint("GET /orvel/api/profile/library", {
  query: z.object({
    profileId: z.optional(z.uuid()),
    tab: z.enum(["uploads", "saves"]),
    limit: limitTo(96, 48),
    cursor,
    readyOnly: flag,
    labels: flag,
  }),
  answer: z.object({
    items: z.array(
      z.extend(orvelMedia, {
        savedAt: z.optional(z.string()),
        /** Words by which an assistant knows a picture, where they were asked for. */
        labels: z.optional(
          z.object({ title: z.string(), description: z.string(), tags: z.array(z.string()) }),
        ),
      }),
    ),
    hasMore: z.boolean(),
    nextCursor: text,
  }),
});
