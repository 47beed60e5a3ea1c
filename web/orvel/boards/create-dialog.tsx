/*
 * Shows the form for a new board and passes each change to the shared creator, which keeps the
 * form's values. Both fields call creator.edit with the changed value and the other one as it
 * stands, and the result comes back through creator.state(). Once a submission has passed the
 * creator's checks, the state holds an attempt. That disables both fields, so a retry sends the
 * same name and visibility. Dismissing the dialog calls creator.close, which decides whether the
 * state is dropped or only hidden.
 */
import { ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import {
  Button,
  CloseButton,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogTitle,
  focusFirst,
  Input,
  ToggleSwitch,
} from "@ui/kit";
import { createUniqueId, Show } from "solid-js";
import { mediaLabel } from "../client";
import type { CreatorState } from "./creator";
import { useBoards } from "./state";

/**
 * The order of the tests matters, as the later states include the earlier ones. When the board
 * exists but its image isn't confirmed, both board and attempt are set: testing attempt first
 * would offer to create the board again.
 */
function submitLabel({ pending, board, attempt }: CreatorState): string {
  if (pending) return "Creating";
  if (board) return "Retry saving image";
  return attempt ? "Retry creating board" : "Create";
}

/** Asks for a new board's name, and who may see it. */
export function CreateBoardDialog() {
  // State can exist while the dialog is closed: an attempt that was dismissed has open set to
  // false, and comes back with its name and error when the creator is shown again.
  const { creator } = useBoards();
  const errorId = createUniqueId();
  const nameId = createUniqueId();
  let form!: HTMLFormElement;
  let name!: HTMLInputElement;
  // Takes the focus on opening when there is an attempt, because the name field is disabled then
  // and couldn't hold it.
  let submit!: HTMLButtonElement;
  return (
    <Dialog open={!!creator.state()?.open} onOpenChange={(isOpen) => isOpen || creator.close()}>
      <Show when={creator.state()}>
        {(state) => {
          const isPrivate = () => state().visibility === "private";
          // A name of three spaces counts as empty here. This only steers the button:
          // creator.submit normalises the name and checks it again.
          const isReady = () => state().name.trim() !== "" && !state().pending;
          return (
            <DialogContent
              class="orvel max-w-90"
              showCloseButton={false}
              onOpenAutoFocus={focusFirst(() => (state().attempt ? submit : name))}
            >
              <form
                ref={form}
                tabIndex={-1}
                aria-busy={state().pending}
                class="board-create-dialog flex flex-col gap-4 outline-none"
                onSubmit={(event) => {
                  // Without this the browser would send the form itself and load a new page,
                  // losing the state.
                  event.preventDefault();
                  // The pressed button is disabled while the board is made.
                  form.focus({ preventScroll: true });
                  void creator.submit();
                }}
              >
                <header class="-mt-1 -mr-2 flex items-center">
                  <DialogTitle class="flex-1">New board</DialogTitle>
                  <CloseButton disabled={state().pending} onClick={creator.close} />
                </header>
                <Show when={state().item}>
                  {(item) => (
                    <DialogDescription>
                      Save “{mediaLabel(item())}” to this board after creating it.
                    </DialogDescription>
                  )}
                </Show>
                <label for={nameId} class="-mb-2 text-sm">
                  Board name
                </label>
                <Input
                  ref={name}
                  id={nameId}
                  autocomplete="off"
                  maxLength={ORVEL_BOARD_LIMITS.name}
                  class="h-8 text-sm"
                  value={state().name}
                  disabled={!!state().attempt}
                  aria-invalid={state().nameInvalid}
                  aria-describedby={state().error ? errorId : undefined}
                  onInput={(event) => creator.edit(event.currentTarget.value, state().visibility)}
                />
                <div class="flex items-center justify-between text-sm">
                  <span aria-hidden="true">Private board</span>
                  <ToggleSwitch
                    label="Private board"
                    hideLabel
                    checked={isPrivate()}
                    disabled={!!state().attempt}
                    onChange={(isOn) => creator.edit(state().name, isOn ? "private" : "public")}
                  />
                </div>
                <Show when={state().error}>
                  <p id={errorId} role="status" class="board-details-error text-destructive-text">
                    {state().error}
                  </p>
                </Show>
                <Button
                  ref={submit}
                  type="submit"
                  data-active={isReady()}
                  disabled={!isReady()}
                  class="h-8 text-sm"
                >
                  {submitLabel(state())}
                </Button>
              </form>
            </DialogContent>
          );
        }}
      </Show>
    </Dialog>
  );
}
