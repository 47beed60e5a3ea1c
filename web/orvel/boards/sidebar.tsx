/*
 * Draws the column of boards beside the chosen one, with the whole library on top, shared boards
 * in a group of their own and, where given, a chat in a second tab. `createSidebarRows` turns the
 * boards from the props into an ordered, keyed store, draws a few first and the rest later, and
 * decides what can be moved. `BoardSidebarList` passes those results to the drag and keyboard
 * gestures and to the rows. The `rows` map is shared by all of them: each row enters its element
 * on mount, and the gestures and the focus repair look elements up there.
 */
import { ORVEL_BOARD_LIMITS } from "@contracts/orvel";
import { Icon } from "@ui/icons";
import { Button, cn, Tabs, TabsContent, TabsList, TabsTrigger, TooltipIconButton } from "@ui/kit";
import { createEffect, createMemo, createSignal, For, type JSX, onCleanup, onMount, Show } from "solid-js";
import { createStore, reconcile } from "solid-js/store";
import type { MediaItem } from "../client";
import { trackScrollFades } from "./fades";
import { BoardOptionsButton } from "./options-button";
import { type BoardOrderController, movableBoards } from "./order";
import {
  BoardCoverImage,
  BoardMemberAvatars,
  coversOf,
  InboxPreviewThumb,
  NewBoardThumb,
  thumbClass,
} from "./pictures";
import { type BoardRecord, canManageBoard, formatSaveCount, isInbox, ownedBoards } from "./record";
import { type BoardReorderGestures, createBoardReorderGestures } from "./reorder";
import { RowText } from "./row-text";

/** A whole library, in the place of a board. */
export interface LibrarySummary {
  /**
   * Drawn as the picture of the "All saves" row. That row appears only when a summary is passed at
   * all.
   */
  preview: readonly MediaItem[];
  /** Absent until it is known. */
  total?: number;
}
export interface BoardChoice {
  boards: readonly BoardRecord[];
  /** The profile is the person's own. */
  own: boolean;
  /**
   * Compared with the owner of each board to decide which ones can be managed or moved; `own`
   * alone does not settle that, since a person's list can hold boards shared with them.
   */
  viewer: string;
  /** Covers by board, newer than those that the boards name. */
  covers: Readonly<Record<string, string>>;
  /** A board's id, or "all" for the whole library. */
  active: string;
  onSelect(id: string): void;
  allSaves?: LibrarySummary | undefined;
  onCreate?: ((anchor: HTMLElement) => void) | undefined;
  onOptions(board: BoardRecord, anchor: HTMLElement): void;
  /** The board whose options are open. */
  activeOptions: string | undefined;
}
/** The person's chat about their boards, in the place of the boards. */
export interface BoardChat {
  /**
   * The tab is controlled from outside: `select` asks for the other tab, and the view changes once
   * this value does.
   */
  active: boolean;
  select(tab: "boards" | "chat"): void;
  /**
   * This and `body` are functions, so their elements are built at the place and time the sidebar
   * draws them.
   */
  actions(): JSX.Element;
  body(): JSX.Element;
}

/**
 * Number of rows in the first drawing. With 50 boards there are 10 at first, 24 after 300 ms and
 * all 50 after 3 seconds, unless the pointer or the focus enters the sidebar sooner.
 */
const FIRST_ROWS = 10;
/** So many rows are drawn after so many milliseconds. */
const ROWS_AFTER = [
  [24, 300],
  [Number.POSITIVE_INFINITY, 3000],
] as const;
/**
 * Shared by the board rows, "All saves" and "New board" so that they line up. The height `h-11`
 * has to agree with the 44px set aside for board rows that are off the screen.
 */
const rowClass =
  "flex h-11 w-full items-center gap-2 pr-2 pl-3 text-left text-xs hover:bg-accent focus-visible:-outline-offset-2 aria-pressed:bg-accent";
/** Makes room for the button that stands there while the row is under the hand. */
const underOptions =
  "group-hover/board:invisible group-has-focus-visible/board:invisible group-has-aria-expanded/board:invisible";

interface OrderedChoice extends BoardChoice {
  order?: BoardOrderController | undefined;
  /**
   * A second stop beside the controller's own lock; either one switches moving off.
   */
  orderingBlocked: boolean;
}

