import * as z from "zod/mini";
import { endpoint } from "./endpoint";
import { cloudProject, projectId } from "./projects";

const line = (most: number) => z.string().check(z.trim(), z.minLength(1), z.maxLength(most));

/** What an administrator says of a template. */
const listing = {
  title: line(80),
  description: z.string().check(z.trim(), z.maxLength(1000)),
  category: z.string().check(z.regex(/^[a-z-]{1,40}$/)),
  tags: z.array(line(60)).check(z.maxLength(30)),
  status: z.enum(["published", "draft"]),
};
const templateListing = z.object(listing);
export type TemplateListing = z.infer<typeof templateListing>;

/** A project that an administrator made a template of. */
const projectTemplate = z.object({
  slug: z.string(),
  title: z.string(),
  description: z.string(),
  category: z.string(),
  tags: z.array(z.string()),
  status: listing.status,
  version: z.number(),
  cover: z.nullable(z.string()),
  assetCount: z.number(),
  updatedAt: z.string(),
  /** For administrators only: the project that it was made of, where they have it, else who published it. */
  sourceProjectId: z.optional(z.string()),
  publishedBy: z.nullish(z.string()),
  missingKeys: z.optional(z.array(z.string())),
});
export type ProjectTemplate = z.infer<typeof projectTemplate>;

const answer = z.object({ template: projectTemplate });
const all = z.object({ templates: z.array(projectTemplate) });

export const listProjectTemplates = endpoint("GET /v1/studio/templates", {
  isOpen: true,
  query: z.object({ drafts: z.optional(z.literal("1")) }),
  answer: all,
});

/** The same for administrators, who are known by their sign-in. */
export const listTemplatesAndDrafts = endpoint("GET /v1/studio/templates", {
  query: z.object({ drafts: z.literal("1") }),
  answer: all,
});

export const publishTemplate = endpoint("POST /v1/studio/templates", {
  body: z.object({
    ...listing,
    projectId,
    slug: z.string().check(z.regex(/^[a-z\d][a-z\d-]{1,59}$/)),
    /** The version that this one follows; without it the template must be new. */
    replace: z.optional(z.int().check(z.minimum(1))),
    /** Told again by who didn't hear the answer. */
    requestId: z.optional(z.uuid()),
  }),
  answer,
});

export const changeTemplate = endpoint("PATCH /v1/studio/templates/:slug", {
  body: z.partial(templateListing),
  answer,
});

export const saveTemplateCover = endpoint("PUT /v1/studio/templates/:slug/cover", { body: "file", answer });

export const removeTemplate = endpoint("DELETE /v1/studio/templates/:slug", {});

/** Begins a project with a template; one that was asked for before is answered again. */
export const useTemplate = endpoint("POST /v1/studio/templates/:slug/use", {
  body: z.object({ projectId, name: z._default(z.string().check(z.trim(), z.maxLength(1000)), "") }),
  answer: z.object({ project: cloudProject }),
});
