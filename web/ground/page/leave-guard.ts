import type { LeaveResult } from "@contracts/tabs";
import { createSignal } from "solid-js";

export type LeaveReason = "close" | "quit" | "navigate";
export type LeaveHandler = (reason: LeaveReason) => LeaveResult | Promise<LeaveResult>;

const NOT_SAVED: LeaveResult = {
  ok: false,
  reason: "Your local changes could not be saved. Keep this tab open and try again.",
};
const NOT_READY: LeaveResult = { ok: false, reason: "This tab is not ready to close." };

let primaryHandler: LeaveHandler | null = null;
const leaveHandlers = new Set<LeaveHandler>();
const closeHandlers = new Set<LeaveHandler>();
const running = new Map<LeaveReason, Promise<LeaveResult>>();

const [tabLeaving, setTabLeaving] = createSignal(false);

/** The page is being asked whether it may go. Reactive. */
export { tabLeaving };

/** The handler that saves the open project; the one registered last counts. */
export function setPrimaryLeaveHandler(handler: LeaveHandler): () => void {
  primaryHandler = handler;
  return () => {
    if (primaryHandler === handler) primaryHandler = null;
  };
}

const adder = (handlers: Set<LeaveHandler>) => (handler: LeaveHandler) => {
  handlers.add(handler);
  return () => void handlers.delete(handler);
};
/** Asked whenever the page is left, also for another page in the same tab. */
export const addLeaveHandler = adder(leaveHandlers);
/** Asked only when the tab closes. */
export const addCloseHandler = adder(closeHandlers);

async function ask(reason: LeaveReason): Promise<LeaveResult> {
  const quitting = reason === "quit";
  const answerOf = async (handler: LeaveHandler, failure: LeaveResult) => {
    try {
      return await handler(reason);
    } catch (error) {
      console.error("[velk] a part of the page could not get ready to leave", error);
      return failure;
    }
  };
  if (primaryHandler) {
    const answer = await answerOf(primaryHandler, NOT_SAVED);
    if (!answer.ok && !quitting) return answer;
  }
  for (const handler of [...leaveHandlers, ...(reason === "navigate" ? [] : closeHandlers)]) {
    const answer = await answerOf(handler, NOT_READY);
    if (!answer.ok && !quitting) return answer;
  }
  return { ok: true };
}

/**
 * Gives every part of the page the chance to save, and answers whether the page may go. A quit asks all of them
 * and heeds no refusal.
 */
export function prepareTabLeave(reason: LeaveReason = "close"): Promise<LeaveResult> {
  const known = running.get(reason);
  if (known) return known;
  const run = ask(reason).finally(() => {
    running.delete(reason);
    setTabLeaving(running.size > 0);
  });
  running.set(reason, run);
  setTabLeaving(true);
  return run;
}
