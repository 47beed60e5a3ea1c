import type { Size } from "./page-surface";
import type { PageView } from "./page-view";
import { signalSource } from "./signal";

export interface Hold {
  /** Keeps what was asked for from happening now. */
  hold(): void;
}

/** Asks every listener; false when one of them holds it back. */
export function passes(ask: (hold: Hold) => void): boolean {
  let held = false;
  ask({
    hold: () => {
      held = true;
    },
  });
  return !held;
}

export interface PaneLook {
  size: Size;
  least?: Size;
  title?: string;
}

/** The browser's window shows its own bars; else it has nothing but the page, and fills the screen. */
export const hasFrame = process.env.VELK_WINDOW === "plain";

type WindowState = "normal" | "minimized" | "fullscreen";

/**
 * A window with a stack of page views. On a display the browser's own window shows the top view; without one the
 * window is a record, and its views paint unseen.
 */
export class Pane {
  gone = false;
  visible = false;
  minimised = false;
  fullscreen = false;
  /** 0 to 1; null without a bar. */
  progress: number | null = null;
  readonly contentSize: Size;

  private readonly sources = {
    closeWanted: signalSource<Hold>(),
    closed: signalSource(),
    shown: signalSource(),
    focused: signalSource(),
    fullscreen: signalSource<boolean>(),
  };
  readonly onCloseWanted = this.sources.closeWanted.on;
  readonly onClosed = this.sources.closed.on;
  readonly onShown = this.sources.shown.on;
  readonly onFocused = this.sources.focused.on;
  readonly onFullscreen = this.sources.fullscreen.on;

  private hasFocus = false;
  /** The last one is on top. */
  private stack: PageView[] = [];
  private readonly unwatch = new Map<PageView, () => void>();

  constructor(
    readonly look: PaneLook,
    private readonly windowed: boolean,
    /** Takes the window off the person's display or back, while its pages work on; false where nobody can. */
    private readonly showWindow: (on: boolean) => Promise<boolean> = async () => false,
  ) {
    this.contentSize = look.size;
  }

  get focused(): boolean {
    return this.hasFocus && this.visible && !this.minimised;
  }

  get top(): PageView | undefined {
    return this.stack.at(-1);
  }

  show(): void {
    if (this.gone) return;
    const first = !this.visible;
    this.visible = true;
    this.minimised = false;
    void this.showWindow(true).then(() => {
      if (this.visible) void this.setWindowState("restore");
    });
    if (first) this.sources.shown.tell();
  }

  hide(): void {
    this.visible = false;
    void this.showWindow(false).then((isDone) => {
      if (!isDone && !this.visible) void this.setWindowState("minimized");
    });
  }

  minimise(): void {
    this.minimised = true;
    this.setWindowState("minimized");
  }

  restore(): void {
    if (this.minimised) this.show();
  }

  focus(): void {
    if (this.gone || !this.visible) return;
    if (this.windowed) this.top?.bringToFront();
    this.setFocused(true);
  }

  setFocused(on: boolean): void {
    if (this.hasFocus === on) return;
    this.hasFocus = on;
    if (on) this.sources.focused.tell();
  }

  setFullscreen(on: boolean): void {
    this.setWindowState(on ? "fullscreen" : "restore");
    this.noteFullscreen(on);
  }

  setProgress(part: number | null): void {
    this.progress = part;
  }

  /** "under" paints like any shown view, but is covered. */
  put(view: PageView, where: "top" | "under"): void {
    const rest = this.stack.filter((other) => other !== view);
    if (!this.unwatch.has(view)) this.watch(view);
    this.arrange(where === "top" ? [...rest, view] : [view, ...rest]);
  }

  take(view: PageView): void {
    this.unwatch.get(view)?.();
    this.unwatch.delete(view);
    view.surface.setPainting(false);
    this.arrange(this.stack.filter((other) => other !== view));
  }

  private arrange(stack: PageView[]) {
    const { top } = this;
    this.stack = stack;
    for (const view of stack) {
      const isTop = view === this.top;
      // The browser shows the page in front by itself; every other must be told that it is seen.
      view.surface.setPainting(!this.windowed || !isTop);
      if (!this.windowed) view.surface.setSize(this.contentSize);
      // Until then whatever is in front looks better than an empty page.
      else if (isTop && view !== top) {
        view.begun.then(() => {
          if (view === this.top) view.bringToFront();
        });
      }
    }
  }

  /** A request that listeners may hold back. */
  close(): void {
    if (!this.gone && passes(this.sources.closeWanted.tell)) this.destroy();
  }

  destroy(): void {
    if (this.gone) return;
    this.gone = true;
    this.visible = false;
    for (const stop of this.unwatch.values()) stop();
    this.unwatch.clear();
    this.stack = [];
    this.sources.closed.tell();
  }

  private watch(view: PageView) {
    const stops = [
      view.onFocus((on) => this.setFocused(on)),
      view.onResized(() => this.windowed && hasFrame && view === this.top && this.readWindow()),
    ];
    this.unwatch.set(view, () => {
      for (const stop of stops) stop();
    });
  }

  private async setWindowState(state: WindowState | "restore") {
    if (!this.windowed) return;
    const view = this.top;
    const windowId = await view?.windowId();
    if (!view || !windowId) return;
    const windowState = state === "restore" ? (hasFrame ? "normal" : "fullscreen") : state;
    const set = (to: WindowState) =>
      view.store.send("Browser.setWindowBounds", { windowId, bounds: { windowState: to } }).catch(() => {});
    const { bounds } = await view.store.send("Browser.getWindowBounds", { windowId }).catch(() => ({}));
    if (!bounds || bounds.windowState === windowState) return;
    // The engine changes a window's state only by way of the normal one.
    await set("normal");
    await set(windowState);
  }

  private async readWindow() {
    const view = this.top;
    const windowId = await view?.windowId();
    if (!view || !windowId) return;
    const { bounds } = await view.store.send("Browser.getWindowBounds", { windowId }).catch(() => ({}));
    if (bounds) this.noteFullscreen(bounds.windowState === "fullscreen");
  }

  private noteFullscreen(on: boolean) {
    if (this.fullscreen === on) return;
    this.fullscreen = on;
    this.sources.fullscreen.tell(on);
  }
}
