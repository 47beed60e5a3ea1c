import { type SyncStatus, saveNow, syncStatus } from "@cloud/sync";
import { SCRATCH_PROJECT_ID, saveProjectNow } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { pause } from "@ground/basics";
import { toast } from "@ui/kit";
import { onCleanup } from "solid-js";
import { commitOpenProject } from "./project-content";

/** The account may take longer; what is on the disk is safe. */
const LONGEST_WAIT_MS = 10_000;
const NOTICE = "velk-save-shortcut";

interface Summary {
  title: string;
  description?: string;
  isDone?: boolean;
}

const TEMPORARY: Summary = {
  title: "This project is temporary",
  description: "Create or open a project to keep your work.",
};
const ON_DEVICE: Summary = { title: "Saved on this device", isDone: true };

/** What a person who asked for it is told of the project's way into the account. */
export function syncStatusSummary(status: SyncStatus): Summary {
  switch (status.kind) {
    case "saved":
    case "loading":
      return { title: "Saved", isDone: true };
    case "uploading":
      return { title: "Saved", description: "Media is still uploading.", isDone: true };
    case "saving":
      return {
        title: "Saving…",
        description: "Your changes are safe on this device and keep saving to your account.",
      };
    case "waiting":
      return { ...ON_DEVICE, description: "It saves to your account once another device’s changes came in." };
    case "offline":
      return { ...ON_DEVICE, description: "It saves to your account when you are back online." };
    case "local":
      if (["signed-out", "unavailable", "no-account"].includes(status.reason)) return ON_DEVICE;
      if (status.reason === "draft") {
        return {
          title: "Nothing to save yet",
          description: "Give this project a name or add something to it, and it starts saving.",
        };
      }
      if (status.reason === "empty") {
        return {
          title: "Nothing to save yet",
          description: "This project starts saving as soon as you add something to it.",
        };
      }
  }
  return { title: "Not saved", description: "See the note next to the project name." };
}

/** Saves the open project here and in the account, and answers how far that has come after some seconds at most. */
export async function saveOpenProject(world: EditorWorld): Promise<SyncStatus> {
  await commitOpenProject(world);
  await saveProjectNow(world);
  await Promise.race([saveNow(), pause(LONGEST_WAIT_MS)]);
  return syncStatus();
}

/** Answers the keys for saving: everything saves by itself, and people like to see that it did. */
export function answerSaveShortcut(world: EditorWorld): void {
  let isSaving = false;

  const save = async (): Promise<Summary> =>
    world.projectId === SCRATCH_PROJECT_ID ? TEMPORARY : syncStatusSummary(await saveOpenProject(world));

  async function saveNowCommand(): Promise<void> {
    if (isSaving) return;
    isSaving = true;
    try {
      const { title, description, isDone } = await save();
      (isDone ? toast.success : toast)(title, { id: NOTICE, description });
    } catch (error) {
      console.error("[velk/save] the project could not be saved", error);
      toast.error("Could not save", { id: NOTICE, description: "Try again in a moment." });
    } finally {
      isSaving = false;
    }
  }
  const onSave = (event: Event) => {
    event.preventDefault();
    void saveNowCommand();
  };
  addEventListener("engine:save", onSave);
  onCleanup(() => removeEventListener("engine:save", onSave));
}
