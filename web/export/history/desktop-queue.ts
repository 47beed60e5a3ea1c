/*
 * Works off the copies that the desktop process has queued for the signed-in user, one at a time.
 * Each turn fetches a job, makes and uploads the copy, and reports the outcome back; anything but
 * "done" ends the round. Rounds begin shortly after a user appears or changes, and on a steady
 * timer. Module flags keep two rounds from overlapping in this page.
 */
import { MAIN_CHANNELS } from "@contracts/channels";
import { isExportRunning } from "@export/status";
import { desktopBridge, mainBridgeClient } from "@ground/desktop";
import { currentUser } from "@service/session";
import { createEffect, createRoot } from "solid-js";
import { type BusyTest, makeExportCopy, readSavedExport, type SavedPath } from "./copy";
import { reportCopyProblem } from "./problems";
import { missCopy, uploadCopyForQueue } from "./upload";

/** A copy that the desktop process has lent to this tab. */
export type LeasedCopy = Omit<SavedPath, "kind"> & { noteId: number; userId: string };

const START_MS = 1500;
const ROUND_MS = 5000;
const BUSY_CHECK_MS = 1000;

export async function velkMakeMacCopy(job: LeasedCopy, isBusy: BusyTest): Promise<"done" | "retry" | "busy"> {
  const { path, size, mtimeMs, noteId, userId } = job;
  // The job may have waited, so the file is looked at again. Another size or time means another
  // film under the same path, and the job ends as "done" with its copy marked as missed: trying
  // again wouldn't help.
  const now = await readSavedExport({ kind: "path", path }).catch(() => null);
  if (now?.kind !== "path" || now.size !== size || now.mtimeMs !== mtimeMs) {
    missCopy(noteId);
    reportCopyProblem("the saved file could not be read");
    return "done";
  }
  try {
    const copy = await makeExportCopy(now, isBusy);
    // Asked once more after the conversion, since an export or a change of user in the meantime
    // must hold back the upload.
    return copy === "busy" || isBusy() ? "busy" : await uploadCopyForQueue(noteId, copy, userId);
  } catch (error) {
    missCopy(noteId);
    reportCopyProblem("could not be made", error);
    return "done";
  }
}

export async function makeLeasedCopy(job: LeasedCopy): Promise<"done" | "retry" | "busy"> {
  let isDesktopBusy = false;
  // The busy test has to answer at once, so the desktop's state is fetched beside it and may be
  // about a second old. A failed call counts as not busy.
  const timer = setInterval(async () => {
    const answer = await mainBridgeClient.call(MAIN_CHANNELS.EXPORT_COPY_BUSY).catch(() => false);
    isDesktopBusy = answer === true;
  }, BUSY_CHECK_MS);
  // A job belongs to one user; signing out or switching accounts stops it like an export does.
  const isBusy = () => isDesktopBusy || isExportRunning() || currentUser()?.id !== job.userId;
  try {
    return await velkMakeMacCopy(job, isBusy);
  } catch {
    return "done";
  } finally {
    clearInterval(timer);
  }
}

let isDraining = false;
let isWantedAgain = false;

/** Makes the copies that the desktop process remembers, until none is left or one has to wait. */
export async function drainDesktopCopies(): Promise<void> {
  if (isDraining) {
    isWantedAgain = true;
    return;
  }
  isDraining = true;
  try {
    // The user is read anew for each job, so a switch between two jobs takes effect.
    for (let userId = currentUser()?.id; userId && !isExportRunning(); userId = currentUser()?.id) {
      const job = await mainBridgeClient.call(MAIN_CHANNELS.EXPORT_COPY_NEXT, { userId }).catch(() => null);
      if (!job) break;
      const outcome = await makeLeasedCopy(job);
      const answer = { noteId: job.noteId, outcome };
      await mainBridgeClient.call(MAIN_CHANNELS.EXPORT_COPY_DONE, answer).catch(() => {});
      if (outcome !== "done") break;
    }
  } finally {
    isDraining = false;
  }
  // However many calls came in during the round, they lead to one more. The flag is cleared first
  // so that calls during that one count again.
  if (!isWantedAgain) return;
  isWantedAgain = false;
  await drainDesktopCopies();
}

export const scheduleCopyDrain = (delay = START_MS): void =>
  void setTimeout(() => void drainDesktopCopies(), delay);

let isStarted = false;
/** Once per page; only the desktop application remembers copies. */
export function startCopyDrain(): void {
  if (isStarted || !desktopBridge()) return;
  isStarted = true;
  createRoot(() => {
    // The returned id comes back as before in the next run. Signing out stores undefined, so the
    // same user signing in again also starts a round.
    createEffect((before: string | undefined) => {
      const id = currentUser()?.id;
      if (id && id !== before) scheduleCopyDrain();
      return id;
    });
  });
  setInterval(() => void drainDesktopCopies(), ROUND_MS);
}
