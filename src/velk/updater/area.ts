import { MAIN_CHANNELS } from "@contracts/channels";
import type { DesktopApp } from "../area";
import { startAutoUpdater } from "./updater";

/** Newer versions of the application. */
export const updaterArea = ({ ground, logs, tabs }: DesktopApp) =>
  startAutoUpdater({
    ground,
    log: (level, message) => logs.pushLog(level, message, "updater"),
    notify: (state) => tabs()?.emit(MAIN_CHANNELS.APP_UPDATE_CHANGED, state),
    mayEnd: async () => tabs()?.prepareAll() ?? true,
  });
