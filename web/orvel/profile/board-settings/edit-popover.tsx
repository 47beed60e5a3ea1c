/*
 * Shows a board's name field, privacy button and save button, and hands what the person does to
 * the shared editor from useBoardSettings. Typing goes to editor.edit and submitting to
 * editor.submit, while the privacy button saves at once through editor.setPrivacy. What the form
 * shows comes back through props.state, so the field holds no separate draft. While a change is
 * pending or unconfirmed, editor.locked() makes the name read-only and stops the privacy, delete
 * and back buttons.
 */
import { ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import { Icon } from "@ui/icons";
import { Button, Input, TooltipIconButton } from "@ui/kit";
import { createUniqueId, Show } from "solid-js";
import type { EditorState } from "./editor";
import { BoardSettingsHead, BoardSettingsPopover } from "./frame";
import { useBoardSettings } from "./state";

const BOARD_VISIBILITY_HINTS = {
  private: "Private. Only you and people you invite can see it.",
  unlisted: "Unlisted. Only people with the link can see it.",
  public: "Public. Anyone can see it.",
} as const;

/** A board's name, and who may see it. */
export function EditBoardPopover(props: { state: EditorState; anchor: HTMLElement | undefined }) {
  // The shared close is renamed because close below holds the button element that may get the
  // first focus.
  const { editor, options, open, close: closeAll } = useBoardSettings();
  const state = () => props.state;
  const errorId = createUniqueId();
  const nameId = createUniqueId();
  let form!: HTMLFormElement;
  let name!: HTMLInputElement;
  let close!: HTMLButtonElement;
  // An unlisted board counts as not private, so its button offers "Make private". From private the
  // button leads to public; it doesn't set unlisted.
  const isPrivate = () => state().visibility === "private";
  // A privacy change keeps the label at "Save" while it is pending, since this button didn't start
  // it. An attempt left over after a failure turns the label into "Check and retry".
  const label = () => {
    if (state().pending) return state().privacyAttempt ? "Save" : "Saving";
    return state().attempt ? "Check and retry" : "Save";
  };
  // An unconfirmed attempt can be sent again although the draft is locked, so it needs no further
  // change. A conflict blocks saving until the settings are reloaded.
  const isOff = () => state().pending || state().conflict || (!state().attempt && !editor.changed());
  // With an attempt open the name is read-only, so Close gets the keyboard first. Escape returns
  // to the menu only if options are open and nothing is locked; an edit resumed from its notice
  // has no menu behind it.
  return (
    <BoardSettingsPopover
      view="edit"
      label="Edit board"
      anchor={props.anchor}
      boardId={state().board.id}
      busy={state().pending}
      first={() => (state().attempt ? close : name)}
      onEscape={() => (editor.locked() || !options.state() ? closeAll() : open("menu"))}
      onClose={closeAll}
      isNavigating={() => options.state() !== undefined}
    >
      <BoardSettingsHead
        title="Edit board"
        onBack={options.state() && (() => open("menu"))}
        disabled={editor.locked()}
        closeDisabled={state().pending}
        closeRef={(button) => {
          close = button;
        }}
        onClose={closeAll}
      />
      <form
        ref={form}
        tabIndex={-1}
        class="flex flex-col gap-2 px-3 pb-3 outline-none"
        onSubmit={(event) => {
          event.preventDefault();
          // The pressed button becomes disabled while the save is pending. Moving focus to the
          // form, focusable through its tabIndex of -1, keeps the keyboard inside the dialog.
          form.focus({ preventScroll: true });
          void editor.submit();
        }}
      >
        <label for={nameId} class="text-muted-foreground">
          Board name
        </label>
        <Input
          ref={name}
          id={nameId}
          autocomplete="off"
          maxLength={ORVEL_BOARD_LIMITS.name}
          class="h-8 text-sm"
          value={state().name}
          readOnly={editor.locked()}
          aria-invalid={state().nameInvalid}
          aria-describedby={state().error ? errorId : undefined}
          onInput={(event) => editor.edit(event.currentTarget.value, state().visibility)}
        />
        <p class="text-muted-foreground">{BOARD_VISIBILITY_HINTS[state().visibility]}</p>
        <p id={errorId} role="status" class="text-destructive-text empty:hidden">
          {state().error}
        </p>
        <Show when={state().pending}>
          <span role="status" class="sr-only">
            Saving
          </span>
        </Show>
        <Show when={state().conflict}>
          <Button
            variant="secondary"
            disabled={state().pending}
            onClick={() => {
              // Focus moves first here too, because reloading disables this button and success
              // removes it.
              form.focus({ preventScroll: true });
              void editor.reload();
            }}
          >
            Reload latest settings
          </Button>
        </Show>
        <footer class="flex items-center gap-1">
          <TooltipIconButton
            icon={<Icon name={isPrivate() ? "lock-closed" : "lock-open"} />}
            label={isPrivate() ? "Make public" : "Make private"}
            aria-label="Private board"
            pressed={isPrivate()}
            aria-disabled={editor.locked()}
            onClick={() => editor.locked() || void editor.setPrivacy(isPrivate() ? "public" : "private")}
          />
          <TooltipIconButton
            icon="trash-outline"
            label="Delete board"
            aria-disabled={editor.locked()}
            onClick={() => editor.locked() || open("delete")}
          />
          <Button type="submit" disabled={isOff()} data-active={editor.changed()} class="ml-auto text-sm">
            {label()}
          </Button>
        </footer>
      </form>
    </BoardSettingsPopover>
  );
}
