import { currentUser } from "@service/session";
import { addProjectToAccount, listProjectsWithoutAccount } from "@service/session/project-access";
import { toast } from "@ui/kit";
import { createEffect, on, onCleanup } from "solid-js";
import { askPerson } from "../root/question";
import { needsOnboarding } from "../sign-in/onboarding-record";

/** Who signed in gets to see their page first. */
const AFTER_SIGN_IN_MS = 1000;
const NAMED = 3;

const ANSWERS_KEY = "velk.projectsLeftOnDevice";

/** The projects that a person has left without an account, by person. */
function readAnswers(): Record<string, string[]> {
  try {
    return JSON.parse(localStorage.getItem(ANSWERS_KEY) ?? "{}") ?? {};
  } catch {
    return {};
  }
}

function rememberLeft(userId: string, ids: readonly string[]) {
  const answers = readAnswers();
  try {
    localStorage.setItem(ANSWERS_KEY, JSON.stringify({ ...answers, [userId]: ids }));
  } catch {
    // Then they are asked again.
  }
}

/** "“A”, “B” and 3 more" */
function nameSome(names: readonly string[]): string {
  const shown = names.slice(0, NAMED).map((name) => `“${name}”`);
  if (names.length > NAMED) return `${shown.join(", ")} and ${names.length - NAMED} more`;
  const last = shown.pop();
  return shown.length > 0 ? `${shown.join(", ")} and ${last}` : `${last}`;
}

/** Takes projects of this device into the account of whoever is signed in. */
export async function moveToAccount(ids: readonly string[]): Promise<void> {
  try {
    for (const id of ids) await addProjectToAccount(id);
    const { saveClosedProjectsSoon, saveNow } = await import("@cloud/sync");
    saveClosedProjectsSoon();
    // One of them may be open.
    void saveNow();
  } catch (error) {
    console.warn("[velk] a project of this device could not be given to the account", error);
    toast.error("Couldn’t add this to your account");
  }
}

async function askForProjects(userId: string): Promise<void> {
  const left = readAnswers()[userId] ?? [];
  const projects = (await listProjectsWithoutAccount()).filter(({ id }) => !left.includes(id));
  if (projects.length === 0 || currentUser()?.id !== userId || document.visibilityState !== "visible") return;
  const ids = projects.map(({ id }) => id);
  const isOne = ids.length === 1;
  const isTheirs = await askPerson({
    title: `Add ${isOne ? "this project" : "these projects"} to your account?`,
    description: `${nameSome(projects.map(({ name }) => name))} ${isOne ? "was" : "were"} made on this device without an account. If somebody else made ${isOne ? "it" : "them"}, leave ${isOne ? "it" : "them"} here.`,
    confirmLabel: "Add to my account",
    cancelLabel: "Leave on this device",
  });
  if (currentUser()?.id !== userId) return;
  if (isTheirs) await moveToAccount(ids);
  else rememberLeft(userId, [...left, ...ids]);
}

/** Asks whoever signs in about projects that were made here before: they may be another person's. */
export default function DeviceProjectsOffer(): null {
  createEffect(
    on(
      () => (needsOnboarding(currentUser()) ? null : currentUser()?.id),
      (userId) => {
        if (!userId) return;
        const ask = () =>
          void askForProjects(userId).catch((error) =>
            console.warn("[velk] the projects of this device can't be read", error),
          );
        const timer = setTimeout(ask, AFTER_SIGN_IN_MS);
        onCleanup(() => clearTimeout(timer));
      },
    ),
  );
  return null;
}
