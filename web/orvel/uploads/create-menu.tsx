/*
 * Shows a sheet with the ways to add something, and in its place the form for a new board once
 * that is asked for. The composer signal decides between the two views: set means the form,
 * undefined means the actions. Cancelling the composer is the one way back, shared by the Back
 * button and Escape. The sheet counts as open as long as it is mounted, so closing means asking
 * the parent through onClose. On the way out a flag decides whether the trigger gets the focus
 * again.
 */
import { Icon, type IconName } from "@ui/icons";
import { Button, CloseButton, Dialog, DialogContent, DialogTitle } from "@ui/kit";
import { createSignal, Show } from "solid-js";
import { type BoardComposer, createBoardComposer } from "../boards/composer";
import { BoardComposerForm } from "../boards/composer-form";
import type { BoardRecord } from "../boards/record";
import type { OrvelClient } from "../client";

/** On a phone: all that can be added or made, where a thumb reaches it. */
export function CreateMenuSheet(props: {
  client: OrvelClient;
  trigger: HTMLElement;
  /**
   * Read once while the sheet is set up; a later change has no effect.
   */
  initialView?: "actions" | "board";
  onChooseFiles(): void;
  onChooseLink(): void;
  onCreated(board: BoardRecord): void;
  onClose(): void;
}) {
  const [composer, setComposer] = createSignal<BoardComposer>();
  const [busy, setBusy] = createSignal(false);
  const [notice, setNotice] = createSignal("");
  let first: HTMLButtonElement | undefined;
  // Waits a frame, because the action buttons are made anew when the form gives way to them. If
  // the actions were never shown, there is no button and nothing happens.
  const focusFirst = () => requestAnimationFrame(() => first?.focus({ preventScroll: true }));
  /** Another dialog takes over. */
  let givesFocusBack = true;

  // The old notice goes first. onCancel looks at the notice to decide whether to close, so a
  // leftover from an earlier board would keep the sheet open.
  function compose(): void {
    setNotice("");
    setComposer(
      createBoardComposer({
        client: props.client,
        onBusy: setBusy,
        onNotice: setNotice,
        onCreated: props.onCreated,
        // Made and without a notice: the sheet closes. Made with a notice, or given up: the
        // actions come back, with the notice, if there is one, below them.
        onCancel(isMade) {
          // Who could not be added to the board is still to be read.
          if (isMade && !notice()) return props.onClose();
          // Has to come before focusFirst, since clearing the composer is what brings the action
          // buttons back.
          setComposer(undefined);
          focusFirst();
        },
      }),
    );
  }
  // Runs before the first render, so the sheet begins with the form and the actions do not flash
  // up.
  if (props.initialView === "board") compose();

  const Action = (action: {
    icon: IconName;
    title: string;
    copy: string;
    ref?: (button: HTMLButtonElement) => void;
    onClick(): void;
  }) => (
    <button
      ref={action.ref}
      type="button"
      class="flex h-15 items-center gap-3 rounded-lg px-2 text-left hover:bg-accent focus-visible:-outline-offset-2"
      onClick={() => action.onClick()}
    >
      <span class="grid size-11 place-items-center rounded-lg bg-input">
        <Icon name={action.icon} class="size-6 p-0" />
      </span>
      <span class="text-muted-foreground text-xs">
        <b class="block font-medium text-base text-foreground">{action.title}</b>
        {action.copy}
      </span>
    </button>
  );
  // Wraps an action that leads to another dialog. The flag is set before the action runs, because
  // that may close the sheet at once, and the closing handler reads the flag to leave the focus
  // alone.
  const leaveFor = (next: () => void) => () => {
    givesFocusBack = false;
    next();
  };

  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || busy() || props.onClose()}>
      <DialogContent
        class="orvel -mb-4 max-w-none gap-1 self-end rounded-b-none px-3 pt-2 pb-[calc(16px+env(safe-area-inset-bottom))]"
        showCloseButton={false}
        onOpenAutoFocus={(event) => {
          // Keeps the dialog from choosing what to focus; the first action gets it a little later
          // instead.
          event.preventDefault();
          setTimeout(focusFirst);
        }}
        onCloseAutoFocus={(event) => {
          // The dialog's own return of focus is always stopped. The trigger gets it here unless
          // another dialog takes over or the trigger has left the page in the meantime.
          event.preventDefault();
          if (givesFocusBack && props.trigger.isConnected) props.trigger.focus({ preventScroll: true });
        }}
        onEscapeKeyDown={(event) => {
          // The form may have gone back by a step already.
          if (!composer() || event.defaultPrevented) return;
          // Otherwise the dialog would take this Escape as a wish to close. Cancelling the
          // composer leads back to the actions, and with those in view Escape closes the sheet as
          // usual.
          event.preventDefault();
          composer()!.cancel();
        }}
      >
        <header class="flex h-11 items-center">
          <Show when={composer()}>
            {(composer) => (
              <Button
                variant="ghost"
                size="icon-square"
                aria-label="Back"
                disabled={busy()}
                onClick={() => composer().cancel()}
              >
                <Icon name="chevron-left" />
              </Button>
            )}
          </Show>
          <DialogTitle class="flex-1 pl-2 text-lg">{composer() ? "Create board" : "Create"}</DialogTitle>
          <CloseButton
            aria-label="Close create menu"
            disabled={busy()}
            class="size-11"
            onClick={() => props.onClose()}
          />
        </header>
        <Show
          when={composer()}
          fallback={
            <div class="flex flex-col gap-1">
              <Action
                ref={(button) => (first = button)}
                icon="upload"
                title="Upload media"
                copy="Add photos or video from this device"
                onClick={leaveFor(props.onChooseFiles)}
              />
              <Action
                icon="link"
                title="Save from link"
                copy="Turn a web reference into a save"
                onClick={leaveFor(props.onChooseLink)}
              />
              <Action
                icon="bookmark"
                title="Create board"
                copy="Start a new public or private board"
                onClick={compose}
              />
            </div>
          }
        >
          {(composer) => (
            // The sheet has a title and a way back already.
            <div class="[&_form>header]:hidden">
              <BoardComposerForm composer={composer()} />
            </div>
          )}
        </Show>
        <Show when={notice()}>
          <p class="px-3 text-muted-foreground text-sm">{notice()}</p>
        </Show>
      </DialogContent>
    </Dialog>
  );
}
