import { currentUser, onAuthEvent } from "@engine/cloud";
import {
  pushProjectRename,
  reconcileProjectList,
  retryPendingProjectDeletes,
  StudioApiError,
  startProjectDeletion,
} from "@engine/cloud/studio";
import {
  getSyncState,
  lastLocalEditTime,
  listMediaOfProject,
  listRecentProjects,
  onProjectDeleted,
  onProjectRenamed,
  projectDatabaseName,
  projectTabLock,
  whenLetGo,
} from "@engine/store";
import { bringHere, saveThere } from "./copies";
import { copiesOfProject, savePicture } from "./device";
import { uploadFiles } from "./files";

/** The page that showed a project needs a moment to let go of it. */
const SOON_MS = 1500;
const LOCK = "velk-closed-projects";

/** Whether a project of this account has changes that never reached it. */
async function isUnsaved(projectId: string, userId: string): Promise<boolean> {
  const state = await getSyncState(projectId);
  if (state?.userId !== userId) return false;
  if (state.syncedVersion === 0) {
    // What is only listed here comes when it is opened.
    const name = projectDatabaseName(projectId);
    return (await indexedDB.databases()).some((database) => database.name === name);
  }
  const editedAt = await lastLocalEditTime(projectId);
  return editedAt !== undefined && editedAt > Date.parse(state.syncedAt);
}

async function saveClosedProject(projectId: string, userId: string) {
  const copies = copiesOfProject(projectId, userId);
  await whenLetGo(projectId);
  // A tab that has it open saves it by itself.
  const save = () =>
    navigator.locks.request(projectTabLock(projectId), { ifAvailable: true }, async (lock) => {
      if (!lock) return null;
      await bringHere(copies);
      return saveThere(copies, true);
    });
  const outcome = await save();
  if (outcome?.kind !== "saved") return;
  const assets = await listMediaOfProject(projectId);
  const never = new AbortController().signal;
  const { uploaded } = await uploadFiles(assets, outcome.local, new Map(), () => {}, never);
  if (uploaded > 0) await save();
}

/** Brings this device's list of projects and the account's in step, and saves what was closed too early. */
async function saveClosedProjects(): Promise<void> {
  const userId = currentUser()?.id;
  if (!userId) return;
  await retryPendingProjectDeletes();
  await reconcileProjectList();
  for (const { id } of await listRecentProjects(Number.POSITIVE_INFINITY)) {
    if (currentUser()?.id !== userId) return;
    try {
      if (await isUnsaved(id, userId)) await saveClosedProject(id, userId);
      const state = await getSyncState(id);
      if (state?.userId === userId && state.syncedVersion > 0) await savePicture(id, userId);
    } catch (error) {
      console.warn("[velk/cloud] a closed project could not be saved", id, error);
      // The others would fail as well.
      if (error instanceof StudioApiError && error.kind === "offline") return;
    }
  }
}

let timer: ReturnType<typeof setTimeout> | undefined;

export function saveClosedProjectsSoon(): void {
  clearTimeout(timer);
  timer = setTimeout(() => {
    navigator.locks
      .request(LOCK, { ifAvailable: true }, (lock) => (lock ? saveClosedProjects() : undefined))
      .catch((error) => console.warn("[velk/cloud] closed projects could not be saved", error));
  }, SOON_MS);
}

/** Follows, from now on, what happens to projects outside the editor into the account. */
export function startAccountSync(): void {
  if (!navigator.locks) return;
  onProjectDeleted((id) => void startProjectDeletion(id));
  onProjectRenamed((id, name) => {
    if (currentUser()) void pushProjectRename(id, name);
  });
  onAuthEvent((event) => event === "SIGNED_IN" && saveClosedProjectsSoon());
  addEventListener("online", saveClosedProjectsSoon);
  saveClosedProjectsSoon();
}
