/*
 * Draws the media library either straight into a main element or inside a dialog. The shell holds
 * the drag state and the dialog card, while the parts below it create the library state and hand
 * it down through a provider. The content reports drags upward through onDragActive, and the
 * shell's window listeners then work out whether the pointer is inside the card. While a drag is
 * outside the card, the dialog fades and lets the pointer through.
 */
import { cn, Dialog, DialogContent, DialogTitle } from "@ui/kit";
import { createEffect, createSignal, onCleanup, onMount, Show } from "solid-js";
import { RemoveFromProjectConfirmDialog } from "../assets/removal";
import { LibraryContent } from "./content";
import { createLibraryState, LibraryProvider, type LibraryViewProps } from "./context";
import { LibraryQuestions } from "./questions";
import { LibraryRail } from "./rail";

/** The media library: over a project, on a page of its own, or to choose files for a form. */
export function LibraryView(props: LibraryViewProps) {
  // Whoever leads here by a link would wait for all that is loaded below.
  const [isHere, setIsHere] = createSignal(false);
  onMount(() => setIsHere(true));
  return (
    <Show when={isHere()}>
      <LibraryShell {...props} />
    </Show>
  );
}

function LibraryShell(props: LibraryViewProps) {
  const [isDragging, setIsDragging] = createSignal(false);
  const [isOutside, setIsOutside] = createSignal(false);
  let card: HTMLElement | undefined;
  const parts = () => <LibraryParts {...props} onDragActive={setIsDragging} />;
  // Files are dragged out onto the canvas behind: while they are, the library steps back.
  const stepsBack = () => isDragging() && isOutside();
  // Runs again when a drag starts or ends. Clearing isOutside at the end lets the next drag begin
  // as inside, until a dragenter or dragover says otherwise.
  createEffect(() => {
    if (!isDragging()) return setIsOutside(false);
    // The dialog keeps the pointer from all that lies behind it.
    const lets = "pointer-events-auto!";
    document.body.classList.add(lets);
    // Takes the class off when the drag ends, and also when the shell goes away in the middle of
    // one.
    onCleanup(() => document.body.classList.remove(lets));
  });
  const listeners = new AbortController();
  onCleanup(() => listeners.abort());
  // Capture on the window hears the event before handlers further down the tree. With no card set,
  // as on the page, the event counts as outside.
  const watch = (name: string, act: (event: DragEvent, isInside: boolean) => void) =>
    window.addEventListener(
      name,
      (event) => {
        if (isDragging()) act(event as DragEvent, card?.contains(event.target as Node) ?? false);
      },
      { capture: true, signal: listeners.signal },
    );
  for (const name of ["dragenter", "dragover"]) {
    watch(name, (event, isInside) => {
      setIsOutside(!isInside);
      // Without this the browser would refuse a drop on the card. Outside it, the answer is left
      // to what lies behind.
      if (isInside) event.preventDefault();
    });
  }
  // The drag ends wherever the drop lands. A drop inside is stopped here, before it reaches
  // handlers further down; one outside travels on untouched.
  watch("drop", (event, isInside) => {
    setIsDragging(false);
    if (!isInside) return;
    event.preventDefault();
    event.stopPropagation();
  });
  // The browser sends no mousedown during a native drag, so one means that the drag is over, even
  // if its dragend never reached the window.
  for (const name of ["dragend", "mousedown"]) watch(name, () => setIsDragging(false));

  return (
    <Show when={!props.page} fallback={<main class="flex h-full">{parts()}</main>}>
      <Dialog open preventScroll={false} onOpenChange={(open) => !open && props.onClose()}>
        <DialogContent
          ref={(element: HTMLElement) => {
            card = element;
          }}
          showCloseButton={false}
          overlayClass={cn(
            "transition-opacity duration-150",
            stepsBack() && "pointer-events-none! opacity-0",
          )}
          class={cn(
            "h-[min(86vh,880px)] w-[min(94vw,1160px)] max-w-none flex-row gap-0 overflow-hidden p-0 transition-opacity duration-150",
            stepsBack() && "pointer-events-none! opacity-8",
          )}
          onOpenAutoFocus={(event) => event.preventDefault()}
          onFocusOutside={(event) => event.preventDefault()}
        >
          <DialogTitle class="sr-only">Media library</DialogTitle>
          {parts()}
        </DialogContent>
      </Dialog>
    </Show>
  );
}

function LibraryParts(props: LibraryViewProps & { onDragActive: (isActive: boolean) => void }) {
  let section: HTMLElement | undefined;
  // The section is passed as a function because its ref is set only when the content renders,
  // after this call.
  const library = createLibraryState(props, () => section);
  return (
    <LibraryProvider value={library}>
      <LibraryRail />
      <i class="w-px shrink-0 bg-seam" />
      <LibraryContent
        ref={(element) => {
          section = element;
        }}
        onDragActive={props.onDragActive}
      />
      <LibraryQuestions />
      <Show when={library.world}>
        <RemoveFromProjectConfirmDialog />
      </Show>
    </LibraryProvider>
  );
}
