import { randomUUID } from "node:crypto";
import { MAIN_CHANNELS, type MainEvents } from "@contracts/channels";
import {
  type DesktopOrvelIdentity,
  type DesktopOrvelViewer,
  ORVEL_GUEST_WIRE,
  type OrvelDesktopState,
} from "@contracts/orvel-desktop";
import {
  ORVEL_ORGANISE_WIRE,
  type OrvelOrganiseOut,
  validOrvelOrganiseIn,
  validOrvelOrganiseOut,
} from "@contracts/orvel-organise";
import {
  desktopOriginalPath,
  desktopSolidPath,
  isOrvelSolidDesktopDocument,
  isOrvelWebDocument,
  pathOf,
} from "@contracts/orvel-paths";
import { desktopTabRoute } from "@contracts/tabs";
import { isVelkTheme, type VelkTheme } from "@contracts/theme";
import type { Guest } from "../../ground";
import { fieldsOf } from "../../request-data";
import type { OrvelEvent } from "./events";
import { Handshake, type HandshakeResult } from "./handshake";
import { LibraryTransfers } from "./library";

/** What is used of the page in the tab's frame. */
export type OrvelGuest = Pick<
  Guest,
  | "origin"
  | "address"
  | "gone"
  | "open"
  | "tell"
  | "leave"
  | "dismiss"
  | "setCookie"
  | "mayGo"
  | "mayRedirect"
  | "onMessage"
  | "onNewDocument"
  | "onReachable"
  | "onMovedWithin"
  | "onLoadFailed"
  | "onWantsPane"
  | "onProcessGone"
  | "onGone"
>;

/** The gateway that may stand in front of Orvel. */
export interface OrvelGate {
  isDocument(address: string): boolean;
  /** Has the person sign in there in their browser; `expires` in seconds since 1970. */
  authorize(signal: AbortSignal): Promise<{ token: string; expires: number }>;
}

export interface OrvelViewOptions {
  guest: OrvelGuest;
  identity: DesktopOrvelIdentity;
  viewer: DesktopOrvelViewer;
  theme: VelkTheme;
  /** Where it begins. */
  returnTo: string;
  gate: OrvelGate | null;
  /** To the tab. */
  emit<Channel extends OrvelEvent>(channel: Channel, data: MainEvents[Channel]): void;
  openExternal(address: string): void;
  onEnd(): void;
}

/** The tab around it gives up after 15 s, and must have its answer by then. */
const LEAVE_MS = 10_000;

const NOT_LOADED = "Orvel could not load. Try again.";
const UNRESPONSIVE = "Orvel stopped responding. Reopen it to continue.";

const RELOADED =
  "Orvel was loaded anew before it answered. Read the library with refresh to see whether anything has changed.";

/** Orvel in one tab, from its opening to its end: whom it belongs to, what it may load, and what it is told. */
export class OrvelView {
  readonly id = randomUUID();
  readonly library: LibraryTransfers;
  /** The sign-in at the gateway that is going on. */
  signIn: Promise<void> | null = null;

  private readonly guest: OrvelGuest;
  private identity: DesktopOrvelIdentity;
  private viewer: DesktopOrvelViewer;
  private theme: VelkTheme;
  private returnTo: string;
  private isOver = false;
  /** The page has been signed in before. */
  private hasOpened = false;
  private isUnresponsive = false;
  /** The page has something to show. */
  private isThere = false;
  private readonly handshake: Handshake;
  /** The gateway wants to know the person first. */
  private accessRequired = false;
  private signInAbort = new AbortController();
  /** What the chat beside the page has asked it, without an answer so far. */
  private readonly organiseRequests = new Set<string>();

