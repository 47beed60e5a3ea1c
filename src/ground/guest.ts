import { ByteRoad } from "./byte-road";
import type { ColourScheme } from "./desk";
import type { Session } from "./devtools";
import { answerFileChooser } from "./file-chooser";
import { guestScript, type ToGuest } from "./in-page/guest";
import { type KeyPress, withoutBrowserCommands } from "./in-page/keyboard";
import { type GuestPages, guestOrigin } from "./page-server";
import { signalSource } from "./signal";
import type { Store } from "./store";

export interface GuestLook {
  /** Names its host; guests of one name share their storage. */
  name: string;
  /** What stands there. */
  pages: GuestPages;
  /** A function's text, `(ground) => …`, that runs isolated in each of the guest's documents before the page. */
  bridgeScript: string;
  /** Plain values that pages find under global names. */
  facts?: Record<string, unknown>;
  /** Letters that a message of the guest may have. */
  longestMessage: number;
}

/** What a guest has of the page that shows it. */
export interface GuestHost {
  readonly store: Store;
  claimed(): readonly KeyPress[];
  tellKey(press: KeyPress): void;
  tellFocus(on: boolean): void;
}

/** What the engine holds until it is told how to go on: before a document is asked for, or once an answer has come. */
interface PausedRequest {
  requestId: string;
  frameId: string;
  request: { url: string; urlFragment?: string };
  responseStatusCode?: number;
  responseHeaders?: { name: string; value: string }[];
}

const BRIDGE_WORLD = "velk-guest";
const REDIRECTS = [301, 302, 303, 307, 308];
/** A page that is busy doesn't go by itself. */
const END_MS = 1000;

/**
 * A page in a frame of a tab, with a process and storage of its own. The tab makes and removes the frame; only this
 * process speaks with the page, and believes nothing that comes from there.
 */
export class Guest {
  /** Documents elsewhere get no bridge. */
  readonly origin: string;
  /** "" until its first document. */
  address = "";
  gone = false;
  crashed = false;

  /** Asked before the frame goes to another document. */
  mayGo: ((address: string) => boolean) | null = null;
  /** Asked before a request that the page itself has made is led elsewhere. To be set before the frame comes. */
  mayRedirect: ((way: { address: string; location: string }) => boolean) | null = null;

  private readonly sources = {
    message: signalSource<{ wire: string; data: unknown }>(),
    newDocument: signalSource(),
    reachable: signalSource(),
    moved: signalSource<string>(),
    movedWithin: signalSource<string>(),
    loadFailed: signalSource(),
    wantsPane: signalSource<string>(),
    processGone: signalSource(),
    gone: signalSource(),
  };
  /** From the page that the frame shows, never from a frame inside it. */
  readonly onMessage = this.sources.message.on;
  /** The present document ends. */
  readonly onNewDocument = this.sources.newDocument.on;
  /** The next document hears, before it has loaded anything. */
  readonly onReachable = this.sources.reachable.on;
  readonly onMoved = this.sources.moved.on;
  readonly onMovedWithin = this.sources.movedWithin.on;
  readonly onLoadFailed = this.sources.loadFailed.on;
  readonly onWantsPane = this.sources.wantsPane.on;
  readonly onProcessGone = this.sources.processGone.on;
  readonly onGone = this.sources.gone.on;

  /** When somebody last wanted the frame to go elsewhere. */
  navigationWantedAt = 0;

  private session: Session | null = null;
  private frame = "";
  private document: { context: number; road: ByteRoad } | null = null;
  private opening: string | null = null;
  /** Set while the page is asked whether it may go. */
  private refuse: (() => void) | null = null;
  private isDismissed = false;
  private claimed: readonly KeyPress[];

  /** Made by `PageView.awaitGuest`. */
  constructor(
    private readonly look: GuestLook,
    private readonly host: GuestHost,
  ) {
    this.origin = guestOrigin(look.name);
    this.claimed = host.claimed();
  }

  /** Its frame has not come yet. */
  get isAwaited(): boolean {
    return !this.session && !this.gone;
  }

  async open(address: string): Promise<void> {
    this.opening = new URL(address).href.split("#", 1)[0]!;
    this.navigationWantedAt = Date.now();
    try {
      const { errorText } = (await this.session?.send("Page.navigate", { url: address })) ?? {};
      if (errorText) throw new Error(errorText);
    } finally {
      this.opening = null;
    }
  }

