/*
 * Asks before a board is deleted and shows progress and errors from the state passed in. It
 * appears either as a step within the board's options or alone, and `options.state()` tells which;
 * that decides where closing and going back lead. The confirming button only calls
 * `deleter.submit`.
 */
import { Button } from "@ui/kit";
import { Show } from "solid-js";
import type { DeletionState } from "./deleter";
import { BoardSettingsHead, BoardSettingsPopover } from "./frame";
import { useBoardSettings } from "./state";

/** Asks before a board goes. */
export function DeleteBoardPopover(props: { state: DeletionState; anchor: HTMLElement }) {
  const { deleter, options, open } = useBoardSettings();
  const state = () => props.state;
  let cancel!: HTMLButtonElement;
  let text!: HTMLParagraphElement;
  const close = () => (options.state() ? options.close() : deleter.close());
  // Editing is reachable only from the options and while the deleter isn't locked; otherwise going
  // back means closing.
  const back = () => (options.state() && !deleter.locked() ? open("edit") : close());
  // The count includes the person. Three members give "2 other people", two give "1 other person",
  // and a missing count is taken as one, which leads to the shorter question.
  const others = () => (state().board.memberCount ?? 1) - 1;
  const question = () => {
    const { name } = state().board;
    return others() > 0
      ? `Delete “${name}”? You and ${others()} other ${others() === 1 ? "person" : "people"} will lose access to this board. Original uploads stay in their owners’ libraries.`
      : `Delete “${name}”? Your original uploads stay in your library.`;
  };
  // `first` is a function because `cancel` is set only when the content is rendered.
  return (
    <BoardSettingsPopover
      view="delete"
      label="Delete board"
      anchor={props.anchor}
      boardId={state().board.id}
      busy={state().pending}
      first={() => cancel}
      onEscape={back}
      onClose={close}
      isNavigating={() => options.state() !== undefined}
    >
      <BoardSettingsHead
        title="Delete board"
        backLabel="Back to edit board"
        onBack={options.state() && back}
        disabled={deleter.locked()}
        onClose={close}
      />
      <div class="flex flex-col gap-3 px-3 pb-3">
        <p ref={text} tabIndex={-1} class="text-sm leading-[18px] outline-none">
          {question()}
        </p>
        <p role="status" class="text-destructive-text empty:hidden">
          {state().error}
        </p>
        <Show when={state().pending}>
          <p role="status" class="text-muted-foreground">
            Checking board…
          </p>
        </Show>
        <footer class="flex justify-end gap-2">
          <Button ref={cancel} variant="secondary" disabled={state().pending} onClick={back}>
            {deleter.locked() ? "Close" : "Cancel"}
          </Button>
          <Button
            variant="destructive"
            disabled={state().pending}
            aria-busy={state().pending}
            aria-label={state().pending ? "Deleting board" : undefined}
            onClick={() => {
              // The pressed button is disabled while the request is pending and could not keep the
              // focus, so the question takes it beforehand.
              text.focus({ preventScroll: true });
              void deleter.submit();
            }}
          >
            {state().pending ? "Working…" : state().check ? "Check board" : "Delete"}
          </Button>
        </footer>
      </div>
    </BoardSettingsPopover>
  );
}
