import {
  clearPendingDeletion,
  clearProjectSyncState,
  listPendingDeletions,
  listRemoteMappings,
  type PendingDeletion,
  SCRATCH_PROJECT_ID,
} from "@document/store/projects";
import { fileBaseName } from "@ground/basics";
import { currentUser } from "@service/session/session";
import { deleteCloudProject } from "./projects";
import { type RecycledFile, type RecycleResult, recycleUnusedProjectFiles } from "./recycle";
import { StudioApiError } from "./studio-api";

export interface DeletionSteps {
  mappedKeys(id: string): Promise<string[]>;
  forgetSync(id: string): Promise<void>;
  deleteInCloud(id: string): Promise<unknown>;
  recycle(rows: RecycledFile[], id: string): Promise<RecycleResult>;
}

const accountSteps: DeletionSteps = {
  mappedKeys: async (id) => [...(await listRemoteMappings(id)).values()].map(({ key }) => key),
  forgetSync: clearProjectSyncState,
  deleteInCloud: (id) => deleteCloudProject(id),
  recycle: (rows, id) => recycleUnusedProjectFiles(rows, id),
};

/** Deletes a project in the cloud, and then its files that nothing else uses; null when it isn't deleted there. */
export async function deleteProjectEverywhere(
  id: string,
  steps: DeletionSteps = accountSteps,
  onFailure: (error: unknown) => void = () => {},
): Promise<RecycleResult | null> {
  const keys = await steps.mappedKeys(id).catch((): string[] => []);
  steps.forgetSync(id).catch(() => {});
  try {
    await steps.deleteInCloud(id);
  } catch (error) {
    console.warn("[velk/cloud] delete did not reach the cloud", id, error);
    onFailure(error);
    return null;
  }
  return steps.recycle(
    [...new Set(keys)].map((path) => ({ path, name: fileBaseName(path) })),
    id,
  );
}

const failureListeners = new Set<(id: string, error: unknown) => void>();
const sweepListeners = new Set<(id: string, result: RecycleResult) => void>();

/** Hears of projects that are gone here and still stand in the cloud. */
export function onProjectDeleteFailed(listener: (id: string, error: unknown) => void): () => void {
  failureListeners.add(listener);
  return () => failureListeners.delete(listener);
}

/** Hears what became of a deleted project's files. */
export function onProjectFilesSwept(listener: (id: string, result: RecycleResult) => void): () => void {
  sweepListeners.add(listener);
  return () => sweepListeners.delete(listener);
}

const isGoneAnyway = (error: unknown) => error instanceof StudioApiError && error.kind === "deleted";

/** A deletion runs in one page at a time; the others leave it alone. */
async function alone(id: string, run: () => Promise<void>): Promise<void> {
  if (!navigator.locks) return run();
  await navigator.locks.request(`velk-project-deletion:${id}`, { ifAvailable: true }, (lock) =>
    lock ? run() : undefined,
  );
}

/** Ends what `deleteProject` noted. It stays noted until the account has heard of it. */
const finishDeletion = ({ id, userId }: PendingDeletion, onFailure: (error: unknown) => void) =>
  alone(id, async () => {
    let isKnown = true;
    const result = await deleteProjectEverywhere(
      id,
      { ...accountSteps, deleteInCloud: (project) => deleteCloudProject(project, { ownerId: userId }) },
      (error) => {
        if (isGoneAnyway(error)) return;
        isKnown = false;
        onFailure(error);
      },
    );
    if (isKnown) clearPendingDeletion(id);
    if (result) for (const listener of sweepListeners) listener(id, result);
  });

/** Follows a deletion on this device into the account that the project belongs to. */
export async function startProjectDeletion(id: string): Promise<void> {
  if (id === SCRATCH_PROJECT_ID) return;
  const pending = listPendingDeletions().find((one) => one.id === id);
  // Without an owner it has never left this device.
  if (!pending) return clearProjectSyncState(id);
  await finishDeletion(pending, (error) => {
    for (const listener of failureListeners) listener(id, error);
  });
}

/** Sends the deletions again that the account of whoever is signed in hasn't heard of. */
export async function retryPendingProjectDeletes(): Promise<void> {
  for (const pending of listPendingDeletions()) {
    // Who deleted it was told then.
    if (pending.userId === currentUser()?.id) await finishDeletion(pending, () => {});
  }
}
