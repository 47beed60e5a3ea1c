import type { PageServer } from "./page-server";
import type { PageView } from "./page-view";
import { type Rect, scaled } from "./screens";
import { signalSource } from "./signal";
import type { Store } from "./store";
import type { Desktop } from "./x11/desktop";
import { edgesOf, type FloatingWindow, roundCorners } from "./x11/floating-window";

export interface FloatingLook {
  /** The whole document; nothing of its own runs in it. */
  document: string;
  /** Fills and reads the document; see `ViewLook`. */
  bridgeScript: string;
  /** In points of the whole desktop. */
  bounds: Rect;
  radius?: number;
  /** Only its edge remains, this thick. */
  hollow?: number;
  /** Small windows lie over those with a lower one; 0 unless said. */
  level?: number;
  /** It may see through the person's camera. */
  camera?: boolean;
  /** Presses go to what lies below. */
  passClicks?: boolean;
  /** Gets the keyboard as soon as it shows. */
  takesKeys?: boolean;
}

const PLACE_TRIES = 100;
const UNCOVERED_MS = 120;

/**
 * A small window above all others that shows nothing but its page. The engine believes it to fill the screen, so it
 * draws no bars. Without a display it paints unseen.
 */
export class Floating {
  readonly view: PageView;
  bounds: Rect;
  private readonly moved = signalSource();
  /** The person has moved it. */
  readonly onMoved = this.moved.on;
  private readonly shown: Promise<FloatingWindow | null>;
  private placing: Promise<void> = Promise.resolve();

  constructor(
    private readonly store: Store,
    private readonly look: FloatingLook,
    pageServer: Pick<PageServer, "publish">,
    private readonly desktop: () => Promise<Desktop | null>,
  ) {
    this.bounds = look.bounds;
    this.view = store.openView({
      ownWindow: true,
      ...(look.camera && { camera: true }),
      bridgeScript: look.bridgeScript,
      background: { r: 18, g: 18, b: 18 },
    });
    const { address, withdraw } = pageServer.publish(look.document);
    this.view.onGone(withdraw);
    this.view.onDrag(() => this.drag());
    this.shown = this.open(address).catch((error: Error) => {
      if (!this.gone) console.error("[ground] a small window could not be shown:", error.message);
      return null;
    });
  }

  /** Resolves when it can be seen, or never will be. */
  async whenShown(): Promise<void> {
    await this.shown;
  }

  /** Does something while it can't be seen. */
  async without<T>(action: () => Promise<T>): Promise<T> {
    const window = await this.shown;
    if (!window || this.gone) return action();
    // A change of its size on the way would uncover it.
    const done = this.placing.then(async () => {
      window.cutTo([]);
      // What lies below draws itself anew.
      await new Promise((later) => setTimeout(later, UNCOVERED_MS));
      try {
        return await action();
      } finally {
        if (!this.gone) await this.place(window).catch(() => {});
      }
    });
    this.placing = done.then(
      () => {},
      () => {},
    );
    return done;
  }

  get gone(): boolean {
    return this.view.gone || this.closed;
  }
  private closed = false;
  private window: FloatingWindow | undefined;

  setBounds(bounds: Rect): void {
    this.bounds = bounds;
    this.placing = this.placing
      .then(async () => {
        const window = await this.shown;
        if (window && !this.gone && this.bounds === bounds) await this.place(window);
        else if (!window) await this.view.surface.setSize(bounds);
      })
      .catch(() => {});
  }

  /** Resolves once it can't be seen any more. */
  async close(): Promise<void> {
    if (!this.closed) {
      this.closed = true;
      const left = this.view.leave("force");
      // The engine takes its time, in which the window would be in a picture of the screen.
      if (this.window) return this.window.vanish().catch(() => {});
      await left;
    }
    if (!this.view.gone) await new Promise<void>((done) => this.view.onGone(() => done()));
  }

  private async open(address: string): Promise<FloatingWindow | null> {
    await this.view.open(address);
    const desktop = await this.desktop();
    const window = desktop?.windowOf(this.view);
    this.window = window;
    if (!desktop || !window) {
      await Promise.all([this.view.surface.setSize(this.bounds), this.view.surface.setPainting(true)]);
      return null;
    }
    const windowId = await this.view.windowId();
    await this.store.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "fullscreen" } });
    await this.place(window, []);
    window.comeOut();
    await this.run("new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))");
    window.letThrough(this.look.passClicks === true);
    desktop.raise(window, this.look.level ?? 0);
    await this.place(window);
    if (this.look.takesKeys) window.takeKeys();
    return window;
  }

  /** In pixels; of the window only `parts` can be seen. */
  private async place(window: FloatingWindow, parts?: number[][]) {
    const scale = (await (await this.desktop())?.readScale()) ?? 1;
    const to = scaled(this.bounds, scale);
    const isThere = [
      `innerWidth * devicePixelRatio - ${to.width}`,
      `innerHeight * devicePixelRatio - ${to.height}`,
    ]
      .map((difference) => `Math.abs(${difference}) < 1 + devicePixelRatio`)
      .join(" && ");
    // The engine sets its own idea of a full screen once more when the change has gone through.
    for (let count = 0; count < PLACE_TRIES; count++) {
      window.place(to);
      if (await this.run(`new Promise((done) => setTimeout(() => done(${isThere}), 30))`)) break;
    }
    const { radius = 0, hollow } = this.look;
    const shape = hollow
      ? edgesOf(to, Math.max(1, Math.round(hollow * scale)))
      : roundCorners(to, Math.round(radius * scale));
    window.cutTo(this.closed ? [] : (parts ?? shape));
    (await this.desktop())?.restack();
  }

  private async run(expression: string): Promise<unknown> {
    const { result } = (await this.view.protocol("Runtime.evaluate", {
      expression,
      awaitPromise: true,
      returnByValue: true,
    })) as { result: { value: unknown } };
    return result.value;
  }

  private async drag() {
    const [desktop, window] = [await this.desktop(), await this.shown];
    if (!desktop || !window) return;
    const scale = await desktop.readScale();
    const moved = await desktop.dragged(window, scaled(this.bounds, scale));
    if (!moved.x && !moved.y) return;
    this.bounds = {
      ...this.bounds,
      x: this.bounds.x + Math.round(moved.x / scale),
      y: this.bounds.y + Math.round(moved.y / scale),
    };
    this.moved.tell();
  }
}
