import type { PlaceInRoom } from "@engine/store";
import { forgetRemoteMappings, listRemoteMappings, newProjectId } from "@engine/store/projects";
import {
  type CloudProject,
  postStudioJson,
  readStudioJson,
  StudioApiError,
  studioApiRequest,
} from "./studio-api";

/** The number of the document's format, by which the service knows what it stores. */
const DOCUMENT_FORMAT = 1;

/** More than any project has, and what the service takes at once. */
const MEDIA_TOLD = 10_000;

const DEVICE_KEY = "velk.device";

/** Tells this browser from the others of an account. */
function deviceName(): string {
  const known = localStorage.getItem(DEVICE_KEY);
  if (known) return known;
  const made = newProjectId();
  localStorage.setItem(DEVICE_KEY, made);
  return made;
}

export interface CloudSave {
  id: string;
  /** The version that the document was made from. */
  baseVersion: number;
  sha256: string;
  name: string;
  provisional?: boolean;
  /** Where an imported project comes from. */
  provenance?: Readonly<Record<string, string>>;
  body: BodyInit;
  /** False when this device's own copy, if it has one, still builds on an older version. */
  isDeviceCopy?: boolean;
  /** The last changes of somebody who has left the project, which wait for no teammate. */
  isLeft?: boolean;
  /** How far the document goes in the project's room. Without `last` it has something of which the room hasn't heard. */
  place?: Omit<PlaceInRoom, "last"> & { last: number | undefined };
  ownerId?: string;
  signal?: AbortSignal;
}

/** Saves a new version; a "conflict" brings the project as somebody else saved it meanwhile. */
export async function saveCloudProject(save: CloudSave): Promise<{ project: CloudProject }> {
  const query = new URLSearchParams({
    id: save.id,
    baseVersion: String(save.baseVersion),
    sha256: save.sha256,
    format: String(DOCUMENT_FORMAT),
    name: save.name,
  });
  if (save.isDeviceCopy !== false) query.set("device", deviceName());
  if (save.provisional) query.set("provisional", "1");
  if (save.isLeft) query.set("left", "1");
  for (const [name, number] of Object.entries(save.place ?? {})) {
    if (number !== undefined) query.set(name, String(number));
  }
  for (const [name, value] of Object.entries(save.provenance ?? {})) {
    // What others wrote about a project must not decide which one is saved.
    if (!query.has(name)) query.set(name, value);
  }
  return readStudioJson(`/v1/studio/save?${query}`, {
    ownerId: save.ownerId,
    method: "POST",
    contentType: "application/octet-stream",
    body: save.body,
    signal: save.signal,
  });
}

/** False when it was to be deleted only while provisional, and has become a project to stay. */
export async function deleteCloudProject(
  id: string,
  { expectProvisionalSince, ownerId }: { expectProvisionalSince?: string; ownerId?: string } = {},
): Promise<boolean> {
  const condition = expectProvisionalSince ? { provisional_since: expectProvisionalSince } : {};
  try {
    await postStudioJson("/v1/studio/delete", { id, ...condition }, { ownerId });
    return true;
  } catch (error) {
    const isKept =
      expectProvisionalSince &&
      error instanceof StudioApiError &&
      error.kind === "failed" &&
      error.message === "not_provisional";
    if (isKept) return false;
    throw error;
  }
}

/** All projects that the account can open; imports that aren't finished are left out, unless they are asked for. */
export async function listCloudProjects(
  signal?: AbortSignal,
  { provisional = false } = {},
): Promise<CloudProject[]> {
  const path = `/v1/studio/projects${provisional ? "?provisional=1" : ""}`;
  const { projects } = await readStudioJson<{ projects: unknown }>(path, { signal });
  // The list also proves what was deleted elsewhere: half an answer must not pass for one.
  if (!Array.isArray(projects)) throw new StudioApiError("failed", "Malformed answer");
  return projects;
}

/** The project as the service has it now, or null. */
export async function fetchCloudHead(id: string, signal?: AbortSignal): Promise<CloudProject | null> {
  const query = new URLSearchParams({ id });
  const { project } = await readStudioJson<{ project: CloudProject | null }>(`/v1/studio/project?${query}`, {
    signal,
  });
  return project ?? null;
}

/** Enters a project of this device into the account. Its media stay there from now on, though it is yet to be saved. */
export async function registerProjectInCloud(id: string, name: string): Promise<CloudProject> {
  const media = [...new Set(Array.from((await listRemoteMappings(id)).values(), ({ key }) => key))];
  const { project, missing_media: missing = [] } = await postStudioJson<{
    project: CloudProject;
    missing_media?: string[];
  }>("/v1/studio/project", { id, name, media: media.slice(0, MEDIA_TOLD) });
  if (missing.length > 0) await forgetRemoteMappings(id, new Set(missing));
  return project;
}

