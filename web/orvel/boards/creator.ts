/*
 * Holds the state of the one board being made and takes it from typed name to confirmed board.
 * show opens a blank state or uncovers the one that is there, edit changes it, and submit freezes
 * it into an attempt before asking the service. The board is recorded as soon as it exists, so a
 * later failure to save the image is retried without creating anything. On success the state is
 * cleared and onCreated is told in one batch.
 */
import { normalizeOrvelBoardName, ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import { type Accessor, batch } from "solid-js";
import { createTask } from "../changes/task";
import { BoardCreateError, type MediaItem, type OrvelClient } from "../client";
import { type BoardRecord, NAME_TAKEN } from "./record";
import { readMembership } from "./save-mutation";

interface Attempt {
  /** The new board's id, so that asking again never makes a second one. */
  readonly operationId: string;
  /**
   * Normalised, so it can differ from what was typed; submit writes it back into the state.
   */
  readonly name: string;
  readonly visibility: "public" | "private";
}
export interface CreatorState {
  open: boolean;
  name: string;
  visibility: "public" | "private";
  /** Saved to the new board. */
  item?: MediaItem;
  pending: boolean;
  error: string;
  nameInvalid: boolean;
  attempt?: Attempt;
  /** There already; only the item's saving isn't confirmed. */
  board?: BoardRecord;
}

const NAME_MISSING = `Name the board first (up to ${ORVEL_BOARD_LIMITS.name} characters).`;
const SAVE_UNCONFIRMED = "Board created. Could not confirm the image was saved. Retry saving.";
const ERRORS: Record<number, string> = {
  401: "Sign in through Velk to create a board.",
  403: "You cannot create boards.",
  409: `You have ${ORVEL_BOARD_LIMITS.boards} boards, which is the most there can be. Delete one first.`,
  429: "Too many requests. Wait a moment, then retry.",
};
/**
 * A status without a text of its own, such as 500, gets the general message. That one leaves open
 * whether the board was made, since the request may have arrived even though its answer failed.
 */
export const createErrorMessage = (error: unknown): string =>
  (error instanceof BoardCreateError && ERRORS[error.status]) ||
  "Could not confirm that the board was created. Retry to check.";

/** Makes one board at a time, for the dialog that asks for its name. */
export function createBoardCreator(
  client: Pick<OrvelClient, "createBoard" | "membership" | "save">,
  viewerId: Accessor<string | undefined>,
  isSaving: Accessor<boolean>,
  onCreated: (board: BoardRecord, item: MediaItem | undefined, wasOpen: boolean) => void,
  newId: () => string = () => crypto.randomUUID(),
) {
  const { state, setState, patch, run } = createTask<CreatorState>(viewerId);
  const fail = (error: string, nameInvalid = false) => patch({ pending: false, error, nameInvalid });

  // Resolves only when the item's membership, read back from the service, includes the board. A
  // first try skips the opening read, as a board just made can't hold the item yet; a retry reads
  // first, because the earlier save may have got through.
  async function saveInto(board: BoardRecord, item: MediaItem, isRetry: boolean, signal: AbortSignal) {
    let boards = isRetry ? await readMembership(client, item.id, signal) : [];
    if (!boards.includes(board.id)) {
      signal.throwIfAborted();
      // The error is dropped on purpose, as the read below decides. A save that timed out but was
      // stored still counts as done. An abort is swallowed here too, hence the check that follows.
      await client.save(item.id, board.id, true).catch(() => {});
      signal.throwIfAborted();
      boards = await readMembership(client, item.id, signal);
    }
    if (!boards.includes(board.id)) throw new Error("Save unconfirmed");
  }

  return {
    state,
    show(item?: MediaItem): void {
      // An unfinished attempt wins over the new item: it is shown again as it was, and the item
      // passed in is ignored.
      if (state()) return void patch({ open: true });
      setState({
        open: true,
        name: "",
        visibility: "public",
        ...(item && { item }),
        pending: false,
        error: "",
        nameInvalid: false,
      });
    },
    /** What was tried already stays, to go on with it. */
    close: (): void => void (state()?.attempt ? patch({ open: false }) : setState(undefined)),
    edit(name: string, visibility: "public" | "private"): void {
      const now = state();
      // An attempt fixes name and visibility. Changing them under the same operationId would make
      // the retry a different request.
      if (!now || now.attempt || now.pending) return;
      patch({ name: name.slice(0, ORVEL_BOARD_LIMITS.name), visibility, error: "", nameInvalid: false });
    },
    async submit(): Promise<void> {
      const now = state();
      if (!now || now.pending) return;
      if (isSaving()) return void fail("Wait for the current save to finish, then try again.");
      if (!viewerId()) return void fail("Sign in through Velk to create a board.");
      const name = normalizeOrvelBoardName(now.name);
      if (!name || name.length > ORVEL_BOARD_LIMITS.name) return void fail(NAME_MISSING, true);
      // A retry takes the existing attempt with its operationId; a new id is drawn only when there
      // is none.
      const attempt =
        now.attempt ?? Object.freeze({ operationId: newId(), name, visibility: now.visibility });
      patch({ name: attempt.name, attempt, pending: true, error: "", nameInvalid: false });
      await run(
        async (signal) => {
          const isRetry = now.board !== undefined;
          const board = now.board ?? (await client.createBoard(attempt, signal));
          signal.throwIfAborted();
          // Must come before the image is saved: the error handler picks its message by this
          // board, and the next submit skips creation because of it.
          patch({ board });
          if (now.item) await saveInto(board, now.item, isRetry, signal);
          signal.throwIfAborted();
          // Read before the state is cleared, after which it would be false every time.
          const wasOpen = !!state()?.open;
          batch(() => {
            setState(undefined);
            onCreated(board, now.item, wasOpen);
          });
        },
        (error) => {
          if (state()?.board) fail(SAVE_UNCONFIRMED);
          else if (error instanceof BoardCreateError && error.nameTaken) {
            // The attempt is taken out, not just marked as failed, so that edit accepts another
            // name and the next submit draws a new operationId.
            const { attempt: _, ...rest } = state()!;
            setState({ ...rest, pending: false, error: NAME_TAKEN, nameInvalid: true });
          } else fail(createErrorMessage(error));
        },
      );
    },
    /** While an attempt is open, others leave the boards as they are. */
    locked: () => !!state()?.attempt,
    pending: () => !!state()?.pending,
  };
}
export type BoardCreator = ReturnType<typeof createBoardCreator>;
