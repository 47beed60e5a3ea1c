/*
 * Fills the shared confirmation popover with the text and state for leaving a board, and passes
 * the confirmation to membership.submit().
 */
import { boardTitle } from "../../boards/record";
import { ConfirmBoardPopover } from "./confirm-popover";
import type { MembershipState } from "./membership";
import { useBoardSettings } from "./state";

/** Asks before somebody leaves a board of others. */
export function BoardMembersPopover(props: { state: MembershipState; anchor: HTMLElement | undefined }) {
  const { membership, options, open, close } = useBoardSettings();
  const state = () => props.state;
  // Going back leads to the menu only while options are open and nothing is locked; otherwise it
  // closes. The check label comes first, so a press that only looks at the list doesn't read
  // "Leaving".
  return (
    <ConfirmBoardPopover
      view="leave"
      label="Leave board"
      anchor={props.anchor}
      boardId={state().board.id}
      locked={membership.locked()}
      pending={state().pending}
      pendingText="Checking and updating people…"
      error={state().error}
      isNavigating={() => options.state() !== undefined}
      onBack={() => (options.state() && !membership.locked() ? open("menu") : close())}
      onClose={close}
      question={<>Leave “{boardTitle(state().board)}”? It will disappear from Your boards.</>}
      action={state().check ? "Check people" : state().pending ? "Leaving" : "Leave"}
      disabled={state().roster.viewerRole !== "editor"}
      onConfirm={() => void membership.submit()}
    />
  );
}
