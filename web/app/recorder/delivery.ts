/*
 * Watches the session for a finished take or screenshot and sends it to its project, or opens the
 * question where it should go. The answers come back through `choose`, `dismiss` and `discard`. A
 * recording's session ends after it has arrived or been deleted; a screenshot is only dropped from
 * it.
 */
import type { ProjectChoice } from "@recorder/session";
import { useNavigate } from "@solidjs/router";
import { createEffect, untrack } from "solid-js";
import { addImageToProject } from "../handoff/add-image";
import { comeForward, type HostedSession } from "./hosted-session";

/** Leads what was recorded into the project that it was meant for, or asks which one. */
export function createDelivery({ session, state, ask, end }: HostedSession) {
  const navigate = useNavigate();

  async function addRecordingToProject(project: ProjectChoice | null) {
    const current = session();
    if (!current) return;
    ask(null);
    // When this fails the session stays, so the recording isn't let go with it.
    if (await current.renderAndOpenInStudio(project)) end();
  }
  createEffect(() => {
    const take = state()?.barTake;
    // The project would come in front of what is to be read.
    if (!take || state()?.endedBecause) return;
    // Untracked, so what the call reads from the session doesn't make this effect run again. A new
    // project is passed on as null.
    if (take.target === "new" || take.project) void untrack(() => addRecordingToProject(take.project));
    else {
      ask("place");
      untrack(session)?.dropBarTake();
      comeForward();
    }
  });

  async function addScreenshotToProject(project: ProjectChoice | null) {
    const current = session();
    const shot = current?.state.barShot;
    if (!current || !shot) return;
    ask(null);
    const { file, title } = shot;
    // Unlike a take, the screenshot stays in the state while the question is open, because the
    // answer reads it from there.
    const projectId = project ? { projectId: project.id } : {};
    if (await addImageToProject({ file, title, navigate, ...projectId })) current.dropBarShot();
    else ask("place");
  }
  createEffect(() => {
    const shot = state()?.barShot;
    if (!shot) return;
    if (shot.target === "new" || shot.project) void untrack(() => addScreenshotToProject(shot.project));
    else {
      ask("place");
      comeForward();
    }
  });

  return {
    choose: (project: ProjectChoice | null) =>
      void (state()?.barShot ? addScreenshotToProject(project) : addRecordingToProject(project)),
    /** The person wants it nowhere. */
    dismiss() {
      // A file is being made, which ends first.
      if (state()?.busy) return session()?.cancelRender();
      // A recording is deleted only after a second question, while a screenshot goes at once.
      if (!state()?.barShot) return void ask("discard");
      ask(null);
      session()?.dropBarShot();
    },
    async discard() {
      const current = session();
      const id = current?.state.document?.source.id;
      if (!current || !id) return;
      // If it can't be deleted, the person is asked for a place again.
      const { ok } = await current.deleteTake(id);
      if (ok) end();
      else ask("place");
    },
  };
}
