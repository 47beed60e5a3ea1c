/*
 * Asks before the person leaves a board and shows progress and errors from the membership state
 * passed in. Like the question before deleting, it works within the board's options or alone,
 * depending on `options.state()`. Confirming calls `membership.submit`.
 */
import { Button } from "@ui/kit";
import { Show } from "solid-js";
import { boardTitle } from "../record";
import { BoardSettingsHead, BoardSettingsPopover } from "./frame";
import type { MembershipState } from "./membership";
import { useBoardSettings } from "./state";

/** Asks before somebody leaves a board of others. */
export function BoardMembersPopover(props: { state: MembershipState; anchor: HTMLElement }) {
  const { membership, options, open } = useBoardSettings();
  // A function rather than a copy, so that the markup follows later states.
  const state = () => props.state;
  let cancel!: HTMLButtonElement;
  const close = () => (options.state() ? options.close() : membership.close());
  // Leads to the options menu only if the options are open and the membership isn't locked; in
  // other cases it closes.
  const back = () => (options.state() && !membership.locked() ? open("menu") : close());
  // Leaving is offered to a viewer whose role in the roster is "editor"; for others the button
  // stays disabled. Its label asks for `check` before `pending`, so it goes on saying "Check
  // people" while such a check runs.
  return (
    <BoardSettingsPopover
      view="leave"
      label="Leave board"
      anchor={props.anchor}
      boardId={state().board.id}
      busy={state().pending}
      first={() => cancel}
      onEscape={back}
      onClose={close}
      isNavigating={() => options.state() !== undefined}
    >
      <BoardSettingsHead
        title="Leave board"
        onBack={options.state() && back}
        disabled={membership.locked()}
        onClose={close}
      />
      <div class="flex flex-col gap-3 px-3 pb-3">
        <p class="text-sm leading-[18px]">
          Leave “{boardTitle(state().board)}”? It will disappear from Your Boards.
        </p>
        <p role="status" class="text-destructive-text empty:hidden">
          {state().error}
        </p>
        <Show when={state().pending}>
          <p role="status" class="text-muted-foreground">
            Checking and updating people…
          </p>
        </Show>
        <footer class="flex justify-end gap-2">
          <Button ref={cancel} variant="secondary" disabled={state().pending} onClick={back}>
            {membership.locked() ? "Close" : "Cancel"}
          </Button>
          <Button
            variant="destructive"
            disabled={state().pending || state().roster.viewerRole !== "editor"}
            onClick={() => void membership.submit()}
          >
            {state().check ? "Check people" : state().pending ? "Leaving" : "Leave"}
          </Button>
        </footer>
      </div>
    </BoardSettingsPopover>
  );
}