  constructor(private readonly options: OrvelViewOptions) {
    const { guest, identity, viewer, theme, returnTo } = options;
    this.guest = guest;
    this.identity = identity;
    this.viewer = viewer;
    this.theme = theme;
    this.returnTo = returnTo;
    this.library = new LibraryTransfers(
      (wire, data, bytes) => this.showsOrvel() && guest.tell(wire, data, bytes),
      (channel, data) => this.emit(channel, data),
    );
    this.handshake = new Handshake({
      viewer: () => this.viewer,
      identity: () => this.identity,
      isReachable: () => !this.isOver && !this.accessRequired && this.showsOrvel(),
      tellPage: (wire, data) => guest.tell(wire, data),
      onResult: (result) => this.endHandshake(result),
    });
    guest.mayGo = (address) => this.mayGo(address);
    if (options.gate) {
      guest.mayRedirect = ({ address, location }) => {
        const isLogin = URL.canParse(location, address) && this.isLogin(new URL(location, address).href);
        if (isLogin) this.requireAccess();
        return !isLogin;
      };
    }
    guest.onMessage(({ wire, data }) => {
      if (this.showsOrvel()) this.hear(wire, data);
    });
    guest.onNewDocument(() => {
      this.library.cancelLibrary("cancelled");
      this.handshake.restart();
      this.isThere = false;
      for (const kind of ["dock", "dock-actions"] as const) {
        this.emit(MAIN_CHANNELS.ORVEL_ORGANISE, { message: { kind, rect: null } });
      }
      for (const id of this.organiseRequests) {
        const message: OrvelOrganiseOut = { kind: "result", id, ok: false, error: RELOADED };
        this.emit(MAIN_CHANNELS.ORVEL_ORGANISE, { message });
      }
      this.organiseRequests.clear();
    });
    // The sign-in goes on while the page's programs are loaded.
    guest.onReachable(() => this.handshake.connect());
    guest.onMovedWithin((address) => {
      if (isOrvelWebDocument(address, guest.origin))
        this.returnTo = desktopSolidPath(pathOf(new URL(address)));
      else this.leadOut(address);
    });
    guest.onWantsPane((address) => {
      if (this.mayGo(address)) guest.open(address).catch(() => {});
    });
    guest.onProcessGone(() => this.tellState("error", UNRESPONSIVE));
    guest.onLoadFailed(() =>
      this.tellState("error", "Orvel could not load. Check your connection and try again."),
    );
    guest.onGone(() => {
      this.tellState("closed");
      this.dispose();
    });
  }

  /** Where the frame begins. */
  get startURL(): string {
    return this.guest.origin + this.returnTo;
  }

  /** Where in Orvel the person is. */
  get place(): string {
    return this.returnTo;
  }

  get origin(): string {
    return this.guest.origin;
  }

  get userId(): string {
    return this.identity.userId;
  }

  setTheme(theme: unknown): void {
    if (!isVelkTheme(theme)) return;
    this.theme = theme;
    this.sendTheme();
  }

  /** The person may have changed their name or photo. */
  setViewer(viewer: DesktopOrvelViewer): void {
    if (JSON.stringify(viewer) === JSON.stringify(this.viewer)) return;
    this.viewer = viewer;
    if (this.showsOrvel()) this.guest.tell(ORVEL_GUEST_WIRE.viewer, viewer);
  }

  /** The tab has another token for the same person. */
  sync(identity: DesktopOrvelIdentity): void {
    this.identity = identity;
    this.handshake.connect();
  }

  /** Asks the page whether it may go. */
  async close(): Promise<boolean> {
    if (this.guest.gone || this.isUnresponsive) return true;
    const mayGo = await this.guest.leave(LEAVE_MS);
    if (mayGo === null) {
      // The next time nobody waits for it.
      this.isUnresponsive = true;
      this.tellState("error", UNRESPONSIVE);
    }
    return mayGo === true;
  }

  organise(message: unknown): boolean {
    if (!validOrvelOrganiseIn(message) || !this.isThere || !this.showsOrvel()) return false;
    const isTold = this.guest.tell(ORVEL_ORGANISE_WIRE.in, message);
    if (isTold) this.organiseRequests.add(message.id);
    return isTold;
  }

  authorize(): Promise<void> {
    const { gate } = this.options;
    if (!gate || !this.accessRequired || this.guest.gone) {
      throw new Error("This private-preview sign-in is no longer available.");
    }
    this.signIn ??= this.signInAt(gate).finally(() => {
      this.signIn = null;
    });
    return this.signIn;
  }

  /** Ends once the page has gone. */
  async dispose(): Promise<void> {
    if (this.isOver) {
      if (!this.guest.gone) await new Promise<void>((gone) => this.guest.onGone(gone));
      return;
    }
    this.library.cancelLibrary("cancelled");
    this.isOver = true;
    this.handshake.forget();
    this.signInAbort.abort();
    this.identity = { userId: this.identity.userId, accessToken: "" };
    await this.guest.dismiss();
    this.options.onEnd();
  }

  // ---- What the page says