/** The boards in their order, as many as are drawn by now, and which of them can be moved. */
function createSidebarRows(props: OrderedChoice) {
  // A store rather than a plain memo, because `reconcile` can then update a board in place and
  // `For` keeps the row that belongs to it.
  const [boards, setBoards] = createStore<BoardRecord[]>([]);
  // The inbox is left out before ordering, so it takes no position among the rows. Without a
  // controller the boards keep the order they came in.
  const shown = createMemo(() => {
    const listed = props.boards.filter((board) => !isInbox(board));
    return props.order?.visible(listed) ?? listed;
  });
  const rows = new Map<string, HTMLElement>();
  // Rows are kept while their boards change. One that moves within the page would lose the keyboard.
  createMemo(() => {
    const next = [...shown()];
    // Read before the store changes, while the row still has the focus. Afterwards the browser may
    // already have moved it to the page body.
    const focused = document.activeElement;
    // Also true for a button inside a row. If the focus is elsewhere, say in a text field, nothing
    // is taken away from it.
    const isRow = [...rows.values()].some((row) => row.contains(focused));
    setBoards(reconcile(next, { key: "id" }));
    // The microtask runs after the rows have been moved in the page, so the focus is put back on
    // an element in its final place.
    if (isRow) queueMicrotask(() => (focused as HTMLElement).focus({ preventScroll: true }));
  });
  // Two hundred rows at once would hold up the pictures beside them: the rest comes later, or when somebody turns here.
  const [most, setMost] = createSignal(FIRST_ROWS);
  const showAll = () => setMost(Number.POSITIVE_INFINITY);
  // Inside this loop `rows` is a number and hides the map of the same name.
  for (const [rows, afterMs] of ROWS_AFTER) {
    // `Math.max` keeps a timer from taking rows away. If the pointer enters after 100 ms the limit
    // is already infinite, and the timer at 300 ms leaves it so instead of setting 24.
    const timer = setTimeout(() => setMost((now) => Math.max(now, rows)), afterMs);
    // Without this the timers would go on after the sidebar is gone.
    onCleanup(() => clearTimeout(timer));
  }
  const drawn = createMemo(() => {
    // Draws all when the chosen board lies past the limit, as it could not be scrolled to
    // otherwise. At a limit of 10, index 9 keeps ten rows and index 10 draws the whole list. "all"
    // is no board, gives -1 and keeps the limit.
    const isAll = boards.findIndex(({ id }) => id === props.active) >= most();
    return isAll ? boards : boards.slice(0, most());
  });
  const shared = createMemo(() => drawn().filter(({ viewerRole }) => viewerRole === "editor"));
  // Asks all boards and not just the drawn ones. With 15 own boards and a shared one at the end,
  // the heading "Yours" is there from the start instead of pushing the rows down when the last one
  // is drawn.
  const isShared = createMemo(() => boards.some(({ viewerRole }) => viewerRole === "editor"));
  // Takes every role but "editor", so a board without a role stands here and each drawn board
  // lands in exactly one of the two groups.
  const mine = createMemo(() => drawn().filter(({ viewerRole }) => viewerRole !== "editor"));
  // Works on the full order and not on the drawn part, so the gestures know the true neighbours
  // and the end of the list. On somebody else's profile it is empty.
  const movable = createMemo(() =>
    props.own && props.order ? movableBoards(shown(), props.viewer).map(({ id }) => id) : [],
  );
  // Moving needs a controller that is not locked and at least two boards to swap. The limit counts
  // the owned boards from the props, so one board too many switches moving off for the whole list.
  const canReorder = () =>
    !!props.order &&
    !props.order.locked() &&
    !props.orderingBlocked &&
    movable().length > 1 &&
    ownedBoards(props.boards, props.viewer).length <= ORVEL_BOARD_LIMITS.ordered;
  return { rows, boards, showAll, shared, isShared, mine, movable, canReorder };
}

