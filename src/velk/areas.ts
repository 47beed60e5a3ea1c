/*
 * Builds all areas from one `app` and returns them as a list. Areas that others depend on are made
 * first and kept in constants, so the order in which they are built differs from their order in
 * the list. What they share is passed as arguments here, so no area has to look up another.
 */
import { cliServerArea } from "../cli-server/area";
import { agentArea } from "./agent/area";
import { aiLinkArea } from "./ai-link/area";
import type { DesktopApp, DesktopArea } from "./area";
import { collaborationArea } from "./collaboration/area";
import { deepLinksArea } from "./deep-links/area";
import { exportCopiesArea } from "./export-copies/area";
import { FinishedExports } from "./export-copies/read-back";
import { exportStatusArea } from "./export-status/area";
import { fileWritesArea } from "./file-writes/area";
import { logsArea } from "./logs/area";
import { menuArea } from "./menu/area";
import { orvelArea } from "./orvel/area";
import { permissionsArea } from "./permissions/area";
import { proResArea } from "./prores/area";
import { recorderArea } from "./recorder/area";
import { tabsArea } from "./tabs/area";
import { updaterArea } from "./updater/area";
import { windowArea } from "./window/area";

/** All that the desktop process does for its pages. A new subject is a folder and a line here. */
export function openAreas(app: DesktopApp): readonly DesktopArea[] {
  // One instance serves two areas: file writes record finished exports in it, and export copies
  // are given the same one.
  const finished = new FinishedExports();
  const files = fileWritesArea(app, (owner, path) => finished.rememberFinishedExport(owner, path));
  const updater = updaterArea(app);
  const exports = exportStatusArea(app, updater);
  // Made before the list because the assistants' link asks its host, at each call, whether a turn
  // is still being answered.
  const agents = agentArea(app);
  return [
    windowArea(app),
    tabsArea(app),
    deepLinksArea(app),
    logsArea(app),
    permissionsArea(app),
    files,
    proResArea(app, files),
    exports,
    exportCopiesArea(app, finished, exports.isExporting),
    agents,
    aiLinkArea(app, (...turn) => agents.host.isAnswering(...turn)),
    orvelArea(app),
    collaborationArea(app),
    recorderArea(app),
    updater,
    menuArea(app, () => updater.updateMenuItems()),
    cliServerArea(app),
  ];
}
