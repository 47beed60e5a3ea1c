import { randomUUID } from "node:crypto";
import type { LeaveResult } from "@contracts/tabs";

interface PendingLeave {
  owner: number;
  settle(result: LeaveResult): void;
}

const MAX_REASON_LENGTH = 300;

/** Open questions to tabs whether they may go. */
export class PendingLeaves {
  private readonly pending = new Map<string, PendingLeave>();

  /** `send` puts the question to the tab's page. */
  ask(owner: number, limitMs: number, send: (requestId: string) => void): Promise<LeaveResult> {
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
      this.pending.set(requestId, { owner, settle });
      send(requestId);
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
