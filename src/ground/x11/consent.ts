import x11, { type XEvent } from "x11";
import type { DisplayServer } from "./display-server";
import { keycodeOf, readKeyboard } from "./keys";
import type { BrowserWindows } from "./windows";

const RETURN = 0xff0d;
const PRESS_EVERY_MS = 100;

/**
 * The engine asks in the page's own window whether the page may see the screen, also when that window is hidden. The
 * person has already said so in the application, which answers for them until it is told to stop.
 */
export async function pressReturn(server: DisplayServer, window: number): Promise<() => void> {
  const { X, root } = server;
  const keycode = keycodeOf(await readKeyboard(server), RETURN);
  const press = () => {
    for (const name of ["KeyPress", "KeyRelease"]) {
      const place = { rootx: 1, rooty: 1, x: 1, y: 1, buttons: 0, sameScreen: 1 };
      X.SendEvent(window, 0, 0, { name, keycode, time: 0, root, wid: window, child: 0, ...place });
    }
  };
  const timer = setInterval(press, PRESS_EVERY_MS);
  return () => clearInterval(timer);
}

/**
 * While a page films the desktop the engine floats a notice above everything, also in the film. The page's host
 * stands in its name in every language. Answers how to look for it once more.
 */
export function hideSharingNotice(server: DisplayServer, windows: BrowserWindows, host: string): () => void {
  const { X } = server;
  const suspects = new Set<number>();
  windows.onWindow((window) => {
    suspects.add(window);
    const { StructureNotify, PropertyChange } = x11.eventMask;
    X.ChangeWindowAttributes(window, { eventMask: StructureNotify | PropertyChange });
  });
  const look = async (window: number) => {
    const title = await server.property(window, "WM_NAME").catch(() => "");
    if (title.toString().includes(host)) X.UnmapWindow(window);
  };
  X.on("event", ({ name, wid }: XEvent) => {
    if (name === "DestroyNotify") suspects.delete(wid);
    // It may get its name only after it has appeared.
    else if (/^(Map|Property)Notify$/.test(name) && suspects.has(wid)) void look(wid);
  });
  return () => {
    for (const window of suspects) void look(window);
  };
}
