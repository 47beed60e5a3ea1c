import type { CloudProject, CloudVersion } from "@contracts/projects";
import * as contract from "@contracts/projects";
import { forgetRemoteMappings, listRemoteMappings, newProjectId } from "@document/store/projects";
import { ask, askForResponse } from "./ask";
import { StudioApiError } from "./studio-api";

export type { CloudVersion };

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
  body: BlobPart;
  /** False when this device's own copy, if it has one, still builds on an older version. */
  isDeviceCopy?: boolean;
  /** The last changes of somebody who has left the project, which wait for no teammate. */
  isLeft?: boolean;
  /** The document holds just what all edits in the project's room up to this number came to. */
  upTo?: number | undefined;
  ownerId?: string;
  signal?: AbortSignal;
}

/** Saves a new version; a "conflict" brings the project as somebody else saved it meanwhile. */
export async function saveCloudProject(save: CloudSave): Promise<{ project: CloudProject }> {
  const query = {
    id: save.id,
    baseVersion: save.baseVersion,
    sha256: save.sha256,
    format: String(DOCUMENT_FORMAT),
    name: save.name,
    device: save.isDeviceCopy === false ? undefined : deviceName(),
    provisional: save.provisional ? ("1" as const) : undefined,
    left: save.isLeft ? ("1" as const) : undefined,
    upTo: save.upTo,
  };
  return ask(contract.saveProject, {
    // What others wrote about a project must not decide which one is saved.
    query: { ...query, ...save.provenance, ...query },
    body: new Blob([save.body], { type: "application/octet-stream" }),
    ownerId: save.ownerId,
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
    await ask(contract.deleteProject, { body: { id, ...condition }, ownerId });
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
  const query = provisional ? { provisional: "1" } : {};
  const { projects } = await ask(contract.listProjects, { query, signal });
  // The list also proves what was deleted elsewhere: half an answer must not pass for one.
  if (!Array.isArray(projects)) throw new StudioApiError("failed", "Malformed answer");
  return projects;
}

/** The project as the service has it now, or null. */
export async function fetchCloudHead(id: string, signal?: AbortSignal): Promise<CloudProject | null> {
  const { project } = await ask(contract.readProject, { query: { id }, signal });
  return project ?? null;
}

/** Enters a project of this device into the account. Its media stay there from now on, though it is yet to be saved. */
export async function registerProjectInCloud(id: string, name: string): Promise<CloudProject> {
  const media = [...new Set(Array.from((await listRemoteMappings(id)).values(), ({ key }) => key))];
  const { project, missing_media: missing = [] } = await ask(contract.registerProject, {
    body: { id, name, media: media.slice(0, MEDIA_TOLD) },
  });
  if (missing.length > 0) await forgetRemoteMappings(id, new Set(missing));
  return project;
}

/** Enters a project into the account that is about to be imported. Rejects as "deleted" when the person has deleted it. */
export async function ensureCloudProject(id: string, name: string, ownerId: string): Promise<CloudProject> {
  const body = { id, name, provisional: true };
  return (await ask(contract.registerProject, { body, ownerId })).project;
}

/** Makes an import a project like any other. */
export const finishImportedProject = async (id: string, ownerId: string): Promise<CloudProject> =>
  (await ask(contract.finishImport, { body: { id }, ownerId })).project;

/** `at` is when the person renamed it. Answers its name now: on another device it may have got one later. */
export async function renameCloudProject(
  id: string,
  name: string,
  { at, ownerId }: { at?: string; ownerId?: string } = {},
): Promise<string> {
  const { project } = await ask(contract.renameProject, { body: { id, name, at }, ownerId });
  return project?.name || name;
}

/** The newest first; `before` is the version after those that are asked for. */
export async function listCloudVersions(
  id: string,
  { before, signal }: { before?: number; signal?: AbortSignal } = {},
): Promise<{ versions: CloudVersion[]; hasMore: boolean }> {
  const answer = await ask(contract.listProjectVersions, { query: { id, before }, signal });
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
  /** Those of the copy's own edits that are in the newest version. */
  arrived: readonly string[];
}

/**
 * Tells the account which version this device's copy builds on, so that it stays readable for merging; saving tells it by
 * itself. All edits in the project's room up to `upTo` are in the copy, and of the `sent` ones it doesn't know.
 */
export async function keepCloudBase(
  id: string,
  base: { version: number; sha256?: string; upTo?: number | undefined; sent?: string[] },
  signal?: AbortSignal,
): Promise<CloudRelation> {
  const body = { ...base, id, device: deviceName() };
  const answer = await ask(contract.keepProjectBase, { body, signal });
  return {
    isKnown: answer.is_known,
    hasAll: answer.has_all === true,
    hasMore: answer.has_more !== false,
    arrived: answer.arrived ?? [],
  };
}

/** Old versions thin out with time; this one stays, because the person went back to it. */
export const keepCloudVersion = (id: string, version: number): Promise<void> =>
  ask(contract.keepProjectVersion, { body: { id, version } });

/** The stored bytes of one version. */
export async function fetchVersionBody(
  id: string,
  version: number,
  signal?: AbortSignal,
  patienceMs?: number,
): Promise<Uint8Array> {
  const silence = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const listen = () => {
    clearTimeout(timer);
    if (patienceMs) timer = setTimeout(() => silence.abort(), patienceMs);
  };
  listen();
  try {
    const response = await askForResponse(contract.readProjectVersion, {
      query: { id, version },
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

export const fetchCloudThumbnail = async (id: string): Promise<Blob> =>
  (await askForResponse(contract.readProjectPicture, { query: { id } })).blob();

/** Answers the time by which the picture is told from others. */
export async function saveCloudThumbnail(id: string, picture: Blob, ownerId?: string): Promise<string> {
  const body = picture.type ? picture : new Blob([picture], { type: "image/jpeg" });
  return (await ask(contract.saveProjectPicture, { query: { id }, body, ownerId })).thumb_at;
}
