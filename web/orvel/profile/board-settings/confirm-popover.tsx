import { Button } from "@ui/kit";
import type { JSX } from "solid-js";
import { BoardSettingsHead, BoardSettingsPopover } from "./frame";

/** Asks before something is done about a board that can't be taken back. */
export function ConfirmBoardPopover(props: {
  view: "leave" | "delete";
  /** "Delete board" */
  label: string;
  anchor: HTMLElement | undefined;
  boardId: string;
  backLabel?: string;
  /** While the answer of the service isn't known, nothing else can be done about the board. */
  locked: boolean;
  pending: boolean;
  /** What the person reads meanwhile. */
  pendingText: string;
  error: string | null | undefined;
  /** Whether it came from the other options, and leads back to them. */
  isNavigating(): boolean;
  onBack(): void;
  onClose(): void;
  question: JSX.Element;
  action: string;
  /** Of the button while it waits. */
  actionLabel?: string | undefined;
  disabled?: boolean;
  onConfirm(): void;
}) {
  let cancel!: HTMLButtonElement;
  let text!: HTMLParagraphElement;
  return (
    <BoardSettingsPopover
      view={props.view}
      label={props.label}
      anchor={props.anchor}
      boardId={props.boardId}
      busy={props.pending}
      first={() => cancel}
      onEscape={props.onBack}
      onClose={props.onClose}
      isNavigating={props.isNavigating}
    >
      <BoardSettingsHead
        title={props.label}
        backLabel={props.backLabel}
        onBack={props.isNavigating() ? props.onBack : undefined}
        disabled={props.locked}
        onClose={props.onClose}
      />
      <div class="flex flex-col gap-3 px-3 pb-3">
        <p ref={text} tabIndex={-1} class="text-sm leading-[18px] outline-none">
          {props.question}
        </p>
        <p role="status" class="text-destructive-text empty:hidden">
          {props.error}
        </p>
        <p role="status" class="text-muted-foreground empty:hidden">
          {props.pending ? props.pendingText : ""}
        </p>
        <footer class="flex justify-end gap-2">
          <Button ref={cancel} variant="secondary" disabled={props.pending} onClick={() => props.onBack()}>
            {props.locked ? "Close" : "Cancel"}
          </Button>
          <Button
            variant="destructive"
            disabled={props.pending || props.disabled}
            aria-busy={props.pending}
            aria-label={props.actionLabel}
            onClick={() => {
              // The button can't be pressed meanwhile, and would lose the keyboard.
              text.focus({ preventScroll: true });
              props.onConfirm();
            }}
          >
            {props.action}
          </Button>
        </footer>
      </div>
    </BoardSettingsPopover>
  );
}
