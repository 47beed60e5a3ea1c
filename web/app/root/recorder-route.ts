/*
 * Decides where a link leads: a recorder link opens a dialog in a computer's browser and a window
 * where the application has tabs, and anything else goes to the router.
 */
import { MAIN_CHANNELS } from "@contracts/channels";
import { mainBridgeClient } from "@ground/desktop";
import { hasDesktopTabs, isDesktopApp } from "@ground/page";
import { toast, userFacingErrorMessage } from "@ui/kit";
import { isPhoneBrowser } from "./device";

export const openRecorderWindow = (): Promise<unknown> => mainBridgeClient.call(MAIN_CHANNELS.RECORDER_OPEN);

/** Follows a link that may lead to the recorder, which only the desktop application has. */
export async function openRouteOrRecorder(route: string, navigate: (route: string) => void): Promise<void> {
  // The query is cut off first, so "/record?from=menu" counts as the recorder while "/record/old"
  // does not.
  const isRecorder = route.split("?")[0] === "/record";
  if (isRecorder && !isDesktopApp() && !isPhoneBrowser()) {
    (await import("./recorder-dialog")).showRecorderDialog();
  } else if (isRecorder && hasDesktopTabs()) {
    await openRecorderWindow().catch((error) =>
      toast.error(userFacingErrorMessage(error, "Couldn’t open the recorder")),
    );
  } else navigate(route);
}
