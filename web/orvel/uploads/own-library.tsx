/*
 * Loads the media library on demand and opens its picker, with a cancellable notice while loading
 * takes long. The import here is for types alone, so the view's code is fetched when the picker is
 * first created. Picked files, or null for a cancel, go to onPick, and a failed load goes to
 * onFail.
 */
import type * as Library from "@library/view";
import { Button, Dialog, DialogContent, DialogTitle, Spinner } from "@ui/kit";
import { createSignal, onCleanup, Show } from "solid-js";
import type { LibraryMedia } from "../root/context";
import { UPLOAD_BATCH_LIMITS } from "./queue";

/**
 * 209,715,200 bytes, for the whole selection together.
 */
const MOST_BYTES = 200 * 2 ** 20;
/** Most often the library is there at once, and a notice would only flicker. */
const NOTICE_MS = 250;

function LibraryOpeningOverlay(props: { onCancel(): void }) {
  const [isLate, setLate] = createSignal(false);
  // The third argument is passed to setLate, so the dialog opens after 250 ms.
  const timer = setTimeout(setLate, NOTICE_MS, true);
  // A library that arrives sooner removes this component, and the timer must go with it.
  onCleanup(() => clearTimeout(timer));
  return (
    <Dialog open={isLate()} onOpenChange={(isOpen) => isOpen || props.onCancel()}>
      <DialogContent class="orvel max-w-72 items-center" showCloseButton={false}>
        <DialogTitle role="status" class="flex items-center gap-1 font-normal text-sm">
          <Spinner />
          Opening media library…
        </DialogTitle>
        <Button variant="secondary" onClick={() => props.onCancel()}>
          Cancel
        </Button>
      </DialogContent>
    </Dialog>
  );
}

/** The person's media library, for choosing what is added to Orvel. */
export function OrvelLibraryPicker(props: {
  media: LibraryMedia;
  onPick(files: File[] | null): void;
  onFail(error: unknown): void;
}) {
  const [library, setLibrary] = createSignal<typeof Library>();
  // Solid's setters call a function they are given, so the module is wrapped in one that returns
  // it.
  import("@library/view").then((loaded) => setLibrary(() => loaded), props.onFail);
  const cancel = () => props.onPick(null);
  return (
    <Show when={library()} fallback={<LibraryOpeningOverlay onCancel={cancel} />}>
      {(library) => {
        const { LibraryFilePicker } = library();
        return (
          <LibraryFilePicker
            label="Orvel"
            media={props.media}
            max={UPLOAD_BATCH_LIMITS.batchMaxFiles}
            maxTotalBytes={MOST_BYTES}
            onPickBatch={props.onPick}
            onClose={cancel}
          />
        );
      }}
    </Show>
  );
}
