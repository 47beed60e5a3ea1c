import { z } from "zod";
import { countAttempt } from "../auth";
import { route } from "../server";

const count = z.int().min(0);
const text = z.string().max(100);

/** How an import of first-generation templates went, for whoever reads what this program writes. */
export const importRun = route(
  "POST /analytics/import-runs",
  {
    body: z.object({
      total: count,
      published: count,
      deferred: count,
      skipped: count,
      failed: count,
      truncated: z.boolean(),
      threw: z.boolean(),
      outOfSpace: z.boolean(),
      error: z.string().max(500).nullable(),
      freeMb: z.int().nullable(),
      usedMb: z.int().nullable(),
      platform: text,
      version: text,
      converter: text,
    }),
  },
  async (call) => {
    await countAttempt(call, "import runs", call.person.id);
    // As JSON, so that no page can write lines of its own.
    console.warn("First-generation templates were imported:", JSON.stringify(call.body));
  },
);
