import type { ColourScheme } from "./desk";
import type { Session } from "./devtools";
import { answerFileChooser, type ChosenFile } from "./file-chooser";
import { type Guest, type GuestLook, setScheme } from "./guest";
import { GuestFrame } from "./guest-frame";
import type { KeyPress } from "./in-page/keyboard";
import { type Destination, MainFrame } from "./main-frame";
import { type ConsoleMessage, listenToConsole } from "./page-console";
import { BRIDGE_WORLD, type FrameDocument, PageDocuments, type Said } from "./page-documents";
import { toBrowserAddress, toFileAddress } from "./page-server";
import { type Colour, PageSurface, type Size } from "./page-surface";
import { signalSource } from "./signal";
import type { Store } from "./store";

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

/** Who sent a message. The browser itself says which frame it was, so a page cannot pretend. */
export interface Sender {
  view: PageView;
  mainFrame: boolean;
  /** What the view's main frame shows. */
  address: string;
  /** Reaches the very document that sent the message, or nobody. */
  answer(wire: string, data?: unknown): void;
}

const GONE_REASONS: Record<string, ProcessGone["reason"]> = {
  killed: "killed",
  oom: "memory",
  normal: "clean",
};
/** Beyond this a page's own request to go elsewhere no longer explains its leaving. */
const NAVIGATION_REASON_MS = 2000;

let lastId = 0;

/** One page with a process, a bridge and a life of its own. */
export class PageView {
  /** Never 0; the same through reloads and crashes. */
  readonly id = ++lastId;
  gone = false;
  crashed = false;

  /** Asked before the main frame goes to another document; a refused page stays as it was. */
  mayGo: ((to: Destination) => boolean) | null = null;

