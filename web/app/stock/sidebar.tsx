/*
 * Draws the side column of the stock browser, along with the header, tabs, search bar, cards and
 * board controls that the phone layout uses again. Controls report to `browser` or `boardActions`
 * and light up from what these say afterwards, so no choice is stored here. The tab picks between
 * the library's list and the saved boards. Library entries call `prefetchEntry` on hover or focus,
 * with the filter that a click would choose. Renaming makes a round trip: the menu starts it,
 * `renaming()` then names the board, its row swaps the name for a field, and the field ends it.
 */
import { STOCK_CATEGORIES } from "@contracts/stock";
import type { StockBoard, StockCollectionEntry } from "@library/stock";
import { InlineRenameField } from "@library/tiles";
import { displayNameOf, resolveAvatarUrl } from "@service/session";
import { openSignIn, SearchField, SegmentedToggle, useAuth } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import {
  Avatar,
  Button,
  cn,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  EmptyState,
  Skeleton,
  TooltipIconButton,
  useMenuActionAfterClose,
} from "@ui/kit";
import { For, type JSX, Show } from "solid-js";
import { PageAccountCorner } from "../rail/account-corner";
import { AppMenu } from "../rail/app-menu";
import type { BoardActions } from "./board-actions";
import type { StockBrowserState } from "./browser-state";
import { BOARD_NAME_LENGTH, BoardCover, BoardNameInput } from "./menus";
import { ALL_ASSETS_BOARD } from "./view";

/**
 * `as const` keeps the values as the literals "library" and "saved" instead of `string`. Both
 * layouts compare `view.tab` with these words, so a changed value has to change there too.
 */
const STOCK_TABS = [
  { value: "library", label: "Library" },
  { value: "saved", label: "Saved" },
] as const;

/**
 * The order counts: the search bar joins these into one strip, rounding the left corners of the
 * first and the right corners of the last.
 */
export const STOCK_ORIENTATIONS: readonly {
  id: "portrait" | "landscape";
  label: string;
  icon: IconName;
}[] = [
  { id: "portrait", label: "Portrait", icon: "aspect-ratio-3-4" },
  { id: "landscape", label: "Landscape", icon: "aspect-ratio-4-3" },
];

/**
 * Several parts take these two out of their props once, so a page has to pass the same objects for
 * as long as they are shown.
 */
export interface StockSteering {
  browser: StockBrowserState;
  boardActions: BoardActions;
}

/**
 * Only the list scrolls, while header, tabs and search stay put. `min-h-0` is needed for that:
 * without it the flex child wouldn't shrink below its content, and `overflow-y-auto` would have
 * nothing to scroll. Changing the tab takes the other list down, so anything kept inside a list
 * would be lost.
 */
export function StockBrowserSidebar(props: StockSteering) {
  return (
    <aside aria-label="Stock" class="flex w-66 shrink-0 flex-col border-seam border-r bg-background">
      <StockHeader />
      <div class="grid grid-cols-[minmax(0,1fr)] gap-2 px-3 pb-2">
        <StockTabs browser={props.browser} />
        <Show when={props.browser.view.tab === "library"}>
          <StockSearchBar browser={props.browser} />
        </Show>
      </div>
      <div class="min-h-0 flex-1 overflow-y-auto px-1 pb-3">
        <Show
          when={props.browser.view.tab === "library"}
          fallback={<SavedList browser={props.browser} boardActions={props.boardActions} />}
        >
          <LibraryList browser={props.browser} />
        </Show>
      </div>
    </aside>
  );
}

export function StockHeader() {
  return (
    <header class="flex h-12 shrink-0 items-center gap-1 pr-3 pl-2">
      <AppMenu />
      <h1 class="flex-1 font-medium text-base">Stock</h1>
      <PageAccountCorner />
    </header>
  );
}

/**
 * `chooseTab` is handed over without its object, so it must not rely on `this`. The same goes for
 * `setQueryDraft` and `endRename` below.
 */
export const StockTabs = (props: { browser: StockBrowserState }) => (
  <SegmentedToggle
    label="Show"
    class="flex-none"
    items={STOCK_TABS}
    value={() => props.browser.view.tab}
    onChange={props.browser.chooseTab}
  />
);

