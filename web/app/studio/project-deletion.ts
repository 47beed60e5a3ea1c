import { presenceFaces } from "@cloud/live/presence";
import { isOfTeamNow } from "@cloud/sync";
import {
  announceProjectDeletion,
  cancelProjectDeletion,
  deleteProject,
  wasDeletedElsewhere,
} from "@document/store";
import { prepareTabLeave } from "@ground/page";
import { deleteCloudProject } from "@service/studio";
import { useNavigate } from "@solidjs/router";
import { toast } from "@ui/kit";
import { createEffect, on, onCleanup } from "solid-js";
import { tellProjectFailure } from "../projects/project-actions";

const FAILURE = "Couldn’t delete project";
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
  const others = presenceFaces().map(({ name }) => name);
  if (others.length > 0) {
    const names = new Intl.ListFormat("en").format(others);
    toast.error(FAILURE, { description: `${names} ${others.length === 1 ? "is" : "are"} working in it.` });
    return;
  }
  const answer = await prepareTabLeave("navigate");
  if (!answer.ok) {
    toast(answer.reason);
    return;
  }
  announceProjectDeletion(projectId);
  try {
    // Once this page has left it, somebody else may begin to work in it.
    if (isOfTeamNow()) await deleteCloudProject(projectId);
    await new Promise<void>((closed, stayed) => {
      waiting.set(projectId, closed);
      setTimeout(() => stayed(new Error("The project is still open.")), CLOSING_MS);
      leavePage();
    });
    await deleteProject(projectId);
  } catch (error) {
    cancelProjectDeletion(projectId);
    tellProjectFailure(FAILURE, error);
  }
}
