import { MAIN_CHANNELS as C } from "@contracts/channels";
import type { Handlers } from "../../main/main-bridge";
import type { DesktopApp } from "../area";
import type { AutoUpdater } from "../updater/updater";
import { ExportStatus } from "./export-status";
import { setupTray } from "./tray";

/** Shows beside the tabs what they export. */
export function exportStatusArea(
  { ground, bridge, pane, tabs, ownsContents, showMainWindow }: DesktopApp,
  updater: AutoUpdater,
) {
  const { desk, facts, life } = ground;
  const status = new ExportStatus({
    bridge,
    desk,
    ownsContents,
    onChange(running) {
      tray.showTrayExports(running);
      const percent = running.reduce((sum, entry) => sum + entry.percent, 0) / running.length;
      pane()?.setProgress(running.length ? percent / 100 : null);
    },
    focusApp: showMainWindow,
    hasFocus: () => ground.panes.some((pane) => pane.focused),
  });
  const tray = setupTray(desk, facts, status, {
    open: showMainWindow,
    newTab() {
      showMainWindow();
      tabs()?.tryCreate();
    },
    cancelExport: (tab) => status.cancelExport(tab),
    quit: () => life.askToQuit(),
    updateItems: () => updater.updateMenuItems(),
  });
  updater.onUpdateReady(() => tray.rebuild());
  const handlers: Handlers = {
    [C.EXPORT_STATUS]: (data, { view }) => status.hear(view, data),
    [C.EXPORT_REVEAL]: (data, { view }) =>
      ownsContents(view) && status.revealExport((data as { path?: unknown } | undefined)?.path),
  };
  return { handlers, isExporting: () => status.runningExports().length > 0 };
}
