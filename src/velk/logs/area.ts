/*
 * Answers requests for the collected log lines and has each tab's console recorded among them.
 */
import { MAIN_CHANNELS } from "@contracts/channels";
import type { DesktopApp, DesktopArea } from "../area";

/** The log of all tabs. */
export const logsArea = ({ logs }: DesktopApp): DesktopArea => ({
  handlers: { [MAIN_CHANNELS.LOGS_GET]: () => logs.entries },
  onTab: (page) => logs.captureConsole(page),
});
