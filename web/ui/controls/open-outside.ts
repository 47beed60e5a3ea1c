import { MAIN_CHANNELS } from "@contracts/channels";
import { desktopBridge, mainBridgeClient } from "@ground/desktop";
import { toast, userFacingErrorMessage } from "../kit";

/** Opens an address in the person's own browser or mail program. */
export function openOutside(url: string): void {
  if (!desktopBridge()) {
    window.open(url, "_blank", "noopener,noreferrer");
    return;
  }
  mainBridgeClient
    .call(MAIN_CHANNELS.APP_OPEN_EXTERNAL, { url })
    .catch((error) => toast.error(userFacingErrorMessage(error, "Couldn’t open this link")));
}
