/*
 * Builds the list of places where an upload can be saved, works out where its menu stands in the
 * window, and draws it. Boards become options with the library in front, a text query narrows
 * them, and a chosen option's value goes back through onSelect. The list holds no state of its
 * own: query, choice, busy flag, composer and placement all come from its owner. The placement
 * must be worked out first, since the menu is fixed to the window by those numbers.
 */
import { searchForm } from "@ground/basics";
import { cn, Input } from "@ui/kit";
import { For, type JSX, Show } from "solid-js";
import type { BoardComposer } from "../boards/composer";
import { BoardThumb, InboxPreviewThumb } from "../boards/pictures";
import { type BoardRecord, boardTitle, formatSaveCount } from "../boards/record";
import { NewBoardRow, placeRowClass, SavePlace } from "../boards/rows";
import type { MediaItem } from "../client";

/** In pixels. */
export const BOARD_CHOOSER_GEOMETRY = {
  margin: 12,
  gap: 8,
  /** More boards than these can be searched. */
  searchThreshold: 6,
  minWidth: 220,
  maxHeight: { creating: 480, search: 340, plain: 310 },
  /** So much room below is enough to open there. */
  minHeight: { creating: 300, plain: 190 },
} as const;

/**
 * In pixels of the window. For "up", top is where the menu would begin at its full maxHeight, so
 * top + maxHeight is the edge next to the field.
 */
export interface BoardMenuPlacement {
  direction: "down" | "up";
  left: number;
  top: number;
  width: number;
  maxHeight: number;
}

/** Hangs the menu from its field, all of it within the window. */
export function placeBoardMenu(
  field: Pick<DOMRect, "left" | "top" | "bottom" | "width">,
  window: { width: number; height: number },
  hasSearch: boolean,
  isCreating: boolean,
): BoardMenuPlacement {
  // Example: a window of 400 by 800, a field at left 20, top 600, bottom 648, width 360, plain
  // list. Below is 800 - 648 - 12 - 8 = 132, above is 600 - 20 = 580. 132 is less than both 190
  // and 580, so the menu goes up, 310 high, with top 600 - 8 - 310 = 282.
  const { margin, gap, minWidth, maxHeight: most, minHeight } = BOARD_CHOOSER_GEOMETRY;
  // Creating comes before search: the form of a new board gets 480 even where a search field is
  // shown.
  const limit = isCreating ? most.creating : hasSearch ? most.search : most.plain;
  // The menu is as wide as its field unless the window is too narrow. minWidth limits how far the
  // window can shrink it and does not widen a small field: a field of 180 gives 180.
  const width = Math.min(field.width, Math.max(minWidth, window.width - 2 * margin));
  // The inner maximum covers a window too narrow for menu and margins, where the right-hand limit
  // would fall below the margin; left is then 12.
  const left = Math.max(margin, Math.min(field.left, Math.max(margin, window.width - width - margin)));
  const below = window.height - field.bottom - margin - gap;
  const above = field.top - margin - gap;
  // Down is preferred. It is taken with enough room for the kind of content, and also with too
  // little if above offers no more: 150 below and 100 above still opens down.
  const isDown = below >= (isCreating ? minHeight.creating : minHeight.plain) || below >= above;
  // The room on the chosen side is negative when the field stands too near that edge or beyond it,
  // so it is raised to 0 before it is compared.
  const maxHeight = Math.min(
    limit,
    Math.max(0, isDown ? below : above),
    Math.max(0, window.height - 2 * margin),
  );
  const top = isDown
    ? Math.min(field.bottom + gap, window.height - margin - maxHeight)
    : Math.max(margin, field.top - gap - maxHeight);
  return { direction: isDown ? "down" : "up", left, top, width, maxHeight };
}

/**
 * One row of the list and also what the closed field shows. Without a board the row gets the
 * preview of the library as its thumb.
 */
export interface BoardChooserOption {
  name: string;
  meta: string;
  /**
   * Matched after searchForm, so it can be written plainly here. For a board it holds title,
   * visibility and count, so these words can be searched as well as the name.
   */
  searchText: string;
  /** The board's id; empty for the library alone. */
  value: string;
  board?: BoardRecord;
}

/**
 * A private board shows that it is private in place of its number of saves.
 */
export const boardChooserMeta = ({ visibility, count }: BoardRecord): string =>
  visibility === "private" ? "Private board" : formatSaveCount(count);

/** The library alone, then the boards. */
export const buildBoardChooserOptions = (
  boards: readonly BoardRecord[],
  isLoading: boolean,
): BoardChooserOption[] => [
  {
    name: isLoading ? "Loading boards" : "No board",
    meta: "Your library",
    searchText: "all saves library uploads no board",
    value: "",
  },
  ...boards.map((board) => ({
    name: boardTitle(board),
    meta: boardChooserMeta(board),
    searchText: `${boardTitle(board)} ${board.visibility ?? ""} ${board.count}`,
    value: board.id,
    board,
  })),
];

