import { newProjectId } from "@document/store/projects";
import { announceComingRecording, sendRecordingToProjectTab } from "@ground/page";
import type { Destination, ProjectChoice } from "@recorder/session";
import { currentUser } from "@service/session";
import { otherTabOf } from "./add-image";

/** Opens the project's tab, which says at once that a recording is on its way. Null stands for a new project. */
export async function openRecordingDestination(
  takeId: string,
  project: ProjectChoice | null,
): Promise<Destination> {
  const projectId = project?.id ?? newProjectId();
  const tab = await otherTabOf(projectId);
  if (tab === null) throw new Error("Couldn’t open the project");
  const key = { ownerId: currentUser()?.id ?? "", tabId: String(tab), projectId };
  const announcement = announceComingRecording(key, takeId);
  return {
    projectId,
    progress: announcement.progress,
    withdraw: () => announcement.close(true),
    deliver(recording) {
      announcement.close();
      return sendRecordingToProjectTab(key, recording);
    },
  };
}
