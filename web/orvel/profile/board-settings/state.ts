import { type Accessor, batch, createEffect, createSignal, onCleanup } from "solid-js";
import { type BoardRecord, canManageBoard } from "../../boards/record";
import { type BoardRoster, createBoardRosterLoader } from "../../boards/roster";
import { useBoards } from "../../boards/state";
import { createLatestRun } from "../../changes/latest";
import { type OrvelRoot, sharedInOrvel } from "../../root/context";
import { useProfile } from "../state";
import { createBoardDeleter } from "./deleter";
import { createBoardEditor } from "./editor";
import { createBoardMembership } from "./membership";

export type OptionsView = "menu" | "edit" | "people" | "leave" | "delete";
export interface OptionsState {
  board: BoardRecord;
  /** Beside which the popover stands. */
  anchor: HTMLElement;
  view: OptionsView;
}

/** So long somebody who has pressed a button may still expect what it opens. */
const WAIT_MS = 3000;

/** Which board's options are open, and which of them. */
export function createBoardOptionsState(
  viewerId: Accessor<string | undefined>,
  isBlocked: Accessor<boolean>,
  onClose: () => void,
) {
  const [state, setState] = createSignal<OptionsState>();
  function close(): void {
    if (!state()) return;
    setState(undefined);
    onClose();
  }
  createLatestRun(viewerId, close);
  const [asked, setAsked] = createSignal<Pick<OptionsState, "board" | "anchor">>();
  // Another change takes a moment to be confirmed: the press isn't lost meanwhile.
  createEffect(() => {
    const wish = asked();
    if (!wish) return;
    if (isBlocked()) {
      const timer = setTimeout(setAsked, WAIT_MS);
      return onCleanup(() => clearTimeout(timer));
    }
    setAsked(undefined);
    if (!wish.anchor.isConnected || !canManageBoard(wish.board, viewerId())) return;
    close();
    setState({ board: { ...wish.board }, anchor: wish.anchor, view: "menu" });
  });
  return {
    state,
    close,
    show: (board: BoardRecord, anchor: HTMLElement) => void setAsked({ board, anchor }),
    visit: (view: OptionsView) => void setState((now) => now && { ...now, view }),
    update: (board: BoardRecord) =>
      void setState((now) => (now?.board.id === board.id ? { ...now, board: { ...board } } : now)),
  };
}

/** All that can be changed about a board, one change at a time. */
export const useBoardSettings = sharedInOrvel((root: OrvelRoot) => {
  const { client } = root;
  const viewerId = () => root.viewer().id as string | undefined;
  const boards = useBoards(root);
  const profile = useProfile(root);

  function gone(id: string): void {
    batch(() => {
      boards.removed(id);
      profile.loader.boardRemoved(id);
      profile.panel.unavailable(id);
      if (profile.chosen() === id) profile.selectProfileBoard("all");
      options.close();
    });
    // What only that board held isn't in the library any more.
    void profile.loader.refresh();
    void profile.library.reload();
  }
  function changed(board: BoardRecord): void {
    boards.updated(board);
    profile.loader.boardUpdated(board);
    profile.panel.updated(board);
    options.update(board);
  }
  const isElsewhere = () => boards.saves.state().pending || boards.creator.locked() || profile.order.locked();
  const editor = createBoardEditor(
    client,
    viewerId,
    () => isElsewhere() || deleter.locked() || membership.locked(),
    changed,
    gone,
  );
  const deleter = createBoardDeleter(
    client,
    viewerId,
    () => isElsewhere() || editor.locked() || membership.locked(),
    gone,
  );
  /** Who is on a board is shown in many places. */
  function peopleChanged(found: BoardRoster): void {
    profile.loader.boardRoster(found);
    const board = profile.loader.state().data?.boards.find(({ id }) => id === found.boardId);
    if (!board) return;
    boards.updated(board);
    options.update(board);
  }
  const roster = createBoardRosterLoader(client, viewerId, peopleChanged, gone);
  const membership = createBoardMembership(
    client,
    viewerId,
    () => isElsewhere() || editor.locked() || deleter.locked(),
    (found) => {
      roster.install(found);
      peopleChanged(found);
      // It has another version now: the next change is no conflict with one's own.
      client.boardSettings(found.boardId).then(changed, () => {});
    },
    gone,
    (boardId, memberId) => {
      roster.memberRemoved(boardId, memberId);
      const left = roster.state()?.roster;
      if (left?.boardId === boardId) peopleChanged(left);
    },
  );
  function closeAll(): void {
    editor.close();
    deleter.close();
    membership.close();
    roster.close();
  }
  const options = createBoardOptionsState(viewerId, isElsewhere, closeAll);

  return {
    options,
    editor,
    deleter,
    roster,
    membership,
    /** Closes whatever is open about a board, also what was gone on with later. */
    close: () => (options.state() ? options.close() : closeAll()),
    /** Goes on with a change of the people that was closed before its end was known. */
    resumeMembership(): void {
      options.close();
      const now = membership.state();
      if (!now) return;
      if (now.kind !== "leave") roster.show(now.board);
      membership.resume();
      // It only looks: the one who was removed may not be listed any more, and could not be asked about.
      if (now.check) void membership.submit();
    },
    /** Opens one of the options; each has a controller of its own. */
    open(view: OptionsView): void {
      const now = options.state();
      if (!now) return;
      const { board } = now;
      batch(() => {
        membership.close();
        if (view !== "edit") editor.close();
        if (view !== "delete") deleter.close();
        if (view !== "people" && view !== "leave") roster.close();
        if (view === "edit") editor.show(board);
        if (view === "delete") deleter.show(board);
        if (view === "people" || view === "leave") roster.show(board);
        options.visit(view);
      });
    },
  };
});
