import {
  getProjectEntry,
  getSyncState,
  isProjectBeingDeleted,
  isProjectDeletePending,
  isProjectId,
  listRecentProjects,
  type ProjectRegistryEntry,
  type ProjectSyncState,
  projectRegistryRevision,
  setProjectThumbnail,
} from "@document/store/projects";
import { ageText, limitSignal } from "@ground/basics";
import { currentUser } from "@service/session";
import { fetchCloudThumbnail, listCloudProjects } from "@service/studio/projects";
import { createEffect, on, onCleanup, onMount, type Signal } from "solid-js";
import { createStore, reconcile, unwrap } from "solid-js/store";

/** The fields of a project in the cloud that lists show. */
export interface CloudProjectRow {
  id: string;
  name: string;
  created_at?: string;
  updated_at: string;
  provisional_since: string | null;
  team_id?: string | null;
  /** When the account got its picture. */
  thumb_at?: string | null;
  /** False where the person may only look. */
  may_edit?: boolean;
  /** 0 until it was saved for the first time. */
  version?: number;
}

export interface DashboardProject {
  id: string;
  name: string;
  /** When it was last opened here or changed anywhere. */
  lastActiveAt: string;
  /** When the person last opened it on this device, if they have. */
  openedAt?: string;
  createdAt?: string;
  thumbnail?: Blob;
  /** null for a project that lives on this device only. */
  cloud: CloudProjectRow | null;
  /** It was made here without an account. */
  isWithoutAccount?: boolean;
}

export const isTeamProject = ({ cloud }: DashboardProject): boolean => !!cloud?.team_id;
/** Whether the person can put something into it. */
export const isOpenForEdits = ({ cloud }: DashboardProject): boolean => cloud?.may_edit !== false;

export interface ProjectListing {
  projects: DashboardProject[];
  /** The cloud could not be asked. */
  offline: boolean;
  /** This device's own list could not be read: its projects are there all the same. */
  unreadable?: boolean;
}

/** Where every view of the dashboard reads projects from. The owner is null while nobody is signed in. */
export interface DashboardProjectSource {
  projects(ownerId: string | null, signal: AbortSignal): Promise<ProjectListing>;
  thumbnail?(
    ownerId: string | null,
    project: DashboardProject,
    signal: AbortSignal,
  ): Promise<Blob | undefined>;
}

export interface ListLoadContext {
  currentUserId(): string | null;
  cloudProjects(signal: AbortSignal): Promise<CloudProjectRow[]>;
  localProjects(): Promise<ProjectRegistryEntry[]>;
  syncState(projectId: string): Promise<ProjectSyncState | undefined>;
  cloudThumbnail?(ownerId: string, projectId: string): Promise<{ blob: Blob } | undefined>;
  deletedHere?(projectId: string): boolean;
}

/** Stops a load that would show one person's projects to another. */
function guardOwner(context: ListLoadContext, ownerId: string | null, signal: AbortSignal) {
  signal.throwIfAborted();
  if (context.currentUserId() !== ownerId) throw new Error("The signed-in account changed.");
}

const later = (a: string, b: string) => (Date.parse(a) > Date.parse(b) ? a : b);

/** One list of the projects in the cloud and on this device, the most recently used first. */
export async function useProjectList(
  context: ListLoadContext,
  ownerId: string | null,
  signal: AbortSignal,
): Promise<ProjectListing> {
  guardOwner(context, ownerId, signal);
  let unreadable = false;
  const [cloud, local] = await Promise.all([
    ownerId === null
      ? { rows: [], offline: false }
      : context.cloudProjects(signal).then(
          (rows) => ({ rows, offline: false }),
          () => ({ rows: [], offline: true }),
        ),
    context.localProjects().catch((error) => {
      console.warn("[velk] the list of projects can't be read", error);
      unreadable = true;
      return [];
    }),
  ]);
  guardOwner(context, ownerId, signal);
  const states = new Map(
    await Promise.all(
      local.map(async ({ id }) => [id, await context.syncState(id).catch(() => undefined)] as const),
    ),
  );
  guardOwner(context, ownerId, signal);
  const localById = new Map(local.map((entry) => [entry.id, entry]));
  /** What nobody's account has yet belongs to whoever uses the device. */
  const isMine = (state: ProjectSyncState | undefined) => !state?.userId || state.userId === ownerId;

  const listed = await Promise.all(
    cloud.rows
      .filter((row) => isProjectId(row.id) && !row.provisional_since && !context.deletedHere?.(row.id))
      .map(async (row): Promise<DashboardProject> => {
        const state = states.get(row.id);
        const entry = state?.userId && !isMine(state) ? undefined : localById.get(row.id);
        const remote =
          entry?.thumbnail || ownerId === null
            ? undefined
            : await context.cloudThumbnail?.(ownerId, row.id).catch(() => undefined);
        return {
          id: row.id,
          name: (isMine(state) && state?.pendingName) || row.name,
          lastActiveAt: entry ? later(entry.lastAccessedAt, row.updated_at) : row.updated_at,
          openedAt: entry?.lastAccessedAt,
          // A device knows only when the project came there.
          createdAt: row.created_at ?? entry?.createdAt,
          thumbnail: entry?.thumbnail ?? remote?.blob,
          cloud: row,
        };
      }),
  );
  guardOwner(context, ownerId, signal);
  const known = new Set(cloud.rows.map(({ id }) => id));
  for (const entry of local) {
    const state = states.get(entry.id);
    // A project that was in the cloud and no longer is was deleted on another device.
    const isGone = !cloud.offline && ownerId !== null && (state?.syncedVersion ?? 0) > 0;
    if (known.has(entry.id) || !isProjectId(entry.id) || !isMine(state) || isGone) continue;
    if (context.deletedHere?.(entry.id)) continue;
    listed.push({
      id: entry.id,
      name: state?.pendingName ?? entry.name,
      lastActiveAt: entry.lastAccessedAt,
      openedAt: entry.lastAccessedAt,
      createdAt: entry.createdAt,
      thumbnail: entry.thumbnail,
      cloud: null,
      isWithoutAccount: !state?.userId,
    });
  }
  listed.sort((a, b) => Date.parse(b.lastActiveAt) - Date.parse(a.lastActiveAt) || (a.id < b.id ? -1 : 1));
  return { projects: listed, offline: cloud.offline, unreadable };
}

