/*
 * Draws the stock browser as rows of chips that scroll sideways, with headings for the pictures
 * below. The chosen state isn't kept here: a press calls a method of `browser`, and `browser.view`
 * then decides which chip is lit and which heading stands. Naming and renaming go through
 * `boardActions` in the same way, whose `isNaming()` and `renaming()` open the text fields. The
 * header and the headings take the same two objects, so they follow one choice together without
 * knowing of each other.
 */
import { STOCK_CATEGORIES } from "@contracts/stock";
import { useAuth } from "@ui/controls";
import { Icon } from "@ui/icons";
import { cn } from "@ui/kit";
import { createEffect, For, type JSX, Show } from "solid-js";
import type { StockBrowserState } from "./browser-state";
import {
  BoardMenu,
  BoardRename,
  CollectionCard,
  NewBoardField,
  StockHeader,
  StockSearchBar,
  type StockSteering,
  StockTabs,
} from "./sidebar";
import { ALL_ASSETS_BOARD } from "./view";

/** A choice in a row that scrolls sideways. */
export function StockFilterChip(props: {
  active: boolean;
  label: string;
  cover?: string;
  /**
   * Not called when `onClear` is given, since the click handler takes `onClear ?? onClick`.
   */
  onClick?: () => void;
  /** Makes the chip one that takes its own choice back. */
  onClear?: () => void;
}) {
  let chip!: HTMLButtonElement;
  // Also runs once when the chip is made, so a chip that arrives already active, such as the one
  // for a search, scrolls itself into view too.
  createEffect(() => {
    if (!props.active) return;
    // Waits until the running update is through, so that the place is measured with the chips it
    // adds or removes. `block: "nearest"` leaves the vertical scrolling alone while the chip is
    // fully visible in that direction.
    queueMicrotask(() => chip.scrollIntoView({ behavior: "smooth", inline: "center", block: "nearest" }));
  });
  return (
    <button
      ref={chip}
      type="button"
      aria-pressed={props.active}
      class={cn(
        "flex h-10 shrink-0 snap-start items-center gap-1.5 rounded-full bg-input px-3.5 text-muted-foreground text-sm",
        props.active && "bg-foreground font-medium text-background",
        props.cover && "pl-1",
      )}
      onClick={() => (props.onClear ?? props.onClick)?.()}
    >
      <Show when={props.cover}>
        {(cover) => <img src={cover()} alt="" class="size-8 rounded-full object-cover" />}
      </Show>
      {props.label}
      <Show when={props.onClear}>
        <span class="sr-only">(clear)</span>
        <Icon name="close-remove-small" class="-mr-1.5 size-4 p-0" />
      </Show>
    </button>
  );
}

/**
 * The negative margin undoes the parent's `px-4`, so chips scroll right to the screen's edge,
 * while the equal padding keeps the first one in line with what stands above. `scroll-px-4` makes
 * snapping stop at that same inset.
 */
export const StockChipGroup = (props: { label: string; children: JSX.Element }) => (
  // biome-ignore lint/a11y/useSemanticElements: a fieldset lays its children out in its own way
  <div
    role="group"
    aria-label={props.label}
    class="-mx-4 flex snap-x gap-1.5 overflow-x-auto scroll-px-4 px-4 [scrollbar-width:none] landscape:col-span-full"
  >
    {props.children}
  </div>
);

/** Stands in the sidebar's place. */
export function StockPhoneHeader(props: StockSteering) {
  // Read out of `props` once, so both must stay the same objects while the header lives. What
  // changes has to be read through them, as `browser.view.tab` is.
  const { browser, boardActions } = props;
  // In landscape the tabs and the search bar share one line, and the chips span both columns
  // below. Outside the library a signed-out person sees the tabs alone.
  return (
    <aside aria-label="Stock" class="shrink-0 border-border border-b bg-background pb-3">
      <StockHeader />
      <div class="grid grid-cols-[minmax(0,1fr)] gap-3 px-4 landscape:grid-cols-2">
        <StockTabs browser={browser} />
        <Show
          when={browser.view.tab === "library"}
          fallback={
            <Show when={useAuth().user()}>
              <BoardChips browser={browser} boardActions={boardActions} />
            </Show>
          }
        >
          <StockSearchBar browser={browser} />
          <CategoryChips browser={browser} />
        </Show>
      </div>
    </aside>
  );
}

