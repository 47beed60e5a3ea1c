/*
 * Describes the requests and answers of Orvel's searches: by words and colour, by an uploaded
 * picture, by likeness to a stored one, and the suggestions while typing. Words pass through one
 * shared schema that normalizes them, and both searches by likeness share the choice of mode.
 * Results are lists of the same media shape throughout.
 */
import * as z from "zod/mini";
import { endpoint } from "./endpoint";
import { normalizeHexColor, normalizeSearchQuery, ORVEL_LONGEST_QUERY } from "./orvel";
import { limitTo, orvelMedia } from "./orvel-media";

/**
 * The length is checked on the text as it was sent, before it is normalized.
 */
const words = z.pipe(z.string().check(z.maxLength(ORVEL_LONGEST_QUERY)), z.transform(normalizeSearchQuery));
const items = z.array(orvelMedia);

/**
 * Without q the query is the empty string. A colour that normalizeHexColor turns into null fails
 * the request instead of passing as no colour, though the inferred type still admits null.
 */
export const searchOrvel = endpoint("GET /orvel/api/search", {
  query: z.object({
    limit: limitTo(120, 120),
    q: z._default(words, ""),
    color: z.optional(
      z.pipe(z.string(), z.transform(normalizeHexColor)).check(z.refine((color) => color !== null)),
    ),
    cursor: z.optional(z.string().check(z.maxLength(2048))),
    type: z.optional(z.enum(["image", "video"])),
    source: z.optional(z.string().check(z.maxLength(120))),
    owner: z.optional(z.uuid()),
    /** "prefetch" for what nobody looks at yet. */
    purpose: z.optional(z.string()),
  }),
  answer: z.object({
    query: z.string(),
    color: z.nullable(z.string()),
    items,
    hasMore: z.boolean(),
    nextCursor: z.nullable(z.string()),
    correction: z.optional(z.object({ correctedQuery: z.string(), originalQuery: z.string() })),
  }),
});

/** What somebody who types may mean. */
const suggestion = z.object({
  kind: z.enum(["correction", "keyword", "source", "tag", "uploader"]),
  /** What is searched for. */
  value: z.string(),
  label: z.string(),
  /** Of a person: "@" and the name in addresses. */
  secondaryLabel: z.nullish(z.string()),
  profileId: z.nullish(z.string()),
  avatarUrl: z.nullish(z.string()),
  /** Higher comes first. */
  rank: z.optional(z.number()),
});
export type SearchSuggestion = z.infer<typeof suggestion>;

/**
 * Unlike in the search itself, q has no default here, so leaving it out is refused. Without a
 * limit it is 7, and 12 is the most.
 */
export const suggestSearches = endpoint("GET /orvel/api/search/suggest", {
  query: z.object({ q: words, limit: limitTo(12, 7) }),
  answer: z.object({ query: z.string(), suggestions: z.array(suggestion) }),
});

const similar = z.object({ similar: z._default(z.enum(["image", "text", "blend"]), "image") });
/**
 * Taken from the parsed side, where the default has been filled in, so undefined is not among the
 * modes.
 */
export type SimilarMode = z.infer<typeof similar>["similar"];

/** The picture is a form's field "image". */
export const searchByImage = endpoint("POST /orvel/api/search/image", {
  query: similar,
  answer: z.object({ query: z.string(), terms: z.array(z.string()), items }),
});

export const listSimilar = endpoint("GET /orvel/api/media/:id/similar", {
  query: similar,
  answer: z.object({ items }),
});