/**
 * Query and text pass through the same searchForm, otherwise they could differ in form and miss
 * each other. The library's row is filtered like the rest, so the result may be empty, and the
 * list then says that no boards were found.
 */
function filterBoardsBySearchText(options: readonly BoardChooserOption[], text: string) {
  const query = searchForm(text.trim());
  return options.filter(({ searchText }) => searchForm(searchText).includes(query));
}

export function OptionThumb(props: { option: BoardChooserOption; preview: readonly MediaItem[] }) {
  return (
    <Show when={props.option.board} fallback={<InboxPreviewThumb preview={props.preview} />}>
      {(board) => <BoardThumb board={board()} />}
    </Show>
  );
}

/** Lists where something can be saved. */
export function BoardChooserList(props: {
  options: readonly BoardChooserOption[];
  query: string;
  showSearch: boolean;
  onQuery(query: string): void;
  value: string;
  preview: readonly MediaItem[];
  /**
   * While true, the search field and the options are disabled and a click beside the menu does not
   * close it.
   */
  busy: boolean;
  onSelect(value: string): void;
  /**
   * Called by the invisible button that fills the window behind the menu. That button cancels
   * mousedown, so pressing it does not take the focus.
   */
  onClose(): void;
  composer: BoardComposer | undefined;
  onNewBoard(): void;
  /**
   * For "up" the menu is fixed by its bottom edge instead of top. With top 282 and maxHeight 310
   * that edge lies at 592, and a list of two rows still ends there, next to the field, rather than
   * hanging at 282.
   */
  placement: BoardMenuPlacement;
  ref?(menu: HTMLElement): void;
  searchRef?(field: HTMLInputElement): void;
  newBoardRef?(row: HTMLButtonElement): void;
}): JSX.Element {
  const shown = () => filterBoardsBySearchText(props.options, props.query);
  return (
    <>
      <button
        type="button"
        aria-label="Close board picker"
        tabIndex={-1}
        class="fixed inset-0 z-10 cursor-default"
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => props.busy || props.onClose()}
      />
      <div
        ref={props.ref}
        data-placement={props.placement.direction}
        data-search={props.showSearch}
        data-creating={props.composer ? true : undefined}
        class="upload-board-select-menu fixed z-10 flex flex-col overflow-hidden rounded-xl border border-border bg-background text-xs shadow-panel"
        style={{
          "--board-menu-max-height": `${props.placement.maxHeight}px`,
          left: `${props.placement.left}px`,
          top: props.placement.direction === "down" ? `${props.placement.top}px` : undefined,
          // A short list stands at its field, also above it.
          bottom:
            props.placement.direction === "up"
              ? `calc(100% - ${props.placement.top + props.placement.maxHeight}px)`
              : undefined,
          width: `${props.placement.width}px`,
          "max-height": `${props.placement.maxHeight}px`,
        }}
      >
        <Show when={props.showSearch}>
          <Input
            ref={props.searchRef}
            type="search"
            aria-label="Search boards"
            placeholder="Search boards"
            autocomplete="off"
            class="mx-2 mt-2 h-8 w-auto shrink-0 text-sm"
            value={props.query}
            disabled={props.busy}
            onInput={(event) => props.onQuery(event.currentTarget.value)}
            onKeyDown={(event) => {
              // The search field may stand within a form, as in the upload dialog, where Enter
              // would submit that form.
              if (event.key === "Enter") event.preventDefault();
            }}
          />
        </Show>
        <div role="listbox" aria-label="Board" class="min-h-0 flex-1 overflow-y-auto py-1">
          <For each={shown()} fallback={<p class="px-3 py-2 text-muted-foreground">No boards found</p>}>
            {(option) => {
              const isChosen = () => option.value === props.value;
              return (
                <button
                  type="button"
                  role="option"
                  aria-selected={isChosen()}
                  data-saved={isChosen() || undefined}
                  data-shared={option.board?.viewerRole === "editor" || undefined}
                  disabled={props.busy}
                  class={cn(placeRowClass, "disabled:opacity-50")}
                  onClick={() => props.onSelect(option.value)}
                >
                  <SavePlace
                    thumb={<OptionThumb option={option} preview={props.preview} />}
                    title={option.name}
                    meta={option.meta}
                    board={option.board}
                    chosen={isChosen()}
                  />
                </button>
              );
            }}
          </For>
        </div>
        <footer class="shrink-0 overflow-y-auto border-border border-t py-1">
          <NewBoardRow
            composer={props.composer}
            ref={(row) => props.newBoardRef?.(row)}
            onPress={props.onNewBoard}
          />
        </footer>
      </div>
    </>
  );
}