/**
 * The field shows the draft, which isn't yet the applied query. Typing only changes the draft, and
 * submitting passes no text along, so `submitSearch` has to work from what the browser state
 * already holds.
 */
export function StockSearchBar(props: { browser: StockBrowserState }) {
  return (
    <search class="flex gap-1">
      <form
        class="min-w-0 flex-1"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          props.browser.submitSearch();
        }}
      >
        <SearchField
          value={props.browser.view.queryDraft}
          onValue={props.browser.setQueryDraft}
          placeholder="Search the library"
        />
      </form>
      <div class="flex gap-px">
        <For each={STOCK_ORIENTATIONS}>
          {({ id, label, icon }) => {
            // A function, because `For` runs this callback once for an entry: a plain value would
            // stay as it was at the first drawing.
            const isOn = () => props.browser.view.orientation === id;
            // `label` tells what a press will do, so it turns to "Show all" while the filter is
            // on. `aria-label` stays at "Portrait only", since `aria-pressed` already tells the
            // state.
            return (
              <TooltipIconButton
                icon={icon}
                label={isOn() ? "Show all" : `${label} only`}
                aria-label={`${label} only`}
                aria-pressed={isOn()}
                variant="secondary"
                size="icon-square"
                class="rounded-none bg-input text-muted-foreground first:rounded-l-md last:rounded-r-md hover:bg-input-hover aria-pressed:bg-inset aria-pressed:text-inset-foreground"
                onClick={() => props.browser.toggleOrientation(id)}
              />
            );
          }}
        </For>
      </div>
    </search>
  );
}

const Heading = (props: { children: string }) => (
  <h2 class="flex h-7 items-center px-2 text-muted-foreground">{props.children}</h2>
);

/**
 * A count of 0 is left out just like a missing one, because `Show` takes both as false.
 * `aria-current` becomes `undefined` when inactive, which drops the attribute.
 */
export function StockNavItem(props: {
  name: string;
  /** How many pictures there are. */
  count?: number;
  active: boolean;
  onClick: () => void;
  /**
   * Comes on hover and again on focus, so it can run several times before a click, or without one
   * following. It should only prepare, never choose.
   */
  onIntent?: () => void;
}) {
  return (
    <button
      type="button"
      aria-current={props.active || undefined}
      class={cn(
        "flex h-7 w-full items-center rounded-sm px-2 text-left text-muted-foreground hover:bg-accent hover:text-foreground",
        props.active && "bg-accent text-accent-foreground",
      )}
      onClick={() => props.onClick()}
      onPointerEnter={() => props.onIntent?.()}
      onFocus={() => props.onIntent?.()}
    >
      <span class="flex-1">{props.name}</span>
      <Show when={props.count}>{(count) => <span class="text-muted-foreground">{count()}</span>}</Show>
    </button>
  );
}

/**
 * The names come from the fixed `STOCK_CATEGORIES`, so the rows stand before
 * `browser.categories()` has anything. That list only feeds the total beside "All": counts of 12
 * and 30 give 42, and an empty list gives 0, which shows no number.
 */
function LibraryList(props: { browser: StockBrowserState }) {
  const { browser } = props;
  // A search or a collection also unlights "All", though no category is chosen then. Orientation
  // doesn't count.
  const isAll = () => !browser.view.category && !browser.view.collectionId && !browser.view.appliedQuery;
  // The collections have three states. While they load and none is there, four placeholders pulse,
  // starting 0, 110, 220 and 330 ms in. As soon as there is one, cards take their place, even if
  // loading goes on. With none and no loading, the heading goes as well.
  return (
    <>
      <Heading>Categories</Heading>
      <StockNavItem
        name="All"
        count={browser.categories().reduce((sum, { count }) => sum + count, 0)}
        active={isAll()}
        onClick={() => browser.chooseCategory(null)}
        onIntent={() => browser.prefetchEntry({})}
      />
      <For each={STOCK_CATEGORIES}>
        {({ id, name }) => (
          <StockNavItem
            name={name}
            active={browser.view.category === id}
            onClick={() => browser.chooseCategory(id)}
            onIntent={() => browser.prefetchEntry({ category: id })}
          />
        )}
      </For>
      <Show when={browser.areCollectionsLoading() || browser.collections().length > 0}>
        <div class="mt-2">
          <Heading>Collections</Heading>
        </div>
        <div class="grid grid-cols-2 gap-2 px-2">
          <Show
            when={browser.collections().length > 0}
            fallback={
              <For each={[0, 1, 2, 3]}>
                {(index) => (
                  <Skeleton
                    class="aspect-3/4 motion-safe:animate-pulse"
                    style={{ "animation-delay": `${index * 110}ms` }}
                  />
                )}
              </For>
            }
          >
            <For each={browser.collections()}>
              {(collection) => <CollectionCard browser={browser} collection={collection} />}
            </For>
          </Show>
        </div>
      </Show>
    </>
  );
}