  private hear(wire: string, data: unknown) {
    const told = fieldsOf(data);
    switch (wire) {
      case ORVEL_GUEST_WIRE.ready:
        this.isThere = true;
        this.sendTheme();
        return this.handshake.connect();
      case ORVEL_GUEST_WIRE.themeRequest:
        if (isVelkTheme(data)) this.emit(MAIN_CHANNELS.ORVEL_DESKTOP_THEME_CHANGED, { theme: data });
        return;
      case ORVEL_GUEST_WIRE.result:
        return this.handshake.end(told);
      case ORVEL_GUEST_WIRE.sessionRequest:
        if (!this.handshake.takeRequest(told)) return;
        this.isThere = true;
        return this.handshake.connect();
      case ORVEL_ORGANISE_WIRE.out:
        if (!validOrvelOrganiseOut(data)) return;
        if (data.kind === "result") this.organiseRequests.delete(data.id);
        return this.emit(MAIN_CHANNELS.ORVEL_ORGANISE, { message: data });
      default:
        this.library.hear(wire, told);
    }
  }

  private sendTheme() {
    this.guest.tell(ORVEL_GUEST_WIRE.theme, this.theme);
  }

  private endHandshake(result: HandshakeResult) {
    if (result === "signed-in" || result === "late") this.hasOpened = true;
    switch (result) {
      case "signed-in":
        if (this.isThere) this.tellState("ready");
        return;
      case "late":
        return this.load(NOT_LOADED);
      case "unauthorized":
        return this.tellState("unauthorized");
      case "barred":
        return this.tellState("error", "This Velk account does not have Orvel preview access.");
      case "failed":
        return this.tellState("error", "Orvel could not finish opening. Try again.");
    }
  }

  // ---- The gateway in front

  private isLogin(address: string): boolean {
    return (
      !!this.options.gate?.isDocument(address) &&
      /^\/cdn-cgi\/access\/login(\/|$)/.test(new URL(address).pathname)
    );
  }

  private requireAccess() {
    this.accessRequired = true;
    this.handshake.forget();
    this.tellState(this.signIn ? "authorizing" : "access");
  }

  private async signInAt(gate: OrvelGate) {
    const { signal } = this.signInAbort;
    this.tellState("authorizing");
    try {
      const { token, expires } = await gate.authorize(signal);
      if (signal.aborted) return;
      await this.guest.setCookie({ name: "CF_Authorization", value: token, expires });
      if (signal.aborted) return;
      this.accessRequired = false;
      this.tellState("opening");
      if (this.hasOpened && this.showsOrvel()) this.handshake.connect();
      else await this.guest.open(this.startURL);
    } catch {
      this.tellState("error", "Private-preview sign-in did not finish. Reopen Orvel to try again.");
    }
  }

  // ---- Where the page may go

  private mayGo(address: string): boolean {
    if (isOrvelWebDocument(address, this.guest.origin)) return true;
    if (this.options.gate?.isDocument(address)) {
      this.requireAccess();
      return true;
    }
    this.leadOut(address);
    return false;
  }

  /** The tab or the person's browser goes where the page may not. */
  private leadOut(address: string) {
    const url = new URL(address);
    if (url.origin !== this.guest.origin) {
      if (url.protocol === "https:" && !url.username && !url.password) this.options.openExternal(url.href);
      return;
    }
    if (url.pathname === "/orvel-entry") {
      this.handshake.forget();
      this.hasOpened = false;
      this.returnTo = desktopSolidPath(url.searchParams.get("return") ?? desktopOriginalPath(this.returnTo));
      this.load("Could not reconnect Orvel.");
      return;
    }
    const route = desktopTabRoute(url.pathname + url.search);
    if (route) this.emit(MAIN_CHANNELS.ORVEL_DESKTOP_NAVIGATE, { route });
  }

  private load(failure: string) {
    this.guest.open(this.startURL).catch(() => this.tellState("error", failure));
  }

  private showsOrvel(): boolean {
    return !this.guest.gone && isOrvelSolidDesktopDocument(this.guest.address, this.guest.origin);
  }

  // ---- What the tab learns

  private tellState(phase: OrvelDesktopState["phase"], message?: string) {
    this.emit(MAIN_CHANNELS.ORVEL_DESKTOP_STATE, { phase, ...(message && { message }) });
  }

  private emit<Channel extends OrvelEvent>(channel: Channel, data: Omit<MainEvents[Channel], "id">) {
    if (!this.isOver) this.options.emit(channel, { id: this.id, ...data } as MainEvents[Channel]);
  }
}
