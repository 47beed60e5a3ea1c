/*
 * Shows the form in which a person picks a folder, makes a new one and confirms the save. The only
 * state it holds is the name being typed for a new folder; the rest comes in as props and goes
 * back through callbacks. It is open while `request` is set. Until `folders` is set, Save and "New
 * folder" are disabled, while an empty list is enough to save.
 */
import { Icon } from "@ui/icons";
import {
  Button,
  ChoiceSelect,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Input,
} from "@ui/kit";
import { createSignal, Show } from "solid-js";
import type { CreationSelection } from "./details";
import { folderOptions, type LibraryFolder, outputFileName } from "./library";

/** A choice must be a text. It never reaches the library. */
const NO_FOLDER = "unorganized";

/** Asks where in the media library an output goes. */
export function SaveToLibraryDialog(props: {
  request: CreationSelection | null;
  /** null while they load. */
  folders: readonly LibraryFolder[] | null;
  /**
   * Shown below the choice. It blocks making a folder, but not saving.
   */
  foldersError: string | null;
  /**
   * null means no folder. The select gets `NO_FOLDER` in its place, and `onChange` turns that back
   * into null.
   */
  folderId: string | null;
  creating: boolean;
  onFolderId: (id: string | null) => void;
  /** Answers whether the folder was made. */
  onCreateFolder: (name: string) => Promise<boolean>;
  onSave: () => void;
  onClose: () => void;
}) {
  // null hides the row for a new folder, while an empty text shows it with nothing typed yet. That
  // is why the row is tested against null and not for truthiness.
  const [newName, setNewName] = createSignal<string | null>(null);
  const create = async () => {
    const name = newName()?.trim();
    // Enter gets here without the Create button, so its conditions are checked again: "   " trims
    // to nothing and isn't sent. The row closes only when the folder was made; otherwise the typed
    // name stays for another try.
    if (name && !props.creating && (await props.onCreateFolder(name))) setNewName(null);
  };
  // A function, so that the choices are worked out again when `folders` changes, as after a new
  // folder was made.
  const choices = () =>
    folderOptions(props.folders ?? []).map(({ id, label }) => ({ value: id ?? NO_FOLDER, label }));
  return (
    <Dialog open={!!props.request} onOpenChange={(open) => !open && props.onClose()} preventScroll={false}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Save to media library</DialogTitle>
          <DialogDescription>
            <Show when={props.request}>
              {(request) => (
                <>
                  Saves <b class="font-medium">{outputFileName(request().job, request().output, "")}</b> as a
                  library file you can use in any Studio project. Choose the folder it goes to.
                </>
              )}
            </Show>
          </DialogDescription>
        </DialogHeader>
        <Show when={props.folders} fallback={<span role="status">Loading folders…</span>}>
          <ChoiceSelect
            label="Folder"
            value={props.folderId ?? NO_FOLDER}
            choices={choices()}
            onChange={(id) => props.onFolderId(id === NO_FOLDER ? null : id)}
          />
        </Show>
        <Show when={props.foldersError}>
          <span role="status" class="text-muted-foreground">
            {props.foldersError}
          </span>
        </Show>
        <Show
          when={newName() !== null}
          fallback={
            <Button
              variant="ghost"
              class="self-start pr-2.5 pl-1"
              disabled={!props.folders || !!props.foldersError}
              onClick={() => setNewName("")}
            >
              <Icon name="navigation.folder" />
              New folder
            </Button>
          }
        >
          <div class="flex gap-2">
            <Input
              ref={(input) => queueMicrotask(() => input.focus())}
              placeholder="Folder name"
              aria-label="New folder name"
              maxLength={80}
              value={newName() ?? ""}
              onInput={(event) => setNewName(event.currentTarget.value)}
              on:keydown={(event: KeyboardEvent) => {
                // While an input method is composing, Enter only accepts its suggestion and must
                // not create a folder from half a name.
                if (event.key === "Enter" && !event.isComposing) void create();
                // `on:` puts the listener on the input itself. Solid would handle a delegated
                // `onKeyDown` only at the document, too late to keep the event from elements in
                // between.
                if (event.key !== "Escape") return;
                // Only the row closes, not the dialog.
                event.stopPropagation();
                setNewName(null);
              }}
            />
            <Button variant="secondary" disabled={props.creating || !newName()?.trim()} onClick={create}>
              {props.creating ? "Creating…" : "Create"}
            </Button>
            <Button variant="ghost" disabled={props.creating} onClick={() => setNewName(null)}>
              Cancel
            </Button>
          </div>
        </Show>
        <DialogFooter>
          <Button variant="secondary" onClick={() => props.onClose()}>
            Cancel
          </Button>
          <Button disabled={!props.folders} onClick={() => props.onSave()}>
            Save
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