/**
 * The fixed 3:4 shape holds the card's place before its lazy picture arrives. Its width comes from
 * the grid here or from `class` on the phone, where `w-32`, 128 px at the usual root size, makes
 * it about 171 px high.
 */
export function CollectionCard(props: {
  browser: StockBrowserState;
  collection: StockCollectionEntry;
  class?: string;
}) {
  // Hover, press and focus can all fire for a single click, so `prefetchEntry` gets the same
  // filter several times in a row.
  const prefetch = () => props.browser.prefetchEntry({ collectionId: props.collection.id });
  const isChosen = () => props.browser.view.collectionId === props.collection.id;
  return (
    <button
      type="button"
      aria-current={isChosen() || undefined}
      class={cn(
        "relative aspect-3/4 overflow-hidden rounded-md bg-muted text-left",
        isChosen() && "outline-2 outline-ring outline-offset-1",
        props.class,
      )}
      onClick={() => props.browser.chooseCollection(props.collection.id)}
      onPointerEnter={prefetch}
      onPointerDown={prefetch}
      onFocus={prefetch}
    >
      <Show when={props.collection.cover}>
        {(cover) => (
          <img src={cover()} alt="" loading="lazy" draggable={false} class="size-full object-cover" />
        )}
      </Show>
      <span class="absolute inset-x-0 bottom-0 truncate bg-linear-to-t from-black/70 to-transparent px-2 pt-6 pb-2 font-medium text-white">
        {props.collection.name}
      </span>
    </button>
  );
}

/**
 * Only 1 takes the singular: 0 gives "0 assets", 1 gives "1 asset".
 */
const assetsText = (count: number) => `${count} ${count === 1 ? "asset" : "assets"}`;

/**
 * Signed out, the invitation replaces everything, "All assets" and "New board" included. `user()`
 * is read inside the markup, so the list appears on signing in without being mounted again.
 */
function SavedList(props: StockSteering) {
  const { browser, boardActions } = props;
  const auth = useAuth();
  const isChosen = (id: string) => browser.view.boardId === id;
  // `field` is `false` for every board but the one being renamed, and `SavedRow` takes that as no
  // field. At the end, the "New board" button and its name field swap places with `isNaming()`.
  // The field's width leaves out 8 px for its `mx-1` margins, 4 on either side.
  return (
    <Show when={auth.user()} fallback={<SignInToSave />}>
      <SavedRow
        mark={<Avatar name={displayNameOf(auth.user()) || "You"} src={resolveAvatarUrl()} class="size-9" />}
        name="All assets"
        detail={assetsText(browser.savedIds().size)}
        isChosen={isChosen(ALL_ASSETS_BOARD)}
        onClick={() => browser.chooseBoard(ALL_ASSETS_BOARD)}
      />
      <For each={browser.boards()}>
        {(board) => (
          <SavedRow
            mark={<BoardCover board={board} class="size-9 rounded-sm" />}
            name={board.name}
            detail={assetsText(board.count)}
            isChosen={isChosen(board.id)}
            onClick={() => browser.chooseBoard(board.id)}
            field={
              boardActions.renaming() === board.id && <BoardRename board={board} actions={boardActions} />
            }
          >
            <BoardMenu board={board} actions={boardActions} />
          </SavedRow>
        )}
      </For>
      <Show
        when={boardActions.isNaming()}
        fallback={
          <Button
            variant="ghost"
            class="h-11 w-full justify-start gap-2 px-1 text-muted-foreground"
            onClick={() => boardActions.setNaming(true)}
          >
            <span class="grid size-9 place-items-center">
              <Icon name="plus-add" />
            </span>
            New board
          </Button>
        }
      >
        <NewBoardField actions={boardActions} class="mx-1 mt-2 w-[calc(100%-8px)]" />
      </Show>
    </Show>
  );
}

