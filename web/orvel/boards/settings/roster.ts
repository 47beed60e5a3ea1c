/*
 * Loads the people of the one board on display, checks the answer and holds it as a signal
 * together with its progress and error. `show` starts over with a board and calls `load`, which
 * sends the request through `latest` and runs the answer through `parseBoardRoster` before storing
 * it. Later changes come in through `install` and `memberRemoved`, which touch the state only when
 * the board id matches. An undefined state means that no board is shown, and `notice` is kept
 * apart so that a message can outlast it.
 */
import { ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import { isRecord } from "@contracts/values";
import { type Accessor, batch, createSignal } from "solid-js";
import { createLatestRun, READ_MS, TimeoutError } from "../../changes/latest";
import { BoardRequestError, type OrvelClient } from "../../client";
import { safeAddress } from "../pictures";
import { type BoardRecord, canManageBoard, isMemberId, type OrvelPerson } from "../record";

type Role = "owner" | "editor";
export interface BoardMember extends OrvelPerson {
  role: Role;
}
export interface BoardRoster {
  boardId: string;
  ownerId: string;
  viewerRole: Role;
  members: BoardMember[];
}

/** The people on a board; throws when the answer contradicts itself. */
export function parseBoardRoster(
  answer: unknown,
  boardId: string,
  viewerId: string | undefined,
): BoardRoster {
  // Length is counted in UTF-16 units and an empty string passes, which is why names are given
  // fallbacks where they are drawn.
  const isText = (value: unknown, most: number) => typeof value === "string" && value.length <= most;
  // Ties a role to ownership in both directions: the owner must be "owner" and everybody else
  // "editor". An owner listed as "editor" makes the whole answer invalid.
  const isRole = (role: unknown, isOwner: boolean) => role === (isOwner ? "owner" : "editor");
  if (isRecord(answer) && answer.boardId === boardId && isMemberId(answer.ownerId)) {
    const { ownerId, viewerRole, members } = answer;
    // The last condition compares the viewer's own row with `viewerRole`, so the list cannot call
    // them an editor while the answer calls them the owner.
    const isMember = (value: unknown): value is BoardMember =>
      isRecord(value) &&
      isMemberId(value.id) &&
      isText(value.displayName, 160) &&
      (value.username == null || isText(value.username, 100)) &&
      (value.avatarUrl == null || isText(value.avatarUrl, 2048)) &&
      isRole(value.role, value.id === ownerId) &&
      (value.id !== viewerId || value.role === viewerRole);
    // The length is checked before the rows, so an oversized list is refused without walking it.
    // The set finds duplicates: three rows with ids a, b, a give size 2 and fail.
    const isList =
      Array.isArray(members) &&
      members.length <= ORVEL_BOARD_LIMITS.people &&
      members.every(isMember) &&
      new Set(members.map(({ id }) => id)).size === members.length;
    if (isList && isRole(viewerRole, ownerId === viewerId)) {
      // Builds new objects from the named fields only, so extra fields of the answer go no
      // further. A missing username becomes null, and picture addresses pass through
      // `safeAddress`.
      return {
        ...{ boardId, ownerId, viewerRole: viewerRole as Role },
        members: members.map(({ id, displayName, username, avatarUrl, role }) => ({
          ...{ id, displayName, username: username ?? null, role },
          avatarUrl: safeAddress(avatarUrl),
        })),
      };
    }
  }
  throw new Error("Invalid board roster");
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
  const [state, setState] = createSignal<RosterState>();
  const [notice, setNotice] = createSignal("");
  // Both signals are cleared in one batch, so a reader does not see the old notice beside an empty
  // state.
  const latest = createLatestRun(viewerId, () =>
    batch(() => {
      setState(undefined);
      setNotice("");
    }),
  );
  // Leaves an undefined state as it is, so an error that arrives after closing does not bring the
  // list back.
  const fail = (error: string) => setState((now) => now && { ...now, pending: false, error });

  async function load(): Promise<void> {
    const now = state();
    if (!now || now.pending || !viewerId()) return;
    const { board } = now;
    // Leaves out the old roster, so a reload shows the loading rows again. Setting `pending`
    // before the request makes a second call return at the guard above.
    setState({ board, pending: true, error: "" });
    await latest.run(
      async (signal) => {
        const roster = parseBoardRoster(await client.boardMembers(board.id, signal), board.id, viewerId());
        // The list may have been closed or shown for another board during the wait. Without this
        // check the late answer would overwrite the newer state.
        if (signal.aborted) return;
        setState({ board, pending: false, error: "", roster });
        onRoster(roster);
      },
      (error) => {
        if (error instanceof TimeoutError) return void fail("People took too long to load. Try again.");
        // Errors without a status, a roster that fails to parse among them, count as 0 and get the
        // general text. A 429 has its own text but, unlike 404, leaves the board available for a
        // retry.
        const status = error instanceof BoardRequestError ? error.status : 0;
        const text = ERRORS[status] ?? "Could not load people. Try again.";
        fail(text);
        if (![401, 403, 404].includes(status)) return;
        // The list closes with its board.
        setNotice(text);
        onUnavailable(board.id);
      },
      READ_MS,
    );
  }
  function close(): void {
    latest.stop();
    setState(undefined);
  }
  return {
    state,
    notice,
    close,
    load,
    show(board: BoardRecord): void {
      if (!canManageBoard(board, viewerId())) return;
      // Stops the request of the board before, then the state is set ahead of `load`, which
      // returns at once when there is none.
      close();
      setNotice("");
      setState({ board: { ...board }, pending: false, error: "" });
      void load();
    },
    /** A change of the people has told it anew. */
    install(roster: BoardRoster): void {
      // Also ends `pending` and clears an error, since a full roster has arrived. One for another
      // board changes nothing.
      setState((now) =>
        now?.board.id === roster.boardId ? { board: now.board, pending: false, error: "", roster } : now,
      );
    },
    memberRemoved(boardId: string, memberId: string): void {
      setState((now) => {
        // Returning the same object tells Solid that nothing changed, so a removal on another
        // board causes no redraw.
        if (now?.roster?.boardId !== boardId) return now;
        const members = now.roster.members.filter(({ id }) => id !== memberId);
        return { ...now, roster: { ...now.roster, members } };
      });
    },
  };
}
export type BoardRosterLoader = ReturnType<typeof createBoardRosterLoader>;