/** Enters a project into the account that is about to be imported. Rejects as "deleted" when the person has deleted it. */
export async function ensureCloudProject(id: string, name: string, ownerId: string): Promise<CloudProject> {
  const wanted = { id, name, provisional: true };
  return (await postStudioJson<{ project: CloudProject }>("/v1/studio/project", wanted, { ownerId })).project;
}

/** Makes an import a project like any other. */
export const finishImportedProject = async (id: string, ownerId: string): Promise<CloudProject> =>
  (await postStudioJson<{ project: CloudProject }>("/v1/studio/finish-import", { id }, { ownerId })).project;

/** `at` is when the person renamed it. Answers its name now: on another device it may have got one later. */
export async function renameCloudProject(
  id: string,
  name: string,
  { at, ownerId }: { at?: string; ownerId?: string } = {},
): Promise<string> {
  const { project } = await postStudioJson<{ project?: CloudProject }>(
    "/v1/studio/rename",
    { id, name, at },
    { ownerId },
  );
  return project?.name || name;
}

export interface CloudVersion {
  version: number;
  created_at: string;
  bytes: number;
  /** Who saved it, where that was somebody else. */
  saved_by?: string | null;
}

/** The newest first; `before` is the version after those that are asked for. */
export async function listCloudVersions(
  id: string,
  { before, signal }: { before?: number; signal?: AbortSignal } = {},
): Promise<{ versions: CloudVersion[]; hasMore: boolean }> {
  const query = new URLSearchParams({ id, ...(before && { before: String(before) }) });
  const path = `/v1/studio/versions?${query}`;
  const answer = await readStudioJson<{ versions: CloudVersion[]; has_more?: boolean }>(path, { signal });
  return { versions: answer.versions, hasMore: answer.has_more === true };
}

/** How a device's copy stands to what the account has. */
export interface CloudRelation {
  /**
   * False: the account doesn't have the version that the copy builds on, or another one under its number, as after a
   * restored backup. The two then have nothing in common that both could read.
   */
  isKnown: boolean;
  /** The newest version was made from all that others in the project's room know of the copy. */
  hasAll: boolean;
  /** There may be something in the newest version that isn't in the copy. */
  hasMore: boolean;
}

/**
 * Tells the account which version this device's copy builds on, so that it stays readable for merging; saving tells it by
 * itself. `place` is how far the copy goes in the project's room.
 */
export async function keepCloudBase(
  id: string,
  { version, sha256, place }: { version: number; sha256?: string; place?: PlaceInRoom },
  signal?: AbortSignal,
): Promise<CloudRelation> {
  const base = { id, device: deviceName(), version, sha256, place };
  const answer = await postStudioJson<{ is_known: boolean; has_all?: boolean; has_more?: boolean }>(
    "/v1/studio/base",
    base,
    { signal },
  );
  return {
    isKnown: answer.is_known,
    hasAll: answer.has_all === true,
    hasMore: answer.has_more !== false,
  };
}

/** Old versions thin out with time; this one stays, because the person went back to it. */
export async function keepCloudVersion(id: string, version: number): Promise<void> {
  await postStudioJson("/v1/studio/keep-version", { id, version });
}

/** The stored bytes of one version. */
export async function fetchVersionBody(
  id: string,
  version: number,
  signal?: AbortSignal,
  patienceMs?: number,
): Promise<Uint8Array> {
  const query = new URLSearchParams({ id, version: String(version) });
  const silence = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const listen = () => {
    clearTimeout(timer);
    if (patienceMs) timer = setTimeout(() => silence.abort(), patienceMs);
  };
  listen();
  try {
    const response = await studioApiRequest(`/v1/studio/version?${query}`, {
      signal: signal ? AbortSignal.any([signal, silence.signal]) : silence.signal,
    });
    const heard = new TransformStream<Uint8Array, Uint8Array>({
      transform(part, body) {
        listen();
        body.enqueue(part);
      },
    });
    return new Uint8Array(await new Response(response.body?.pipeThrough(heard)).arrayBuffer());
  } catch (error) {
    if (silence.signal.aborted) throw new StudioApiError("offline", "Your account doesn’t answer just now.");
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

const thumbnailPath = (id: string) => `/v1/studio/thumb?${new URLSearchParams({ id })}`;

export const fetchCloudThumbnail = async (id: string): Promise<Blob> =>
  (await studioApiRequest(thumbnailPath(id))).blob();

/** Answers the time by which the picture is told from others. */
export async function saveCloudThumbnail(id: string, picture: Blob, ownerId?: string): Promise<string> {
  const request = { method: "PUT", contentType: picture.type || "image/jpeg", body: picture, ownerId };
  return (await readStudioJson<{ thumb_at: string }>(thumbnailPath(id), request)).thumb_at;
}
