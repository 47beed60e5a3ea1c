import * as z from "zod/mini";
import { endpoint } from "./endpoint";
import { projectId } from "./projects";

const shareLink = z.object({
  url: z.string(),
  /** How often somebody has opened it. */
  opened: z.number(),
  /** The service runs on this machine, and no other one reaches it. */
  opensHereOnly: z.boolean(),
});
export type ShareLink = z.infer<typeof shareLink>;

/** Null while nobody else can view the project. */
const answer = z.object({ link: z.nullable(shareLink) });

/** The link to a project as its owner sees it. */
export const readShareLink = endpoint("GET /v1/studio/share", {
  query: z.object({ id: projectId }),
  answer,
});

/** Makes a link, or ends the present one for good. */
export const setShareLink = endpoint("POST /v1/studio/share", {
  body: z.object({ id: projectId, on: z.boolean() }),
  answer,
});

/** What whoever has a link may see of its project. */
export const readSharedProject = endpoint("GET /v1/studio/shared/:token", {
  isOpen: true,
  answer: z.object({
    project: z.object({ name: z.string() }),
    shared_by: z.nullable(z.object({ name: z.string(), avatar_url: z.nullable(z.string()) })),
  }),
});

/** The newest saved version, packed as it is stored. */
export const readSharedDocument = endpoint("GET /v1/studio/shared/:token/doc", { isOpen: true });

/** Addresses under which its media can be read; those that it doesn't name are missing. */
export const signSharedMedia = endpoint("POST /v1/studio/shared/:token/sign", {
  isOpen: true,
  // As many keys as it takes, as long as they are.
  maxBytes: 64 * 1024,
  body: z.object({ keys: z.array(z.string().check(z.maxLength(1000))).check(z.maxLength(500)) }),
  answer: z.object({ urls: z.record(z.string(), z.string()) }),
});
