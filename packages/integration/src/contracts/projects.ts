import * as z from "zod/mini";

export const projectId = z.string().check(z.regex(/^[\w-]{21}$/));

/** The service's record of a project. */
export const cloudProject = z.object({
  id: z.string(),
  name: z.string(),
  created_at: z.string(),
  updated_at: z.string(),
  /** 0 until it was saved for the first time. */
  version: z.number(),
  doc_bytes: z.nullable(z.number()),
  doc_sha256: z.nullable(z.string()),
  provisional_since: z.nullable(z.string()),
  team_id: z.nullish(z.string()),
  thumb_at: z.nullish(z.string()),
  /** Whether the person may change it; told in lists. */
  may_edit: z.optional(z.boolean()),
  /** What an import made it of. */
  source_project_id: z.nullish(z.string()),
  source_mode_key: z.nullish(z.string()),
});
export type CloudProject = z.infer<typeof cloudProject>;
