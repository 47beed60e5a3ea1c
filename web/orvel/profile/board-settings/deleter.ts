/*
 * Takes a board through its deletion: show opens the question and asks how many saves would go,
 * submit reads the board again and deletes it if it is unchanged. An unclear failure sets check,
 * and the next submit then looks without deleting. Until that is settled, close merely hides the
 * question and keeps the state.
 */
import { type Accessor, batch } from "solid-js";
import { type BoardRecord, canEditBoard } from "../../boards/record";
import { createTask } from "../../changes/task";
import { type OrvelClient, statusOf } from "../../client";

export interface DeletionState {
  board: BoardRecord;
  /** How many saves go with it; null where that can't be told, undefined until it is. */
  lost?: number | null;
  open: boolean;
  pending: boolean;
  /** It may be gone: the next press only looks. */
  check: boolean;
  error: string;
}

/**
 * If one of these differs from what the person saw, say a count of 12 instead of 11, the deletion
 * stops and has to be confirmed again.
 */
const VERSION = ["name", "slug", "updatedAt", "visibility", "count"] as const;
/** After these the board is surely still there. */
const REFUSALS = [400, 401, 403, 404, 409, 429];
const ERRORS: Record<number, string> = {
  401: "Sign in through Velk to continue.",
  403: "This board is unavailable or you cannot delete it.",
  404: "This board is unavailable or you cannot delete it.",
  409: "Keep at least one board.",
  429: "Too many requests. Wait a moment, then retry.",
};

/** Deletes a board that is still as the person has seen it. */
export function createBoardDeleter(
  client: Pick<OrvelClient, "boardSettings" | "deleteBoard" | "savesOnlyOn">,
  viewerId: Accessor<string | undefined>,
  isBlocked: Accessor<boolean>,
  /** False for a board that had gone already. */
  onDeleted: (id: string, isDeleted: boolean) => void,
) {
  const { state, setState, patch, notice, setNotice, end, run } = createTask<DeletionState>(viewerId);
  // In one batch, so that nothing reacts to the ended task before onDeleted has run.
  const settle = (id: string, isDeleted: boolean) =>
    batch(() => {
      end(isDeleted ? "" : "This board is unavailable. Deletion could not be confirmed.");
      onDeleted(id, isDeleted);
    });

  return {
    state,
    notice,
    show(board: BoardRecord): void {
      if (isBlocked()) return;
      // An unfinished deletion comes back as it was, whichever board is passed.
      if (state()) return void patch({ open: true });
      if (!canEditBoard(board, viewerId())) return;
      setNotice("");
      setState({ board: { ...board }, open: true, pending: false, check: false, error: "" });
      // The answer may come after the question was closed or another board opened, and is then
      // dropped. A failed request counts as null, which still lets the person go on.
      const told = (lost: number | null) => void (state()?.board.id === board.id && patch({ lost }));
      client.savesOnlyOn(board.id).then(told, () => told(null));
    },
    close(): void {
      const now = state();
      if (now?.pending || now?.check) patch({ open: false });
      else setState(undefined);
    },
    async submit(): Promise<void> {
      const now = state();
      if (!now || now.pending || isBlocked() || !canEditBoard(now.board, viewerId())) return;
      const { board, check } = now;
      let isSent = false;
      patch({ pending: true, error: "" });
      await run(
        async (signal) => {
          // A refused or missing board becomes null and ends the task without claiming a deletion;
          // other errors go to the handler below.
          const found = await client.boardSettings(board.id, signal).catch((error) => {
            if ([403, 404].includes(statusOf(error))) return null;
            throw error;
          });
          signal.throwIfAborted();
          if (found === null || !canEditBoard(found, viewerId())) return settle(board.id, false);
          // After an unclear attempt, finding the board is enough to stop. check is cleared, so
          // the press after this one can delete.
          if (check || VERSION.some((name) => found[name] !== board[name])) {
            const error = "This board is still available. Review it before confirming deletion.";
            return void patch({ board: found, pending: false, check: false, error });
          }
          // Set before the request, since one that breaks off may still have been carried out. A
          // failure from here on asks for a check unless its status is among REFUSALS: 409
          // doesn't, 500 does.
          isSent = true;
          await client.deleteBoard(board.id, signal);
          signal.throwIfAborted();
          settle(board.id, true);
        },
        (error) =>
          patch({
            pending: false,
            check: check || (isSent && !REFUSALS.includes(statusOf(error))),
            error:
              ERRORS[statusOf(error)] ?? "Could not confirm deletion. Check the board before trying again.",
          }),
      );
    },
    // Holds during a request and also after it, for as long as the outcome is unclear.
    locked: () => !!state()?.pending || !!state()?.check,
  };
}
export type BoardDeleter = ReturnType<typeof createBoardDeleter>;
