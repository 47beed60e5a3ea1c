import * as z from "zod/mini";
import { endpoint } from "./endpoint";
import { FEEDBACK_MOODS, FEEDBACK_PRODUCTS, MAX_FEEDBACK_LETTERS } from "./feedback";

/** Of the page on which something happened. */
const path = z.string().check(z.maxLength(2000));
const word = z.string().check(z.maxLength(100));
const count = z.int().check(z.minimum(0));

export const sendFeedback = endpoint("POST /analytics/feedback", {
  body: z.object({
    mood: z.enum(FEEDBACK_MOODS.map(({ mood }) => mood)),
    product: z.enum(FEEDBACK_PRODUCTS.map(({ id }) => id)),
    message: z.string().check(z.trim(), z.maxLength(MAX_FEEDBACK_LETTERS)),
    pathname: path,
    source: z.enum(["menu", "prompt"]),
  }),
});
export type Feedback = z.input<typeof sendFeedback.body>;

export const reportProblem = endpoint("POST /v1/problems", {
  maxBytes: 4 * 2 ** 20,
  body: z.object({
    kind: z.literal("problem"),
    message: z.string().check(z.trim(), z.minLength(1), z.maxLength(20_000)),
    /** What the page noted meanwhile. */
    diagnostic: z.string(),
    path,
    product: word,
  }),
});

/** An error that nothing caught in a page. */
export const reportPageError = endpoint("POST /analytics/errors", {
  isOpen: true,
  body: z.object({
    message: z.string().check(z.maxLength(500)),
    stack: z.nullable(z.string().check(z.maxLength(2000))),
    kind: z.string().check(z.maxLength(20)),
    path,
    version: word,
    platform: z.string().check(z.maxLength(20)),
    userId: z.nullable(z.uuid()),
  }),
});
export type PageErrorReport = z.infer<typeof reportPageError.body>;

/** How an import of first-generation templates went. */
export const reportImportRun = endpoint("POST /analytics/import-runs", {
  body: z.object({
    total: count,
    published: count,
    deferred: count,
    skipped: count,
    failed: count,
    truncated: z.boolean(),
    /** It ended before it had looked at all templates. */
    threw: z.boolean(),
    outOfSpace: z.boolean(),
    error: z.nullable(z.string().check(z.maxLength(500))),
    freeMb: z.nullable(z.int()),
    usedMb: z.nullable(z.int()),
    platform: word,
    version: word,
    converter: word,
  }),
});
export type ImportRunReport = z.infer<typeof reportImportRun.body>;

/** Which mails a person wants, besides those about the account itself. */
const emailPreferences = z.object({ news: z.boolean(), orvel_weekly: z.boolean(), stock_drop: z.boolean() });
export type EmailPreferences = z.infer<typeof emailPreferences>;

/** Reads them, or saves those that are told. */
export const askEmailPreferences = endpoint("POST /analytics/email-preferences", {
  body: z.discriminatedUnion("op", [
    z.object({ op: z.literal("read") }),
    z.object({ op: z.literal("save"), prefs: z.partial(emailPreferences) }),
  ]),
  answer: z.object({ prefs: emailPreferences }),
});
