import { randomBytes } from "node:crypto";
import type { ColourScheme } from "./desk";
import type { Session } from "./devtools";
import { answerFileChooser, type ChosenFile } from "./file-chooser";
import { Guest, type GuestLook, setScheme } from "./guest";
import { bridgeScript, type FromDocument, type ToDocument } from "./in-page/bridge";
import type { KeyPress } from "./in-page/keyboard";
import { type Crossing, pageScript } from "./in-page/page";
import { type FrameDocument, PageDocuments } from "./page-documents";
import { guestOrigin, toBrowserAddress, toFileAddress } from "./page-server";
import { signalSource } from "./signal";
import type { Store } from "./store";

export interface Size {
  width: number;
  height: number;
}

interface Colour {
  r: number;
  g: number;
  b: number;
}

export interface ViewLook {
  /** Behind pages that paint none; white by default. */
  background?: Colour;
  /** A function's text, `(ground) => …`, that runs isolated in each of the view's documents before the page. */
  bridgeScript?: string;
  /** Seen by the bridge script. */
  startArgs?: readonly string[];
  /** Not in the application's window. */
  ownWindow?: true;
  /** A window of its own may see through the person's camera. */
  camera?: boolean;
}

export interface ProcessGone {
  reason: "crashed" | "killed" | "memory" | "clean";
  exitCode: number;
}

export interface ConsoleMessage {
  level: "debug" | "info" | "warning" | "error";
  text: string;
  /** The script's address; "" when unknown. */
  source: string;
  line: number;
}

/** Who sent a message. The browser itself says which frame it was, so a page cannot pretend. */
export interface Sender {
  view: PageView;
  mainFrame: boolean;
  /** What the view's main frame shows. */
  address: string;
  /** Reaches the very document that sent the message, or nobody. */
  answer(wire: string, data?: unknown): void;
}

const LEVELS: Record<string, ConsoleMessage["level"]> = {
  debug: "debug",
  warning: "warning",
  error: "error",
  assert: "error",
};
const GONE_REASONS: Record<string, ProcessGone["reason"]> = {
  killed: "killed",
  oom: "memory",
  normal: "clean",
};
const BRIDGE_WORLD = "velk-bridge";
/** Beyond this a page's own request to go elsewhere no longer explains its leaving. */
const NAVIGATION_REASON_MS = 2000;

let lastId = 0;

/** One page with a process, a bridge and a life of its own. */
export class PageView {
  /** Never 0; the same through reloads and crashes. */
  readonly id = ++lastId;
  /** With its fragment; files have file addresses. */
  address = "";
  gone = false;
  crashed = false;
  loading = false;

  /** Asked before the main frame goes to another document; a refused page stays as it was. */
  mayGo: ((to: { address: string; redirect: boolean }) => boolean) | null = null;

  private readonly sources = {
    newDocument: signalSource(),
    moved: signalSource<string>(),
    movedWithin: signalSource<string>(),
    loaded: signalSource(),
    loadFailed: signalSource<string>(),
    refused: signalSource<{ address: string; redirect: boolean }>(),
    wantsPane: signalSource<string>(),
    processGone: signalSource<ProcessGone>(),
    stays: signalSource(),
    gone: signalSource(),
    key: signalSource<KeyPress>(),
    focus: signalSource<boolean>(),
    resized: signalSource(),
    console: signalSource<ConsoleMessage>(),
    bridgeFailed: signalSource<{ message: string; script: string }>(),
    drag: signalSource(),
  };
  /** The main frame starts a document; neither a refused one nor a move inside the present one counts. */
  readonly onNewDocument = this.sources.newDocument.on;
  readonly onMoved = this.sources.moved.on;
  readonly onMovedWithin = this.sources.movedWithin.on;
  readonly onLoaded = this.sources.loaded.on;
  readonly onLoadFailed = this.sources.loadFailed.on;
  /** What `mayGo` refused, and links to the mail program. */
  readonly onRefused = this.sources.refused.on;
  /** The page asked for a window of its own at this address; it never gets one. */
  readonly onWantsPane = this.sources.wantsPane.on;
  readonly onProcessGone = this.sources.processGone.on;
  /** The page refused to close. */
  readonly onStays = this.sources.stays.on;
  readonly onGone = this.sources.gone.on;
  /** A claimed key, which the page has not seen. */
  readonly onKey = this.sources.key.on;
  readonly onFocus = this.sources.focus.on;
  readonly onResized = this.sources.resized.on;
  readonly onConsole = this.sources.console.on;
  readonly onBridgeFailed = this.sources.bridgeFailed.on;
  /** The person takes hold of the view's own window. */
  readonly onDrag = this.sources.drag.on;

