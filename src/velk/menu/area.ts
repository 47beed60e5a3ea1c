/*
 * Connects the menu's actions to the tabs and the window. Both are looked up when an action runs,
 * not when the menu is built, so an action finds the current ones and does nothing where there is
 * none.
 */
import type { MenuItem } from "../../ground";
import type { DesktopApp, DesktopArea } from "../area";
import { setupAppMenu } from "./menu";

/** The menu bar. */
export const menuArea = (
  { ground: { desk, facts, life }, pane, tabs }: DesktopApp,
  updateItems: () => MenuItem[],
): DesktopArea => ({
  start: () =>
    setupAppMenu(desk, facts, {
      newTab: () => tabs()?.tryCreate(),
      closeTab() {
        const page = tabs()?.activeContents;
        if (page) void tabs()?.close(page.id);
      },
      reload: () => tabs()?.reloadActive(),
      toggleDevTools: () => tabs()?.activeContents?.openInspector(),
      nextTab: () => tabs()?.cycle(1),
      previousTab: () => tabs()?.cycle(-1),
      closeWindow: () => pane()?.close(),
      toggleFullScreen() {
        // Held in a variable so that the state read and the state set belong to the same window.
        const window = pane();
        window?.setFullscreen(!window.fullscreen);
      },
      quit: () => life.askToQuit(),
      updateItems,
    }),
});
