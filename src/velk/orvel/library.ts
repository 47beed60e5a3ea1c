/*
 * Carries files from the tab to the page, one transfer at a time and one packet at a time. A
 * page's request opens the transfer and is passed to the tab, whose packets are then checked,
 * posted to the page and held until the page acknowledges them. However a transfer ends, it goes
 * through one private step that forgets it, releases a waiting packet and tells the page the
 * result.
 */
import { MAIN_CHANNELS } from "@contracts/channels";
import {
  createDesktopOrvelTransfer,
  type DesktopOrvelTransfer,
  isOrvelLibraryRequest,
  ORVEL_DESKTOP_CHUNK_ACK_MS,
  ORVEL_GUEST_WIRE,
  type OrvelLibraryStatus,
  validOrvelRequestId,
} from "@contracts/orvel-desktop";
import type { TellTab } from "./events";

interface Transfer {
  request: string;
  received: DesktopOrvelTransfer;
  /** The packet that the page has not acknowledged yet. */
  waiting: { sequence: number; settle(isTaken: boolean): void } | null;
}

type Fields = Record<string, unknown>;

/** Files that a page of Orvel asks for and the tab takes from the media library: one packet after the other. */
export class LibraryTransfers {
  private transfer: Transfer | null = null;

  constructor(
    private readonly tellPage: (wire: string, data: object, bytes?: Uint8Array) => boolean,
    private readonly tellTab: TellTab,
  ) {}

  /** What the page says. */
  hear(wire: string, told: Fields): void {
    const { transfer } = this;
    if (wire === ORVEL_GUEST_WIRE.libraryRequest) {
      // A request that comes while a transfer runs is dropped without an answer, so the running
      // one goes on undisturbed.
      if (transfer || !isOrvelLibraryRequest(told) || !validOrvelRequestId(told.request)) return;
      const { request, media } = told;
      this.transfer = { request, received: createDesktopOrvelTransfer(media), waiting: null };
      this.tellTab(MAIN_CHANNELS.ORVEL_DESKTOP_LIBRARY_REQUEST, { request, media });
    } else if (!transfer || told.request !== transfer.request) return;
    else if (wire === ORVEL_GUEST_WIRE.libraryCancel) this.cancelLibrary("cancelled");
    else if (wire === ORVEL_GUEST_WIRE.libraryAck) {
      if (transfer.waiting?.sequence !== told.sequence) return;
      if (told.ok === true) transfer.waiting!.settle(true);
      else if (told.ok === false) this.cancelLibrary("failed");
    }
  }

  /** The tab's next packet: true once the page has it. */
  async send(request: unknown, packet: unknown): Promise<boolean> {
    const { transfer } = this;
    if (!transfer || transfer.request !== request) return false;
    const { bytes, ...rest } = (packet ?? {}) as Fields;
    const piece = bytes instanceof Uint8Array ? bytes : undefined;
    // The copy's buffer holds the piece alone, even where the piece is a view of one byte into a
    // far larger buffer.
    const whole = piece ? { ...rest, bytes: new Uint8Array(piece).buffer } : rest;
    if (transfer.waiting || !transfer.received.accept(whole)) {
      this.cancelLibrary("failed");
      return false;
    }
    return new Promise((settled) => {
      const patience = setTimeout(() => this.cancelLibrary("failed"), ORVEL_DESKTOP_CHUNK_ACK_MS);
      // Set before the page is told: if telling fails, cancelling settles this promise through
      // `waiting`, and without it the caller would wait forever.
      transfer.waiting = {
        sequence: rest.sequence as number,
        settle(isTaken) {
          clearTimeout(patience);
          transfer.waiting = null;
          settled(isTaken);
        },
      };
      if (!this.tellPage(ORVEL_GUEST_WIRE.libraryPacket, { request, packet: rest }, piece))
        this.cancelLibrary("failed");
    });
  }

  /** The tab has sent everything, or gives up. */
  finish(request: unknown, wanted: unknown): void {
    const { transfer } = this;
    if (!transfer || transfer.request !== request) return;
    // A packet still unacknowledged makes "picked" end as "failed".
    const isWhole = transfer.received.complete() && !transfer.waiting;
    const status =
      wanted === "picked" && isWhole ? "picked" : wanted === "cancelled" ? "cancelled" : "failed";
    this.end(transfer, status);
  }

  /**
   * For ends that the tab didn't choose itself, so the tab is told as well as the page.
   */
  cancelLibrary(status: OrvelLibraryStatus): void {
    const { transfer } = this;
    if (!transfer) return;
    this.end(transfer, status);
    this.tellTab(MAIN_CHANNELS.ORVEL_DESKTOP_LIBRARY_CANCEL, { request: transfer.request });
  }

  private end(transfer: Transfer, status: OrvelLibraryStatus) {
    this.transfer = null;
    // Settling also stops the packet's timer, which could otherwise cancel a later transfer.
    transfer.waiting?.settle(false);
    this.tellPage(ORVEL_GUEST_WIRE.libraryResult, { request: transfer.request, status });
  }
}