  /** False when nobody hears it. */
  tell(wire: string, data?: unknown, bytes?: Uint8Array): boolean {
    if (!this.document) return false;
    if (bytes) this.document.road.pack(bytes);
    this.say({ wire, data, ...(bytes && { hasBytes: true }) });
    return true;
  }

  /** Asks the page whether it may go: false when it refuses, null when it doesn't answer. */
  async leave(limitMs: number): Promise<boolean | null> {
    const { session } = this;
    if (!session || this.gone || this.crashed) return true;
    const answer = await new Promise<boolean | null>((settle) => {
      const patience = setTimeout(settle, limitMs, null);
      const end = (mayGo: boolean) => {
        clearTimeout(patience);
        settle(mayGo);
      };
      this.refuse = () => end(false);
      this.askToGo(session).then(() => end(true));
    });
    this.refuse = null;
    if (answer) this.end();
    // It would go later, when nobody expects it any more.
    if (answer === null) await session.send("Page.stopLoading").catch(() => {});
    return answer;
  }

  /** Takes the page away, whatever it is at. */
  async dismiss(): Promise<void> {
    const { session } = this;
    if (session && !this.gone && !this.crashed) {
      this.isDismissed = true;
      const hurry = setTimeout(() => session.send("Page.crash").catch(() => {}), END_MS);
      await this.goNowhere(session);
      clearTimeout(hurry);
    }
    this.end();
  }

  /** A command of the engine's debugging protocol to this page. */
  async protocol(method: string, params?: Record<string, unknown>): Promise<unknown> {
    return this.session?.send(method, params);
  }

  async setCookie(cookie: { name: string; value: string; expires: number }): Promise<void> {
    const rules = { url: this.origin, path: "/", secure: true, httpOnly: true, sameSite: "Lax" };
    await this.session?.send("Network.setCookie", { ...cookie, ...rules });
  }

  // ---- For the page that shows it

  /** Everything that must stand before the first document. */
  async prepare(session: Session, frame: string): Promise<void> {
    this.session = session;
    this.frame = frame;
    this.listen(session);
    const facts = Object.entries(this.look.facts ?? {}).map(
      ([name, value]) =>
        `Object.defineProperty(window, ${JSON.stringify(name)}, { value: Object.freeze(${JSON.stringify(value)}) });`,
    );
    const document = { urlPattern: "*", resourceType: "Document", requestStage: "Request" };
    const answers = ["XHR", "Fetch"].map((resourceType) => ({
      urlPattern: `${this.origin}/*`,
      resourceType,
      requestStage: "Response",
    }));
    await Promise.all([
      session.send("Page.enable"),
      session.send("Runtime.enable"),
      session.send("Runtime.addBinding", { name: "__guest", executionContextName: BRIDGE_WORLD }),
      session.send("Page.setInterceptFileChooserDialog", { enabled: true }),
      session.send("Page.addScriptToEvaluateOnNewDocument", {
        worldName: BRIDGE_WORLD,
        source: guestScript(this.look.bridgeScript, this.look.longestMessage),
      }),
      session.send("Page.addScriptToEvaluateOnNewDocument", {
        source: `(${withoutBrowserCommands})(); ${facts.join(" ")}`,
      }),
      session.send("Fetch.enable", { patterns: [document, ...(this.mayRedirect ? answers : [])] }),
      this.setScheme(this.host.store.scheme),
    ]);
  }

  claimKeys(keys: readonly KeyPress[]): void {
    this.claimed = keys;
    this.say({ keys });
  }

  async setScheme(scheme: ColourScheme): Promise<void> {
    if (this.session) await setScheme(this.session, scheme);
  }

  asksForPane(address: string): void {
    this.sources.wantsPane.tell(address);
  }

  /** Whether a page may leave that has just asked the person to stay; null when it isn't this one's turn. */
  answerLeaving(): boolean | null {
    if (this.isDismissed) return true;
    if (!this.refuse) return null;
    this.refuse();
    return false;
  }

  detached(sessionId: string): void {
    if (this.session?.id === sessionId) this.end();
  }

  end(): void {
    if (this.gone) return;
    this.gone = true;
    this.dropDocument();
    this.sources.gone.tell();
  }

  // ---- Inner working

