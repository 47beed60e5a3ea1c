import { prepareTabLeave } from "@engine/page";
import {
  announceProjectDeletion,
  cancelProjectDeletion,
  deleteProject,
  wasDeletedElsewhere,
} from "@engine/store";
import { useNavigate } from "@solidjs/router";
import { toast } from "@ui/kit";
import { createEffect, on, onCleanup } from "solid-js";

const CLOSING_MS = 10_000;
const waiting = new Map<string, () => void>();

/** Tells, at the end of the calling component, that this page has let go of the project. */
export function announceProjectClosed(projectId: string): void {
  onCleanup(() => {
    waiting.get(projectId)?.();
    waiting.delete(projectId);
  });
}

/** Nothing that would still be done to a deleted project could be saved. */
export function leaveWhenDeletedElsewhere(projectId: string): void {
  const navigate = useNavigate();
  createEffect(
    on(
      () => wasDeletedElsewhere(projectId),
      (isGone) => {
        if (!isGone) return;
        toast.info("This project was deleted in another tab");
        navigate("/projects", { replace: true });
      },
    ),
  );
}

/**
 * Deletes the project that this page shows. The page lets go of it first: an open engine would write it again.
 */
export async function deleteOpenProject(projectId: string, leavePage: () => void): Promise<void> {
  const answer = await prepareTabLeave("navigate");
  if (!answer.ok) {
    toast(answer.reason);
    return;
  }
  announceProjectDeletion(projectId);
  try {
    await new Promise<void>((closed, stayed) => {
      waiting.set(projectId, closed);
      setTimeout(() => stayed(new Error("The project is still open.")), CLOSING_MS);
      leavePage();
    });
    await deleteProject(projectId);
  } catch (error) {
    cancelProjectDeletion(projectId);
    console.error("[velk] the project could not be deleted", error);
    toast.error("Couldn’t delete project");
  }
}
