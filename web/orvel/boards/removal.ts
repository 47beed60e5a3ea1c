/*
 * Tracks whether the open picture is on the board it was opened from, and removes it on request.
 * An effect reads the membership anew when the target or the revision of the shared save mutation
 * changes; remove sends its change through that same mutation. One abort controller at a time
 * stands for the current target and step, so late answers are dropped. After an unclear outcome
 * the removal stays in waiting, and everything is busy until a read succeeds.
 */
import { type Accessor, createEffect, createSignal, on, onCleanup, untrack } from "solid-js";
import type { OrvelClient } from "../client";
import { readMembership, type SaveMutation } from "./save-mutation";

export interface BoardRemovalTarget {
  itemId: string;
  boardId: string;
}
interface BoardRemovalState {
  /** The picture is on the board. */
  member: boolean;
  pending: boolean;
  /** Nobody knows just now. */
  uncertain: boolean;
  error: string;
}
const FRESH: BoardRemovalState = { member: false, pending: false, uncertain: false, error: "" };

/** Takes the open picture off the board that it was opened from, and claims nothing that the service hasn't confirmed. */
export function createBoardRemoval(
  client: Pick<OrvelClient, "membership">,
  saves: SaveMutation,
  target: Accessor<BoardRemovalTarget | null>,
  isLocked: Accessor<boolean>,
  onRemoved: (target: BoardRemovalTarget) => void,
) {
  const [state, setState] = createSignal(FRESH);
  let current = new AbortController();
  // Equals the JSON of a null target, so a start without a target resets nothing.
  let seen = "null";
  /** Its removal may have gone through: the next look says whether it has. */
  let waiting: BoardRemovalTarget | null = null;
  /** Its own changes are no reason to read anew. */
  let isConfirming = false;
  onCleanup(() => current.abort());

  async function refresh(isForced = false): Promise<void> {
    const now = untrack(target);
    // A read during a save could catch the state before it. Skipping it loses nothing, as the save
    // moves the revision when it ends and the effect then asks again.
    const isBusy = isConfirming || (untrack(state).pending && !isForced) || untrack(saves.state).pending;
    if (!now || isBusy) return;
    current.abort();
    current = new AbortController();
    const { signal } = current;
    setState((before) => ({ ...before, pending: true, error: "" }));
    try {
      const boards = await readMembership(client, now.itemId, signal);
      if (signal.aborted) return;
      const member = boards.includes(now.boardId);
      const wasWaiting = waiting !== null;
      // A removal left open is settled by this read. Confirming moves the revision, which runs the
      // effect above the return value; the flag makes that run do nothing, and is lifted in a
      // microtask afterwards.
      if (wasWaiting) {
        isConfirming = true;
        saves.confirm(now.itemId, boards);
        waiting = null;
        queueMicrotask(() => (isConfirming = false));
      }
      setState({ ...FRESH, member });
      if (wasWaiting && !member) onRemoved(now);
    } catch {
      if (signal.aborted) return;
      const error = waiting
        ? "Could not confirm removal. Try again."
        : "Could not confirm this board. Try again.";
      setState((before) => ({ ...before, pending: false, uncertain: true, error }));
    }
  }
  createEffect(
    on([() => JSON.stringify(target()), saves.revision], ([text]) => {
      // A new target drops the old answer, error and waiting removal before its own read starts.
      if (text !== seen) {
        seen = text;
        current.abort();
        waiting = null;
        isConfirming = false;
        setState(FRESH);
      }
      void refresh(true);
    }),
  );

  // Uncertainty blocks a second removal, but refresh stays possible and is the way out.
  const isBusy = () => isLocked() || saves.state().pending || state().pending || state().uncertain;
  return {
    state,
    available: () => target() !== null && state().member,
    busy: isBusy,
    refresh: () => refresh(),
    async remove(): Promise<void> {
      const now = target();
      if (!now || isBusy() || !state().member) return;
      waiting = now;
      isConfirming = true;
      current.abort();
      current = new AbortController();
      const { signal } = current;
      setState((before) => ({ ...before, pending: true, error: "" }));
      const boards = await saves.toggle(now.itemId, now.boardId, false);
      queueMicrotask(() => (isConfirming = false));
      // The target changed meanwhile, so this outcome no longer belongs to the open picture.
      if (signal.aborted) return;
      // Waiting keeps its value here, so a later read that finds the picture gone still calls
      // onRemoved.
      if (!boards) {
        const error = "Could not confirm removal. Try again.";
        return void setState((before) => ({ ...before, pending: false, uncertain: true, error }));
      }
      waiting = null;
      const { errorKind, error: refusal } = saves.state();
      const isStillThere = boards.includes(now.boardId);
      // A refused removal can come with a list that lacks the board, because the person may no
      // longer see it. The "write" kind then keeps the picture as a member and shows the refusal.
      const member = isStillThere || errorKind === "write";
      const failed = isStillThere ? "Could not remove this media from the board. Try again." : refusal;
      setState({ ...FRESH, member, error: member ? failed : "" });
      if (!member) onRemoved(now);
    },
  };
}
export type BoardRemoval = ReturnType<typeof createBoardRemoval>;
