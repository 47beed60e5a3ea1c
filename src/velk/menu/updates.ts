import type { AppUpdateState } from "@contracts/app-update";
import { MAIN_CHANNELS } from "@contracts/channels";
import type { Desk, MenuItem } from "../../ground";
import type { MainBridge } from "../../main/main-bridge";

/** No build of this application updates itself yet, so there is never a downloaded version. */
const UPDATE_STATE: AppUpdateState = { version: null, dismissed: false };

export function registerUpdates(bridge: MainBridge): void {
  bridge.handle(MAIN_CHANNELS.APP_UPDATE_STATE, () => UPDATE_STATE);
  bridge.handle(MAIN_CHANNELS.APP_UPDATE_LATER, () => {});
  bridge.handle(MAIN_CHANNELS.APP_UPDATE_RESTART, () => {});
}

/** The two update items of the menus; one of them shows. */
export const updateMenuItems = (desk: Pick<Desk, "askPerson">): MenuItem[] => [
  {
    id: "velk-update-check",
    label: "Check for Updates…",
    perform: () => {
      desk.askPerson({ look: "info", message: "Updates are only available in the installed app." });
    },
  },
  { id: "velk-update-restart", label: "Restart to Update", visible: false },
];
