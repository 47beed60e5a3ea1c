import * as z from "zod/mini";
import { endpoint } from "./endpoint";

// What administrators make of templates for everybody.

/** It stands in file names and addresses. */
const slug = z.string().check(z.regex(/^[a-z\d][a-z\d-]{0,79}$/));
const file = z.string().check(z.regex(/^\/template-service\/media\/[a-z\d-]+\/[a-f\d]{32}\.(jpg|webm)$/));
const side = z.number().check(z.minimum(1), z.maximum(16_384));
const seconds = z.number().check(z.minimum(0), z.maximum(600));
const version = z.number();

/** A preset as it is saved. */
const presetEntry = z.object({
  family: z.string().check(z.regex(/^[a-z\d]{1,40}$/)),
  slug,
  name: z.string().check(z.trim(), z.minLength(1), z.maxLength(80)),
  /** The path of its film, and the seconds that it lasts; "" and 0 without one. */
  thumb: z.union([file, z.literal("")]),
  thumbDur: seconds,
  frame: z.optional(z.object({ width: side, height: side })),
  poster: z.optional(file),
  /** The key of the template beside which it is listed. */
  beside: z.optional(z.string().check(z.maxLength(100))),
  /** The oldest form of stored templates that can hold it. */
  minCodegen: z.optional(z.int().check(z.minimum(0))),
  params: z.record(z.string().check(z.maxLength(200)), z.unknown()),
});
export type PresetEntry = z.infer<typeof presetEntry>;

const presetDrafts = z.object({
  slug: z.string(),
  /** Milliseconds since 1970, the newest first. */
  versions: z.array(version),
  published: z.boolean(),
  entry: z.nullable(presetEntry),
});
export type PresetDrafts = z.infer<typeof presetDrafts>;

const attached = {
  /** Of the draft that has it now, if there is one. */
  draftVersion: z.optional(version),
  /** Everybody has it. */
  overlayVersion: z.optional(version),
};
const done = z.object({ success: z.literal(true) });
const named = z.object({ slug });

export const savePresetPoster = endpoint("POST /template-service/poster", {
  query: named,
  body: "file",
  answer: z.object({ poster: z.string(), ...attached }),
});

export const savePresetFilm = endpoint("POST /template-service/thumb", {
  query: z.object({ slug, dur: z.coerce.number<number>().check(z.positive(), z.maximum(600)) }),
  body: "file",
  answer: z.object({ thumb: z.string(), thumbDur: z.number(), ...attached }),
});

export const removePresetFilm = endpoint("POST /template-service/thumb/remove", {
  query: named,
  answer: done,
});

export const listPresetDrafts = endpoint("GET /template-service/drafts", {
  query: z.object({ slug: z.optional(slug) }),
  answer: z.array(presetDrafts),
});

export const savePresetDraft = endpoint("POST /template-service/drafts", {
  maxBytes: 512 * 1024,
  body: presetEntry,
  answer: z.object({ versions: z.array(version), version }),
});

export const publishPreset = endpoint("POST /template-service/publish", {
  query: z.object({ slug, version: z.coerce.number<number>().check(z.int()) }),
  answer: done,
});

/** Projects that hold it keep what they have. */
export const retractPreset = endpoint("POST /template-service/retract", { query: named, answer: done });

/** Answers how many versions there were. */
export const deletePresetDraft = endpoint("DELETE /template-service/drafts", {
  query: named,
  answer: z.object({ versions: z.number() }),
});
