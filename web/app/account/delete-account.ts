import { whenLetGo } from "@document/store/let-go";
import {
  clearProjectSyncState,
  deleteProject,
  getSyncState,
  listRecentProjects,
} from "@document/store/projects";
import { currentUser, deleteAccount } from "@service/session";
import { trackEvent } from "../start/analytics";
import { forgetPerson } from "./forget-person";

/** Nobody could ever open these copies again. Their account is gone, so it hears of nothing. */
async function deleteLocalCopies(userId: string): Promise<void> {
  for (const { id } of await listRecentProjects(Number.POSITIVE_INFINITY)) {
    if ((await getSyncState(id))?.userId !== userId) continue;
    await whenLetGo(id);
    await clearProjectSyncState(id);
    await deleteProject(id);
  }
}

/**
 * Deletes the account with what this device has of it. Gives a sentence when that can't be done.
 * `closeProject` leaves a project that the page shows.
 */
export async function leaveForGood(password: string, closeProject: () => void): Promise<string | null> {
  const userId = currentUser()?.id;
  const { error } = await deleteAccount(password);
  if (error?.code === "wrong_password") {
    return "Wrong password. If you never set one, use “Forgot password?” on the sign-in screen first.";
  }
  if (error) return error.message || "Could not delete your account. Please try again.";
  trackEvent("account_deleted");
  closeProject();
  if (userId) {
    for (const remove of [deleteLocalCopies, forgetPerson]) {
      await remove(userId).catch((error) =>
        console.warn("[velk/account] something of a deleted account stays on this device", error),
      );
    }
  }
  return null;
}
