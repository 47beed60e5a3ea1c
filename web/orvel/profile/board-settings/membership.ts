/*
 * Carries out one membership change at a time: adding somebody, removing somebody or leaving.
 * show() sets up the change, and submit() picks the member and runs change(), which reads the
 * roster again before it sends anything. If a request was sent and its outcome is unclear, check
 * is set and the next submit only reads the roster. Both pending and check lock the dialog, and
 * closing it then hides the state so that resume() can bring it back.
 */
import { ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import { type Accessor, batch, onCleanup } from "solid-js";
import { createPeopleSearch } from "../../boards/people-search";
import type { BoardRecord, OrvelPerson } from "../../boards/record";
import type { BoardMember, BoardRoster } from "../../boards/roster";
import { createTask } from "../../changes/task";
import { type OrvelClient, statusOf } from "../../client";

export interface MembershipState {
  board: BoardRecord;
  roster: BoardRoster;
  kind: "add" | "remove" | "leave";
  /**
   * For an addition this is normally unset until somebody is picked from the search results.
   */
  member?: BoardMember;
  open: boolean;
  pending: boolean;
  /** It may have happened: the next press only looks. */
  check: boolean;
  error: string;
}

/** After these the people are surely as they were. */
const REFUSALS = [400, 401, 403, 404, 409, 429];
const ERRORS: Record<number, string> = {
  401: "Sign in through Velk to continue.",
  403: "You cannot change this membership. Refresh People.",
  404: "You cannot change this membership. Refresh People.",
  409: "The board limit or membership rules prevented this change. Refresh People.",
  429: "Too many requests. Wait a moment, then retry.",
};
const ON_BOARD = "This person is on the board.";

/** Adds people to a board, removes them, and leaves it. */
export function createBoardMembership(
  client: Pick<OrvelClient, "searchProfiles" | "boardMembers" | "addBoardMember" | "removeBoardMember">,
  viewerId: Accessor<string | undefined>,
  isBlocked: Accessor<boolean>,
  onRoster: (roster: BoardRoster) => void,
  onUnavailable: (id: string) => void,
  onMemberRemoved: (boardId: string, memberId: string) => void,
) {
  // The callback reads state when called, so it must not run before the next statement has created
  // it.
  const search = createPeopleSearch(client, (id) => !!state()?.roster.members.some((one) => one.id === id));
  const { state, setState, patch, notice, setNotice, ...task } = createTask<MembershipState>(viewerId, () =>
    search.clear(),
  );
  onCleanup(search.stop);
  const locked = () => !!state()?.pending || !!state()?.check;
  const end = (text = "") =>
    batch(() => {
      // Whoever removes somebody to make room goes on looking for the next one.
      if (state()?.kind !== "remove") search.clear();
      task.end(text);
    });

  // Reads the roster, checks the rights and the member against it, and only then writes. The
  // earlier returns send nothing.
  async function change(now: MembershipState, member: BoardMember, signal: AbortSignal, onSent: () => void) {
    const { board, kind, check } = now;
    // A 403 or 404 becomes null, meaning the board is out of reach. Other errors go to the handler
    // in submit(), which knows from isSent that nothing was sent in this run.
    const roster = await client.boardMembers(board.id, signal).catch((error) => {
      if ([403, 404].includes(statusOf(error))) return null;
      throw error;
    });
    signal.throwIfAborted();
    if (roster === null) {
      end("This board is unavailable. The membership change could not be confirmed.");
      return onUnavailable(board.id);
    }
    onRoster(roster);
    patch({ roster });
    const isOn = roster.members.some(({ id }) => id === member.id);
    const stay = (error: string) => void patch({ pending: false, check: false, error });
    // Leaving needs an editor, and adding or removing needs the owner. The owner can't be the one
    // who is added, removed or leaving.
    if (roster.viewerRole !== (kind === "leave" ? "editor" : "owner") || member.id === roster.ownerId) {
      return stay("Your permissions have changed. Close this dialog and refresh People.");
    }
    // This comes before the check branch, so an addition with an unclear result ends here once the
    // person is listed.
    if (kind === "add" && isOn) return end(ON_BOARD);
    // A check never writes. A missing member doesn't prove that this removal worked, so the text
    // claims no success. Otherwise check is cleared, and the next press may send again.
    if (check) {
      if (kind === "remove" && !isOn) return end("People refreshed. Removal could not be confirmed.");
      return stay("People refreshed. Review the action before confirming again.");
    }
    if (kind === "remove" && !isOn) {
      return end("This profile is no longer listed. No removal was sent.");
    }
    // The limit is tested on the roster just read, not on the one the dialog opened with.
    if (kind === "add" && roster.members.length >= ORVEL_BOARD_LIMITS.people) {
      return stay(`This board already has ${ORVEL_BOARD_LIMITS.people} people.`);
    }
    // Must run before the request: from here on, a failure may hide a change that did happen.
    onSent();
    if (kind === "add") {
      const { added, ...people } = await client.addBoardMember(board.id, member.id, signal);
      signal.throwIfAborted();
      onRoster(people);
      return end(added ? "" : ON_BOARD);
    }
    const { removed, left } = await client.removeBoardMember(board.id, member.id, signal);
    signal.throwIfAborted();
    // Whoever has left no longer has the board, so it is reported as unavailable instead of as a
    // removed member.
    if (left) {
      end();
      return onUnavailable(board.id);
    }
    if (removed) onMemberRemoved(board.id, member.id);
    end(removed ? "" : "No membership was removed. Refresh People to see the current list.");
  }

  return {
    state,
    search: search.state,
    notice,
    locked,
    show(
      board: BoardRecord,
      roster: BoardRoster,
      kind: MembershipState["kind"],
      memberId?: string,
      { keepSearch = false }: { keepSearch?: boolean } = {},
    ): void {
      const viewer = viewerId();
      // A locked change can't be replaced by a new one, since its outcome would be lost.
      if (isBlocked() || locked() || !viewer) return;
      if (roster.viewerRole !== (kind === "leave" ? "editor" : "owner")) return;
      const member =
        kind === "leave"
          ? ({ id: viewer, displayName: "You", role: "editor" } as const)
          : roster.members.find(({ id }) => id === memberId);
      // A removal needs somebody on the given roster who isn't its owner.
      if (kind === "remove" && (!member || member.role === "owner")) return;
      if (!keepSearch) search.clear();
      setNotice("");
      setState({
        ...{ board: { ...board }, roster, kind, open: true, pending: false, check: false, error: "" },
        ...(member && { member }),
      });
    },
    /** Looks for people to add. */
    query(text: string): void {
      const now = state();
      const canSearch = now?.open && now.kind === "add" && !locked() && now.roster.viewerRole === "owner";
      if (canSearch) search.find(text);
    },
    async submit(profile?: OrvelPerson): Promise<void> {
      const now = state();
      const viewer = viewerId();
      if (!now || now.pending || isBlocked() || !viewer) return;
      // A person passed in must be among the current search results, and none is taken while a
      // check is due. The check then uses the member stored by the first press.
      const isChoice =
        now.kind === "add" && !now.check && search.state().people.some(({ id }) => id === profile?.id);
      if (profile && !isChoice) return;
      const member = profile ? { ...profile, role: "editor" as const } : now.member;
      // Leaving must concern the viewer, and adding or removing must not. An owner's attempt to
      // remove themselves stops here.
      if (!member || (member.id === viewer) !== (now.kind === "leave")) return;
      let isSent = false;
      if (now.kind === "leave") search.clear();
      patch({ member, pending: true, error: "" });
      await task.run(
        (signal) =>
          change(now, member, signal, () => {
            isSent = true;
          }),
        (error) => {
          const status = statusOf(error);
          const open = isSent
            ? "The result is uncertain. Check people before trying again."
            : "Could not check permissions. Try again.";
          // A 409 after sending is a clear refusal, so check stays false; a 500 sets it. A check
          // that fails itself keeps check true, because the first result is still unknown.
          patch({
            pending: false,
            check: now.check || (isSent && !REFUSALS.includes(status)),
            error: ERRORS[status] ?? open,
          });
        },
      );
    },
    close(): void {
      if (state()?.kind !== "remove") search.clear();
      // An unsettled change is only hidden, while a settled one is dropped.
      if (locked()) patch({ open: false });
      else setState(undefined);
    },
    resume: () => void patch({ open: true }),
  };
}
export type BoardMembership = ReturnType<typeof createBoardMembership>;
