/*
 * Decides which board popover is on screen and shows notices for changes that were put aside. The
 * options hold the chosen view and anchor, while the editor, deleter, roster and membership each
 * hold their own state. The Switch shows the first match, so an open delete, edit or leave dialog
 * comes before the people list and the menu. Effects close options whose task is over and start
 * leaving once the roster is known.
 */
import { createEffect, createMemo, Match, on, Show, Switch } from "solid-js";
import { useOrvel } from "../../root/context";
import { NoticeToast } from "../../root/notice-toast";
import { DeleteBoardPopover } from "./delete-popover";
import { EditBoardPopover } from "./edit-popover";
import { BoardMembersPopover } from "./leave-popover";
import { BoardOptionsPopover } from "./options-popover";
import { BoardPeoplePopover } from "./people-popover";
import { useBoardSettings } from "./state";

/** The open options of a board, and what is still to be confirmed about one. */
export function BoardSettings() {
  const { place } = useOrvel();
  const { options, editor, deleter, roster, membership, close, resumeMembership } = useBoardSettings();
  // Moving to another path closes the popovers. The memo keeps changes to the query or hash alone
  // from doing so, and defer skips the first run, when nothing has been left yet.
  createEffect(
    on(
      createMemo(() => place.url().pathname),
      close,
      { defer: true },
    ),
  );
  const anchor = () => options.state()?.anchor;
  const leaving = () => {
    const now = membership.state();
    return now?.open && now.kind === "leave" ? now : undefined;
  };
  // What was opened has come to its end.
  createEffect(() => {
    const view = options.state()?.view;
    // These views need a state behind them. When a confirmed rename clears the editor's state, the
    // options close too instead of staying on an empty view.
    const isOver = (view === "edit" && !editor.state()) || (view === "delete" && !deleter.state());
    if (isOver) options.close();
  });
  // Leaving needs to know who is on the board: the menu waits for it, and the list of people tells when it can't be read.
  const isMenu = () => {
    const view = options.state()?.view;
    return view === "menu" || (view === "leave" && !roster.state()?.error);
  };
  // Waits for both the view and the roster, in whichever order they come. The check on
  // membership.state() keeps a roster update from starting the dialog again over a change under
  // way.
  createEffect(() => {
    const now = options.state();
    const people = roster.state()?.roster;
    if (now?.view === "leave" && people && !membership.state()) membership.show(now.board, people, "leave");
  });
  // A state that exists with open false was hidden before it was finished. Only the first such
  // entry is shown, so a paused deletion comes before a paused membership change, and that before
  // an edit.
  const paused = () => [
    {
      is: !!deleter.state() && !deleter.state()!.open,
      text: "Board deletion paused",
      go: () => deleter.show(deleter.state()!.board),
    },
    {
      is: !!membership.state() && !membership.state()!.open,
      text: "Membership change paused",
      go: resumeMembership,
    },
    {
      is: !!editor.state() && !editor.state()!.open && !options.state(),
      text: "Board edit paused",
      go: () => editor.show(editor.state()!.board),
    },
  ];
  return (
    <>
      <Switch>
        <Match when={deleter.state()?.open && deleter.state()}>
          {(state) => <DeleteBoardPopover state={state()} anchor={anchor()} />}
        </Match>
        <Match when={editor.state()?.open && editor.state()}>
          {(state) => <EditBoardPopover state={state()} anchor={anchor()} />}
        </Match>
        <Match when={leaving()}>{(state) => <BoardMembersPopover state={state()} anchor={anchor()} />}</Match>
        <Match when={!isMenu() && roster.state()}>
          {(state) => <BoardPeoplePopover state={state()} anchor={anchor()} />}
        </Match>
        <Match when={isMenu() && options.state()}>{(state) => <BoardOptionsPopover state={state()} />}</Match>
      </Switch>
      <Show when={paused().find(({ is }) => is)}>
        {(one) => (
          <NoticeToast
            persistent
            message={one().text}
            action={{ label: "Continue", onClick: () => one().go() }}
          />
        )}
      </Show>
      <Show when={editor.notice() || deleter.notice() || membership.notice() || roster.notice()}>
        {(text) => <NoticeToast message={text()} />}
      </Show>
    </>
  );
}
