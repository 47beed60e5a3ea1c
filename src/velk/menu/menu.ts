/*
 * Builds the macOS menu bar as plain data and assigns it to the desk in one go. Entries either
 * name a role or carry an action that the caller supplied; on other platforms nothing is set.
 */
import type { Desk, Facts, MenuItem } from "../../ground";

/**
 * The functions are handed on detached from this object, so an implementation must not rely on
 * `this`.
 */
export interface AppMenuActions {
  newTab(): void;
  closeTab(): void;
  reload(): void;
  toggleDevTools(): void;
  nextTab(): void;
  previousTab(): void;
  closeWindow(): void;
  toggleFullScreen(): void;
  quit(): void;
  /**
   * Unlike the others, this is called while the menu is built, so its items are those of that
   * moment.
   */
  updateItems(): MenuItem[];
}

/**
 * One object serves as the separator everywhere in the menu, so it must not be changed.
 */
const line: MenuItem = { separator: true };
/**
 * Keeps the order of the names: `roles("cut", "copy")` gives `[{ role: "cut" }, { role: "copy"
 * }]`.
 */
const roles = (...names: string[]): MenuItem[] => names.map((role) => ({ role }));

/** The menu bar, which only macOS has. */
export function setupAppMenu(desk: Desk, { name, platform }: Facts, actions: AppMenuActions): void {
  if (platform !== "darwin") return;
  desk.menu = [
    {
      label: name,
      items: [
        ...roles("about"),
        line,
        ...actions.updateItems(),
        line,
        ...roles("services"),
        line,
        ...roles("hide", "hideOthers", "unhide"),
        line,
        { label: `Quit ${name}`, keys: "CommandOrControl+Q", perform: actions.quit },
      ],
    },
    {
      label: "File",
      items: [
        { label: "New Tab", keys: "CommandOrControl+T", perform: actions.newTab },
        { label: "Close Tab", keys: "CommandOrControl+W", perform: actions.closeTab },
        line,
        { label: "Close Window", keys: "CommandOrControl+Shift+W", perform: actions.closeWindow },
      ],
    },
    { label: "Edit", items: roles("undo", "redo", "cut", "copy", "paste", "delete", "selectAll") },
    {
      label: "View",
      items: [
        { label: "Reload Tab", keys: "CommandOrControl+R", perform: actions.reload },
        {
          label: "Toggle Developer Tools",
          keys: "Alt+CommandOrControl+I",
          perform: actions.toggleDevTools,
        },
        line,
        ...roles("resetZoom", "zoomIn", "zoomOut"),
        line,
        { label: "Next Tab", keys: "Control+Tab", perform: actions.nextTab },
        { label: "Previous Tab", keys: "Control+Shift+Tab", perform: actions.previousTab },
        line,
        { label: "Toggle Full Screen", perform: actions.toggleFullScreen },
      ],
    },
    { label: "Window", items: roles("minimize", "zoom", "front") },
  ];
}
