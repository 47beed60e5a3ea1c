import {
  claimProjectForAccount,
  forgetLostCopy,
  getProjectEntry,
  getSyncState,
  hasLocalContent,
  isOwnNewProject,
  isProjectId,
  isProjectOnDevice,
  noteProjectEdited,
  SCRATCH_PROJECT_ID,
  timeOpenStep,
} from "@document/store";
import { notices } from "@ground/page";
import { currentUser } from "@service/session";
import {
  fetchCloudHead,
  registerCloudProject,
  registerProjectInCloud,
  StudioApiError,
} from "@service/studio";
import { restoreTemplatePrograms } from "../media/programs";
import { adoptCloudVersion, finishInstall, type ProjectCopies } from "./copies";
import { copiesOfProject } from "./device";
import { tellMerge } from "./news";
import { restoreProjectVersion } from "./restore";

/** Whoever has a copy here need not wait longer for an account that doesn't answer. */
const PATIENCE_MS = 6000;

const TRY_AGAIN_MS = 5 * 60_000;
const failures = new Map<string, number>();
/** Whether the account's changes could not be taken over a short while ago: opening anew would only fail again. */
export const hasJustFailedToOpen = (projectId: string): boolean =>
  Date.now() - (failures.get(projectId) ?? 0) < TRY_AGAIN_MS;

/** Whether there may be nothing of a project yet: others' addresses must not pass for new ones. */
const mayBeNew = async (id: string): Promise<boolean> =>
  isOwnNewProject(id) || (await getProjectEntry(id)) !== null || isProjectOnDevice(id);

/** What no other copy, however complete, may open, and no later try either. */
export class NotYoursError extends Error {}

/** Finds out why the account doesn't have a project, and puts it back there where only the account has lost it. */
async function explainMissing(projectId: string, isOfAccount: boolean): Promise<void> {
  if (!(await mayBeNew(projectId))) {
    throw new NotYoursError("It isn’t in your account. Ask whoever has it for a link to look at it.");
  }
  if (!isOfAccount) return;
  try {
    await registerProjectInCloud(projectId, (await getProjectEntry(projectId))?.name || "Untitled");
  } catch (error) {
    const isGone =
      error instanceof StudioApiError && (error.kind === "deleted" || error.message === "no_such_project");
    if (isGone) throw new NotYoursError("It was deleted, or you are no longer in its team.");
    throw error;
  }
}

/** `advice` is a sentence that says what the person can do. */
const offloadedProjectFailure = (advice: string): Error =>
  new Error(`This project is kept in your account to save space on this computer. ${advice}`);

/**
 * Brings a project up to date with the account before it is opened. Rejects, with a sentence for the person, only when
 * there would be nothing to open. `left` tells that nobody waits for it any longer.
 */
export async function prepareProjectOpen(projectId: string, left?: AbortSignal): Promise<void> {
  if (projectId === SCRATCH_PROJECT_ID) return;
  // Nothing was ever made under such an address, and the account wouldn't know what is meant.
  if (!isProjectId(projectId) && !(await mayBeNew(projectId)))
    throw new NotYoursError("Its address is misspelt.");
  const userId = currentUser()?.id;
  await forgetLostCopy(projectId);
  const state = await getSyncState(projectId);
  if (!userId || (state?.userId && state.userId !== userId)) {
    // It would look empty.
    const isElsewhere = state?.userId && !(await isProjectOnDevice(projectId));
    if (isElsewhere) throw offloadedProjectFailure("Sign in to open it.");
    if (!(await mayBeNew(projectId))) throw new Error("It isn’t on this device. Sign in to open it.");
    return;
  }
  if (state?.restore) {
    try {
      await restoreProjectVersion(projectId, userId, state.restore);
      await noteProjectEdited(projectId, Date.now());
      return;
    } catch (error) {
      notices.error("Couldn’t restore that version", notices.explain(error));
    }
  }
  const hasCopy = (state?.syncedVersion ?? 0) > 0;
  let newest = 0;
  const isListed = (await getProjectEntry(projectId)) !== null;
  const patience = new AbortController();
  const signal = left ? AbortSignal.any([patience.signal, left]) : patience.signal;
  let timer = setTimeout(() => patience.abort(), PATIENCE_MS);
  try {
    if (state?.installing) await finishInstall(copiesOfProject(projectId, userId, { signal }));
    const head = await timeOpenStep("fetch cloud record", () => fetchCloudHead(projectId, signal));
    clearTimeout(timer);
    newest = head?.version ?? 0;
    if (!head) return await explainMissing(projectId, !!state?.userId);
    if (newest === state?.syncedVersion && head.doc_sha256 === state.syncedHash) return;
    await claimProjectForAccount(projectId, userId);
    await registerCloudProject(head);
    // What comes later is taken into the open project.
    if (hasCopy && (await isProjectOnDevice(projectId)))
      timer = setTimeout(() => patience.abort(), PATIENCE_MS);
    const found = await adoptCloudVersion(copiesOfProject(projectId, userId, { signal }), head);
    if (found) tellMerge(found.news);
    failures.delete(projectId);
  } catch (error) {
    if (error instanceof NotYoursError) throw error;
    const isOffline = signal.aborted || (error instanceof StudioApiError && error.kind === "offline");
    if (!isOffline) failures.set(projectId, Date.now());
    console.warn("[velk/cloud] the project opens as it is on this device", error);
    if (!(await mayBeNew(projectId))) throw new Error("It can’t be looked up in your account right now.");
    const isInAccount = newest > 0 || (isListed && !!state?.userId);
    if (hasCopy || !isInAccount) return;
    const { document } = await copiesOfProject(projectId, userId, { signal }).readLocal();
    if (hasLocalContent(document)) return;
    const advice = isOffline
      ? "Connect to the internet to open it."
      : "It could not be found in your account right now. Try again in a moment.";
    throw offloadedProjectFailure(advice);
  } finally {
    clearTimeout(timer);
    await timeOpenStep("check template programs", () =>
      repairUsedTemplatePrograms(projectId, userId, newest, left),
    );
  }
}

const VERSIONS_SEARCHED = 10;

/** What was saved of the project, the copy that needs no download first. */
async function* savedProjectDocuments(copies: ProjectCopies, synced: number, newest: number) {
  const versions = new Set([synced]);
  for (let version = newest; version > 0 && versions.size < VERSIONS_SEARCHED; version--)
    versions.add(version);
  for (const version of versions) {
    try {
      if (version > 0) yield await copies.fetchVersion(version);
    } catch (error) {
      // The others wouldn't come either, and somebody waits for the project.
      if (error instanceof StudioApiError && error.kind === "offline") return;
    }
  }
}

async function repairUsedTemplatePrograms(
  projectId: string,
  userId: string,
  newest: number,
  signal?: AbortSignal,
): Promise<void> {
  const copies = copiesOfProject(projectId, userId, { signal, patienceMs: PATIENCE_MS });
  try {
    const { syncedVersion = 0 } = (await copies.readState()) ?? {};
    if (syncedVersion === 0) return;
    await restoreTemplatePrograms(projectId, savedProjectDocuments(copies, syncedVersion, newest));
  } catch (error) {
    console.warn("[velk/cloud] template program check failed", error);
  }
}