  /** Its first document has loaded, or never will. */
  readonly begun = new Promise<void>((done) => {
    for (const heard of [this.onLoaded, this.onLoadFailed, this.onGone]) heard(() => done());
  });

  private guest: Guest | null = null;
  private session!: Session;
  private targetId = "";
  private mainFrame = "";
  private readonly documents: PageDocuments;
  private claimed: readonly KeyPress[] = [];
  /** The document that the main frame may be about to start. */
  private starting: string | null = null;
  private opening: string | null = null;
  /** The main frame shows the document that it has last begun. */
  private committed = false;
  private leaving: "ask" | "force" | null = null;
  private navigationWantedAt = 0;
  private size: Size | null = null;
  private readonly prepared: Promise<void>;

  /** Made by `Store.openView`. */
  constructor(
    readonly store: Store,
    private readonly look: ViewLook,
    attach: (view: PageView) => Promise<{ session: Session; targetId: string }>,
  ) {
    this.documents = new PageDocuments(
      () => this.session,
      (road) => store.roadAddress(road),
    );
    this.prepared = attach(this).then(({ session, targetId }) => {
      this.session = session;
      this.targetId = targetId;
    });
    this.prepared.catch((error: Error) => {
      if (!store.ending) console.error("[ground] a page view could not be made:", error.message);
      this.end();
    });
  }

  /** Resolves when the page has loaded; fails when it could not. */
  async open(address: string): Promise<void> {
    await this.prepared;
    const wanted = toBrowserAddress(address);
    const samePage = toBrowserAddress(this.address).split("#", 1)[0] === wanted.split("#", 1)[0];
    this.opening = new URL(wanted).href.split("#", 1)[0]!;
    this.navigationWantedAt = Date.now();
    const finished = samePage ? Promise.resolve() : this.nextLoad();
    finished.catch(() => {});
    try {
      const { errorText } = await this.session.send("Page.navigate", { url: wanted });
      if (errorText) throw new Error(errorText);
      await finished;
    } catch (error) {
      this.sources.loadFailed.tell((error as Error).message);
      throw error;
    } finally {
      this.opening = null;
    }
  }

  /** Works on a crashed view as well. */
  async reload(): Promise<void> {
    await this.prepared;
    const finished = this.nextLoad();
    finished.catch(() => {});
    this.crashed = false;
    this.navigationWantedAt = Date.now();
    await this.session.send("Page.reload");
    await finished;
  }

  /** Then comes `onGone`, or `onStays` where the page was asked and refuses. */
  async leave(how: "ask" | "force"): Promise<void> {
    await this.prepared.catch(() => {});
    if (this.gone) return;
    this.leaving = how;
    try {
      // A crashed page answers nothing.
      if (how === "force" || this.crashed)
        await this.store.send("Target.closeTarget", { targetId: this.targetId });
      else {
        await this.sayToMain({ mayClose: true });
        // The engine ignores a refusal from a page that nobody has touched.
        await this.session.send("Runtime.evaluate", { expression: "0", userGesture: true }).catch(() => {});
        await this.session.send("Page.close");
      }
    } catch {
      // It went meanwhile.
    }
  }

  /** To the main frame's document; false when nobody is there. */
  tell(wire: string, data?: unknown): boolean {
    const { main } = this.documents;
    if (this.gone || !main) return false;
    this.documents.tell(main, wire, data);
    return true;
  }

  /** These keys come to `onKey` and never reach the page. */
  claimKeys(keys: readonly KeyPress[]): void {
    this.claimed = keys;
    void this.sayToMain({ keys: [...keys] });
    this.guest?.claimKeys(keys);
  }

