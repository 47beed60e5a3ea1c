import type { ColourScheme } from "./desk";
import type { Session } from "./devtools";
import { answerFileChooser } from "./file-chooser";
import { GuestDocument } from "./guest-document";
import { GuestLeaving } from "./guest-leaving";
import { type KeyPress, withoutBrowserCommands } from "./in-page/keyboard";
import { type GuestPages, guestOrigin } from "./page-server";
import { type Signal, signalSource } from "./signal";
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

const REDIRECTS = [301, 302, 303, 307, 308];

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
    moved: signalSource<string>(),
    movedWithin: signalSource<string>(),
    loadFailed: signalSource(),
    wantsPane: signalSource<string>(),
    processGone: signalSource(),
    gone: signalSource(),
  };
  private readonly document: GuestDocument;
  /** From the page that the frame shows, never from a frame inside it. */
  readonly onMessage: GuestDocument["onMessage"];
  /** The present document ends. */
  readonly onNewDocument: Signal;
  /** The next document hears, before it has loaded anything. */
  readonly onReachable: Signal;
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
  private opening: string | null = null;
  private readonly leaving = new GuestLeaving();

  /** Made by `PageView.awaitGuest`. */
  constructor(
    private readonly look: GuestLook,
    private readonly host: GuestHost,
  ) {
    this.origin = guestOrigin(look.name);
    this.document = new GuestDocument(look, host);
    this.onMessage = this.document.onMessage;
    this.onNewDocument = this.document.onEnded;
    this.onReachable = this.document.onBegun;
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
    return this.document.tell(wire, data, bytes);
  }

  /** Asks the page whether it may go: false when it refuses, null when it doesn't answer. */
  async leave(limitMs: number): Promise<boolean | null> {
    const { session } = this;
    if (!session || this.gone || this.crashed) return true;
    const answer = await this.leaving.ask(session, limitMs);
    if (answer) this.end();
    return answer;
  }

  /** Takes the page away, whatever it is at. */
  async dismiss(): Promise<void> {
    const { session } = this;
    if (session && !this.gone && !this.crashed) await this.leaving.force(session);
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
      this.document.prepare(
        session,
        // The frame may have gone elsewhere.
        (origin, context) => origin === this.origin && context === frame,
      ),
      session.send("Page.setInterceptFileChooserDialog", { enabled: true }),
      session.send("Page.addScriptToEvaluateOnNewDocument", {
        source: `(${withoutBrowserCommands})(); ${facts.join(" ")}`,
      }),
      session.send("Fetch.enable", { patterns: [document, ...(this.mayRedirect ? answers : [])] }),
      this.setScheme(this.host.store.scheme),
    ]);
  }

  claimKeys(keys: readonly KeyPress[]): void {
    this.document.claimKeys(keys);
  }

  async setScheme(scheme: ColourScheme): Promise<void> {
    if (this.session) await setScheme(this.session, scheme);
  }

  asksForPane(address: string): void {
    this.sources.wantsPane.tell(address);
  }

  /** Whether a page may leave that has just asked the person to stay; null when it isn't this one's turn. */
  answerLeaving(): boolean | null {
    return this.leaving.answerLeaving();
  }

  detached(sessionId: string): void {
    if (this.session?.id === sessionId) this.end();
  }

  end(): void {
    if (this.gone) return;
    this.gone = true;
    this.document.drop();
    this.sources.gone.tell();
  }

  // ---- Inner working

  private listen(session: Session) {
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
      this.document.drop();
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
}

export async function setScheme(session: Session, scheme: ColourScheme): Promise<void> {
  const features = [{ name: "prefers-color-scheme", value: scheme === "system" ? "" : scheme }];
  await session.send("Emulation.setEmulatedMedia", { features }).catch(() => {});
}
