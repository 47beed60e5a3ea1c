import type { EditorEngine } from "@canvas/run";
import { getLiveEngine } from "@canvas/run/live-engine";
import { MAIN_CHANNELS } from "@contracts/channels";
import { waitForProjectReady } from "@document/loop";
import { getProjectName, newProjectId } from "@document/store/projects";
import { mainBridgeClient } from "@ground/desktop";
import { desktopTabsState, hasDesktopTabs, sendImageToProjectTab } from "@ground/page";
import { currentUser } from "@service/session";
import { toast, userFacingErrorMessage } from "@ui/kit";
import { studioRoute } from "../root/routes";
import { placeHandedOffImage } from "./place-image";

export interface ImageForProject {
  file: File;
  /** What the layer and the file in the project are called. */
  title: string;
  /** Without one the picture gets a new project. */
  projectId?: string;
  /** The router's way to another page. */
  navigate(route: string): void;
}

/** The tab that shows the project from now on, when that is another one than this page's. */
export async function otherTabOf(projectId: string): Promise<number | null> {
  if (!hasDesktopTabs()) return null;
  const tab = await mainBridgeClient.call(MAIN_CHANNELS.TABS_NAVIGATE, {
    route: studioRoute(projectId),
  });
  return tab === desktopTabsState()?.ownId ? null : tab;
}

function openEngineOf(projectId: string): EditorEngine | null {
  const engine = getLiveEngine();
  return engine?.world.projectId === projectId && engine.initialized ? engine : null;
}

/**
 * Shows a project, in its own tab where the application has tabs, and puts a picture into it. The person is told how that
 * ended; resolves with whether the picture is there.
 */
export async function addImageToProject({
  file,
  title,
  projectId = newProjectId(),
  navigate,
}: ImageForProject): Promise<boolean> {
  try {
    const tab = await otherTabOf(projectId);
    if (tab !== null) {
      // That tab says itself that the picture has come.
      const key = { ownerId: currentUser()?.id ?? "", tabId: String(tab), projectId };
      await sendImageToProjectTab(key, file, title);
      return true;
    }
    if (!openEngineOf(projectId)) navigate(studioRoute(projectId));
    await waitForProjectReady(projectId);
    const engine = openEngineOf(projectId);
    if (!engine) {
      toast.error("Couldn’t open the project");
      return false;
    }
    await placeHandedOffImage(engine, file, title, () => openEngineOf(projectId) === engine);
    toast.success(`Added to “${await getProjectName(projectId)}”`);
    return true;
  } catch (error) {
    toast.error(userFacingErrorMessage(error, "Couldn’t add the image to the project"));
    return false;
  }
}