/** The boards of a profile, beside what is on the chosen one. */
export function BoardSidebarList(
  props: OrderedChoice & {
    /** Whose boards these are. */
    identity: JSX.Element;
    /** Only for the person's own boards. */
    chat?: BoardChat | undefined;
  },
) {
  const { rows, boards, showAll, shared, isShared, mine, movable, canReorder } = createSidebarRows(props);

  const [announcement, announce] = createSignal("");
  // Set when the content is drawn, which is after the gestures are created. That is why they
  // receive a function that reads it and not the element.
  let list!: HTMLDivElement;
  let scroller!: HTMLElement;
  // Takes a function for the same reason: `scroller` has no element yet at this point.
  trackScrollFades(() => scroller);
  // The controller receives `props.boards`, the list as it came in, and not the ordered one on the
  // screen; the id and the target position describe the move.
  const reorder = createBoardReorderGestures(
    movable,
    canReorder,
    (id, to) => void props.order?.move(props.boards, id, to),
    () => list,
    {
      row: (id) => rows.get(id),
      // Read from the store at the time of asking, so a renamed board is announced by its present
      // name.
      name: (id) => boards.find((board) => board.id === id)?.name,
      announce,
    },
  );
  // One function serves both groups. It passes gestures on a person's own profile only, and an
  // options handler just for boards the viewer can manage; without that handler the row draws no
  // options button.
  const row = (board: BoardRecord) => (
    <BoardSidebarRow
      board={board}
      cover={props.covers[board.id]}
      active={props.active === board.id}
      onSelect={() => props.onSelect(board.id)}
      reorder={props.own ? reorder : undefined}
      movable={canReorder() && movable().includes(board.id)}
      rows={rows}
      optionsOpen={props.activeOptions === board.id}
      onOptions={canManageBoard(board, props.viewer) ? (anchor) => props.onOptions(board, anchor) : undefined}
    />
  );
  // The total is compared with undefined, so an empty library still shows its count of 0 and only
  // an unknown one shows none.
  const whole = () => (
    <Show when={props.allSaves}>
      {(library) => (
        <button
          type="button"
          aria-pressed={props.active === "all"}
          class={rowClass}
          onClick={() => props.onSelect("all")}
        >
          <InboxPreviewThumb preview={library().preview} />
          <RowText
            title="All saves"
            meta={library().total === undefined ? undefined : formatSaveCount(library().total!)}
          />
        </button>
      )}
    </Show>
  );
  // `Show` hands over an accessor, hence the double call: the first gets the current handler, the
  // second runs it with the button as the anchor.
  const create = () => (
    <Show when={props.own && props.onCreate}>
      {(onCreate) => (
        <button
          type="button"
          class={cn(rowClass, "text-muted-foreground text-sm hover:text-foreground")}
          onClick={(event) => onCreate()(event.currentTarget)}
        >
          <NewBoardThumb />
          New board
        </button>
      )}
    </Show>
  );

  // A function and not a finished element, because it stands either in the boards tab or alone
  // when there is no chat. Only the branch taken builds it, so `list` and the `rows` map refer to
  // one set of rows.
  const content = () => (
    <>
      <Show when={props.order?.state()?.error}>
        {(error) => (
          <div role="alert" class="mx-2 mb-2 flex flex-wrap gap-1 rounded-lg bg-muted p-2">
            <p class="w-full pb-1">{error()}</p>
            <Button variant="secondary" onClick={() => void props.order?.retry()}>
              Check and retry
            </Button>
            <Button variant="ghost" onClick={() => void props.order?.reload()}>
              Load latest order
            </Button>
          </div>
        )}
      </Show>
      <Show when={canReorder()}>
        <p id={reorder.instructionId} class="sr-only">
          Drag to reorder, or press Alt with the up or down arrow key.
        </p>
      </Show>
      <div ref={list} data-grouped={isShared() || undefined} class="pb-4">
        {/* On somebody else's profile these are theirs. */}
        <Show when={isShared() && props.own}>
          <h3 class="px-3 pb-1 text-muted-foreground">Yours</h3>
        </Show>
        {whole()}
        <For each={mine()}>{row}</For>
        {create()}
        <Show when={shared().length > 0}>
          <h3 class="px-3 pt-3 pb-1 text-muted-foreground">Shared</h3>
          <For each={shared()}>{row}</For>
        </Show>
        <Show when={!props.own && boards.length === 0}>
          <p class="px-3 py-2 text-muted-foreground">No public boards yet.</p>
        </Show>
      </div>
    </>
  );

  // Pointer and focus both call `showAll`, so the remaining rows are added before somebody scrolls
  // or tabs down to them. The status line at the end stays mounted and only its text changes,
  // which lets screen readers notice each announcement.
  return (
    <aside
      ref={scroller}
      aria-label={props.own ? "Your boards" : "Boards"}
      onPointerEnter={showAll}
      onFocusIn={showAll}
      class="feed-scroll board-sidebar flex h-full flex-col overflow-y-auto overscroll-contain bg-background"
    >
      {props.identity}
      <Tabs
        value={props.chat?.active ? "chat" : "boards"}
        onChange={(tab) => props.chat?.select(tab === "chat" ? "chat" : "boards")}
        class="min-h-fit flex-1 gap-0"
      >
        <div class="flex h-10 shrink-0 items-center border-border border-t pr-2 pl-3">
          <Show when={props.chat} fallback={<h2 class="flex-1 font-medium text-sm">Boards</h2>}>
            <TabsList aria-label="Boards and chat" class="flex-1">
              <TabsTrigger value="boards">Boards</TabsTrigger>
              <TabsTrigger value="chat">Chat</TabsTrigger>
            </TabsList>
          </Show>
          <Show
            when={props.chat?.active}
            fallback={
              <Show when={props.own && props.onCreate}>
                {(onCreate) => (
                  <TooltipIconButton
                    icon="plus-add"
                    label="New board"
                    onClick={(event) => onCreate()(event.currentTarget)}
                  />
                )}
              </Show>
            }
          >
            {props.chat?.actions()}
          </Show>
        </div>
        <Show when={props.chat} fallback={content()}>
          {(chat) => (
            <>
              <TabsContent value="boards">{content()}</TabsContent>
              <TabsContent value="chat">{chat().body()}</TabsContent>
            </>
          )}
        </Show>
      </Tabs>
      <p role="status" class="sr-only">
        {announcement()}
      </p>
    </aside>
  );
}

