/*
 * Draws the button over a picture that opens the shared picker for that picture, or closes it
 * again. The component keeps no state of its own: the shared board state tells whether the item
 * counts as saved, is being saved or has its picker open, and a press hands back the item with the
 * button as its trigger.
 */
import { Icon } from "@ui/icons";
import { cn, Spinner } from "@ui/kit";
import { onCleanup, Show } from "solid-js";
import { type MediaItem, mediaLabel } from "../client";
import { useBoards } from "./state";

/** On a picture of the wall: opens the list of boards to save it to. */
export function TileSaveButton(props: { item: MediaItem }) {
  const boards = useBoards();
  const { savedStates, pickerOpen, pick } = boards;
  // Watching lasts as long as the button: what watch returns runs on cleanup.
  onCleanup(savedStates.watch(props.item.id));
  // A save still waiting in the queue counts already, so the look changes before the service has
  // answered.
  const isSaved = () => boards.isSaved(props.item.id, props.item.viewerSaved);
  // Goes by the item's id, whereas pick closes the picker only when the very same button is
  // pressed again.
  const isOpen = () => pickerOpen(props.item.id);
  return (
    <button
      type="button"
      aria-label={
        isSaved() ? `Change boards for ${mediaLabel(props.item)}` : `Save ${mediaLabel(props.item)} to board`
      }
      aria-haspopup="dialog"
      aria-expanded={isOpen()}
      data-saved={isSaved() || undefined}
      class={cn(
        "absolute top-2 right-2 grid size-7 place-items-center rounded-md bg-black/70 text-white opacity-0 transition-opacity duration-leave focus-visible:opacity-100 group-hover:opacity-100 group-hover:duration-0 group-has-focus-visible:opacity-100 aria-expanded:opacity-100 [@media(hover:none)]:hidden",
        (isSaved() || isOpen()) && "bg-white text-black",
      )}
      onClick={(event) => pick(props.item, event.currentTarget)}
    >
      <Show when={!savedStates.pending(props.item.id)} fallback={<Spinner />}>
        <Icon name={isSaved() ? "confirm-check" : "plus-add"} />
      </Show>
    </button>
  );
}