  /** The page is about to show a guest: the next frame that gets a process of its own. There is one at a time. */
  async awaitGuest(look: GuestLook): Promise<Guest> {
    await this.prepared;
    this.guest?.end();
    const guest = new Guest(look, {
      store: this.store,
      claimed: this.claimed,
      tellKey: this.sources.key.tell,
      tellFocus: this.sources.focus.tell,
    });
    this.guest = guest;
    const watchFrames = (autoAttach: boolean) =>
      this.session
        .send("Target.setAutoAttach", {
          autoAttach,
          waitForDebuggerOnStart: autoAttach,
          flatten: true,
          filter: [{ type: "iframe" }],
        })
        .catch(() => {});
    const close = this.store.openGuest(look.name, look.pages, new URL(toBrowserAddress(this.address)).origin);
    guest.onGone(() => {
      close();
      if (this.guest !== guest) return;
      this.guest = null;
      watchFrames(false);
    });
    await Promise.all([watchFrames(true), this.dropSharedCookies()]);
    return guest;
  }

  /** Removes everything that the browser keeps of a guest. */
  async forgetGuest(name: string): Promise<void> {
    await this.prepared;
    const origin = guestOrigin(name);
    await this.session.send("Storage.clearDataForOrigin", { origin, storageTypes: "all" });
    // The engine can't empty this for one origin.
    await this.session.send("Network.clearBrowserCache");
  }

  /** A command of the engine's debugging protocol to this page. */
  async protocol(method: string, params?: Record<string, unknown>): Promise<unknown> {
    await this.prepared;
    return this.session.send(method, params);
  }

  /** The visible area as a PNG, at one pixel a point. */
  async picture(): Promise<{ png: Uint8Array; size: Size }> {
    await this.prepared;
    if (!this.painting) await this.setPainting(true, false);
    // The engine takes its picture from the next frame, and a page at rest paints none.
    let blue = this.background.b;
    const nudge = setInterval(() => {
      blue ^= 1;
      this.setBackground({ ...this.background, b: blue });
    }, 30);
    try {
      const { data } = await this.session.send("Page.captureScreenshot", { format: "png" });
      const png = Buffer.from(data, "base64");
      return { png, size: { width: png.readUInt32BE(16), height: png.readUInt32BE(20) } };
    } finally {
      clearInterval(nudge);
      this.setBackground(this.background);
      if (!this.painting) await this.setPainting(false, false);
    }
  }

  async openInspector(): Promise<void> {
    await this.prepared;
    await this.store
      .send("Target.openDevTools", { targetId: this.targetId })
      .catch((error: Error) => console.warn("[ground] no page inspector:", error.message));
  }

  // ---- For the window that shows the view

  private painting = false;

  /** A painting page takes itself for visible, also where it is covered or nothing shows it. */
  async setPainting(on: boolean, remember = true): Promise<void> {
    if (remember) this.painting = on;
    await this.prepared.catch(() => {});
    if (this.gone) return;
    await this.session.send("Emulation.setFocusEmulationEnabled", { enabled: on }).catch(() => {});
  }

  /** Neither keys nor the pointer reach a deaf page. */
  async setDeaf(on: boolean): Promise<void> {
    await this.prepared.catch(() => {});
    if (!this.gone) await this.session.send("Input.setIgnoreInputEvents", { ignore: on }).catch(() => {});
  }

  async bringToFront(): Promise<void> {
    await this.prepared.catch(() => {});
    if (!this.gone) await this.store.bringToFront(this.targetId);
  }

  async setSize(size: Size): Promise<void> {
    if (this.size?.width === size.width && this.size.height === size.height) return;
    this.size = size;
    await this.prepared.catch(() => {});
    if (this.gone) return;
    const metrics = { ...size, deviceScaleFactor: 1, mobile: false };
    await this.session.send("Emulation.setDeviceMetricsOverride", metrics).catch(() => {});
  }

