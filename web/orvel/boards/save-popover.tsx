/*
 * Draws the list of boards that hangs from a picture's button, and lets the person mark boards or
 * make a new one. A pick in the shared boards state mounts a popover, which creates its own picker
 * state and measures its place from the trigger. Rows read that state and hand presses back to it.
 * The popover goes when the pick is cleared: by its button, Escape, a press outside, a scroll
 * outside or a change of address. How it was closed decides whether the trigger gets the focus
 * back.
 */
import { Button, CloseButton, cn, Spinner } from "@ui/kit";
import { createEffect, createSignal, For, on, onCleanup, onMount, Show } from "solid-js";
import { type MediaItem, mediaLabel } from "../client";
import { useOrvel } from "../root/context";
import { type AnchoredPlacement, placeAnchored, wrapFocus } from "./anchored";
import { BoardThumb, InboxPreviewThumb } from "./pictures";
import { type BoardRecord, boardTitle, formatSaveCount, isInbox } from "./record";
import { NewBoardRow, placeRowClass, SavePlace } from "./rows";
import { createSavePicker, type SavePicker as Picker } from "./save-picker";
import { useBoards } from "./state";

/**
 * In pixels, for both the placing and the style; the two have to agree or the popover would be
 * placed for another width.
 */
const WIDTH = 288;

/** Hangs from a picture's button for as long as the person chooses boards for it. */
export function SavePicker() {
  const boards = useBoards();
  const { place } = useOrvel();
  // Deferred, so that only a later change of address closes the list, not the first run of this
  // effect.
  createEffect(on(place.url, boards.closePicker, { defer: true }));
  // `keyed` builds a new popover for each new pick. That is needed because the popover takes
  // `item` and `trigger` out of its props once and would not follow a change.
  return (
    <Show when={boards.picked()} keyed>
      {({ item, trigger }) => <SaveToBoardPopover item={item} trigger={trigger} />}
    </Show>
  );
}

/** A board, with a mark that says whether the picture is there; a press changes that. */
function BoardRow(props: { board: BoardRecord; picker: Picker }) {
  const { picker } = props;
  const boards = useBoards();
  const isIn = () => picker.isIn(props.board);
  const isBusy = () => picker.isBusy(props.board);
  // `aria-disabled` leaves the button focusable and clickable, unlike `disabled`, so the click
  // handler has to ask `canToggle` itself.
  return (
    <button
      type="button"
      aria-pressed={isIn()}
      aria-disabled={!picker.canToggle()}
      data-saved={isIn() || undefined}
      data-shared={props.board.viewerRole === "editor" || undefined}
      data-pending={isBusy() || undefined}
      class={cn(
        placeRowClass,
        "transition-opacity duration-leave",
        // A short look at the service is no reason to flicker.
        !picker.canToggle() && !isBusy() && "cursor-default opacity-62 delay-200",
      )}
      onClick={() => picker.canToggle() && void picker.toggle(props.board)}
    >
      <SavePlace
        thumb={
          <Show
            when={isInbox(props.board)}
            fallback={<BoardThumb board={props.board} cover={boards.covers()[props.board.id]} />}
          >
            <InboxPreviewThumb preview={boards.preview()} />
          </Show>
        }
        title={boardTitle(props.board)}
        meta={isInbox(props.board) ? "Default" : formatSaveCount(props.board.count)}
        board={props.board}
        chosen={isIn()}
        busy={isBusy()}
      />
    </button>
  );
}

