/*
 * Runs the command-line server in applications that aren't packaged, from `start` to `end`. Its
 * callbacks ask `tabs()` anew at each call, so they follow the active tab.
 */
import { MAIN_CHANNELS as C } from "@contracts/channels";
import type { DesktopApp, DesktopArea } from "../velk/area";
import { isHeadless, startCliServer, stopCliServer } from "./cli-server";

/** The command line of an application that runs for development. */
export const cliServerArea = ({ ground: { facts }, tabs }: DesktopApp): DesktopArea => ({
  handlers: { [C.HEADLESS_GET_MODE]: isHeadless },
  async start() {
    if (facts.packaged) return;
    await startCliServer(
      () => tabs()?.activeContents,
      () => tabs()?.emit(C.HEADLESS_MODE, { active: true }),
    );
  },
  end: stopCliServer,
});