  /** "system" leaves the page's preference to the person's own system. */
  async setScheme(scheme: ColourScheme): Promise<void> {
    this.guest?.setScheme(scheme);
    await setScheme(this.session, scheme);
  }

  /** The browser's own window that holds the view. */
  async windowId(): Promise<number | null> {
    await this.prepared.catch(() => {});
    if (this.gone) return null;
    const found = await this.store
      .send("Browser.getWindowForTarget", { targetId: this.targetId })
      .catch(() => null);
    return found?.windowId ?? null;
  }

  // ---- For the store

  get ownWindow(): boolean {
    return this.look.ownWindow === true;
  }

  /** The application itself has this page closed. */
  get asked(): boolean {
    return this.leaving !== null;
  }

  /** Everything that must stand before the page's first document. */
  async prepare(session: Session): Promise<void> {
    this.session = session;
    this.listen(session);
    const crossing: Crossing = {
      toBridge: randomBytes(12).toString("hex"),
      toPage: randomBytes(12).toString("hex"),
      windowed: this.store.windowed,
    };
    const bridge = bridgeScript(crossing, this.look.startArgs ?? [], this.look.bridgeScript);
    await Promise.all([
      session.send("Page.enable"),
      session.send("Runtime.enable"),
      this.setBackground(this.background),
      this.setScheme(this.store.scheme),
      session.send("Runtime.addBinding", { name: "__ground", executionContextName: BRIDGE_WORLD }),
      session.send("Page.setInterceptFileChooserDialog", { enabled: true }),
      session.send("Page.addScriptToEvaluateOnNewDocument", { worldName: BRIDGE_WORLD, source: bridge }),
      session.send("Page.addScriptToEvaluateOnNewDocument", { source: pageScript(crossing) }),
      session.send("Fetch.enable", {
        patterns: [{ urlPattern: "*", resourceType: "Document", requestStage: "Request" }],
      }),
    ]);
    this.mainFrame = (await session.send("Page.getFrameTree")).frameTree.frame.id;
  }

  crash(status: string, exitCode: number): void {
    this.crashed = true;
    this.loading = false;
    this.documents.dropAll();
    this.sources.processGone.tell({ reason: GONE_REASONS[status] ?? "crashed", exitCode });
  }

  /** `frame` tells which of its frames asked. */
  asksForPane(address: string, frame?: string): void {
    if (this.guest && frame !== undefined && frame !== this.mainFrame) this.guest.asksForPane(address);
    else this.sources.wantsPane.tell(toFileAddress(address));
  }

  end(): void {
    if (this.gone) return;
    this.gone = true;
    this.documents.dropAll();
    this.guest?.end();
    this.sources.gone.tell();
  }

  // ---- Inner working

  private get background(): Colour {
    return this.look.background ?? { r: 255, g: 255, b: 255 };
  }

  private async setBackground(color: Colour) {
    await this.session.send("Emulation.setDefaultBackgroundColorOverride", { color }).catch(() => {});
  }

  private nextLoad(): Promise<void> {
    return new Promise((loaded, failed) => {
      const stops = [
        this.onLoaded(() => settle(loaded)),
        this.onGone(() => settle(() => failed(new Error("The page has gone.")))),
        this.onProcessGone(() => settle(() => failed(new Error("The page has crashed.")))),
        this.onLoadFailed((reason) => settle(() => failed(new Error(reason)))),
      ];
      const settle = (end: () => void) => {
        for (const stop of stops) stop();
        end();
      };
    });
  }

