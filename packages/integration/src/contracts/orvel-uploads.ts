import * as z from "zod/mini";
import { endpoint } from "./endpoint";
import { ORVEL_UPLOAD_LIMITS } from "./orvel";
import { orvelMedia } from "./orvel-media";

const link = z.string().check(z.maxLength(ORVEL_UPLOAD_LIMITS.link));

/** What people can say of a file. */
const described = {
  title: z.optional(z.string().check(z.maxLength(1000))),
  attributionUrl: z.optional(link),
  boardId: z.optional(z.uuid()),
};

/** What the person has added before. */
const known = z.extend(orvelMedia, {
  reused: z.boolean(),
  /** Pages of an older version want to hear it. */
  duplicateScope: z.string(),
  addedToBoard: z.boolean(),
  /** It is on a board for everybody as well, or was private until now. */
  everybodySees: z.optional(z.boolean()),
});

/** Where the bytes of a file go. */
const place = z.object({
  id: z.string(),
  method: z.string(),
  uploadUrl: z.string(),
  thumbUrl: z.string(),
  mediaUrl: z.string(),
  previewUrl: z.string(),
});

/** Promises a place for a file, or answers what it is already. */
export const promiseUpload = endpoint("POST /orvel/api/uploads/intents", {
  body: z.object({
    ...described,
    fileName: z.string().check(z.maxLength(1000)),
    mediaType: z.enum(["image", "video"]),
    size: z.int().check(z.nonnegative()),
    sourceFileHash: z.optional(z.string().check(z.regex(/^[\da-f]{64}$/))),
  }),
  answer: z.union([known, place]),
});

/** Fetches what a link leads to, and answers once it is there. */
export const importLink = endpoint("POST /orvel/api/imports/url", {
  body: z.object({ url: link, ...described }),
  answer: z.union([known, z.extend(orvelMedia, { sourcePageUrl: z.nullish(z.string()) })]),
});

/** What has become of files that were sent, by the ids of what they become. */
export const readUploadStatus = endpoint("GET /orvel/api/uploads/status", {
  query: z.object({
    ids: z.pipe(
      z.pipe(
        z.string(),
        z.transform((text: string) => text.split(",")),
      ),
      z.array(z.uuid()).check(z.maxLength(50)),
    ),
  }),
  answer: z.object({
    items: z.array(
      z.object({
        id: z.string(),
        status: orvelMedia.shape.status,
        media: orvelMedia,
        error: z.optional(z.string()),
      }),
    ),
  }),
});
