import * as z from "zod/mini";
import { endpoint } from "./endpoint";

export const contentType = z
  .string()
  .check(z.maxLength(200), z.regex(/^[\w.+-]+\/[\w.+-]+(;[\x20-\x7e]*)?$/));

const wish = z.object({
  filename: z.string().check(z.maxLength(1000)),
  contentType,
  size: z.int().check(z.nonnegative()),
  assetType: z.literal("assets"),
});

/** Where a file goes at once, and a small picture of it. */
export const beginUpload = endpoint("POST /v1/upload-presign", {
  body: wish,
  answer: z.object({
    putUrl: z.string(),
    contentType: z.string(),
    key: z.string(),
    publicUrl: z.string(),
    thumbPutUrl: z.optional(z.string()),
    thumbKey: z.optional(z.string()),
  }),
});

/** Where a file goes that is only wanted for what is made from it. */
export const beginReference = endpoint("POST /v1/uploads", {
  body: z.object({
    id: z.optional(z.string().check(z.maxLength(1000))),
    contentType: z.optional(contentType),
  }),
  answer: z.object({ uploadUrl: z.string(), fileRef: z.object({ object: z.string() }) }),
});

/** Begins to take a large file in parts of `partSize` bytes. */
export const beginParts = endpoint("POST /v1/upload-multipart-init", {
  body: wish,
  answer: z.object({ key: z.string(), uploadId: z.string(), partSize: z.number() }),
});

const ofUpload = { key: z.string().check(z.maxLength(1000)), uploadId: z.string().check(z.maxLength(100)) };

/** Parts count from 1. */
const uploadedPart = z.object({
  partNumber: z.int().check(z.minimum(1)),
  etag: z.string().check(z.maxLength(100)),
});
export type UploadedPart = z.infer<typeof uploadedPart>;

export const savePart = endpoint("POST /v1/upload-multipart-part", {
  query: z.object({
    ...ofUpload,
    part: z.coerce.number<number>().check(z.int(), z.minimum(1), z.maximum(10_000)),
  }),
  body: "file",
  answer: uploadedPart,
});

export const finishParts = endpoint("POST /v1/upload-multipart-complete", {
  body: z.object({ ...ofUpload, parts: z.array(uploadedPart).check(z.maxLength(10_000)) }),
  answer: z.object({ publicUrl: z.string(), key: z.string() }),
});

export const dropParts = endpoint("POST /v1/upload-multipart-abort", { body: z.object(ofUpload) });
