import * as z from "zod/mini";
import { endpoint } from "./endpoint";

/** What a reference can be about, as people and assistants ask for it. */
export const TASTE_SUBJECTS = [
  "logo",
  "typography",
  "layout",
  "colour",
  "social",
  "poster",
  "visual-system",
  "peripherals",
  "packaging",
  "guidelines",
  "icon",
  "imagery",
  "motion",
  "illustration",
  "ui",
  "device",
  "copywriting",
  "stationery",
] as const;

/** Whether it shows a thing itself, how to present it, or how it moves. */
export const TASTE_ROLES = ["design", "presentation", "motion"] as const;

/** Subjects are filed under "discipline", roles under "attribute". */
export const TASTE_FACETS = ["discipline", "attribute", "style"] as const;
export type TasteFacet = (typeof TASTE_FACETS)[number];

export const TASTE_STATUSES = ["pending", "approved", "rejected"] as const;
export type TasteStatus = (typeof TASTE_STATUSES)[number];

/** The id of a reference, as assistants cite it. */
export const TASTE_ID = /^ref-[a-z\d]{6,40}$/;

const line = z.string().check(z.maxLength(300));
const phash = z.string().check(z.maxLength(100));
const colour = z.string().check(z.regex(/^#[\da-f]{6}$/i));
const side = z.int().check(z.minimum(1), z.maximum(100_000));
const count = z.int().check(z.minimum(0));
const slug = z.string().check(z.regex(/^[a-z\d][a-z\d-]{0,40}$/));
const id = z.string().check(z.regex(TASTE_ID));
const ids = z.array(id).check(z.maxLength(10_000));

const tasteTag = z.object({
  facet: z.enum(TASTE_FACETS),
  slug,
  /** "human" for those that people set. */
  source: line,
  confidence: z.nullable(z.number()),
});
export type TasteTag = z.infer<typeof tasteTag>;

/** What pages say of a reference. */
const told = {
  kind: z.enum(["image", "video"]),
  media_key: z.nullable(z.string()),
  thumb_key: z.nullable(z.string()),
  width: side,
  height: side,
  /** Of a video. */
  duration_ms: z.nullable(count),
  /** Tells whether two pictures look the same. */
  phash: z.nullable(phash),
  measures: z.object({
    phash: z.optional(phash),
    /** Of those that cover most. */
    palette: z.optional(z.array(colour).check(z.maxLength(5))),
    /** The name of the imported file. */
    file: z.optional(line),
    /** The folders that it came in. */
    folders: z.optional(z.array(line).check(z.maxLength(10))),
  }),
  /** What it is good for. */
  why: z.string().check(z.maxLength(600)),
  status: z.enum(TASTE_STATUSES),
  tags: z.array(tasteTag).check(z.maxLength(100)),
};

/** One reference of the taste library. */
const tasteItem = z.object({
  ...told,
  id,
  /** Good for a few hours. */
  url: z.string(),
  thumb_url: z.string(),
  source_url: z.nullable(z.string()),
  credit: z.nullable(z.string()),
  quality: z.nullable(z.number()),
  created_at: z.string(),
  updated_at: z.string(),
});
export type TasteItem = z.infer<typeof tasteItem>;

/** Fields of one item; an item that isn't there yet needs all that it is made of. */
export const tasteFields = z.extend(z.partial(z.object(told)), {
  media_key: z.optional(z.string().check(z.maxLength(200))),
  thumb_key: z.optional(z.string().check(z.maxLength(200))),
  id,
  /** The tags are all of this kind; those of other kinds stay as they are. */
  facet: z.optional(z.enum(TASTE_FACETS)),
});
export type TasteFields = z.infer<typeof tasteFields>;

/** References that belong together, as assistants choose among them. */
const tasteKind = z.object({
  name: z.string(),
  count,
  roles: z.array(z.string()),
  subjects: z.array(z.string()),
});
export type TasteKind = z.infer<typeof tasteKind>;

/** Which references shaped a frame, and what it took from them. */
const tasteCitation = z.object({
  project: z.string().check(z.maxLength(100)),
  frame: z.string().check(z.maxLength(1000)),
  refs: ids.check(z.minLength(1), z.maxLength(100)),
  adapted: z.string().check(z.maxLength(400)),
});
export type TasteCitation = z.infer<typeof tasteCitation>;

const guideText = z.string().check(z.maxLength(50_000));
const topics = z.record(slug, z.object({ title: line, body: guideText }));

/** The guides that administrators have written in place of those that the application brings along. */
const tasteGuides = z.object({
  /** 0 before anything was saved. */
  version: count,
  updatedAt: z.nullable(z.string()),
  topics,
  /** What assistants should look for in their own work. */
  checks: guideText,
});
export type TasteGuides = z.infer<typeof tasteGuides>;

// What everybody who is signed in may ask for.

/** The folders of what was approved, with what they are for. */
export const listTasteKinds = endpoint("GET /v1/taste/kinds", { answer: z.array(tasteKind) });

const tasteSearch = z.object({
  discipline: z.optional(line),
  role: z.optional(line),
  style: z.optional(line),
  /** The name of a folder. */
  kind: z.optional(line),
  count: z._default(z.coerce.number<number>().check(z.int(), z.minimum(1), z.maximum(8)), 5),
  page: z._default(z.coerce.number<number>().check(z.int(), z.minimum(0), z.maximum(10_000)), 0),
});
export type TasteSearch = z.input<typeof tasteSearch>;

export const searchTaste = endpoint("GET /v1/taste/search", {
  query: tasteSearch,
  answer: z.object({ refs: z.array(tasteItem), total: count }),
});

export const citeTaste = endpoint("POST /v1/taste/log", { body: tasteCitation });

export const readTasteGuides = endpoint("GET /v1/taste/guides", { answer: tasteGuides });

// What administrators do.

export const listTaste = endpoint("GET /v1/taste/items", { answer: z.array(tasteItem) });

export const saveTaste = endpoint("POST /v1/taste/items", {
  body: z.array(tasteFields).check(z.maxLength(1000)),
  answer: z.object({ errors: z.array(z.string()) }),
});

export const judgeTaste = endpoint("POST /v1/taste/status", {
  body: z.object({ ids, status: z.enum(TASTE_STATUSES) }),
});

export const removeTaste = endpoint("POST /v1/taste/remove", { body: z.object({ ids }) });

export const uploadTaste = endpoint("POST /v1/taste/upload", {
  query: z.object({ id, part: z.enum(["media", "thumb"]) }),
  body: "file",
  answer: z.object({ key: z.string(), url: z.string() }),
});

export const readTasteLog = endpoint("GET /v1/taste/log", {
  answer: z.array(z.object({ context: tasteCitation, created_at: z.string() })),
});

export const saveTasteGuides = endpoint("PUT /v1/taste/guides", {
  /** Names the version that was changed: a newer one isn't replaced. */
  body: z.object({ topics, checks: guideText, version: z.optional(count) }),
  answer: z.object({ version: count }),
});
