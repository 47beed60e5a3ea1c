/*
 * Shows the person's photo as a button that takes a new picture from the file chooser or from a
 * drop. Both ways lead through `take`, which puts an image into the `file` signal and so opens the
 * crop dialog; that dialog saves the photo itself, and its closing empties the signal.
 */
import { displayNameOf, resolveAvatarUrl } from "@service/session";
import { useAuth } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Avatar, cn, toast } from "@ui/kit";
import { createSignal, Show } from "solid-js";
import { AvatarCropDialog } from "./photo-dialog";

/** The person's photo: a press chooses another, and so does a picture that is dropped on it. */
export function AvatarField() {
  const auth = useAuth();
  // Null while no dialog is open. Because the `Show` below is keyed, another file makes a new
  // dialog, and no crop of the former picture is carried over.
  const [file, setFile] = createSignal<File | null>(null);
  const [isOver, setOver] = createSignal(false);
  let chooser!: HTMLInputElement;

  // A drop without a file, such as dragged text, gives undefined and changes nothing.
  function take(chosen: File | undefined) {
    if (!chosen) return;
    // `accept` on the input doesn't apply to a drop, so the type is checked here. Whether the
    // picture can really be opened shows in the dialog.
    if (chosen.type.startsWith("image/")) setFile(chosen);
    else toast.error("Choose an image file");
  }

  return (
    <div class="flex items-center gap-4">
      <button
        type="button"
        aria-label="Change profile photo"
        data-velk-avatar-field
        class={cn(
          "group relative size-16 shrink-0 overflow-hidden rounded-lg",
          isOver() && "outline-2 outline-ring outline-offset-2",
        )}
        onClick={() => chooser.click()}
        onDragOver={(event) => {
          // Without this the browser doesn't allow a drop here, and `onDrop` would not run.
          event.preventDefault();
          setOver(true);
        }}
        onDragLeave={() => setOver(false)}
        onDrop={(event) => {
          // Keeps the browser from opening the dropped file in place of the page.
          event.preventDefault();
          setOver(false);
          // Of several files, the first is taken.
          take(event.dataTransfer?.files[0]);
        }}
      >
        <Avatar
          name={displayNameOf(auth.user())}
          src={resolveAvatarUrl()}
          // The pencil would be drawn across the initial.
          class="size-full rounded-none text-xl group-hover:text-transparent group-focus-visible:text-transparent"
        />
        <span class="absolute inset-0 grid place-items-center bg-black/50 text-white opacity-0 group-hover:opacity-100 group-focus-visible:opacity-100">
          <Icon name="edit-pencil" />
        </span>
      </button>
      <span class="min-w-0">
        <span class="block text-sm">Profile photo</span>
        <span class="text-muted-foreground">Drop a picture on it, or click to choose one.</span>
      </span>
      <input
        ref={chooser}
        type="file"
        accept="image/*"
        hidden
        onChange={(event) => {
          // Comes before the input is emptied, which clears its list of files; the `File` already
          // taken stays usable.
          take(event.currentTarget.files?.[0]);
          // The same file may be chosen again.
          event.currentTarget.value = "";
        }}
      />
      <Show when={file()} keyed>
        {(chosen) => (
          <AvatarCropDialog
            file={chosen}
            onClose={() => setFile(null)}
            onPickAnother={() => chooser.click()}
          />
        )}
      </Show>
    </div>
  );
}
