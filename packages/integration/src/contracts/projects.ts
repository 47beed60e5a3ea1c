import * as z from "zod/mini";
import { endpoint } from "./endpoint";

export const projectId = z.string().check(z.regex(/^[\w-]{21}$/));

/** The service's record of a project. */
export const cloudProject = z.object({
  id: z.string(),
  name: z.string(),
  created_at: z.string(),
  updated_at: z.string(),
  /** How long ago that was when the service told it: clocks of devices may be wrong. */
  updated_ago_ms: z.optional(z.number()),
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

const id = projectId;
const name = z.string().check(z.maxLength(1000));
const version = z.coerce.number<number>().check(z.int(), z.minimum(0));
const from1 = z.int().check(z.minimum(1));
const moment = z.iso.datetime({ offset: true });
const device = z.string().check(z.minLength(1), z.maxLength(100));
const project = z.object({ project: cloudProject });
const ofProject = z.object({ id });

const source = z.optional(z.string().check(z.maxLength(1000)));
/** Where an imported project comes from. */
export const provenance = z.object({
  source_app: source,
  source_project_id: source,
  template_id: source,
  template_family: source,
  converter_version: source,
  source_mode_key: source,
  source_created_at: source,
  source_folder_id: source,
  source_folder_name: source,
});

/** The name of an edit in a project's room. */
const edit = z.string().check(z.maxLength(30));

/** Saves a new version; a conflict brings the project as somebody else saved it meanwhile. */
export const saveProject = endpoint("POST /v1/studio/save", {
  query: z.object({
    ...provenance.shape,
    id,
    baseVersion: version,
    sha256: z.string().check(z.maxLength(200)),
    format: z.string().check(z.maxLength(20)),
    name,
    provisional: z.optional(z.literal("1")),
    /** The last changes of somebody who has left the project, which wait for no teammate. */
    left: z.optional(z.literal("1")),
    device: z.optional(device),
    /** It holds just what all edits in the project's room up to this number came to. */
    upTo: z.optional(version),
  }),
  body: "file",
  answer: project,
});

/** All that the person can open; imports that aren't finished are left out, unless they are asked for. */
export const listProjects = endpoint("GET /v1/studio/projects", {
  query: z.object({ provisional: z.optional(z.string()) }),
  answer: z.object({ projects: z.array(cloudProject) }),
});

export const readProject = endpoint("GET /v1/studio/project", {
  query: ofProject,
  answer: z.object({ project: z.nullable(cloudProject) }),
});

/** Enters a project into the account that is yet to be saved. */
export const registerProject = endpoint("POST /v1/studio/project", {
  body: z.object({
    id,
    name,
    provisional: z.optional(z.boolean()),
    provenance: z._default(provenance, {}),
    /** What the copy names that is yet to be saved. */
    media: z._default(z.array(name).check(z.maxLength(10_000)), []),
  }),
  answer: z.object({ project: cloudProject, missing_media: z.optional(z.array(z.string())) }),
});

/** `at` is when the person renamed it: the name that was given last holds. */
export const renameProject = endpoint("POST /v1/studio/rename", {
  body: z.object({ id, name: name.check(z.minLength(1)), at: z.optional(moment) }),
  answer: project,
});

/** Makes an import a project like any other. */
export const finishImport = endpoint("POST /v1/studio/finish-import", { body: ofProject, answer: project });

export const deleteProject = endpoint("POST /v1/studio/delete", {
  body: z.object({ id, provisional_since: z.optional(moment) }),
});

/** The stored bytes of one version. */
export const readProjectVersion = endpoint("GET /v1/studio/version", { query: z.object({ id, version }) });

const savedVersion = z.object({
  version: z.number(),
  created_at: z.string(),
  bytes: z.number(),
  /** Who saved it, where that was somebody else. */
  saved_by: z.nullish(z.string()),
});
export type CloudVersion = z.infer<typeof savedVersion>;

/** The newest first; `before` is the version after those that are asked for. */
export const listProjectVersions = endpoint("GET /v1/studio/versions", {
  query: z.object({ id, before: z.optional(version) }),
  answer: z.object({ versions: z.array(savedVersion), has_more: z.optional(z.boolean()) }),
});

/** Old versions thin out with time; this one stays, because the person went back to it. */
export const keepProjectVersion = endpoint("POST /v1/studio/keep-version", {
  body: z.object({ id, version: from1 }),
});

/** Tells which version a device's copy builds on, so that it stays readable for merging. */
export const keepProjectBase = endpoint("POST /v1/studio/base", {
  body: z.object({
    id,
    device,
    version: from1,
    sha256: z.optional(z.string().check(z.maxLength(200))),
    /** The copy has all edits in the project's room up to this number. */
    upTo: z.optional(z.int().check(z.minimum(0))),
    /** Edits of which its device doesn't know whether they arrived. */
    sent: z.optional(z.array(edit).check(z.maxLength(1000))),
  }),
  answer: z.object({
    /** After a restored backup the account may lack it, or have another version under its number. */
    is_known: z.boolean(),
    /** Whether the newest version was made from all that the copy has of the room. */
    has_all: z.optional(z.boolean()),
    /** Whether the newest version may have something that isn't in the copy. */
    has_more: z.optional(z.boolean()),
    /** Those of the `sent` edits that are in the newest version. */
    arrived: z.optional(z.array(edit)),
  }),
});

export const readProjectPicture = endpoint("GET /v1/studio/thumb", { query: ofProject });

export const saveProjectPicture = endpoint("PUT /v1/studio/thumb", {
  query: ofProject,
  body: "file",
  /** The time by which the picture is told from others. */
  answer: z.object({ thumb_at: z.string() }),
});

const editLockAnswer = z.object({
  held: z.boolean(),
  /** The project is the person's own. */
  personal: z.optional(z.boolean()),
  readOnly: z.optional(z.boolean()),
  reason: z.optional(z.string()),
  editor: z.nullish(
    z.object({ id: z.string(), name: z.optional(z.string()), email: z.optional(z.string()) }),
  ),
  until: z.optional(z.string()),
});
export type EditLockAnswer = z.infer<typeof editLockAnswer>;

/** Asks for the right to edit a team's project, or gives it back. */
export const requestEditLock = endpoint("POST /v1/studio/edit-lock", {
  body: z.object({
    id,
    action: z.enum(["acquire", "release"]),
    /** Tells pages of one sign-in apart. */
    page: z._default(z.string().check(z.maxLength(100)), ""),
  }),
  answer: editLockAnswer,
});

/** Lets a project's team read files of one's own that it doesn't name yet. Answers those that it may read now. */
export const shareTeamMedia = endpoint("POST /v1/studio/team/media", {
  body: z.object({ id, keys: z.array(name).check(z.maxLength(100)) }),
  answer: z.object({ shared: z.array(z.string()) }),
});

/** Addresses under which media can be read for a while. Keys without a right are missing in the answer. */
export const signMedia = endpoint("POST /__sign", {
  body: z.object({ keys: z.array(name).check(z.maxLength(1000)) }),
  answer: z.object({ urls: z.record(z.string(), z.string()) }),
});
