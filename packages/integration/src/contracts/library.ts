import * as z from "zod/mini";
import { endpoint } from "./endpoint";

/** What an upload tells of its file, so that lists can show it before loading it. */
export interface MediaMeta {
  /** A ThumbHash, base64. */
  thumbhash?: string;
  tw?: number;
  th?: number;
  ar?: number;
  /** Waveform peaks as bytes, base64. */
  peaks?: string;
  [field: string]: unknown;
}

const key = z.string().check(z.maxLength(1000));
const name = z.string().check(z.maxLength(1000));
const folderId = z.nullable(z.uuid());
const count = z.int().check(z.minimum(0));

const row = z.object({
  id: z.string(),
  name: z.string(),
  mime: z.string(),
  /** The key of the file in the cloud. */
  path: z.string(),
  url: z.string(),
  thumb_url: z.nullable(z.string()),
  size_bytes: z.nullable(z.number()),
  folder_id: z.nullable(z.string()),
  created_at: z.string(),
  meta: z.custom<MediaMeta>(),
});
const folder = z.object({
  id: z.string(),
  parent_id: z.nullable(z.string()),
  name: z.string(),
  sort: z.number(),
  created_at: z.string(),
});

// Files

const MAX_LISTED = 2000;
/** Room for a thumbnail's colours and a sound's peaks. */
const MAX_META_LENGTH = 8000;

/** Enters an uploaded file into the library. It may be told twice. */
export const saveLibraryFile = endpoint("POST /v1/save-asset", {
  body: z.object({
    key,
    name,
    mime: z.string().check(z.maxLength(200)),
    thumbKey: z.optional(key),
    folder_id: z._default(folderId, null),
    /**
     * Nothing names the upload yet. Where the library has the same file by that name, as another device may have sent
     * it, the answer is that one, and the upload goes.
     */
    isNew: z._default(z.boolean(), false),
    meta: z._default(
      z
        .record(z.string(), z.unknown())
        .check(z.refine((meta) => JSON.stringify(meta).length <= MAX_META_LENGTH, "is too long")),
      {},
    ),
  }),
  answer: z.object({ row }),
});

/**
 * The newest files first, piece by piece: `next` is the place in `after` of the following one. With `since` only what
 * has changed after that moment; a page whose count differs from `total` then has missed something.
 */
export const listLibrary = endpoint("GET /v1/library", {
  query: z.object({
    limit: z._default(
      z.coerce.number<number>().check(z.int(), z.minimum(0), z.maximum(MAX_LISTED)),
      MAX_LISTED,
    ),
    after: z.optional(z.string().check(z.regex(/^\d{1,15}_[\da-f-]{36}$/))),
    since: z.optional(z.iso.datetime()),
  }),
  answer: z.object({
    rows: z.array(row),
    removed: z.array(z.string()),
    next: z.nullable(z.string()),
    truncated: z.boolean(),
    // Only the first piece has these.
    total: z.optional(count),
    at: z.optional(z.string()),
    folders: z.optional(z.array(folder)),
    foldersUnavailable: z.optional(z.boolean()),
  }),
});

export const changeLibraryFile = endpoint("PATCH /v1/library/rows/:id", {
  body: z.object({ name: z.optional(name), folder_id: z.optional(folderId) }),
  answer: z.object({ row }),
});

/** Moves a file to "Recently deleted"; whatever uses it can still read it. */
export const recycleLibraryFile = endpoint("DELETE /v1/library/rows/:id", {});

const measure = z.optional(z.coerce.number<number>().check(z.positive(), z.maximum(1_000_000)));

/** A small WebP picture, with what lists tell of the file before they show it. */
export const saveLibraryThumb = endpoint("PUT /v1/library/rows/:id/thumb", {
  query: z.object({
    thumbhash: z.optional(z.string().check(z.maxLength(100))),
    tw: measure,
    th: measure,
    ar: measure,
    duration: measure,
  }),
  body: "file",
  answer: z.object({ row }),
});

/** How loud a sound is, one byte for each part of its length. */
export const saveLibraryPeaks = endpoint("PUT /v1/library/rows/:id/peaks", {
  query: z.object({ duration: measure }),
  body: "file",
});

// Folders

export const createLibraryFolder = endpoint("POST /v1/library/folders", {
  body: z.object({ name, parent_id: z._default(folderId, null) }),
  answer: z.object({ folder }),
});

export const changeLibraryFolder = endpoint("PATCH /v1/library/folders/:id", {
  body: z.object({
    name: z.optional(name),
    parent_id: z.optional(folderId),
    sort: z.optional(z.number()),
  }),
  answer: z.object({ folder }),
});

/** The folders in it go as well; all their files stay, in no folder. */
export const removeLibraryFolder = endpoint("DELETE /v1/library/folders/:id", {});

// Recently deleted

const paths = z.array(key).check(z.maxLength(10_000));

/** Moves files there that nothing needs. */
export const recycleUnusedFiles = endpoint("POST /v1/library/recycle", {
  body: z.object({
    paths,
    /** A deleted project, whose own media are meant as well. */
    project: z.optional(z.string().check(z.maxLength(100))),
    /** What copies on the asking device need that are yet to be saved. */
    needed: z._default(paths, []),
  }),
  answer: z.object({
    /** In the bin, now or since earlier. */
    deleted: z.array(z.string()),
    kept: z.array(z.object({ path: z.string(), projects: z.array(z.string()) })),
    /** The library doesn't know them. */
    absent: z.array(z.string()),
  }),
});

export const readLibraryBin = endpoint("GET /v1/library/bin", {
  answer: z.object({ rows: z.array(z.extend(row, { deleted_at: z.string() })), retentionDays: count }),
});

export const restoreLibraryFile = endpoint("POST /v1/library/bin/:id/restore", {
  answer: z.object({ row }),
});

export const removeLibraryFile = endpoint("DELETE /v1/library/bin/:id", {});
