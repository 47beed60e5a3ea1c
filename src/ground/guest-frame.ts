import type { Session } from "./devtools";
import { Guest, type GuestHost, type GuestLook } from "./guest";
import { guestOrigin } from "./page-server";

/** The frame in which a page shows guests, one at a time. */
export class GuestFrame {
  /** From the moment that it is awaited. */
  present: Guest | null = null;
  private session!: Session;

  constructor(
    private readonly host: GuestHost,
    private readonly isMain: (frame: string | undefined) => boolean,
  ) {}

  prepare(session: Session): void {
    this.session = session;
    session.on("Target.attachedToTarget", ({ sessionId, waitingForDebugger, targetInfo }) => {
      // What doesn't wait was there before.
      const isNew = waitingForDebugger && this.isMain(targetInfo.parentFrameId);
      void this.meet(session.other(sessionId), targetInfo.targetId, isNew);
    });
    session.on("Target.detachedFromTarget", ({ sessionId }) => this.present?.detached(sessionId));
  }

  /** The next frame that gets a process of its own is the guest's. `around` is the origin of the page. */
  async awaitGuest(look: GuestLook, around: string): Promise<Guest> {
    this.present?.end();
    const guest = new Guest(look, this.host);
    this.present = guest;
    const close = this.host.store.openGuest(look.name, look.pages, around);
    guest.onGone(() => {
      close();
      if (this.present !== guest) return;
      this.present = null;
      void this.watchFrames(false);
    });
    await Promise.all([this.watchFrames(true), this.dropSharedCookies()]);
    return guest;
  }

  /** Removes everything that the browser keeps of a guest. */
  async forget(name: string): Promise<void> {
    const origin = guestOrigin(name);
    await this.session.send("Storage.clearDataForOrigin", { origin, storageTypes: "all" });
    // The engine can't empty this for one origin.
    await this.session.send("Network.clearBrowserCache");
  }

  /** A frame has got a process of its own. */
  private async meet(session: Session, frame: string, isNew: boolean) {
    if (isNew && this.present?.isAwaited) await this.present.prepare(session, frame).catch(() => {});
    await session.send("Runtime.runIfWaitingForDebugger").catch(() => {});
  }

  /** A guest can leave a cookie for all hosts of the application, so for the next guest and for the tabs. */
  private async dropSharedCookies() {
    const { cookies } = await this.host.store.send("Storage.getCookies", {});
    for (const { name, domain, path } of cookies) {
      const isShared = domain.startsWith(".") && domain.endsWith(".velk.localhost");
      if (isShared) await this.session.send("Network.deleteCookies", { name, domain, path });
    }
  }

  private async watchFrames(autoAttach: boolean) {
    const filter = [{ type: "iframe" }];
    const how = { autoAttach, waitForDebuggerOnStart: autoAttach, flatten: true, filter };
    await this.session.send("Target.setAutoAttach", how).catch(() => {});
  }
}
