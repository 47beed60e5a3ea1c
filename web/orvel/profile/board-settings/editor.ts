/*
 * Holds one draft of a board's name and visibility and saves the difference from the board it
 * began with. show() creates the draft, edit() and setPrivacy() change it, and save() turns it
 * into a frozen patch kept as attempt. confirmChange gets the functions to read, compare and
 * write, and its result either settles the draft, marks a conflict or leaves the attempt for a
 * retry. While an attempt exists the draft can't be edited, so what is shown stays in step with
 * what was sent.
 */
import { normalizeOrvelBoardName, ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import type { BoardVisibility } from "@contracts/orvel-boards";
import { type Accessor, batch } from "solid-js";
import { type BoardRecord, canEditBoard, NAME_TAKEN } from "../../boards/record";
import { confirmChange, type Standing } from "../../changes/confirm";
import { createTask } from "../../changes/task";
import { BoardUpdateError, type OrvelClient, statusOf } from "../../client";

export interface BoardPatch {
  readonly name?: string;
  readonly visibility?: BoardVisibility;
}
export interface EditorState {
  /**
   * False hides the popover but keeps the draft, so that it can be continued.
   */
  open: boolean;
  /** As it was when the person began. */
  board: BoardRecord;
  name: string;
  visibility: BoardVisibility;
  pending: boolean;
  /** Somebody else has changed the board meanwhile. */
  conflict: boolean;
  error: string;
  nameInvalid: boolean;
  /** What the service hasn't confirmed yet. */
  attempt?: BoardPatch;
  /**
   * Marks an attempt made by the privacy button, so that a retry treats it the same way and leaves
   * the typed name alone.
   */
  privacyAttempt?: boolean;
}

const CONFLICT = "This board changed. Reload its latest settings before editing again.";
const NAME_MISSING = `Name the board first (up to ${ORVEL_BOARD_LIMITS.name} characters).`;
const ERRORS: Record<number, string> = {
  401: "Sign in through Velk to continue.",
  403: "This board is unavailable or you can no longer edit it.",
  404: "This board is unavailable or you can no longer edit it.",
  429: "Too many requests. Wait a moment, then retry.",
};
const boardEditErrorMessage = (error: unknown): string =>
  ERRORS[statusOf(error)] ?? "Could not confirm the update. Check again before changing this board.";

/**
 * A field missing from the patch matches any board. With { name: "Travel" }, a board named
 * "Travel" matches whatever its visibility.
 */
const boardMatchesPatch = (board: BoardRecord, { name, visibility }: BoardPatch) =>
  (name === undefined || board.name === name) &&
  (visibility === undefined || board.visibility === visibility);
const sameBoardVersion = (a: BoardRecord, b: BoardRecord) =>
  a.name === b.name && a.visibility === b.visibility && a.slug === b.slug && a.updatedAt === b.updatedAt;
const fresh = (board: BoardRecord): EditorState => ({
  ...{ open: true, board: { ...board }, name: board.name, visibility: board.visibility },
  ...{ pending: false, conflict: false, error: "", nameInvalid: false },
});

/** Renames a board and changes who may see it, never over what somebody else has changed. */
export function createBoardEditor(
  client: Pick<OrvelClient, "boardSettings" | "editBoard">,
  viewerId: Accessor<string | undefined>,
  isBlocked: Accessor<boolean>,
  onChanged: (board: BoardRecord) => void,
  onUnavailable: (id: string) => void,
) {
  const { state, setState, patch, notice, setNotice, end, ...task } = createTask<EditorState>(viewerId);
  // Takes the attempt out of the state, which unlocks the draft.
  const drop = ({ attempt: _, privacyAttempt: __, ...rest }: EditorState): EditorState => rest;

  async function read(id: string, signal: AbortSignal): Promise<BoardRecord> {
    // A 401, 403 or 404 ends the edit and reports the board as unavailable, unless the read was
    // aborted. The error is still thrown, so the caller doesn't go on without a board.
    const board = await client.boardSettings(id, signal).catch((error) => {
      if (!signal.aborted && [401, 403, 404].includes(statusOf(error))) {
        onUnavailable(id);
        end(boardEditErrorMessage(error));
      }
      throw error;
    });
    signal.throwIfAborted();
    if (!canEditBoard(board, viewerId())) {
      end("You can no longer edit this board.");
      onChanged(board);
      throw new BoardUpdateError(403);
    }
    return board;
  }
  // Compares the normalized name, so differences that normalizing removes don't count. An empty
  // name makes this false even if the visibility differs.
  const isChanged = () => {
    const now = state();
    const name = normalizeOrvelBoardName(now?.name ?? "");
    return !!now && !!name && (name !== now.board.name || now.visibility !== now.board.visibility);
  };
  // A failure clears pending but leaves attempt in place, so the draft stays locked and the next
  // save repeats the same patch.
  const run = (work: (signal: AbortSignal) => Promise<void>) =>
    task.run(work, (error) => patch({ pending: false, error: boardEditErrorMessage(error) }));

  async function save(isPrivacyOnly: boolean): Promise<void> {
    const now = state();
    if (!now || now.pending || isBlocked()) return;
    const { board } = now;
    // An open attempt decides its own kind. submit() passes false, yet retrying a failed privacy
    // change still counts as one.
    const isPrivacy = now.attempt ? !!now.privacyAttempt : isPrivacyOnly;
    if (!canEditBoard(board, viewerId())) {
      return void patch({ error: "You cannot edit this board.", nameInvalid: false });
    }
    const name = normalizeOrvelBoardName(now.name);
    // A privacy change skips this check, so a half-typed name can't hold it up.
    if (!isPrivacy && (!name || name.length > ORVEL_BOARD_LIMITS.name)) {
      return void patch({ error: NAME_MISSING, nameInvalid: true });
    }
    const isNew = now.visibility !== board.visibility;
    if (!now.attempt && !(isPrivacy ? isNew : isChanged())) return;
    // A retry reuses the earlier patch. Otherwise only differences go in: for a private board
    // "Trips" with the draft "Travel", saving gives { name: "Travel" }, while the privacy button
    // gives { visibility: "public" } and leaves the name as a draft.
    const attempt: BoardPatch =
      now.attempt ??
      Object.freeze({
        ...(!isPrivacy && name !== board.name && { name }),
        ...(isNew && { visibility: now.visibility }),
      });
    patch({
      ...{ pending: true, error: "", nameInvalid: false, attempt, privacyAttempt: isPrivacy },
      ...(!isPrivacy && { name }),
    });
    await run(async (signal) => {
      // The patch is compared before the version, so a board that already has the wanted values is
      // "done" even if its updatedAt has moved. A board equal to the starting one is "open"; other
      // differences are "changed", which keeps somebody else's edit from being overwritten.
      const compare = (found: BoardRecord): Standing =>
        boardMatchesPatch(found, attempt) ? "done" : sameBoardVersion(found, board) ? "open" : "changed";
      const { found, standing, refusal } = await confirmChange(signal, {
        read: () => read(board.id, signal),
        compare,
        write: () => client.editBoard(board.id, { ...attempt }, signal),
      });
      // The attempt stays, so the draft remains locked until reload() replaces it.
      if (standing === "changed") return void patch({ pending: false, conflict: true, error: CONFLICT });
      if (standing === "done") {
        // A confirmed name save clears the state, which ends the edit. A privacy change goes on
        // with the found board as its new starting point.
        return batch(() => {
          // A name that was typed meanwhile stays.
          setState((shown) =>
            isPrivacy && shown ? { ...fresh(found), open: shown.open, name: shown.name } : undefined,
          );
          setNotice("");
          onChanged(found);
        });
      }
      // A taken name and a 401, 403 or 404 are firm refusals, so the attempt is dropped and the
      // draft unlocked. Others, such as 429, are thrown to run, which keeps the attempt. A refused
      // privacy change also gets its old visibility back.
      const isTaken = refusal instanceof BoardUpdateError && refusal.nameTaken;
      if (!isTaken && ![401, 403, 404].includes(statusOf(refusal))) {
        throw refusal ?? new Error("Update unconfirmed");
      }
      setState(
        (shown) =>
          shown && {
            ...drop(shown),
            ...{ pending: false, nameInvalid: !!isTaken },
            error: isTaken ? NAME_TAKEN : boardEditErrorMessage(refusal),
            ...(isPrivacy && { visibility: board.visibility }),
          },
      );
    });
  }

  return {
    state,
    notice,
    show(board: BoardRecord): void {
      if (isBlocked()) return;
      // A kept draft is reopened as it stands, not rebuilt from the board passed in.
      if (state()) return void patch({ open: true });
      if (!canEditBoard(board, viewerId())) return;
      setNotice("");
      setState(fresh(board));
    },
    /** What was tried already stays, to go on with it. */
    close(): void {
      const now = state();
      if (now?.attempt || now?.pending) patch({ open: false });
      else setState(undefined);
    },
    // Unlike close(), this also keeps a draft that was never sent.
    suspend: () => void patch({ open: false }),
    edit(name: string, visibility: BoardVisibility): void {
      const now = state();
      if (!now || now.attempt || now.pending) return;
      patch({ name: name.slice(0, ORVEL_BOARD_LIMITS.name), visibility, error: "", nameInvalid: false });
    },
    changed: isChanged,
    submit: () => save(false),
    async setPrivacy(visibility: BoardVisibility): Promise<void> {
      const now = state();
      if (!now || now.attempt || now.pending || isBlocked()) return;
      // The new visibility must be in the state before save(), which reads it from there.
      patch({ visibility, error: "", nameInvalid: false });
      await save(true);
    },
    // Gives up the draft and any attempt for the board as it is now, which is the way out of a
    // conflict.
    async reload(): Promise<void> {
      const now = state();
      if (!now || now.pending || isBlocked()) return;
      patch({ pending: true, error: "" });
      await run(async (signal) => {
        const board = await read(now.board.id, signal);
        batch(() => {
          // A popover closed during the read stays closed.
          setState((shown) => ({ ...fresh(board), open: shown?.open ?? true }));
          onChanged(board);
        });
      });
    },
    locked: () => !!state()?.attempt || !!state()?.pending,
  };
}
export type BoardEditor = ReturnType<typeof createBoardEditor>;
