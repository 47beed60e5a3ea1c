import { randomUUID } from "node:crypto";
import type { LeaveResult, PrepareLeaveRequest } from "@contracts/tabs";
import type { PageView } from "../../ground";

/** What is asked of a page that is to go. */
export type LeavingView = Pick<PageView, "id" | "gone" | "leave" | "onGone" | "onStays">;

const LEAVE_MS = 15_000;

interface PendingLeave {
  owner: number;
  settle(result: LeaveResult): void;
}

const MAX_REASON_LENGTH = 300;

const patienceUntil = (quitBy: number | undefined) =>
  quitBy === undefined ? LEAVE_MS : Math.max(0, quitBy - Date.now());

/** Asks tabs whether they may go, and has them go. With `quitBy`, a time, the application ends whatever they say. */
export class TabLeaves<View extends LeavingView> {
  private readonly pending = new Map<string, PendingLeave>();

  /** `send` puts the question to the tab's page. */
  constructor(private readonly send: (view: View, request: PrepareLeaveRequest) => void) {}

  prepare(view: View, quitBy?: number): Promise<LeaveResult> {
    const limitMs = patienceUntil(quitBy);
    return new Promise((resolve) => {
      const requestId = randomUUID();
      const settle = (result: LeaveResult) => {
        clearTimeout(patience);
        this.pending.delete(requestId);
        resolve(result);
      };
      const patience = setTimeout(
        () => settle({ ok: false, reason: "The tab did not finish saving. Please try again." }),
        limitMs,
      );
      this.pending.set(requestId, { owner: view.id, settle });
      this.send(view, { requestId, quitting: quitBy !== undefined });
    });
  }

  /** True when the page has gone. A quit closes it also when it refuses. */
  closeContents(view: View, quitBy?: number): Promise<boolean> {
    if (view.gone) return Promise.resolve(true);
    return new Promise((resolve) => {
      const settle = (gone: boolean) => {
        clearTimeout(patience);
        for (const stop of stops) stop();
        resolve(gone);
      };
      const patience = setTimeout(() => settle(false), patienceUntil(quitBy));
      const stops = [
        view.onGone(() => settle(true)),
        view.onStays(() => {
          if (quitBy === undefined) settle(false);
          else view.leave("force");
        }),
      ];
      view.leave("ask");
    });
  }

  /** Only the asked tab can answer, and once. */
  answer(owner: number, requestId: string, result: unknown): void {
    const leave = this.pending.get(requestId);
    if (leave?.owner !== owner) return;
    const { ok, reason } = (result ?? {}) as { ok?: unknown; reason?: unknown };
    if (ok === true) leave.settle({ ok: true });
    else {
      leave.settle({
        ok: false,
        reason:
          typeof reason === "string" ? reason.slice(0, MAX_REASON_LENGTH) : "This tab is not ready to close.",
      });
    }
  }

  settleAll(result: LeaveResult, owner?: number): void {
    for (const leave of [...this.pending.values()]) {
      if (owner === undefined || leave.owner === owner) leave.settle(result);
    }
  }
}
