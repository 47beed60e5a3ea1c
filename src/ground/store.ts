import { mkdirSync } from "node:fs";
import { type Browser, startBrowser } from "./browser";
import type { ByteRoad } from "./byte-road";
import type { ColourScheme } from "./desk";
import { saveDownloads } from "./downloads";
import type { Capture } from "./in-page/capture";
import type { PageServer } from "./page-server";
import type { Size } from "./page-surface";
import { PageView, type Sender, type ViewLook } from "./page-view";
import { type PermissionAsk, Permissions } from "./permissions";
import type { ScreenFacts } from "./screens";

const WINDOW_CLOSE_MS = 300;

export interface StoreHost {
  readonly profileFolder: string;
  readonly downloadsFolder: string;
  readonly windowed: boolean;
  readonly size: Size;
  blankColour(): string;
  switches(): string[];
  scheme(): ColourScheme;
  roadAddress(road: ByteRoad): string;
  openGuest: PageServer["openGuest"];
  askFiles(many: boolean, accept: string): Promise<string[]>;
  /** Runs what opens the view in a window of its own. */
  openWindow(view: PageView, open: () => Promise<void>): Promise<void>;
  /** How the page gets the screen's picture, and what to do once it has that of the desktop. */
  capture(screen: ScreenFacts): Promise<{ how: Capture; done?(): void }>;
  onDownload(path: string): void;
  /** A person closes the browser's window, which still stands. */
  onWindowCloseWanted(): void;
  onWindowClosed(): void;
  /** There is no browser, so there can be no pages. */
  onBroken(error: Error): void;
}

/** The pages that share storage, and the one browser that runs them. It starts with the first page. */
export class Store {
  /** Whether a page may use what it asks for. */
  decide: (ask: PermissionAsk) => boolean = () => false;
  /** Asked each time that a page wants to see a screen: which one it may see. */
  chooseScreen: ((ask: { view: PageView; mainFrame: boolean }) => ScreenFacts | null) | null = null;

  private readonly wires = new Map<string, (data: unknown, from: Sender) => void>();
  private readonly views = new Map<string, PageView>();
  private readonly unborn = new Map<string, (sessionId: string, targetId: string) => Promise<void>>();
  private readonly permissions = new Permissions(
    (method, params) => this.send(method, params),
    (ask) => this.decide(ask),
  );
  private browser: Promise<Browser> | null = null;
  private lastBirth = 0;
  private apartContext: Promise<string> | null = null;
  /** The page in front of the browser's window. */
  private front: string | null = null;

  constructor(private readonly host: StoreHost) {}

  /** The one listener for what pages send on a wire. */
  onWire(wire: string, hear: (data: unknown, from: Sender) => void): void {
    this.wires.set(wire, hear);
  }

  openView(look: ViewLook): PageView {
    return new PageView(this, look, (view) => this.attach(view));
  }

  ending = false;

  /** Closes all pages without asking them, and the browser. */
  async end(): Promise<void> {
    this.ending = true;
    const browser = await this.browser?.catch(() => null);
    await browser?.close();
  }

  /** Pages learn of another colour scheme. */
  tellScheme(): void {
    for (const view of this.views.values()) view.setScheme(this.host.scheme());
  }

  // ---- For page views

  get windowed(): boolean {
    return this.host.windowed;
  }

  get scheme(): ColourScheme {
    return this.host.scheme();
  }

  // biome-ignore lint/suspicious/noExplicitAny: the protocol's records are read where they arrive.
  async send(method: string, params: Record<string, unknown> = {}): Promise<any> {
    return (await this.start()).devtools.browser.send(method, params);
  }

  async bringToFront(targetId: string): Promise<void> {
    const blank = this.front && !this.views.has(this.front) ? this.front : null;
    this.front = targetId;
    await this.send("Target.activateTarget", { targetId }).catch(() => {});
    if (blank) await this.send("Target.closeTarget", { targetId: blank }).catch(() => {});
  }

  windowCloseWanted(): void {
    this.host.onWindowCloseWanted();
  }

  hear(wire: string, data: unknown, from: Sender): void {
    this.wires.get(wire)?.(data, from);
  }

  get openGuest(): PageServer["openGuest"] {
    return this.host.openGuest;
  }

  roadAddress(road: ByteRoad): string {
    return this.host.roadAddress(road);
  }

  askFiles(many: boolean, accept: string): Promise<string[]> {
    return this.host.askFiles(many, accept);
  }

  async capture(view: PageView, mainFrame: boolean): ReturnType<StoreHost["capture"]> {
    const screen = this.chooseScreen?.({ view, mainFrame });
    return screen ? this.host.capture(screen) : { how: null };
  }

  /** The browser's process. */
  async processId(): Promise<number> {
    return (await this.start()).processId;
  }

  /** Before a page goes there. */
  applyPermissions(address: string, pageAddress: string): Promise<void> {
    return this.permissions.apply(address, pageAddress);
  }

  /** Windows of their own get nothing else, each at an address that only it has. */
  async allowCamera(address: string, allowed: boolean): Promise<void> {
    const { origin } = new URL(address);
    const browserContextId = await this.apartContext;
    if (!allowed || origin === "null" || !browserContextId) return;
    await this.send("Browser.setPermission", {
      permission: { name: "camera" },
      setting: "granted",
      origin,
      browserContextId,
    }).catch(() => {});
  }

  // ---- Inner working

