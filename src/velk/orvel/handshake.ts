import { randomUUID } from "node:crypto";
import {
  type DesktopOrvelIdentity,
  type DesktopOrvelViewer,
  ORVEL_DESKTOP_SESSION_WAIT_MS,
  ORVEL_GUEST_WIRE,
  validOrvelRequestId,
} from "@contracts/orvel-desktop";

const HANDSHAKE_MS = 22_000;
/** The page asks anew before the answer to so old a request could reach it. */
const LATE_SESSION_MS = ORVEL_DESKTOP_SESSION_WAIT_MS - 4000;

/** How signing the page in has ended. "late": the page has given up meanwhile. */
export type HandshakeResult = "signed-in" | "late" | "unauthorized" | "barred" | "failed";

export interface HandshakeHost {
  viewer(): DesktopOrvelViewer;
  identity(): DesktopOrvelIdentity;
  /** The page is there, and nothing stands before it. */
  isReachable(): boolean;
  tellPage(wire: string, data: object): void;
  onResult(result: HandshakeResult): void;
}

/** Signs the page in as the tab's person, anew with each newer token, and answers it when it asks who that is. */
export class Handshake {
  /** For which the page is signed in. */
  private connectedToken: string | null = null;
  private pending: { id: string; token: string; patience: NodeJS.Timeout } | null = null;
  private refused = false;
  private sessionRequest: { request: string; at: number } | null = null;

  constructor(private readonly host: HandshakeHost) {}

  connect(): void {
    const { host } = this;
    if (this.pending || !host.isReachable()) return;
    const identity = host.identity();
    if (this.connectedToken === identity.accessToken) {
      this.welcome();
      return;
    }
    const id = randomUUID();
    const patience = setTimeout(() => {
      this.pending = null;
      this.fail("failed");
    }, HANDSHAKE_MS);
    this.pending = { id, token: identity.accessToken, patience };
    host.tellPage(ORVEL_GUEST_WIRE.connect, { id, identity });
  }

  /** The page has been answered by its service. */
  end({ id, status }: Record<string, unknown>) {
    const { pending, host } = this;
    if (!pending || id !== pending.id || !Number.isInteger(status)) return;
    this.dropPending();
    if (host.identity().accessToken !== pending.token) return this.connect();
    if (status === 401) {
      // The tab renews its sign-in, and the page waits for that.
      this.refused = true;
      return host.onResult("unauthorized");
    }
    if (status !== 204) return this.fail(status === 403 ? "barred" : "failed");
    this.connectedToken = pending.token;
    const waitedMs = Date.now() - (this.sessionRequest?.at ?? Date.now());
    const isLate = this.refused && waitedMs > LATE_SESSION_MS;
    this.refused = false;
    if (!isLate) return this.welcome();
    this.sessionRequest = null;
    host.onResult("late");
  }

  /** The page asks who is there; false when it has asked already. */
  takeRequest({ request, refresh }: Record<string, unknown>): boolean {
    if (this.sessionRequest || !validOrvelRequestId(request) || typeof refresh !== "boolean") return false;
    this.sessionRequest = { request, at: Date.now() };
    if (refresh) this.connectedToken = null;
    return true;
  }

  /** The page starts anew, still signed in. */
  restart(): void {
    this.sessionRequest = null;
    // Nobody is left to answer it.
    this.dropPending();
  }

  /** The page is signed in no longer. */
  forget(): void {
    this.connectedToken = null;
    this.dropPending();
  }

  private welcome() {
    this.answerRequest(true);
    this.host.onResult("signed-in");
  }

  private fail(result: HandshakeResult) {
    this.answerRequest(false);
    this.host.onResult(result);
  }

  private answerRequest(ok: boolean) {
    const { sessionRequest, host } = this;
    this.sessionRequest = null;
    if (!sessionRequest) return;
    const { request } = sessionRequest;
    host.tellPage(ORVEL_GUEST_WIRE.session, { request, ok, ...(ok && { viewer: host.viewer() }) });
  }

  private dropPending() {
    clearTimeout(this.pending?.patience);
    this.pending = null;
  }
}
