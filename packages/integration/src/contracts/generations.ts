import * as z from "zod/mini";
import { endpoint } from "./endpoint";
import { GENERATION_RATIOS, LIGHT_DIRECTIONS, MAX_REFERENCES, UPSCALERS } from "./generation";

// Pictures, films and speech that the service makes, or has made.

const reference = z.string().check(z.minLength(1), z.maxLength(4096));

const settings = {
  prompt: z._default(z.string().check(z.maxLength(10_000)), ""),
  aspectRatio: z.optional(z.enum(GENERATION_RATIOS)),
  resolution: z.optional(z.string().check(z.maxLength(20))),
  duration: z.optional(z.number().check(z.minimum(1), z.maximum(60))),
  generateAudio: z.optional(z.boolean()),
  count: z.optional(z.int().check(z.minimum(1), z.maximum(8))),
  upscaleFactor: z.optional(z.int().check(z.minimum(1), z.maximum(4))),
  upscaler: z.optional(z.enum(UPSCALERS)),
  lightDirection: z.optional(z.enum(LIGHT_DIRECTIONS)),
};

const wanted = z.object({
  ...settings,
  voice: z.optional(z.string().check(z.maxLength(100))),
  /** Addresses of pictures to go by. */
  images: z.optional(z.array(reference).check(z.maxLength(MAX_REFERENCES))),
  styleImage: z.optional(reference),
  startFrame: z.optional(reference),
  endFrame: z.optional(reference),
});
/** What is to be made, apart from who makes it. */
export type WantedGeneration = z.infer<typeof wanted>;

/** The same request name never starts a second generation. */
export const startGeneration = endpoint("POST /v1/generate", {
  body: z.extend(wanted, {
    mode: z.optional(z.string().check(z.maxLength(20))),
    clientRequestId: z.optional(z.string().check(z.minLength(1), z.maxLength(64))),
    model: z.string().check(z.maxLength(100)),
    /** By which the same can be made again. */
    config: z.optional(z.record(z.string(), z.unknown())),
  }),
  answer: z.object({ generation_id: z.string(), replayed: z.boolean() }),
});

const output = z.object({
  url: z.string(),
  index: z.number(),
  width: z.optional(z.number()),
  height: z.optional(z.number()),
});
const status = z.enum(["pending", "completed", "failed"]);

export const readGeneration = endpoint("GET /v1/generations/:id", {
  answer: z.object({
    status,
    outputs: z.optional(z.array(output)),
    /** The same by its kind. */
    output: z.optional(
      z.object({
        images: z.optional(z.array(output)),
        video: z.optional(output),
        audio: z.optional(output),
      }),
    ),
    /** Under which the service keeps them. */
    r2_keys: z.optional(z.array(z.string())),
    /** Why it failed, in words for the person. */
    error: z.nullable(z.string()),
    /** The model of a maker elsewhere; null for Velk itself. */
    made_by: z.nullable(z.string()),
    completed_at: z.nullable(z.string()),
  }),
});

const listed = z.object({
  id: z.string(),
  clientRequestId: z.nullable(z.string()),
  mode: z.string(),
  model: z.string(),
  status,
  error: z.nullable(z.string()),
  madeBy: z.nullable(z.string()),
  createdAt: z.string(),
  completedAt: z.nullable(z.string()),
  outputs: z.array(output),
  request: z.object({
    ...settings,
    prompt: z.string(),
    referenceCount: z.number(),
    styleReferenceCount: z.number(),
    hasStartFrame: z.boolean(),
  }),
  /** What was given along, as far as it is still there. */
  references: z.object({
    images: z.array(z.string()),
    style: z.optional(z.string()),
    start: z.optional(z.string()),
    end: z.optional(z.string()),
  }),
});

export type ListedGeneration = z.infer<typeof listed>;

/** What the account has made, the newest first. */
export const listGenerations = endpoint("GET /v1/generations", {
  query: z.object({
    mode: z._default(z.enum(["all", "image", "video"]), "all"),
    limit: z._default(z.coerce.number<number>().check(z.int(), z.minimum(1), z.maximum(100)), 24),
    cursor: z.optional(z.string().check(z.regex(/^\d{1,15}_[\da-f-]{36}$/))),
  }),
  answer: z.object({ items: z.array(listed), nextCursor: z.nullable(z.string()) }),
});

export const removeGeneration = endpoint("DELETE /v1/generations/:id", {});

/** What a voice sounds like, as a WAV file. */
export const hearVoice = endpoint("GET /v1/voices/:id/sample", {});

/** A file that was uploaded for this. */
const uploaded = z.object({ object: z.string().check(z.maxLength(200)) });

/** Writes down what is said in a sound, sentence by sentence. */
export const transcribeSpeech = endpoint("POST /v1/transcriptions", {
  body: z.object({ audio: uploaded }),
  answer: z.object({
    results: z.array(
      z.object({ words: z.array(z.object({ text: z.string(), start: z.number(), end: z.number() })) }),
    ),
  }),
});

/** Answers a question about a film or a sound. */
export const askAboutMedia = endpoint("POST /v1/analyses", {
  body: z.object({ media: uploaded, prompt: z.string() }),
  answer: z.object({ analysis: z.unknown() }),
});