  private listen(session: Session) {
    session.on("Runtime.executionContextCreated", ({ context }) => {
      // The frame may have gone elsewhere; frames inside it have contexts of the same name.
      const isOwn = context.auxData.frameId === this.frame && context.origin === this.origin;
      if (context.name !== BRIDGE_WORLD || !isOwn) return;
      this.dropDocument();
      this.document = { context: context.id, road: new ByteRoad(() => this.offerRoad(), "out") };
      this.say({ keys: this.claimed });
      this.sources.reachable.tell();
    });
    session.on("Runtime.executionContextDestroyed", ({ executionContextId }) => {
      if (executionContextId === this.document?.context) this.dropDocument();
    });
    session.on("Runtime.executionContextsCleared", () => this.dropDocument());
    session.on("Runtime.bindingCalled", ({ executionContextId, payload }) => {
      if (executionContextId === this.document?.context) this.hear(payload);
    });
    session.on("Page.frameRequestedNavigation", ({ frameId }) => {
      if (frameId === this.frame) this.navigationWantedAt = Date.now();
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id !== this.frame) return;
      this.address = frame.url + (frame.urlFragment ?? "");
      if (frame.unreachableUrl) {
        // A page that has crashed leaves such a one behind, too.
        if (!this.crashed) this.sources.loadFailed.tell();
      } else this.sources.moved.tell(this.address);
    });
    session.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId !== this.frame) return;
      this.address = url;
      this.sources.movedWithin.tell(url);
    });
    session.on("Page.fileChooserOpened", (told) => {
      const { store } = this.host;
      answerFileChooser(session, told, (many, accept) => store.askFiles(many, accept));
    });
    session.on("Inspector.targetCrashed", () => {
      this.crashed = true;
      this.dropDocument();
      this.sources.processGone.tell();
    });
    session.on("Fetch.requestPaused", (told) => this.judge(session, told));
  }

  private async judge(session: Session, paused: PausedRequest) {
    const { requestId } = paused;
    const [method, more] = this.mayPass(paused)
      ? ["Fetch.continueRequest", {}]
      : ["Fetch.failRequest", { errorReason: "Aborted" }];
    await session.send(method, { requestId, ...more }).catch(() => {});
  }

  private mayPass({ frameId, request, responseStatusCode: status, responseHeaders }: PausedRequest): boolean {
    const address = request.url + (request.urlFragment ?? "");
    if (status === undefined) {
      const isAsked = frameId !== this.frame || this.opening === request.url;
      return isAsked || (this.mayGo?.(address) ?? true);
    }
    const places = responseHeaders?.filter(({ name }) => name.toLowerCase() === "location") ?? [];
    if (!REDIRECTS.includes(status) || places.length !== 1) return true;
    return this.mayRedirect?.({ address, location: places[0]!.value }) ?? true;
  }

  /** Once its process has been broken into, the page can say anything here. */
  private hear(text: string) {
    const told = text.length <= this.look.longestMessage ? parseRecord(text) : null;
    if (!told) return;
    const { wire, data, key, focus } = told;
    if (typeof wire === "string") this.sources.message.tell({ wire, data });
    else if (typeof focus === "boolean") this.host.tellFocus(focus);
    else {
      const press = this.claimed.find((one) => JSON.stringify(one) === JSON.stringify(key));
      if (press) this.host.tellKey(press);
    }
  }

  private async askToGo(session: Session): Promise<void> {
    // The engine ignores a refusal from a page that nobody has touched.
    await session.send("Runtime.evaluate", { expression: "0", userGesture: true }).catch(() => {});
    if (this.refuse) await this.goNowhere(session);
  }

  /** Ends once the page has gone or refused; a busy one does neither. */
  private async goNowhere(session: Session): Promise<void> {
    await session.send("Page.navigate", { url: "about:blank" }).catch(() => {});
  }

  private offerRoad() {
    if (this.document) this.say({ road: this.host.store.roadAddress(this.document.road) });
  }

  private say(message: ToGuest) {
    if (!this.document) return;
    this.session
      ?.send("Runtime.evaluate", {
        expression: `__fromProcess(${JSON.stringify(JSON.stringify(message))})`,
        contextId: this.document.context,
        silent: true,
      })
      .catch(() => {});
  }

  private dropDocument() {
    const { document } = this;
    if (!document) return;
    this.document = null;
    document.road.close();
    this.sources.newDocument.tell();
  }
}

export async function setScheme(session: Session, scheme: ColourScheme): Promise<void> {
  const features = [{ name: "prefers-color-scheme", value: scheme === "system" ? "" : scheme }];
  await session.send("Emulation.setEmulatedMedia", { features }).catch(() => {});
}

function parseRecord(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text);
    return value && typeof value === "object" ? (value as Record<string, unknown>) : null;
  } catch {
    return null;
  }
}
