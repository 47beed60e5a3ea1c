import x11, { type Attributes, type Tree, type XEvent } from "x11";
import { asked, type DisplayServer } from "./display-server";

/** The X server gives every connection a range of window numbers of its own. */
const CONNECTION = ~0x1fffff;
/** Where the engine makes small windows that nobody sees. */
const isOutside = ({ x }: XEvent) => x <= -10_000;
/** Lists are no matter of the window manager; a notice gets its size once it knows what it shows. */
const isPopup = ({ overrideRedirect, width, height }: XEvent) =>
  !!overrideRedirect || (width <= 1 && height <= 1);
const LOOK_AGAIN_MS = 50;

/** Windows come and go between two requests. */
const childrenOf = ({ X }: DisplayServer, window: number) =>
  asked<Tree>((answer) => X.QueryTree(window, answer)).then(
    ({ children }) => children,
    () => [],
  );

/** A window manager puts frames of its own, one in another, around a program's window. */
async function findWindow(server: DisplayServer, processId: number, parent: number): Promise<number | null> {
  for (const window of await childrenOf(server, parent)) {
    const owner = await server.property(window, "_NET_WM_PID").catch(() => Buffer.alloc(0));
    // The engine has others that it never shows, even on a connection of their own.
    const state = await asked<Attributes>((answer) => server.X.GetWindowAttributes(window, answer)).catch(
      () => null,
    );
    if (!state?.mapState) continue;
    if (owner.length >= 4 && owner.readUInt32LE(0) === processId) return window;
    const inside = await findWindow(server, processId, window);
    if (inside) return inside;
  }
  return null;
}

const ATOM = 4;
const ADD = 1;

/** Window managers forget a hidden window's state, as that it fills the screen. It gets it back when it is shown. */
export function createHideable({ X, root, atom, property }: DisplayServer, window: number) {
  let state: number[] = [];
  const change = async (on: boolean) => {
    const name = await atom("_NET_WM_STATE");
    if (!on) {
      const stored = await property(window, "_NET_WM_STATE");
      state = Array.from({ length: stored.length / 4 }, (_, at) => stored.readUInt32LE(4 * at));
      X.UnmapWindow(window);
      return;
    }
    if (state.length) X.ChangeProperty(0, window, name, ATOM, 32, state);
    X.MapWindow(window);
    // Managers that are late to forget have just done so.
    for (const part of state.splice(0)) X.SendClientMessage(root, window, name, 32, [ADD, part, 0, 1, 0]);
  };
  let last = Promise.resolve();
  return {
    show(on: boolean): void {
      last = last.then(() => change(on)).catch(() => {});
    },
  };
}

export interface BrowserWindows {
  /** The browser's first window. */
  main: number;
  /** Told of each later one before it can be seen. Notices and menus are popups. */
  onWindow(listener: (window: number, isPopup: boolean) => void): () => void;
}

export async function watchWindows(server: DisplayServer, processId: number): Promise<BrowserWindows> {
  const { X, root } = server;
  let main: number | null = null;
  while (!main) {
    main = await findWindow(server, processId, root);
    if (!main) await new Promise((later) => setTimeout(later, LOOK_AGAIN_MS));
  }
  const connection = main & CONNECTION;
  const listeners = new Set<(window: number, isPopup: boolean) => void>();
  X.ChangeWindowAttributes(root, { eventMask: x11.eventMask.SubstructureNotify });
  X.on("event", (event) => {
    if (event.name !== "CreateNotify" || event.parent !== root || isOutside(event)) return;
    if ((event.wid & CONNECTION) !== connection) return;
    for (const listener of [...listeners]) listener(event.wid, isPopup(event));
  });
  return {
    main,
    onWindow(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
