import * as z from "zod/mini";
import { endpoint } from "./endpoint";

const version = z.coerce.number<number>().check(z.int(), z.minimum(0));
const record = z.record(z.string(), z.unknown());

/** A person's preferences on all devices, left out where they are those of the version that is known. */
export const readPreferences = endpoint("GET /v1/studio/prefs", {
  query: z.object({ known: z.optional(version) }),
  answer: z.object({ version: z.number(), prefs: z.optional(record) }),
});

/** Whoever names no version takes the place of any. */
export const savePreferences = endpoint("PUT /v1/studio/prefs", {
  query: z.object({ version: z.optional(version) }),
  body: record,
  answer: z.object({ version: z.number() }),
  // Pages keep a million letters of looks, and little else.
  maxBytes: 2.5 * 2 ** 20,
});