  private listen(session: Session) {
    session.on("Runtime.executionContextCreated", ({ context }) => {
      if (context.name !== BRIDGE_WORLD) return;
      const { mainFrame } = this.documents.add(context.id, context.auxData.frameId === this.mainFrame);
      if (mainFrame && this.claimed.length) void this.sayToMain({ keys: [...this.claimed] });
    });
    session.on("Runtime.executionContextDestroyed", (told) => this.documents.drop(told.executionContextId));
    session.on("Runtime.executionContextsCleared", () => this.documents.dropAll());
    session.on("Runtime.bindingCalled", (told) => {
      const document = this.documents.find(told.executionContextId);
      if (document && told.name === "__ground") this.hear(document, told.payload);
    });
    session.on("Runtime.consoleAPICalled", ({ type, args, stackTrace }) => {
      const frame = stackTrace?.callFrames[0];
      const texts = args.map((part: { value?: unknown; description?: string }) =>
        typeof part.value === "object" ? JSON.stringify(part.value) : String(part.value ?? part.description),
      );
      this.sources.console.tell({
        level: LEVELS[type] ?? "info",
        text: texts.join(" "),
        source: frame ? toFileAddress(frame.url) : "",
        line: frame ? frame.lineNumber + 1 : 0,
      });
    });
    session.on("Runtime.exceptionThrown", ({ exceptionDetails: fault }) => {
      this.sources.console.tell({
        level: "error",
        text: fault.exception?.description ?? fault.text,
        source: toFileAddress(fault.url ?? ""),
        line: fault.lineNumber + 1,
      });
    });
    session.on("Page.frameRequestedNavigation", (told) => {
      if (told.frameId !== this.mainFrame) return;
      this.navigationWantedAt = Date.now();
      // No request follows that could be judged.
      if (told.url.startsWith("mailto:")) this.sources.refused.tell({ address: told.url, redirect: false });
    });
    session.on("Page.frameStartedNavigating", (told) => {
      // The start may still be refused, or be a link to the mail program.
      const isMain = told.frameId === this.mainFrame;
      if (isMain && !/sameDocument/i.test(told.navigationType)) this.starting = told.url;
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId) return;
      this.begin();
      this.committed = true;
      this.mainFrame = frame.id;
      this.address = toFileAddress(frame.url + (frame.urlFragment ?? ""));
      this.sources.moved.tell(this.address);
    });
    session.on("Page.navigatedWithinDocument", (told) => {
      if (told.frameId !== this.mainFrame) return;
      this.address = toFileAddress(told.url);
      this.sources.movedWithin.tell(this.address);
    });
    session.on("Page.loadEventFired", () => {
      // The document before it may still be loading when the next one is asked for.
      if (!this.loading || !this.committed) return;
      this.loading = false;
      this.sources.loaded.tell();
    });
    session.on("Page.frameResized", () => this.sources.resized.tell());
    session.on("Page.javascriptDialogOpening", ({ type }) => this.answerDialog(type));
    session.on("Page.fileChooserOpened", (told) => {
      const { main } = this.documents;
      const say = async (files: ChosenFile[]) => void (main && (await this.documents.say(main, { files })));
      answerFileChooser(session, told, this.store.askFiles.bind(this.store), say);
    });
    session.on("Target.attachedToTarget", (told) => this.meetFrame(told));
    session.on("Target.detachedFromTarget", ({ sessionId }) => this.guest?.detached(sessionId));
    session.on("Fetch.requestPaused", (told) => this.judgeRequest(told));
  }

  /** The main frame really starts the document that it announced. */
  private begin() {
    if (this.starting === null) return;
    this.starting = null;
    this.loading = true;
    this.committed = false;
    this.sources.newDocument.tell();
  }

  private async judgeRequest(told: {
    requestId: string;
    frameId: string;
    redirectedRequestId?: string;
    request: { url: string; urlFragment?: string };
  }) {
    const isMain = told.frameId === this.mainFrame;
    const address = toFileAddress(told.request.url + (told.request.urlFragment ?? ""));
    const redirect = told.redirectedRequestId !== undefined;
    const asked = !redirect && this.opening === told.request.url;
    if (isMain && !asked && this.mayGo && !this.mayGo({ address, redirect })) {
      this.starting = null;
      await this.session
        .send("Fetch.failRequest", { requestId: told.requestId, errorReason: "Aborted" })
        .catch(() => {});
      this.sources.refused.tell({ address, redirect });
      return;
    }
    if (isMain) this.begin();
    if (this.ownWindow) await this.store.allowCamera(address, this.look.camera === true);
    else await this.store.applyPermissions(address, this.address);
    await this.session.send("Fetch.continueRequest", { requestId: told.requestId }).catch(() => {});
  }

  /** A guest can leave a cookie for all hosts of the application, so for the next guest and for the tabs. */
  private async dropSharedCookies() {
    const { cookies } = await this.store.send("Storage.getCookies", {});
    for (const { name, domain, path } of cookies) {
      const isShared = domain.startsWith(".") && domain.endsWith(".velk.localhost");
      if (isShared) await this.session.send("Network.deleteCookies", { name, domain, path });
    }
  }

  private async meetFrame(told: {
    sessionId: string;
    waitingForDebugger: boolean;
    targetInfo: { targetId: string; parentFrameId?: string };
  }) {
    const { targetId, parentFrameId } = told.targetInfo;
    const session = this.session.other(told.sessionId);
    // What doesn't wait was there before.
    const isNew = told.waitingForDebugger && parentFrameId === this.mainFrame;
    if (isNew && this.guest?.isAwaited) await this.guest.prepare(session, targetId).catch(() => {});
    await session.send("Runtime.runIfWaitingForDebugger").catch(() => {});
  }

  /** A page dialog that nobody answers would hang its page for ever. */
  private answerDialog(type: string) {
    const answer = (accept: boolean) =>
      this.session.send("Page.handleJavaScriptDialog", { accept }).catch(() => {});
    // The questions of a frame come here as well.
    const guestMayGo =
      type === "beforeunload" && !this.leaving && this.guest ? this.guest.answerLeaving() : null;
    const wantedAt = Math.max(this.navigationWantedAt, this.guest?.navigationWantedAt ?? 0);
    const isNavigation = Date.now() - wantedAt < NAVIGATION_REASON_MS;
    if (guestMayGo !== null) answer(guestMayGo);
    else if (type !== "beforeunload" || this.leaving === "force" || this.store.ending) answer(true);
    else if (this.leaving === "ask") {
      this.leaving = null;
      answer(false);
      void this.sayToMain({ mayClose: !this.store.windowed });
      this.sources.stays.tell();
    } else if (isNavigation) answer(true);
    else {
      answer(false);
      this.store.windowCloseWanted();
    }
  }

  private async hear(document: FrameDocument, text: string) {
    const told: FromDocument = JSON.parse(text);
    const { documents } = this;
    if ("want" in told) return documents.offerRoad(document);
    if ("picking" in told) {
      await this.session
        .send("Page.setInterceptFileChooserDialog", { enabled: !told.picking })
        .catch(() => {});
      if (told.picking) void documents.say(document, { mayPick: true });
      return;
    }
    if ("capturing" in told) return this.capture(document, told.capturing);
    if ("drag" in told) return this.sources.drag.tell();
    if ("key" in told) return this.sources.key.tell(told.key);
    if ("focus" in told) return this.sources.focus.tell(told.focus);
    if ("failed" in told) {
      return this.sources.bridgeFailed.tell({ message: told.failed, script: BRIDGE_WORLD });
    }
    const data = document.road.unpack(told.data);
    this.store.hear(told.wire, data instanceof Promise ? await data : data, {
      view: this,
      mainFrame: document.mainFrame,
      address: this.address,
      answer: (wire, answer) => documents.tell(document, wire, answer),
    });
  }

  /** Ends what the page films of the desktop, as if the person had taken the picture away. */
  endFilms(): void {
    this.documents.sayAll({ screenGone: true });
  }

  /** What the page films begins there from now on, in pixels of the desktop; null while there is nothing to film. */
  moveFilms(filmAt: { x: number; y: number } | null): void {
    this.documents.sayAll({ filmAt });
  }

  private async capture(document: FrameDocument, begins: boolean) {
    if (!begins) {
      document.consents.shift()?.();
      return;
    }
    const { how, done } = await this.store.capture(this, document.mainFrame).catch((error: Error) => {
      console.warn("[ground] no picture of the screen:", error.message);
      return { how: null, done: undefined };
    });
    if (done && this.documents.has(document)) document.consents.push(done);
    else done?.();
    void this.documents.say(document, { capture: how });
  }

  private async sayToMain(message: ToDocument) {
    const { main } = this.documents;
    if (main) await this.documents.say(main, message);
  }
}