  private readonly sources = {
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
  private readonly frame = new MainFrame(
    (to) => this.mayGo?.(to) ?? true,
    (address) =>
      this.ownWindow
        ? this.store.allowCamera(address, this.look.camera === true)
        : this.store.applyPermissions(address, this.address),
  );
  /** The main frame starts a document; neither a refused one nor a move inside the present one counts. */
  readonly onNewDocument = this.frame.onNewDocument;
  readonly onMoved = this.frame.onMoved;
  readonly onMovedWithin = this.frame.onMovedWithin;
  readonly onLoaded = this.frame.onLoaded;
  readonly onLoadFailed = this.frame.onLoadFailed;
  /** What `mayGo` refused, and links to the mail program. */
  readonly onRefused = this.frame.onRefused;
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

  readonly surface: PageSurface;
  private readonly guests: GuestFrame;
  private readonly documents: PageDocuments;
  private session!: Session;
  private targetId = "";
  private leaving: "ask" | "force" | null = null;
  private readonly prepared: Promise<void>;

  /** Made by `Store.openView`. */
  constructor(
    readonly store: Store,
    private readonly look: ViewLook,
    attach: (view: PageView) => Promise<{ session: Session; targetId: string }>,
  ) {
    const send: Session["send"] = async (method, params) => {
      await this.prepared;
      return this.session.send(method, params);
    };
    this.surface = new PageSurface(send, look.background);
    this.documents = new PageDocuments({
      isMain: (frame) => frame === this.frame.id,
      addressOf: (road) => store.roadAddress(road),
      hear: (document, said) => void this.hear(document, said),
    });
    const host = {
      store,
      claimed: () => this.documents.claimed,
      tellKey: this.sources.key.tell,
      tellFocus: this.sources.focus.tell,
    };
    this.guests = new GuestFrame(host, (frame) => frame === this.frame.id);
    this.prepared = attach(this).then(({ session, targetId }) => {
      this.session = session;
      this.targetId = targetId;
    });
    this.prepared.catch((error: Error) => {
      if (!store.ending) console.error("[ground] a page view could not be made:", error.message);
      this.end();
    });
  }

  /** With its fragment; files have file addresses. */
  get address(): string {
    return this.frame.address;
  }

  get loading(): boolean {
    return this.frame.loading;
  }

  /** Resolves when the page has loaded; fails when it could not. */
  async open(address: string): Promise<void> {
    await this.prepared;
    await this.frame.open(address);
  }

  /** Works on a crashed view as well. */
  async reload(): Promise<void> {
    await this.prepared;
    this.crashed = false;
    await this.frame.reload();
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
        await this.documents.sayToMain({ mayClose: true });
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
    this.documents.claimKeys(keys);
    this.guests.present?.claimKeys(keys);
  }

  /** The page is about to show a guest: the next frame that gets a process of its own. There is one at a time. */
  async awaitGuest(look: GuestLook): Promise<Guest> {
    await this.prepared;
    return this.guests.awaitGuest(look, new URL(toBrowserAddress(this.address)).origin);
  }

  /** Removes everything that the browser keeps of a guest. */
  async forgetGuest(name: string): Promise<void> {
    await this.prepared;
    await this.guests.forget(name);
  }

  /** A command of the engine's debugging protocol to this page. */
  async protocol(method: string, params?: Record<string, unknown>): Promise<unknown> {
    await this.prepared;
    return this.session.send(method, params);
  }

  /** The visible area as a PNG, at one pixel a point. */
  picture(): Promise<{ png: Uint8Array; size: Size }> {
    return this.surface.picture();
  }

  async openInspector(): Promise<void> {
    await this.prepared;
    await this.store
      .send("Target.openDevTools", { targetId: this.targetId })
      .catch((error: Error) => console.warn("[ground] no page inspector:", error.message));
  }

  /** Ends what the page films of the desktop, as if the person had taken the picture away. */
  endFilms(): void {
    this.documents.sayAll({ screenGone: true });
  }

  /** What the page films begins there from now on, in pixels of the desktop; null while there is nothing to film. */
  moveFilms(filmAt: { x: number; y: number } | null): void {
    this.documents.sayAll({ filmAt });
  }

  // ---- For the window that shows the view

  /** Neither keys nor the pointer reach a deaf page. */
  async setDeaf(on: boolean): Promise<void> {
    await this.protocol("Input.setIgnoreInputEvents", { ignore: on }).catch(() => {});
  }

  async bringToFront(): Promise<void> {
    await this.prepared.catch(() => {});
    if (!this.gone) await this.store.bringToFront(this.targetId);
  }

  /** "system" leaves the page's preference to the person's own system. */
  async setScheme(scheme: ColourScheme): Promise<void> {
    this.guests.present?.setScheme(scheme);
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
    const { store, look } = this;
    listenToConsole(session, this.sources.console.tell);
    session.on("Page.frameResized", () => this.sources.resized.tell());
    session.on("Page.javascriptDialogOpening", ({ type }) => this.answerDialog(type));
    session.on("Page.fileChooserOpened", (told) => {
      const { main } = this.documents;
      const say = async (files: ChosenFile[]) => void (main && (await this.documents.say(main, { files })));
      answerFileChooser(session, told, store.askFiles.bind(store), say);
    });
    this.guests.prepare(session);
    await Promise.all([
      session.send("Page.enable"),
      session.send("Emulation.setDefaultBackgroundColorOverride", { color: this.surface.background }),
      this.setScheme(store.scheme),
      this.documents.prepare(session, store.windowed, look),
      this.frame.prepare(session),
    ]);
  }

  crash(status: string, exitCode: number): void {
    this.crashed = true;
    this.frame.lose("The page has crashed.");
    this.documents.dropAll();
    this.sources.processGone.tell({ reason: GONE_REASONS[status] ?? "crashed", exitCode });
  }

  /** `frame` tells which of its frames asked, if that is known. */
  asksForPane(address: string, frame?: string): void {
    const { present } = this.guests;
    const isGuests =
      frame === undefined ? address.startsWith(`${present?.origin}/`) : frame !== this.frame.id;
    if (present && isGuests) present.asksForPane(address);
    else this.sources.wantsPane.tell(toFileAddress(address));
  }

  end(): void {
    if (this.gone) return;
    this.gone = true;
    this.documents.dropAll();
    this.guests.present?.end();
    this.frame.lose("The page has gone.");
    this.sources.gone.tell();
  }

  // ---- Inner working

  /** A page dialog that nobody answers would hang its page for ever. */
  private answerDialog(type: string) {
    const answer = (accept: boolean) =>
      this.session.send("Page.handleJavaScriptDialog", { accept }).catch(() => {});
    const guest = this.guests.present;
    // The questions of a frame come here as well.
    const guestMayGo = type === "beforeunload" && !this.leaving && guest ? guest.answerLeaving() : null;
    const wantedAt = Math.max(this.frame.navigationWantedAt, guest?.navigationWantedAt ?? 0);
    const isNavigation = Date.now() - wantedAt < NAVIGATION_REASON_MS;
    if (guestMayGo !== null) answer(guestMayGo);
    else if (type !== "beforeunload" || this.leaving === "force" || this.store.ending) answer(true);
    else if (this.leaving === "ask") {
      this.leaving = null;
      answer(false);
      void this.documents.sayToMain({ mayClose: !this.store.windowed });
      this.sources.stays.tell();
    } else if (isNavigation) answer(true);
    else {
      answer(false);
      // The browser around the page has keys and buttons that would take it elsewhere: it stays, and so does its window.
      const isBrowsers = Date.now() - this.frame.navigationBegunAt < NAVIGATION_REASON_MS;
      if (!isBrowsers) this.store.windowCloseWanted();
    }
  }

  private async hear(document: FrameDocument, said: Said) {
    if ("capturing" in said) return this.capture(document, said.capturing);
    if ("drag" in said) return this.sources.drag.tell();
    if ("key" in said) return this.sources.key.tell(said.key);
    if ("focus" in said) return this.sources.focus.tell(said.focus);
    if ("failed" in said) {
      return this.sources.bridgeFailed.tell({ message: said.failed, script: BRIDGE_WORLD });
    }
    const data = document.road.unpack(said.data);
    this.store.hear(said.wire, data instanceof Promise ? await data : data, {
      view: this,
      mainFrame: document.mainFrame,
      address: this.address,
      answer: (wire, answer) => this.documents.tell(document, wire, answer),
    });
  }

  /** The person's consent holds until the page has its picture, or has gone. */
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
}