/** The newest picture of a project, preferably this device's own. */
export async function loadProjectThumbnail(
  context: ListLoadContext,
  ownerId: string | null,
  project: DashboardProject,
  signal: AbortSignal,
): Promise<Blob | undefined> {
  guardOwner(context, ownerId, signal);
  const [entry, state] = await Promise.all([getProjectEntry(project.id), context.syncState(project.id)]);
  guardOwner(context, ownerId, signal);
  const belongsHere = (state?.userId ?? null) === ownerId;
  if (!belongsHere && (state?.userId || !project.cloud)) return undefined;
  const cloudTime = project.cloud?.thumb_at;
  const isKnown =
    entry?.thumbnail &&
    (entry.velkThumbnailCloudAt === cloudTime || (entry.velkThumbnailAt ?? "") > (cloudTime ?? ""));
  if (isKnown || !cloudTime || ownerId === null) return entry?.thumbnail;
  const remote = await context.cloudThumbnail?.(ownerId, project.id).catch(() => undefined);
  guardOwner(context, ownerId, signal);
  if (remote) await setProjectThumbnail(project.id, remote.blob, cloudTime);
  return remote?.blob ?? entry?.thumbnail;
}

/** After that the list shows what is on this device, and asks again. */
const ACCOUNT_ANSWERS_MS = 10_000;

const deviceContext: ListLoadContext = {
  currentUserId: () => currentUser()?.id ?? null,
  async cloudProjects(signal) {
    // One that was never saved is on the device that made it, and nowhere else. A team's belongs to all from the start.
    return (await listCloudProjects(limitSignal(signal, ACCOUNT_ANSWERS_MS))).filter(
      ({ version, team_id }) => version > 0 || team_id,
    );
  },
  localProjects: () => listRecentProjects(Number.POSITIVE_INFINITY),
  syncState: getSyncState,
  deletedHere: (id) => isProjectBeingDeleted(id) || isProjectDeletePending(id),
};

/** Pictures come after the list, which doesn't wait for them. */
const pictureContext: ListLoadContext = {
  ...deviceContext,
  async cloudThumbnail(_ownerId, projectId) {
    return { blob: await fetchCloudThumbnail(projectId) };
  },
};

export const dashboardProjectSource: DashboardProjectSource = {
  projects: (ownerId, signal) => useProjectList(deviceContext, ownerId, signal),
  thumbnail: (ownerId, project, signal) => loadProjectThumbnail(pictureContext, ownerId, project, signal),
};

/**
 * Storage for a resource that is loaded again while it is shown: what stays in the list stays on the page, with its
 * focus and its open menu.
 */
export function steadyStorage<T>(initial: T): Signal<T> {
  const [store, setStore] = createStore<{ value: T }>({ value: initial });
  const set = (next: T | ((before: T) => T)) => {
    const value = typeof next === "function" ? (next as (before: T) => T)(unwrap(store.value)) : next;
    setStore("value", reconcile(value as never, { key: "id" }));
    return store.value;
  };
  return [() => store.value, set as Signal<T>[1]];
}

/** Calls whenever the list may have changed: in this page, or in another one while this was hidden. */
export function onProjectsChanged(reload: () => void): void {
  createEffect(on(projectRegistryRevision, reload, { defer: true }));
  onMount(() => {
    const onReturn = () => document.visibilityState === "visible" && reload();
    document.addEventListener("visibilitychange", onReturn);
    onCleanup(() => document.removeEventListener("visibilitychange", onReturn));
  });
}

export const formatEditedAgo = (time: string, now?: number): string => `Edited ${ageText(time, now)}`;
/** When somebody last changed a project; opening it changes nothing. */
export const editedText = ({ cloud }: DashboardProject): string =>
  cloud ? formatEditedAgo(cloud.updated_at) : "On this device";
/** When the person was last there themselves, if they were. */
export const openedText = (project: DashboardProject): string =>
  project.openedAt ? `Opened ${ageText(project.openedAt)}` : editedText(project);
