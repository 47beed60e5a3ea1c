import {
  listLocalBackups,
  parseProjectDocument,
  type RestoreRequest,
  saveProjectNow,
  updateSyncState,
} from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { decodeDocumentBody, fetchCloudHead, keepCloudVersion } from "@service/studio";
import { putBack } from "./copies";
import { backUpLocalCopy, copiesOfProject } from "./device";

/** Whoever waits for the account sees nothing of their project meanwhile. */
const PATIENCE_MS = 6000;

/** Opens the project anew, with an older copy in place of what it holds now. Rejects when that can't be had just now. */
export async function requestVersionRestore(world: EditorWorld, restore: RestoreRequest): Promise<void> {
  if (restore.kind === "cloud-version")
    await fetchCloudHead(world.projectId, AbortSignal.timeout(PATIENCE_MS));
  await saveProjectNow(world);
  await updateSyncState(world.projectId, { restore });
  location.reload();
}

const restored = new Set<string>();
/** Whether this page has just gone back to an older version, of which the others in the project haven't heard. */
export const takeRestored = (projectId: string): boolean => restored.delete(projectId);

async function readBackup(projectId: string, backupId: string) {
  const backup = (await listLocalBackups(projectId)).find(({ id }) => id === backupId);
  if (!backup) throw new Error("That copy is no longer on this device");
  const { body } = backup;
  return parseProjectDocument(typeof body === "string" ? body : await decodeDocumentBody(body));
}

/** Carries a request out. A failure leaves the project as it is, and the request is forgotten. */
export async function restoreProjectVersion(
  projectId: string,
  userId: string,
  request: RestoreRequest,
): Promise<void> {
  const copies = copiesOfProject(projectId, userId, { patienceMs: PATIENCE_MS });
  await updateSyncState(projectId, { restore: undefined });
  const document =
    request.kind === "cloud-version"
      ? await copies.fetchVersion(request.version)
      : await readBackup(projectId, request.backupId);
  const backupId = request.kind === "local-backup" ? request.backupId : undefined;
  await putBack(copies, document, {
    isKeptHere: backupId !== undefined,
    async keepPresent() {
      if (!(await backUpLocalCopy(await copies.readLocal(), "restore", backupId)))
        throw new Error("There is no room to keep the present version.");
    },
  });
  restored.add(projectId);
  // Only a hint for the account: the person has what they asked for.
  if (request.kind === "cloud-version") await keepCloudVersion(projectId, request.version).catch(() => {});
}