/**
 * Draws one board as a button for choosing it, with the options button laid over its right end.
 * The two are siblings because a button cannot contain another button.
 */
function BoardSidebarRow(props: {
  board: BoardRecord;
  cover: string | undefined;
  active: boolean;
  onSelect(): void;
  /**
   * Undefined on another person's profile. The handlers below then do nothing, and a click falls
   * back to `true` and selects; with gestures present, a false result from `click` holds the
   * selection back.
   */
  reorder: BoardReorderGestures | undefined;
  movable: boolean;
  rows: Map<string, HTMLElement>;
  optionsOpen: boolean;
  /** Only for a board that the person may change anything about. */
  onOptions: ((anchor: HTMLElement) => void) | undefined;
}) {
  // Read once, which is enough because the store is keyed by id: a row is kept for the same board
  // and receives changes to its other fields in place.
  const { id } = props.board;
  let row!: HTMLDivElement;
  // Waits for the mount because the element is not assigned before the markup below has been
  // created.
  onMount(() => props.rows.set(id, row));
  // Removes the entry only while it is still this row's element. When a board changes group, a new
  // row with the same id may have registered already, and its entry has to stay.
  onCleanup(() => props.rows.get(id) === row && props.rows.delete(id));
  // The board that an address names may stand below the window.
  createEffect(() => props.active && row.scrollIntoView({ block: "nearest" }));
  // Rows off the screen are skipped by `content-visibility`, and the 44px stand in for their
  // height, which equals `h-11` at a root size of 16px. Without that size the scroll bar would
  // jump as rows come into view.
  return (
    <div
      ref={row}
      data-reorderable={props.movable || undefined}
      data-shared={props.board.viewerRole === "editor" || undefined}
      class="board-folder group/board relative [contain-intrinsic-size:auto_44px] [content-visibility:auto]"
    >
      <button
        type="button"
        aria-pressed={props.active}
        aria-describedby={props.movable ? props.reorder?.instructionId : undefined}
        aria-keyshortcuts={props.movable ? "Alt+ArrowUp Alt+ArrowDown" : undefined}
        class={cn("board-folder-main", rowClass)}
        onClick={() => (props.reorder?.click(id) ?? true) && props.onSelect()}
        onKeyDown={(event) => props.reorder?.key(event, id)}
        onPointerDown={(event) => props.reorder?.down(event, id)}
        onPointerMove={(event) => props.reorder?.move(event)}
        onPointerUp={(event) => props.reorder?.up(event)}
        onPointerCancel={() => props.reorder?.cancel()}
        onLostPointerCapture={() => props.reorder?.cancel()}
        onDragStart={(event) => props.movable && event.preventDefault()}
      >
        <span class={thumbClass}>
          <BoardCoverImage sources={coversOf(props.board, props.cover)} fallback={<Icon name="bookmark" />} />
        </span>
        <RowText title={props.board.name} meta={formatSaveCount(props.board.count)} />
        <span class={cn("contents", props.onOptions && underOptions)}>
          <BoardMemberAvatars board={props.board} size="sidebar" />
        </span>
        <Show when={props.board.visibility === "private"}>
          <Icon
            name="lock-closed-small"
            title="Private board"
            class={cn("text-muted-foreground", props.onOptions && underOptions)}
          />
        </Show>
      </button>
      <Show when={props.onOptions}>
        {(onOptions) => (
          <BoardOptionsButton
            board={props.board}
            isOpen={props.optionsOpen}
            onPress={onOptions()}
            class="absolute top-2 right-1.5 opacity-0 focus-visible:opacity-100 group-hover/board:opacity-100 group-has-focus-visible/board:opacity-100 aria-expanded:opacity-100"
          />
        )}
      </Show>
    </div>
  );
}
