import { Icon } from "@ui/icons";
import { cn, Spinner } from "@ui/kit";
import { type JSX, Show } from "solid-js";
import type { BoardComposer } from "./composer";
import { BoardComposerForm } from "./composer-form";
import { BoardMemberAvatars, NewBoardThumb } from "./pictures";
import type { BoardRecord } from "./record";
import { RowText } from "./row-text";

/** A row in a list of places where a picture can be saved. */
export const placeRowClass =
  "flex h-11 w-full items-center gap-2.5 pr-2 pl-3 text-left hover:bg-accent focus-visible:-outline-offset-2";

/** What such a row shows, with a mark for whether it is chosen. */
export function SavePlace(props: {
  thumb: JSX.Element;
  title: string;
  meta: string;
  /** Absent for the library alone. */
  board: BoardRecord | undefined;
  chosen: boolean;
  busy?: boolean;
}) {
  return (
    <>
      {props.thumb}
      <RowText title={props.title} meta={props.meta} />
      <Show when={props.board?.visibility === "private"}>
        <Icon name="lock-closed-small" title="Private" class="text-muted-foreground" />
      </Show>
      <Show when={props.board}>{(board) => <BoardMemberAvatars board={board()} size="picker" />}</Show>
      <Show when={!props.busy} fallback={<Spinner label="Saving" class="text-muted-foreground" />}>
        <Icon
          name={props.chosen ? "confirm-check" : "plus-add"}
          class={props.chosen ? undefined : "text-muted-foreground"}
        />
      </Show>
    </>
  );
}

/** The end of such a list: makes another board. */
export function NewBoardRow(props: {
  /** Asks for the new board, once somebody wants one. */
  composer: BoardComposer | undefined;
  ref(row: HTMLButtonElement): void;
  onPress(): void;
}) {
  return (
    <Show
      when={props.composer}
      fallback={
        <button
          ref={props.ref}
          type="button"
          class={cn(placeRowClass, "font-medium text-sm")}
          onClick={() => props.onPress()}
        >
          <NewBoardThumb />
          New board
        </button>
      }
    >
      {(composer) => <BoardComposerForm composer={composer()} />}
    </Show>
  );
}
