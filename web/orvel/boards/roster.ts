/*
 * Holds the people of one board at a time while their list is open. Showing a board closes the one
 * before, puts in a state without people and starts load, which fills in the roster or an error.
 * Changes made elsewhere come in through install and memberRemoved, and both leave the state alone
 * unless it is about their board. The notice is kept apart from that state, so its text outlasts
 * the closing of the list.
 */
import type { Accessor } from "solid-js";
import { READ_MS, TimeoutError } from "../changes/latest";
import { createTask } from "../changes/task";
import { type OrvelClient, statusOf } from "../client";
import { type BoardRecord, canManageBoard, type OrvelPerson } from "./record";

type Role = "owner" | "editor";
export interface BoardMember extends OrvelPerson {
  role: Role;
}
export interface BoardRoster {
  boardId: string;
  ownerId: string;
  /** Null for a stranger. */
  viewerRole: Role | null;
  members: BoardMember[];
}

export interface RosterState {
  board: BoardRecord;
  pending: boolean;
  error: string;
  roster?: BoardRoster;
}
const ERRORS: Record<number, string> = {
  401: "Sign in through Velk to view people.",
  403: "People are unavailable or you no longer have access to this board.",
  404: "People are unavailable or you no longer have access to this board.",
  429: "Too many requests. Wait a moment, then retry.",
};

/** Reads who is on the board whose people are shown. */
export function createBoardRosterLoader(
  client: Pick<OrvelClient, "boardMembers">,
  viewerId: Accessor<string | undefined>,
  onRoster: (roster: BoardRoster) => void,
  onUnavailable: (id: string) => void,
) {
  const { state, setState, patch, notice, setNotice, run, stop } = createTask<RosterState>(viewerId);
  const fail = (error: string) => patch({ pending: false, error });

  async function load(): Promise<void> {
    const now = state();
    // Nothing is read without an open list or a viewer, or while a read is pending. A retry drops
    // the earlier people until the answer is there.
    if (!now || now.pending || !viewerId()) return;
    const { board } = now;
    setState({ board, pending: true, error: "" });
    await run(
      async (signal) => {
        const roster = await client.boardMembers(board.id, signal);
        if (signal.aborted) return;
        setState({ board, pending: false, error: "", roster });
        onRoster(roster);
      },
      (error) => {
        if (error instanceof TimeoutError) return fail("People took too long to load. Try again.");
        const status = statusOf(error);
        const text = ERRORS[status] ?? "Could not load people. Try again.";
        fail(text);
        // Signed out, refused or gone: the board itself can't be used, so the caller is told.
        // After 429, a timeout or another failure the list stays open with its error, and load can
        // be called again.
        if (![401, 403, 404].includes(status)) return;
        // The list closes with its board.
        setNotice(text);
        onUnavailable(board.id);
      },
      READ_MS,
    );
  }
  function close(): void {
    stop();
    setState(undefined);
  }
  return {
    state,
    notice,
    close,
    load,
    show(board: BoardRecord): void {
      if (!canManageBoard(board, viewerId())) return;
      // Closing first also clears a pending state, which would otherwise make load return at once.
      close();
      setNotice("");
      setState({ board: { ...board }, pending: false, error: "" });
      void load();
    },
    /** A change of the people has told it anew. */
    install(roster: BoardRoster): void {
      setState((now) =>
        now?.board.id === roster.boardId ? { board: now.board, pending: false, error: "", roster } : now,
      );
    },
    memberRemoved(boardId: string, memberId: string): void {
      setState((now) => {
        // Before the roster has arrived there is nobody to take out.
        if (now?.roster?.boardId !== boardId) return now;
        const members = now.roster.members.filter(({ id }) => id !== memberId);
        return { ...now, roster: { ...now.roster, members } };
      });
    },
  };
}
export type BoardRosterLoader = ReturnType<typeof createBoardRosterLoader>;
