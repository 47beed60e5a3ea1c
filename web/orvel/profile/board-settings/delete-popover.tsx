/*
 * Words the question before a board is deleted and hands it, with the state of the deleter, to
 * ConfirmBoardPopover. Confirming calls submit, which deletes or, after an unclear answer, only
 * checks. The button stays disabled until the number of lost saves is known or has turned out to
 * be unknowable.
 */
import { organiseLossText } from "../../organise/words";
import { ConfirmBoardPopover } from "./confirm-popover";
import type { DeletionState } from "./deleter";
import { useBoardSettings } from "./state";

/** Asks before a board goes. */
export function DeleteBoardPopover(props: { state: DeletionState; anchor: HTMLElement | undefined }) {
  const { deleter, options, open, close } = useBoardSettings();
  const state = () => props.state;
  // The viewer counts as a member: 3 members make 2 others, and a missing count makes none.
  const others = () => (state().board.memberCount ?? 1) - 1;
  const question = () => {
    const { lost, board } = state();
    const { name } = board;
    // A number above 0 gets the detailed text, null a general warning. With 0 or undefined the
    // question stands alone.
    const ask = lost
      ? organiseLossText({ lost, uncertain: false, deleting: [name] })
      : `Delete “${name}”?${lost === null ? " Saves that are only on it will be gone from All saves." : ""}`;
    return others() > 0
      ? `${ask} You and ${others()} other ${others() === 1 ? "person" : "people"} will lose access to this board. Original uploads stay in their owners’ libraries.`
      : `${ask} Your original uploads stay in your library.`;
  };
  return (
    <ConfirmBoardPopover
      view="delete"
      label="Delete board"
      anchor={props.anchor}
      boardId={state().board.id}
      backLabel="Back to edit board"
      locked={deleter.locked()}
      pending={state().pending}
      pendingText="Checking board…"
      error={state().error}
      isNavigating={() => options.state() !== undefined}
      onBack={() => (options.state() && !deleter.locked() ? open("edit") : close())}
      onClose={close}
      question={question()}
      disabled={state().lost === undefined}
      action={state().pending ? "Working…" : state().check ? "Check board" : "Delete"}
      actionLabel={state().pending ? "Deleting board" : undefined}
      onConfirm={() => void deleter.submit()}
    />
  );
}
