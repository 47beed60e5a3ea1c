import {
  getSyncState,
  giveBackWork,
  hasUnsavedWork,
  listMediaOfProject,
  listRecentProjects,
  onProjectDeleted,
  onProjectRenamed,
  projectTabLock,
  whenLetGo,
} from "@document/store";
import { notices, watchForRefresh } from "@ground/page";
import { currentUser, mayReachService, onAuthEvent } from "@service/session";
import {
  describeRecycleResult,
  onProjectDeleteFailed,
  onProjectFilesSwept,
  pushProjectRename,
  type ReconciledProjects,
  reconcileProjectList,
  retryPendingProjectDeletes,
  StudioApiError,
  startProjectDeletion,
} from "@service/studio";
import { adoptCloudVersion, type SaveOutcome, saveThere } from "./copies";
import { copiesOfProject, savePicture } from "./device";
import { noteWaitingFiles, type Refusals, uploadFiles } from "./files";
import { tellMerge } from "./news";

/** The page that showed a project needs a moment to let go of it. */
const SOON_MS = 1500;
const LOCK = "velk-closed-projects";
/** A teammate who is at work in the project saves often. */
const MOST_TRIES = 4;

/** A tab that has a project open saves it by itself. */
class OpenElsewhere extends Error {}

/** The account may take its time to answer: whoever wants to open the project meanwhile can. */
async function saveClosedProject(projectId: string, userId: string) {
  const copies = copiesOfProject(projectId, userId, { isLeft: true });
  await whenLetGo(projectId);
  const alone = async (work: () => Promise<void>) => {
    await navigator.locks.request(projectTabLock(projectId), { ifAvailable: true }, async (lock) => {
      if (!lock) throw new OpenElsewhere();
      await work();
    });
  };
  const save = async (triesLeft = MOST_TRIES - 1): Promise<SaveOutcome> => {
    let read: string | undefined;
    const readLocal = async () => {
      const local = await copies.readLocal();
      read = local.sha256;
      return local;
    };
    const found = await adoptCloudVersion({ ...copies, readLocal }, undefined, (work) =>
      alone(async () => {
        // Somebody may have opened, changed and closed it since it was read.
        const isSame = read === undefined || (await copies.readLocal()).sha256 === read;
        if (!isSame) throw new OpenElsewhere();
        await work();
      }),
    );
    if (found) tellMerge(found.news);
    await alone(async () => {});
    const outcome = await saveThere(copies, true);
    return outcome.kind === "behind" && triesLeft > 0 ? save(triesLeft - 1) : outcome;
  };
  try {
    let outcome = await save();
    if (outcome.kind !== "saved") return;
    const assets = await listMediaOfProject(projectId);
    const refused: Refusals = new Map();
    await noteWaitingFiles(assets, outcome.local, refused);
    const never = new AbortController().signal;
    const { hasNews } = await uploadFiles(assets, outcome.local, refused, () => {}, never);
    if (hasNews) outcome = await save();
    if (outcome.kind === "saved") await noteWaitingFiles(assets, outcome.local, refused);
  } catch (error) {
    if (!(error instanceof OpenElsewhere)) throw error;
  }
}

/** Others could never see it there. */
async function giveBack(projectId: string, name: string): Promise<void> {
  const copy = await giveBackWork(projectId);
  if (!copy) return;
  notices.info(
    "Kept as a copy",
    `You can only look at “${name}” now. What you changed last didn’t reach your team: it is in “${copy.name}”.`,
  );
}

function tellRemoved({ removed, kept, left }: Pick<ReconciledProjects, "removed" | "kept" | "left">) {
  if (left.length > 0) {
    const which = left.length === 1 ? `“${left[0]}” stays` : `${left.length} projects stay`;
    notices.info(`${which} with the team`, "You aren’t in it any more.");
  }
  for (const name of kept) {
    notices.info(
      "Kept as a copy",
      `A project that isn’t in your account any more was changed here: “${name}” has your version.`,
    );
  }
  if (removed.length === 0) return;
  const what = removed.length === 1 ? `"${removed[0]}" was` : `${removed.length} projects were`;
  notices.success(`${what} deleted on another device`, "They have been removed from this list too.");
}

/** Brings this device's list of projects and the account's in step, and saves what was closed too early. */
async function saveClosedProjects(): Promise<void> {
  const userId = currentUser()?.id;
  if (!userId) return;
  await retryPendingProjectDeletes();
  tellRemoved(await reconcileProjectList());
  for (const { id, name } of await listRecentProjects(Number.POSITIVE_INFINITY)) {
    if (currentUser()?.id !== userId) return;
    try {
      const state = await getSyncState(id);
      if (state?.userId !== userId) continue;
      if (state.waitingFiles || (await hasUnsavedWork(id))) await saveClosedProject(id, userId);
      if ((await getSyncState(id))?.syncedVersion) await savePicture(id, userId);
    } catch (error) {
      // Whoever has the project just now lets others save in a moment.
      const isClosed = error instanceof StudioApiError && error.kind === "locked";
      if (isClosed && error.detail?.error !== "editing_elsewhere") await giveBack(id, name);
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
  onProjectDeleteFailed(() =>
    notices.info(
      "Deleted on this device",
      "Velk couldn’t reach your account to delete it everywhere yet. It stays hidden here and will try again.",
    ),
  );
  onProjectFilesSwept((_, result) => {
    const text = describeRecycleResult(result);
    // That everything is still used elsewhere is no news.
    if (text && (result.unchecked || result.deleted.length + result.failed.length > 0)) {
      notices.info("Project files", text);
    }
  });
  onProjectDeleted((id) => void startProjectDeletion(id));
  onProjectRenamed((id, name) => {
    if (currentUser()) void pushProjectRename(id, name);
  });
  onAuthEvent((event) => event === "SIGNED_IN" && saveClosedProjectsSoon());
  watchForRefresh(saveClosedProjectsSoon, () => currentUser() !== null, { isOnline: mayReachService });
  saveClosedProjectsSoon();
}