  private start(): Promise<Browser> {
    // What pages still ask for while the application ends would start another browser, and leave its profile behind.
    if (!this.browser && this.ending) return new Promise(() => {});
    if (!this.browser) {
      this.browser = this.startUp();
      this.browser.catch((error: Error) => this.host.onBroken(error));
    }
    return this.browser;
  }

  private async startUp(): Promise<Browser> {
    const { host } = this;
    mkdirSync(host.profileFolder, { recursive: true, mode: 0o700 });
    const browser = await startBrowser({
      profileFolder: host.profileFolder,
      windowed: host.windowed,
      size: host.size,
      blankColour: host.blankColour(),
      switches: host.switches(),
    });
    const { browser: session } = browser.devtools;
    browser.exited.then(() => {
      this.browser = null;
      this.apartContext = null;
      this.permissions.forget();
      // The window goes before its pages, or they would be replaced.
      if (this.host.windowed) this.host.onWindowClosed();
      for (const view of [...this.views.values()]) view.end();
      this.views.clear();
    });
    session.on("Target.attachedToTarget", (told) => this.attached(browser, told));
    session.on("Target.targetCrashed", (told) =>
      this.views.get(told.targetId)?.crash(told.status, told.errorCode),
    );
    session.on("Target.targetDestroyed", ({ targetId }) => this.destroyed(targetId));
    saveDownloads(session, host.downloadsFolder, host.onDownload);
    await session.send("Target.setDiscoverTargets", { discover: true });
    await session.send("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: "page" }],
    });
    this.front = await this.findBlank(browser);
    return browser;
  }

  private destroyed(targetId: string) {
    const view = this.views.get(targetId);
    this.views.delete(targetId);
    if (!view) return;
    if (!this.host.windowed || view.asked) return view.end();
    // A person closes the window: all its pages go one after the other, and the application must not take each for
    // a lost one to be replaced.
    setTimeout(() => {
      if (![...this.views.values()].some((other) => !other.ownWindow)) this.host.onWindowClosed();
      view.end();
    }, WINDOW_CLOSE_MS);
  }

  private async attach(view: PageView) {
    const browser = await this.start();
    const mark = `about:blank#velk-${++this.lastBirth}`;
    const born = new Promise<{ sessionId: string; targetId: string }>((ready, failed) => {
      this.unborn.set(mark, async (sessionId, targetId) => {
        this.views.set(targetId, view);
        await view
          .prepare(browser.devtools.session(sessionId))
          .then(() => ready({ sessionId, targetId }), failed);
      });
    });
    const create = async (how: Record<string, unknown>) => {
      await browser.devtools.browser.send("Target.createTarget", { url: mark, ...how });
    };
    if (view.ownWindow) {
      const browserContextId = await this.apart(browser);
      await this.host.openWindow(view, () => create({ newWindow: true, browserContextId }));
    } else await create({ background: true });
    const { sessionId, targetId } = await born;
    return { session: browser.devtools.session(sessionId), targetId };
  }

  /** Windows of their own share nothing with the pages, or the next page would open as a tab in one of them. */
  private async apart({ devtools: { browser } }: Browser): Promise<string> {
    this.apartContext ??= browser
      .send("Target.createBrowserContext", {})
      .then((made) => made.browserContextId);
    return this.apartContext;
  }

  private async attached(
    browser: Browser,
    told: {
      sessionId: string;
      waitingForDebugger: boolean;
      targetInfo: { targetId: string; url: string; openerId?: string; openerFrameId?: string };
    },
  ) {
    const { targetId, url, openerId, openerFrameId } = told.targetInfo;
    const session = browser.devtools.session(told.sessionId);
    const resume = () =>
      told.waitingForDebugger && session.send("Runtime.runIfWaitingForDebugger").catch(() => {});
    const birth = this.unborn.get(url);
    if (birth) {
      this.unborn.delete(url);
      await birth(told.sessionId, targetId);
      return resume();
    }
    // With a key held, a link opens in a window of which the engine doesn't say who wanted it: the page in front.
    const openerView = openerId ?? (told.waitingForDebugger ? this.front : null);
    const opener = openerView ? this.views.get(openerView) : undefined;
    if (!opener) return resume();
    // A page asked for a window: it is closed before it loads anything. Closing it while it waits would block
    // the page that asked.
    const close = async () => {
      await this.send("Target.closeTarget", { targetId }).catch(() => {});
      // The engine would show the asking page, wherever it stood.
      if (this.front) await this.send("Target.activateTarget", { targetId: this.front }).catch(() => {});
    };
    const patience = setTimeout(close, 5000);
    let isClosing = false;
    const pass = (address: string) => {
      clearTimeout(patience);
      if (isClosing) return;
      isClosing = true;
      opener.asksForPane(address, openerFrameId);
      close();
    };
    session.on("Fetch.requestPaused", ({ request }) => pass(request.url + (request.urlFragment ?? "")));
    if (!openerId) {
      // The engine has asked for its document before that can be stopped.
      session.on("Page.frameStartedNavigating", (told) => pass(told.url));
      session.send("Page.enable").catch(() => {});
    }
    session.send("Fetch.enable", { patterns: [{ urlPattern: "*" }] }).catch(() => {});
    resume();
  }

  /** The browser's first page keeps its window open, in front of pages that nobody shows. */
  private async findBlank({ devtools }: Browser): Promise<string | null> {
    const { targetInfos } = await devtools.browser.send("Target.getTargets");
    const blank = targetInfos.find((one: { type: string }) => one.type === "page");
    return blank?.targetId ?? null;
  }
}
