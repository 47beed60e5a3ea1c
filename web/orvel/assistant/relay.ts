import { MAIN_CHANNELS } from "@contracts/channels";
import type { DockRect, OrvelOrganiseIn, OrvelOrganiseOut } from "@contracts/orvel-organise";
import { mainBridgeClient } from "@ground/desktop";
import { type Accessor, createComputed, createMemo, createSignal, on, onCleanup, untrack } from "solid-js";

type Operation = OrvelOrganiseIn["op"];

/** Has the page that shows Orvel do something with the member's boards, and answers what comes of it. */
export type AskOrvel = (op: Operation, input?: unknown) => Promise<unknown>;

/** The tab's end of what it says to the Orvel page that it shows, and hears from there. */
export interface OrganiseRelay {
  ask: AskOrvel;
  /** Grows each time the member asks for the chat. */
  openRequest: Accessor<number>;
  /** Where the page keeps a place for the chat, in its own pixels; null without one. */
  dock: Accessor<DockRect | null>;
  /** Where the buttons of that chat go. */
  dockActions: Accessor<DockRect | null>;
  /** Calls the listener whenever the member's boards or saves may have changed, for the life of the calling owner. */
  onChanged(listener: () => void): void;
  changed(): void;
}

/**
 * An assistant's call may last three minutes. It may have to read the boards before it changes them, and is to hear
 * that the change goes on, not that nobody answered: then it would make it twice.
 */
const WAIT_MS: Record<Operation, number> = {
  library: 20_000,
  search: 20_000,
  pictures: 20_000,
  propose: 155_000,
};

const NOT_OPEN = "Orvel is not open. Ask the member to open their profile in Orvel.";
const NOT_TAKEN =
  "Orvel could not take the request. Ask the member to open their own profile in Orvel, then try again.";
const NO_ANSWER = "Orvel did not answer in time. Try again.";
const STILL_RUNNING =
  "The change is still running in Orvel (a big one can take a few minutes). Do not apply it again: read the library with refresh in a minute to see what landed.";

interface Waiting {
  resolve(data: unknown): void;
  reject(error: Error): void;
  timer: ReturnType<typeof setTimeout>;
}

/** For the life of the calling owner. `viewId` names the Orvel page that the tab shows. */
export function createOrganiseRelay(viewId: Accessor<string | null | undefined>): OrganiseRelay {
  const [openRequest, setOpenRequest] = createSignal(0);
  const [dock, setDock] = createSignal<DockRect | null>(null);
  const [dockActions, setDockActions] = createSignal<DockRect | null>(null);
  const listeners = new Set<() => void>();
  const waiting = new Map<string, Waiting>();
  let asked = 0;

  /** Takes a request off the list; undefined when nobody waits for it any more. */
  function take(id: string): Waiting | undefined {
    const request = waiting.get(id);
    clearTimeout(request?.timer);
    waiting.delete(id);
    return request;
  }
  function failAll(reason: string): void {
    for (const id of [...waiting.keys()]) take(id)?.reject(new Error(reason));
  }
  function changed(): void {
    for (const listener of listeners) listener();
  }

  function hear(message: OrvelOrganiseOut): void {
    if (message.kind === "open") setOpenRequest((count) => count + 1);
    if (message.kind === "changed") changed();
    if (message.kind === "dock") setDock(message.rect);
    if (message.kind === "dock-actions") setDockActions(message.rect);
    if (message.kind !== "result") return;
    const request = take(message.id);
    if (message.ok) request?.resolve(message.data);
    else request?.reject(new Error(message.error));
  }

  onCleanup(
    mainBridgeClient.handle(
      MAIN_CHANNELS.ORVEL_ORGANISE,
      ({ id, message }) => id === untrack(viewId) && hear(message),
    ),
  );
  createComputed(
    on(
      createMemo(viewId),
      () => {
        setDock(null);
        setDockActions(null);
        failAll("Orvel reopened. Read the library again.");
      },
      { defer: true },
    ),
  );
  onCleanup(() => failAll("Orvel closed."));

  return {
    openRequest,
    dock,
    dockActions,
    changed,
    onChanged(listener) {
      listeners.add(listener);
      onCleanup(() => listeners.delete(listener));
    },
    async ask(op, input) {
      const view = untrack(viewId);
      if (!view) throw new Error(NOT_OPEN);
      const id = `org-${Date.now().toString(36)}-${(++asked).toString(36)}`;
      const message: OrvelOrganiseIn = { kind: "request", id, op, ...(input !== undefined && { input }) };
      const answer = new Promise<unknown>((resolve, reject) => {
        const giveUp = () => take(id)?.reject(new Error(op === "propose" ? STILL_RUNNING : NO_ANSWER));
        waiting.set(id, { resolve, reject, timer: setTimeout(giveUp, WAIT_MS[op]) });
      });
      mainBridgeClient
        .call(MAIN_CHANNELS.ORVEL_ORGANISE_SEND, { id: view, message })
        .catch(() => false)
        .then((isTaken) => isTaken === true || take(id)?.reject(new Error(NOT_TAKEN)));
      return answer;
    },
  };
}
