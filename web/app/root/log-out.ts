/*
 * Signs the current person out in a fixed order. The open tabs must first agree to be left, then
 * projects with unsaved work get up to six seconds to reach the account. A question follows if
 * some still lack it, and the local session ends last. A refusal by the tabs or by the person
 * returns early, with the session untouched.
 */
import { MAIN_CHANNELS } from "@contracts/channels";
import { getSyncState, hasUnsavedWork, listRecentProjects } from "@document/store/projects";
import { pause } from "@ground/basics";
import { mainBridgeClient } from "@ground/desktop";
import { findLongWork, hasDesktopTabs, type LongWork, prepareTabLeave } from "@ground/page";
import { currentUser, mayReachService, serviceTrouble, signOutLocally } from "@service/session";
import { toast } from "@ui/kit";
import { askPerson } from "./question";

/** So long a last save may take before the person is asked. */
const LAST_SAVE_MS = 6000;
const LOOK_AGAIN_MS = 300;
const NOTICE = "last-saves";

/** Names of the person's projects that have something which their account lacks. */
async function listUnsavedProjects(userId: string): Promise<string[]> {
  const names: string[] = [];
  for (const { id, name } of await listRecentProjects(Number.POSITIVE_INFINITY)) {
    const state = await getSyncState(id);
    // Projects whose sync state belongs to another user, or that have none, are passed over. The
    // slower question about unsaved work is put only when no files are waiting.
    if (state?.userId === userId && (state.waitingFiles || (await hasUnsavedWork(id)))) names.push(name);
  }
  return names;
}

async function waitForLastSaves(userId: string): Promise<string[]> {
  let names = await listUnsavedProjects(userId);
  if (names.length === 0) return names;
  // Loaded here, so that logging out with nothing unsaved does without this import.
  const { saveClosedProjectsSoon } = await import("@cloud/sync");
  saveClosedProjectsSoon();
  toast("Saving your last changes…", { id: NOTICE, duration: LAST_SAVE_MS });
  const end = Date.now() + LAST_SAVE_MS;
  // Stops early when the service is out of reach, since more waiting would save nothing. At 300 ms
  // a look, 6000 ms allow 20 looks at most.
  while (names.length > 0 && Date.now() < end && mayReachService() && !serviceTrouble()) {
    await pause(LOOK_AGAIN_MS);
    names = await listUnsavedProjects(userId);
  }
  toast.dismiss(NOTICE);
  return names;
}

const WORK: Record<LongWork, readonly [title: string, advice: string]> = {
  film: ["An export is running", "Wait for it to finish, or cancel it before you log out."],
  import: ["Media is being added to a project", "Wait for it to finish before you log out."],
  upload: ["Files are being uploaded to Orvel", "Wait for them to finish before you log out."],
};

/** Signing out closes what is open in all tabs: one that is at work must end first. The person hears which. */
async function mayLeaveAll(): Promise<boolean> {
  if (hasDesktopTabs()) return mainBridgeClient.call(MAIN_CHANNELS.TABS_PREPARE_ALL);
  const answer = await prepareTabLeave("navigate");
  if (!answer.ok) toast(answer.reason);
  // When the tabs refuse, this is false and the search for long work is skipped; the next line
  // then returns false too.
  const work = answer.ok && (await findLongWork());
  if (!work) return answer.ok;
  const [title, description] = WORK[work];
  toast(title, { description });
  return false;
}

/** Signs out, after a question when there is work that only this device has. */
export async function logOut(): Promise<void> {
  const userId = currentUser()?.id;
  if (!userId) return;
  if (!(await mayLeaveAll())) return;
  const unsaved = await waitForLastSaves(userId).catch(() => []);
  if (unsaved.length > 0) {
    const isOne = unsaved.length === 1;
    const isSure = await askPerson({
      title: "Log out before everything is in your account?",
      description: `${isOne ? `“${unsaved[0]}” has` : `${unsaved.length} projects have`} work that only this device has. It stays here, closed to others, and goes to your account when you next sign in on this device.`,
      confirmLabel: "Log out",
      cancelLabel: "Stay signed in",
    });
    if (!isSure) return;
  }
  // The waits above may take long, so the session ends only if the same user is still signed in.
  if (currentUser()?.id === userId) await signOutLocally();
}