function CategoryChips(props: { browser: StockBrowserState }) {
  const { browser } = props;
  // Undefined too while the list doesn't hold the chosen id, so the chip waits until its name and
  // cover are there.
  const collection = () => browser.collections().find(({ id }) => id === browser.view.collectionId);
  const chooseAll = () => browser.chooseCategory(null);
  return (
    <StockChipGroup label="Categories">
      <StockFilterChip
        label="All"
        active={!browser.view.category && !browser.view.collectionId && !browser.view.appliedQuery}
        onClick={chooseAll}
      />
      <Show when={browser.view.appliedQuery}>
        {(query) => (
          <StockFilterChip label={`“${query()}”`} active onClear={() => browser.setQueryDraft("")} />
        )}
      </Show>
      <Show when={collection()}>
        {(chosen) => (
          <StockFilterChip label={chosen().name} cover={chosen().cover} active onClear={chooseAll} />
        )}
      </Show>
      <For each={STOCK_CATEGORIES}>
        {({ id, name }) => (
          <StockFilterChip
            label={name}
            active={browser.view.category === id}
            onClick={() => browser.chooseCategory(id)}
          />
        )}
      </For>
    </StockChipGroup>
  );
}

/**
 * "New board" is never lit, because it opens a field instead of choosing anything. That field
 * stands outside the chip group, so it keeps its place while the chips scroll.
 */
function BoardChips(props: StockSteering) {
  const { browser, boardActions } = props;
  return (
    <>
      <StockChipGroup label="Boards">
        <StockFilterChip
          label="All assets"
          active={browser.view.boardId === ALL_ASSETS_BOARD}
          onClick={() => browser.chooseBoard(ALL_ASSETS_BOARD)}
        />
        <For each={browser.boards()}>
          {({ id, name, cover }) => (
            <StockFilterChip
              label={name}
              cover={cover}
              active={browser.view.boardId === id}
              onClick={() => browser.chooseBoard(id)}
            />
          )}
        </For>
        <StockFilterChip label="New board" active={false} onClick={() => boardActions.setNaming(true)} />
      </StockChipGroup>
      <Show when={boardActions.isNaming()}>
        <NewBoardField actions={boardActions} />
      </Show>
    </>
  );
}

/** What stands above the pictures, and scrolls with them. */
export function StockPhoneHeadings(props: StockSteering) {
  const { browser, boardActions } = props;
  // Orientation isn't asked, so the collections stay when only portrait pictures are wanted.
  const isEverything = () =>
    browser.view.tab === "library" &&
    !browser.view.category &&
    !browser.view.collectionId &&
    !browser.view.appliedQuery;
  // The tab comes first, so that a collection id in the view can't put its name above saved
  // pictures.
  const collection = () =>
    browser.view.tab === "library"
      ? browser.collections().find(({ id }) => id === browser.view.collectionId)
      : undefined;
  const board = () =>
    browser.view.tab === "saved" ? browser.boards().find(({ id }) => id === browser.view.boardId) : undefined;
  // At most one of the three blocks shows: the first needs an empty `collectionId`, the second a
  // matching one, and the third the other tab. The board's row has a fixed height, so swapping its
  // heading for the rename field doesn't move the pictures.
  return (
    <>
      <Show when={isEverything() && browser.collections().length > 0}>
        <h2 class="font-medium text-base">Collections</h2>
        <p class="mt-0.5 mb-3 text-muted-foreground text-sm">Handpicked sets</p>
        <div class="-mx-4 mb-6 flex snap-x gap-2 overflow-x-auto scroll-px-4 px-4 [scrollbar-width:none]">
          <For each={browser.collections()}>
            {(collection) => (
              <CollectionCard browser={browser} collection={collection} class="w-32 shrink-0 snap-start" />
            )}
          </For>
        </div>
        <h2 class="mb-3 font-medium text-base">All images</h2>
      </Show>
      <Show when={collection()}>
        {(chosen) => <h2 class="mb-3 truncate font-medium text-base">{chosen().name}</h2>}
      </Show>
      <Show when={board()}>
        {(chosen) => (
          <div class="mb-3 flex h-8 items-center">
            <div class="min-w-0 flex-1">
              <Show
                when={boardActions.renaming() === chosen().id}
                fallback={<h2 class="truncate font-medium text-base">{chosen().name}</h2>}
              >
                <BoardRename board={chosen()} actions={boardActions} />
              </Show>
            </div>
            <BoardMenu board={chosen()} actions={boardActions} always />
          </div>
        )}
      </Show>
    </>
  );
}