/** The person's boards, and a way to make another one. */
export function SaveToBoardPopover(props: { item: MediaItem; trigger: HTMLElement }) {
  const { item, trigger } = props;
  const boards = useBoards();
  const picker = createSavePicker(item);
  const { status, composer, isComposing, notice, shared } = picker;
  // Only holds until the first measuring on mount.
  const [placement, setPlacement] = createSignal<AnchoredPlacement>({ left: 12, top: 12, room: 520 });
  let panel!: HTMLElement;
  let close!: HTMLButtonElement;
  let newBoard: HTMLButtonElement | undefined;
  let scroller!: HTMLDivElement;
  let givesFocusBack = true;

  // For a scroll or press elsewhere: pulling the focus back to the trigger would disturb what the
  // person has turned to. The flag must be cleared first, since closing can run the cleanup that
  // reads it at once.
  const dismiss = () => {
    givesFocusBack = false;
    boards.closePicker();
  };
  const measure = () =>
    setPlacement(
      placeAnchored(trigger.getBoundingClientRect(), WIDTH, { width: innerWidth, height: innerHeight }),
    );
  onMount(() => {
    measure();
    // Without `preventScroll` the focus could scroll the page, and the scroll listener added
    // further down would then close the list right after it opened.
    close.focus({ preventScroll: true });
    // One signal takes all three window listeners away together.
    const life = new AbortController();
    onCleanup(() => life.abort());
    const { signal } = life;
    // The pictures find their new places after the event.
    addEventListener("resize", () => setTimeout(measure), { signal });
    // Scroll events of inner elements don't bubble, so the window hears them only while capturing.
    // Scrolling the list of boards itself comes through here too and must not close it.
    addEventListener(
      "scroll",
      ({ target }) => {
        if (!(target instanceof Node && panel.contains(target))) dismiss();
      },
      { signal, capture: true },
    );
    addEventListener(
      "pointerdown",
      ({ target }) => {
        // Its own button closes it by itself.
        const isInside = target instanceof Node && (panel.contains(target) || trigger.contains(target));
        // While a board is being made, a press outside leaves the popover open, so its result
        // still has a place to appear.
        if (!isInside && !isComposing()) dismiss();
      },
      { signal, capture: true },
    );
  });
  onCleanup(() => {
    // The trigger may have left the page in the meantime, and then there is nothing to focus.
    if (givesFocusBack && trigger.isConnected) trigger.focus({ preventScroll: true });
  });

  const compose = () =>
    picker.compose({
      // Both callbacks wait a frame, so that the new row or the returning button is in the page
      // before it is scrolled to or focused.
      onMade: () => requestAnimationFrame(() => scroller.scrollTo(0, 0)),
      onClosed: () => requestAnimationFrame(() => newBoard?.focus({ preventScroll: true })),
    });
  const onKeyDown = (event: KeyboardEvent) => {
    wrapFocus(event, panel);
    // Escape is kept from handlers further out even when it does nothing here, as while a board is
    // being made. Otherwise it goes one step back: the first press cancels an open composer, the
    // next closes the list.
    if (event.key !== "Escape") return;
    event.preventDefault();
    event.stopPropagation();
    if (isComposing()) return;
    if (composer()) composer()!.cancel();
    else boards.closePicker();
  };

  // Without a `bottom` the popover hangs below and is fixed by its `top`; with one it is fixed by
  // its lower edge. `room` caps the height, and the middle part scrolls within it.
  return (
    <section
      ref={panel}
      role="dialog"
      aria-label={`Save ${mediaLabel(item)} to board`}
      tabIndex={-1}
      data-placement={placement().bottom === undefined ? "below" : "above"}
      data-creating={composer() ? "" : undefined}
      class="media-save-popover fixed z-50 flex flex-col overflow-hidden rounded-xl border border-border bg-background text-foreground text-xs shadow-panel outline-none"
      style={{
        width: `${WIDTH}px`,
        left: `${placement().left}px`,
        top: placement().top === undefined ? undefined : `${placement().top}px`,
        bottom: placement().bottom === undefined ? undefined : `${placement().bottom}px`,
        "max-height": `${placement().room}px`,
      }}
      onKeyDown={onKeyDown}
    >
      <header class="flex h-10 shrink-0 items-center pr-1.5 pl-3">
        <h2 class="flex-1 font-medium text-sm">Save to board</h2>
        <CloseButton
          ref={close}
          aria-label="Close save picker"
          disabled={isComposing()}
          onClick={boards.closePicker}
        />
      </header>
      <div ref={scroller} class="min-h-0 flex-1 overflow-y-auto pb-1">
        <Show when={status() === "error"}>
          <div role="alert" class="flex flex-col items-start gap-2 px-3 py-2 text-muted-foreground">
            Could not load your boards.
            <Button
              variant="secondary"
              onClick={() => {
                // The pressed button disappears as soon as loading starts, so the focus moves to
                // one that stays.
                close.focus({ preventScroll: true });
                void picker.load();
              }}
            >
              Try again
            </Button>
          </div>
        </Show>
        <Show when={status() === "loading" && picker.isEmpty()}>
          <p role="status" class="flex h-11 items-center gap-1 px-2 text-muted-foreground">
            <Spinner /> Loading boards
          </p>
        </Show>
        <For each={picker.mine()}>{(board) => <BoardRow board={board} picker={picker} />}</For>
        <Show when={shared().length > 0}>
          <h3 class="px-3 pt-2 pb-1 text-muted-foreground">Shared</h3>
          <For each={shared()}>{(board) => <BoardRow board={board} picker={picker} />}</For>
        </Show>
      </div>
      <Show when={picker.error()}>
        <p role="alert" class="px-3 py-2 text-destructive-text">
          {picker.error()}
        </p>
      </Show>
      <Show when={notice()}>
        <p role="status" class="px-3 py-2 text-muted-foreground">
          {notice()}
        </p>
      </Show>
      <footer class="shrink-0 border-border border-t py-1">
        <NewBoardRow composer={composer()} ref={(row) => (newBoard = row)} onPress={compose} />
      </footer>
    </section>
  );
}
