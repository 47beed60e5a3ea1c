/*
 * Puts the board buttons beside one picture and connects them to the shared board state. Removal
 * works on the board named in the page's address and is offered only while it is available and its
 * state is certain; when uncertain, a button to load the boards again takes its place. Saving only
 * hands the item and the pressed button to pick.
 */
import { Button, toast } from "@ui/kit";
import { Show } from "solid-js";
import { useOrvel } from "../app/context";
import type { MediaItem } from "../client";
import { isMemberId } from "./record";
import { createBoardRemoval } from "./removal";
import { useBoards } from "./state";

/** Beside an open picture: saves it to boards, and takes it off the one that it was opened from. */
export function MediaBoardActions(props: { item: MediaItem }) {
  const { client, place } = useOrvel();
  const { saves, creator, savedStates, picked, pick } = useBoards();
  const removal = createBoardRemoval(
    client,
    saves,
    () => {
      // Evaluated on each call, so it follows the address and the item shown. The parameter board
      // counts only where boardId is absent, and an id that isMemberId refuses gives null, which
      // leaves no target for removal.
      const { searchParams } = place.url();
      const boardId = searchParams.get("boardId") ?? searchParams.get("board");
      return isMemberId(boardId) ? { itemId: props.item.id, boardId } : null;
    },
    creator.locked,
    () => toast("Removed from the board.", { duration: 6000 }),
  );
  const isSaved = () => savedStates.value(props.item.id, props.item.viewerSaved);
  return (
    <div class="flex flex-wrap items-center justify-end gap-2">
      <Show when={removal.state().error}>
        <p role="alert" class="w-full text-right text-destructive-text">
          {removal.state().error}
        </p>
      </Show>
      <Show when={removal.state().uncertain}>
        <Button variant="ghost" class="text-sm max-md:h-11" onClick={() => void removal.refresh()}>
          Retry loading boards
        </Button>
      </Show>
      <Show when={removal.available() && !removal.state().uncertain}>
        <Button
          variant="ghost"
          class="text-sm aria-disabled:opacity-50 max-md:h-11"
          aria-disabled={removal.busy()}
          onClick={() => void removal.remove()}
        >
          Remove from board
        </Button>
      </Show>
      <Button
        class="text-sm max-md:h-11 max-md:px-4"
        variant={isSaved() ? "secondary" : "default"}
        aria-haspopup="dialog"
        aria-expanded={picked()?.item.id === props.item.id}
        onClick={(event) => pick(props.item, event.currentTarget)}
      >
        {isSaved() ? "Saved" : "Save to board"}
      </Button>
    </div>
  );
}
