import type { Pointer } from "x11";
import type { PageView } from "../page-view";
import { type Rect, type Screens, scaled } from "../screens";
import { hideSharingNotice, pressReturn } from "./consent";
import { asked, connectDisplayServer, type DisplayServer } from "./display-server";
import { listDisplays, readScale } from "./displays";
import { createHidingPlace, createTopLayer, FloatingWindow } from "./floating-window";
import { createGlobalKeys } from "./keys";
import { createOtherWindows } from "./other-windows";
import { pictureOf } from "./picture";
import { followPointer } from "./pointer";
import { type BrowserWindows, createHideable, watchWindows } from "./windows";

const LEFT_BUTTON = 0x100;
const FOLLOW_EVERY_MS = 12;

/** What the application does on the person's X11 desktop besides showing its own window. */
export interface Desktop extends Screens {
  readonly keys: ReturnType<typeof createGlobalKeys>;
  /** The browser's first window; hiding it leaves its pages at work. */
  showMain(on: boolean): void;
  /** Runs what opens the view's own window, and knows that window from then on. */
  catchWindow(view: PageView, open: () => Promise<void>): Promise<void>;
  windowOf(view: PageView): FloatingWindow | undefined;
  /** Above all others until it closes, but for small windows of a higher level. */
  raise(window: FloatingWindow, level: number): void;
  /** Brings the small windows into their order after one has moved. */
  restack(): void;
  /** The window goes with the pointer until the button is let go; answers its place as a change. */
  dragged(window: FloatingWindow, from: Rect): Promise<{ x: number; y: number }>;
  /** Answers the engine's question whether a page may see the screen, until it is told to stop. */
  consent(): Promise<() => void>;
  readScale(): Promise<number>;
  onEnd(ended: () => void): void;
  end(): void;
}

export async function openDesktop(browserProcess: number, pagesHost: string): Promise<Desktop> {
  const server = await connectDisplayServer();
  let windows: BrowserWindows;
  try {
    windows = await watchWindows(server, browserProcess);
  } catch (error) {
    server.close();
    throw error;
  }
  return createDesktop(server, windows, pagesHost);
}

function createDesktop(server: DisplayServer, windows: BrowserWindows, pagesHost: string): Desktop {
  const { X, root } = server;
  const layer = createTopLayer(server);
  const hidingPlace = createHidingPlace(server);
  const owned = new WeakMap<PageView, FloatingWindow>();
  let opening: Promise<void> = Promise.resolve();
  const lookForNotice = hideSharingNotice(server, windows, pagesHost);
  const others = createOtherWindows(server, windows.main);
  const mainWindow = createHideable(server, windows.main);
  // Lists and menus of the application's own windows.
  windows.onWindow((window, isPopup) => isPopup && layer.letOver(window));

  const catchWindow = async (view: PageView, open: () => Promise<void>) => {
    const found = new Promise<void>((done) => {
      const stop = windows.onWindow((number, isPopup) => {
        if (isPopup) return;
        stop();
        const window = new FloatingWindow(server, number);
        window.hideIn(hidingPlace);
        owned.set(view, window);
        done();
      });
    });
    await open();
    await found;
  };

  return {
    keys: createGlobalKeys(server),
    all: () => listDisplays(server),
    ...others,
    thumbnail: async ({ bounds, scale }, side) => pictureOf(server, scaled(bounds, scale), side),
    followPointer: (intervalMs, told) => followPointer(server, intervalMs, told),
    readScale: () => readScale(server),
    showMain: mainWindow.show,
    catchWindow(view, open) {
      // One at a time: the next window that the browser makes is taken for the one asked for.
      const caught = opening.then(() => catchWindow(view, open));
      opening = caught.catch(() => {});
      return caught;
    },
    windowOf: (view) => owned.get(view),
    raise: ({ window }, level) => layer.add(window, level),
    restack: layer.restack,
    async dragged(window, from) {
      const pointer = () => asked<Pointer>((answer) => X.QueryPointer(root, answer));
      const start = await pointer();
      for (;;) {
        const { rootX, rootY, keyMask } = await pointer();
        const moved = { x: rootX - start.rootX, y: rootY - start.rootY };
        window.place({ x: from.x + moved.x, y: from.y + moved.y });
        if (!(keyMask & LEFT_BUTTON)) return moved;
        await new Promise((later) => setTimeout(later, FOLLOW_EVERY_MS));
      }
    },
    async consent() {
      const stop = await pressReturn(server, windows.main);
      return () => {
        stop();
        lookForNotice();
      };
    },
    onEnd: server.onEnd,
    end: () => server.close(),
  };
}