/**
 * Leaving the field counts as creating if there is a name: "Sea" is created, while three spaces
 * just close it. Trimming serves only that test, so " Sea " is handed on with its spaces. Creating
 * isn't awaited, and the field stays until `isNaming()` turns false.
 */
export function NewBoardField(props: { actions: BoardActions; class?: string }) {
  const { actions } = props;
  return (
    <BoardNameInput
      class={props.class}
      onCreate={(name) => void actions.create(name)}
      onCancel={() => actions.setNaming(false)}
      onLeave={(name) => (name.trim() ? void actions.create(name) : actions.setNaming(false))}
    />
  );
}

export const SignInToSave = () => (
  <EmptyState
    class="py-10"
    title="Keep what you like"
    action={
      <Button variant="secondary" onClick={openSignIn}>
        Sign in
      </Button>
    }
  >
    Sign in to save images and to sort them into boards.
  </EmptyState>
);

/**
 * The button that chooses the row is an empty layer across it, not a wrapper, because a button
 * can't hold the rename field or the menu's button. The mark and the name lie beneath that layer,
 * so a click on them chooses the row.
 */
function SavedRow(props: {
  mark: JSX.Element;
  name: string;
  detail: string;
  isChosen: boolean;
  onClick: () => void;
  /** Stands in the name's place. */
  field?: JSX.Element;
  /**
   * Must be positioned, as the trigger of `BoardMenu` is with `relative`. Otherwise the button
   * across the row would lie on top and take its clicks.
   */
  children?: JSX.Element;
}) {
  // The button has no text of its own, so `aria-label` gives it the name, also while the field
  // stands in the name's place.
  return (
    <div
      class={cn(
        "group relative flex h-12 items-center gap-2 rounded-sm px-1 hover:bg-accent",
        props.isChosen && "bg-accent",
      )}
    >
      <button
        type="button"
        aria-label={props.name}
        aria-current={props.isChosen || undefined}
        class="absolute inset-0 rounded-sm"
        onClick={() => props.onClick()}
      />
      {props.mark}
      <span class="grid min-w-0 flex-1 gap-0.5">
        <Show when={!props.field} fallback={<span class="relative">{props.field}</span>}>
          <span class="truncate font-medium">{props.name}</span>
          <span class="text-muted-foreground">{props.detail}</span>
        </Show>
      </span>
      {props.children}
    </div>
  );
}

/**
 * Saving and closing are separate: `onCommit` passes the new name with its board, and `onEnd` ends
 * the renaming.
 */
export const BoardRename = (props: { board: StockBoard; actions: BoardActions }) => (
  <InlineRenameField
    value={props.board.name}
    label="Board name"
    maxLength={BOARD_NAME_LENGTH}
    class="h-7 rounded-md px-2"
    onCommit={(name) => void props.actions.commitRename(props.board, name)}
    onEnd={props.actions.endRename}
  />
);

/**
 * Unless `always` is set, the trigger is only made transparent, so it keeps its room and can still
 * be reached by keyboard. It shows on focus, while its menu is open, and on hover over an ancestor
 * with the class `group`, which the caller has to supply. The phone's heading has no such ancestor
 * and sets `always`.
 */
export function BoardMenu(props: { board: StockBoard; actions: BoardActions; always?: boolean }) {
  // Choosing an item only arms its action, to run once the menu has closed. A closing menu gives
  // the focus back to its trigger, which would take it from a rename field opened straight away.
  const later = useMenuActionAfterClose();
  return (
    <DropdownMenu placement="bottom-end">
      <DropdownMenuTrigger
        as={TooltipIconButton}
        icon="more-three-dots-small-horizontal"
        label="Board actions"
        class={cn(
          "relative",
          !props.always &&
            "opacity-0 focus-visible:opacity-100 group-hover:opacity-100 data-[expanded]:opacity-100",
        )}
      />
      <DropdownMenuContent class="min-w-32" onCloseAutoFocus={later.onCloseAutoFocus}>
        <DropdownMenuItem onSelect={() => later.arm(() => props.actions.startRename(props.board))}>
          Rename
        </DropdownMenuItem>
        <DropdownMenuItem danger onSelect={() => later.arm(() => void props.actions.remove(props.board))}>
          Delete
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
