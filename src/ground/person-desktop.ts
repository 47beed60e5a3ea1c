import type { ScreenFacts, Screens } from "./screens";
import { unseenScreens } from "./screens";
import type { Desktop } from "./x11/desktop";

/** The rest of the person's desktop, reached once something is wanted of it. */
export interface PersonDesktop {
  /** Null where there is none, or none that can be reached. */
  reach(): Promise<Desktop | null>;
  /** As far as it has been reached already. */
  readonly reached: Desktop | null;
  readonly screens: Screens;
}

/** `open` is given where there is a desktop; `unseen` are the screens of an application without one. */
export function findPersonDesktop(
  open: (() => Promise<Desktop>) | null,
  unseen?: readonly ScreenFacts[],
): PersonDesktop {
  let connected: Promise<Desktop | null> | null = null;
  let reached: Desktop | null = null;
  const connect = async (open: () => Promise<Desktop>) => {
    const desktop = await open();
    desktop.onEnd(() => {
      connected = null;
      reached = null;
    });
    reached = desktop;
    return desktop;
  };
  const reach = async () => {
    if (!open) return null;
    connected ??= connect(open).catch((error: Error) => {
      console.warn("[ground] the desktop can't be reached:", error.message);
      connected = null;
      return null;
    });
    return connected;
  };
  const instead = unseenScreens(unseen);
  const around = async () => (await reach()) ?? instead;
  return {
    reach,
    get reached() {
      return reached;
    },
    screens: {
      all: async () => (await around()).all(),
      thumbnail: async (screen, side) => (await around()).thumbnail(screen, side),
      windows: async () => (await around()).windows(),
      window: async (id) => (await around()).window(id),
      windowThumbnail: async (id, side) => (await around()).windowThumbnail(id, side),
      raiseWindow: async (id) => (await around()).raiseWindow(id),
      followPointer: async (intervalMs, told) => (await around()).followPointer(intervalMs, told),
    },
  };
}
