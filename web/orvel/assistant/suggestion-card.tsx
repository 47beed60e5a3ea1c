/*
 * Draws a suggested plan as a card in the chat: a row for each board in the preview, notes on
 * order and completeness, and a button to accept it. The card holds no state and changes no boards
 * itself; a click calls onAccept and the owner does the rest. Pictures come in separately by save
 * id, possibly after the card is drawn, so the covers read them through functions that Solid runs
 * again when the map changes.
 */
import { Icon } from "@ui/icons";
import { Button, cn } from "@ui/kit";
import { For, Index, Show } from "solid-js";
import type { OrganisePreviewRow } from "../organise/preview";
import { boardChangesText } from "../organise/words";
import type { OrganiseSuggestion } from "./tools";

/**
 * From the id of a save to an address that an img can load. An id without an entry has no picture,
 * or none yet.
 */
type Pictures = ReadonlyMap<string, string>;

/** What a plan would make of the member's boards. Nothing happens before they say so. */
export function OrganiseSuggestionCard(props: {
  suggestion: OrganiseSuggestion;
  pictures: Pictures;
  disabled: boolean;
  /** Leaves out the button, for a plan that has had its answer. */
  onAccept?: () => void;
}) {
  // One new board is enough for "Make these boards", even where the plan also changes others.
  const hasNew = () => props.suggestion.boards.some(({ isNew }) => isNew);
  return (
    <section aria-label="Suggested boards" class="flex flex-col gap-2 rounded-xl bg-card p-2 text-sm">
      <ul class="flex flex-col gap-1">
        <For each={props.suggestion.boards}>
          {(board) => <SuggestedBoard board={board} pictures={props.pictures} />}
        </For>
      </ul>
      <Show when={props.suggestion.reordered}>
        <p class="px-1 text-muted-foreground text-xs">Your boards also get a new order.</p>
      </Show>
      <Show when={props.suggestion.truncated}>
        <p class="px-1 text-muted-foreground text-xs">
          Only your newest saves were read, so some may not be included.
        </p>
      </Show>
      <Show when={props.onAccept}>
        {(accept) => (
          <Button class="w-full" disabled={props.disabled} onClick={() => accept()()}>
            {hasNew() ? "Make these boards" : "Make these changes"}
          </Button>
        )}
      </Show>
    </section>
  );
}

/**
 * One row: cover, name, and a line on what changes. A deleted board stays in the list, struck
 * through.
 */
function SuggestedBoard(props: { board: OrganisePreviewRow; pictures: Pictures }) {
  // The filter drops empty parts, so that no separator stands alone.
  const changes = () =>
    [boardChangesText(props.board), props.board.private && "Private"].filter(Boolean).join(" | ");
  // A board that gains nothing has no cover. The empty span is as wide as one, which keeps the
  // names in line.
  const hasCover = () => props.board.isNew || props.board.joining.length > 0;
  return (
    <li class="flex min-h-10 min-w-0 items-center gap-2">
      <Show when={hasCover()} fallback={<span class="w-10 shrink-0" />}>
        <SuggestionCovers ids={props.board.joining} pictures={props.pictures} />
      </Show>
      <div class="min-w-0">
        <p
          title={props.board.name}
          class={cn("truncate font-medium", props.board.deleted && "text-muted-foreground line-through")}
        >
          {props.board.name}
        </p>
        <p class="truncate text-muted-foreground text-xs">{changes()}</p>
      </div>
    </li>
  );
}

/**
 * The cells of the two by two grid. With three pictures found there are still four tiles, and the
 * last, being undefined, draws an empty span.
 */
const TILES = 4;

/** Some of what a board would hold. */
function SuggestionCovers(props: { ids: readonly string[]; pictures: Pictures }) {
  // Ids without a picture fall out before the cut, so a missing one does not use up a tile that a
  // later save could fill.
  const found = () => props.ids.flatMap((id) => props.pictures.get(id) ?? []).slice(0, TILES);
  /** One picture alone, else a full grid. */
  const tiles = () => Array.from({ length: found().length > 1 ? TILES : 1 }, (_, at) => found()[at]);
  // Index keeps tiles by position, so a picture that arrives later goes into the tile that is
  // already there.
  return (
    <div class="size-10 shrink-0 overflow-hidden rounded-md bg-input">
      <Show
        when={found().length}
        fallback={
          <span class="grid size-full place-items-center text-muted-foreground">
            <Icon name="navigation.folder" />
          </span>
        }
      >
        <div class={cn("grid size-full gap-px", found().length > 1 && "grid-cols-2 grid-rows-2")}>
          <Index each={tiles()}>
            {(picture) => (
              <Show when={picture()} fallback={<span />}>
                {(address) => (
                  <img src={address()} alt="" draggable={false} class="size-full min-h-0 object-cover" />
                )}
              </Show>
            )}
          </Index>
        </div>
      </Show>
    </div>
  );
}
