import type { Session } from "./devtools";
import { toBrowserAddress, toFileAddress } from "./page-server";
import { signalSource } from "./signal";

/** A document that a page or a frame in it is about to go to. */
interface DocumentRequest {
  requestId: string;
  frameId: string;
  redirectedRequestId?: string;
  request: { url: string; urlFragment?: string };
}

export interface Destination {
  address: string;
  redirect: boolean;
}

/** What a page's main frame shows, and its way from one document to the next. */
export class MainFrame {
  id = "";
  address = "";
  loading = false;
  /** When somebody last wanted it to go elsewhere. */
  navigationWantedAt = 0;
  /** When it last set out for another document, whoever wanted it. */
  navigationBegunAt = 0;
  private hasBlankBehind = true;

  private readonly sources = {
    newDocument: signalSource(),
    moved: signalSource<string>(),
    movedWithin: signalSource<string>(),
    loaded: signalSource(),
    loadFailed: signalSource<string>(),
    refused: signalSource<Destination>(),
    lost: signalSource<string>(),
  };
  readonly onNewDocument = this.sources.newDocument.on;
  readonly onMoved = this.sources.moved.on;
  readonly onMovedWithin = this.sources.movedWithin.on;
  readonly onLoaded = this.sources.loaded.on;
  readonly onLoadFailed = this.sources.loadFailed.on;
  readonly onRefused = this.sources.refused.on;

  private session!: Session;
  /** The document that it may be about to start. */
  private starting: string | null = null;
  private opening: string | null = null;
  /** It shows the document that it has last begun. */
  private committed = false;

  constructor(
    private readonly mayGo: (to: Destination) => boolean,
    /** Settles what a document may use, before it is there. */
    private readonly permit: (address: string) => Promise<void>,
  ) {}

  async prepare(session: Session): Promise<void> {
    this.session = session;
    session.on("Page.frameRequestedNavigation", (told) => {
      if (told.frameId !== this.id) return;
      this.navigationWantedAt = Date.now();
      // No request follows that could be judged.
      if (told.url.startsWith("mailto:")) this.sources.refused.tell({ address: told.url, redirect: false });
    });
    session.on("Page.frameStartedNavigating", (told) => {
      // The start may still be refused, or be a link to the mail program.
      const isMain = told.frameId === this.id;
      if (!isMain || /sameDocument/i.test(told.navigationType)) return;
      this.starting = told.url;
      this.navigationBegunAt = Date.now();
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId) return;
      this.begin();
      this.committed = true;
      this.id = frame.id;
      this.address = toFileAddress(frame.url + (frame.urlFragment ?? ""));
      this.sources.moved.tell(this.address);
    });
    session.on("Page.navigatedWithinDocument", (told) => {
      if (told.frameId !== this.id) return;
      this.address = toFileAddress(told.url);
      this.sources.movedWithin.tell(this.address);
    });
    session.on("Page.loadEventFired", () => {
      // The document before it may still be loading when the next one is asked for.
      if (!this.loading || !this.committed) return;
      this.loading = false;
      if (this.hasBlankBehind && !this.address.startsWith("about:")) {
        // Behind the first document lies the engine's blank page, where a person would find nothing.
        this.hasBlankBehind = false;
        session.send("Page.resetNavigationHistory").catch(() => {});
      }
      this.sources.loaded.tell();
    });
    session.on("Fetch.requestPaused", (told) => this.judge(told));
    const patterns = [{ urlPattern: "*", resourceType: "Document", requestStage: "Request" }];
    const [tree] = await Promise.all([
      session.send("Page.getFrameTree"),
      session.send("Fetch.enable", { patterns }),
    ]);
    this.id = tree.frameTree.frame.id;
  }

  /** Resolves when the page has loaded; fails when it could not. */
  async open(address: string): Promise<void> {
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

  async reload(): Promise<void> {
    const finished = this.nextLoad();
    finished.catch(() => {});
    this.navigationWantedAt = Date.now();
    await this.session.send("Page.reload");
    await finished;
  }

  /** What it was loading never comes. */
  lose(reason: string): void {
    this.loading = false;
    this.sources.lost.tell(reason);
  }

  private nextLoad(): Promise<void> {
    return new Promise((loaded, failed) => {
      const fail = (reason: string) => settle(() => failed(new Error(reason)));
      const stops = [
        this.onLoaded(() => settle(loaded)),
        this.onLoadFailed(fail),
        this.sources.lost.on(fail),
      ];
      const settle = (end: () => void) => {
        for (const stop of stops) stop();
        end();
      };
    });
  }

  /** It really starts the document that it announced. */
  private begin() {
    if (this.starting === null) return;
    this.starting = null;
    this.loading = true;
    this.committed = false;
    this.sources.newDocument.tell();
  }

  private async judge({ requestId, frameId, redirectedRequestId, request }: DocumentRequest) {
    const isMain = frameId === this.id;
    const address = toFileAddress(request.url + (request.urlFragment ?? ""));
    const redirect = redirectedRequestId !== undefined;
    const asked = !redirect && this.opening === request.url;
    if (isMain && !asked && !this.mayGo({ address, redirect })) {
      this.starting = null;
      await this.session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" }).catch(() => {});
      this.sources.refused.tell({ address, redirect });
      return;
    }
    if (isMain) this.begin();
    await this.permit(address);
    await this.session.send("Fetch.continueRequest", { requestId }).catch(() => {});
  }
}
