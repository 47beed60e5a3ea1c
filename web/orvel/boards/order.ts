/*
 * Moves a person's boards and settles the result against what the service holds. move works out
 * the full new order, stores it as a frozen attempt and passes it to run, which guards against
 * parallel work and marks it pending. reorder then has confirmChange read, compare and write, and
 * either finishes with the boards found or throws, which keeps the attempt for retry. While an
 * attempt exists, move refuses another; reload gives it up for the service's order.
 */
import { ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import { type Accessor, batch } from "solid-js";
import { confirmChange, type Standing } from "../changes/confirm";
import { createTask } from "../changes/task";
import { type OrvelClient, statusOf } from "../client";
import { type BoardRecord, isInbox, ownedBoards } from "./record";

export interface OrderAttempt {
  /**
   * Without the inbox, unlike the other two lists, which hold all owned boards.
   */
  readonly movableBoardIds: readonly string[];
  /** The order that is replaced; the inbox included. */
  readonly previousBoardIds: readonly string[];
  readonly boardIds: readonly string[];
}
interface OrderState {
  attempt: OrderAttempt;
  pending: boolean;
  error: string;
}

const CHANGED = "Your boards changed elsewhere. The latest order is shown.";
const MESSAGES: Record<number, string> = {
  400: "This board order is no longer valid. Refresh boards before reordering.",
  401: "Sign in through Velk to reorder boards.",
  403: "You no longer have permission to reorder these boards.",
  429: "Too many requests. Wait a moment, then retry.",
};
const messageOf = (error: unknown) =>
  MESSAGES[statusOf(error)] ?? "Could not confirm board order. Check and retry, or load the latest order.";

const idsOf = (boards: readonly BoardRecord[]) => boards.map(({ id }) => id);
/**
 * Compares position by position; where order doesn't matter, both sides go through sorted first.
 */
const isSame = (a: readonly string[], b: readonly string[]) =>
  a.length === b.length && a.every((id, at) => id === b[at]);
const sorted = (ids: readonly string[]) => [...ids].sort();

/** The boards that a person can put in another place: their own, but for the inbox. */
export const movableBoards = (boards: readonly BoardRecord[], viewerId: string | undefined): BoardRecord[] =>
  ownedBoards(boards, viewerId).filter((board) => !isInbox(board));

/** The same list where there is nothing to move, or no such place. */
export function moveWithin(ids: readonly string[], id: string, to: number): readonly string[] {
  // The target is the index in the finished list. With [a, b, c], moving a to 2 takes it out,
  // leaving [b, c], and puts it back after c: [b, c, a].
  const from = ids.indexOf(id);
  if (from < 0 || !Number.isInteger(to) || to < 0 || to >= ids.length) return ids;
  const rest = ids.filter((other) => other !== id);
  return [...rest.slice(0, to), id, ...rest.slice(to)];
}

/** Puts the boards that an order names into its order, each in the place of another of them. */
function applyOrder(boards: readonly BoardRecord[], order: readonly string[]): BoardRecord[] {
  // Boards outside the order keep their places. For boards [x, a, y, b] and the order [b, a], the
  // places of a and b are filled in turn, giving [x, b, y, a]. Ids without a board are left out.
  const byId = new Map(boards.map((board) => [board.id, board]));
  const named = order.flatMap((id) => byId.get(id) ?? []);
  const places = new Set(order);
  return boards.map((board) => (places.has(board.id) ? named.shift()! : board));
}

/** Puts a person's boards in another order, and shows what the service has made of it. */
export function createBoardOrderController(
  client: Pick<OrvelClient, "boards" | "orderBoards">,
  viewerId: Accessor<string | undefined>,
  isBlocked: Accessor<boolean>,
  install: (boards: BoardRecord[]) => void,
) {
  const { state, setState, notice, setNotice, end, ...task } = createTask<OrderState>(viewerId);
  // Installs the boards and ends the attempt in one batch, so that nothing renders the new list
  // with the old attempt.
  const finish = (boards: BoardRecord[], text = "") =>
    batch(() => {
      install(boards);
      end(text);
    });

  async function reorder({ boardIds, previousBoardIds, movableBoardIds }: OrderAttempt, signal: AbortSignal) {
    // Tells where the service stands. A movable board added or gone means "changed", whatever the
    // order. The wanted order means "done", even if an earlier try wrote it; the previous order
    // means "open"; a third order was made elsewhere and is "changed", so it isn't overwritten.
    const compare = (boards: BoardRecord[]): Standing => {
      const movable = idsOf(movableBoards(boards, viewerId()));
      const owned = idsOf(ownedBoards(boards, viewerId()));
      if (!isSame(sorted(movable), sorted(movableBoardIds))) return "changed";
      if (isSame(owned, boardIds)) return "done";
      return isSame(owned, previousBoardIds) ? "open" : "changed";
    };
    const { found, standing, refusal } = await confirmChange(signal, {
      read: (): Promise<BoardRecord[]> => client.boards(signal),
      compare,
      write: () =>
        client.orderBoards({ boardIds: [...boardIds], previousBoardIds: [...previousBoardIds] }, signal),
    });
    if (standing !== "open") return finish(found, standing === "changed" ? CHANGED : "");
    install(found);
    // With these statuses the same request has no use being repeated, so the attempt ends with a
    // message. Other failures are thrown, and run keeps the attempt.
    if ([400, 401, 403].includes(statusOf(refusal))) return finish(found, messageOf(refusal));
    throw refusal ?? new Error("Order not persisted");
  }

  async function run(work: (attempt: OrderAttempt, signal: AbortSignal) => Promise<void>): Promise<void> {
    const now = state();
    if (!now || now.pending || isBlocked() || !viewerId()) return;
    const { attempt } = now;
    batch(() => {
      setNotice("");
      setState({ attempt, pending: true, error: "" });
    });
    await task.run(
      (signal) => work(attempt, signal),
      (error) => {
        const text = messageOf(error);
        // Reached when an error is thrown, as by a refused read: the boards are then emptied,
        // since the person may no longer see them.
        if ([401, 403].includes(statusOf(error))) finish([], text);
        else setState({ attempt, pending: false, error: text });
      },
    );
  }

  return {
    state,
    notice,
    // Stays true after a failure too, until a retry or reload ends the attempt.
    locked: () => state() !== undefined,
    /** Moves a board to another place among those that can be moved. */
    async move(boards: readonly BoardRecord[], id: string, to: number): Promise<void> {
      if (!viewerId() || state() || isBlocked()) return;
      const owned = idsOf(ownedBoards(boards, viewerId()));
      const movable = idsOf(movableBoards(boards, viewerId()));
      if (owned.length > ORVEL_BOARD_LIMITS.ordered || movable.length < 2) return;
      // A copy, because building boardIds below empties it with shift; the comparison has to come
      // before that.
      const moved = [...moveWithin(movable, id, to)];
      if (isSame(moved, movable)) return;
      // The inbox keeps its place: owned [inbox, a, b, c] with moved [c, a, b] becomes [inbox, c,
      // a, b].
      const boardIds = owned.map((own) => (movable.includes(own) ? moved.shift()! : own));
      const attempt = Object.freeze({ movableBoardIds: movable, previousBoardIds: owned, boardIds });
      // Not pending yet, as run returns at once for a pending state and sets the flag itself.
      setState({ attempt, pending: false, error: "" });
      await run(reorder);
    },
    retry: () => run(reorder),
    /** Gives the new order up for the one that the service has. */
    reload: () =>
      run(async (_, signal) => {
        const boards = await client.boards(signal);
        signal.throwIfAborted();
        finish(boards, "Latest board order loaded.");
      }),
    /** The wanted order, as long as it is on its way. */
    visible(boards: readonly BoardRecord[]): readonly BoardRecord[] {
      const now = state();
      // After a failure the given order shows again, though the attempt is still there to retry.
      return now?.pending ? applyOrder(boards, now.attempt.boardIds) : boards;
    },
  };
}
export type BoardOrderController = ReturnType<typeof createBoardOrderController>;
