/*
 * Shows the chosen board as a button and opens the menu of boards from it. The placement signal is
 * the centre: it is set while the menu is open and undefined while it is closed, and measuring the
 * field again moves the menu. Choosing an option reports it and closes; composing a new board
 * replaces that step with a form in the same menu. The choice itself belongs to the parent, while
 * query, composer and busy flag live here. Focus is moved a frame later, once the elements are
 * there.
 */
import { Icon } from "@ui/icons";
import { cn } from "@ui/kit";
import { createEffect, createMemo, createSignal, on, onCleanup, Show } from "solid-js";
import { type BoardComposer, createBoardComposer } from "../boards/composer";
import type { BoardRecord } from "../boards/record";
import { RowText } from "../boards/row-text";
import type { MediaItem, OrvelClient } from "../client";
import {
  BOARD_CHOOSER_GEOMETRY,
  BoardChooserList,
  type BoardMenuPlacement,
  buildBoardChooserOptions,
  OptionThumb,
  placeBoardMenu,
} from "./board-chooser";

/**
 * What Tab goes round within the menu. Disabled rows are left out, and the button behind the menu
 * is its sibling, so it is not found either.
 */
const FOCUSABLE =
  'button:not(:disabled), input:not(:disabled), textarea:not(:disabled), select:not(:disabled), a[href], [tabindex]:not([tabindex="-1"])';

/** Where a file is saved: the library alone, or one board besides. */
export function UploadBoardSelect(props: {
  boards: readonly BoardRecord[];
  loading: boolean;
  disabled: boolean;
  value: string;
  preview: readonly MediaItem[];
  client: OrvelClient;
  onChange(boardId: string): void;
  onBoardCreated(board: BoardRecord): void;
  onNotice(text: string | null): void;
  onBusy(isBusy: boolean): void;
}) {
  const [placement, setPlacement] = createSignal<BoardMenuPlacement>();
  const [query, setQuery] = createSignal("");
  const [composer, setComposer] = createSignal<BoardComposer>();
  const [busy, setBusy] = createSignal(false);
  let field!: HTMLDivElement;
  let trigger!: HTMLButtonElement;
  let menu: HTMLElement | undefined;
  let search: HTMLInputElement | undefined;
  let newBoard: HTMLButtonElement | undefined;

  const options = createMemo(() => buildBoardChooserOptions(props.boards, props.loading));
  // A value that matches no option, such as a board that is not in the list yet, falls back to the
  // first. That one always exists, because the library's row is built even without boards.
  const chosen = () => options().find(({ value }) => value === props.value) ?? options()[0]!;
  // Goes by the number of boards, not by what the query leaves: 6 boards have no search field, 7
  // have one.
  const hasSearch = () => props.boards.length > BOARD_CHOOSER_GEOMETRY.searchThreshold;
  const isOpen = () => placement() !== undefined;

  // Measures the field afresh and stores the result. As a stored placement means open, calling
  // this on a closed menu would open it.
  const place = () =>
    setPlacement(
      placeBoardMenu(
        field.getBoundingClientRect(),
        { width: innerWidth, height: innerHeight },
        hasSearch(),
        !!composer(),
      ),
    );
  // By the next frame the menu has been rendered and its refs are set. It may also have been
  // closed by then, so this is asked again before acting.
  const later = (act: () => void) => void requestAnimationFrame(() => isOpen() && act());
  function close(): void {
    // Without this, closing a menu that is not open would still pull the focus to the trigger.
    if (!isOpen()) return;
    setPlacement(undefined);
    setQuery("");
    setComposer(undefined);
    requestAnimationFrame(() => trigger.focus({ preventScroll: true }));
  }
  function open(): void {
    place();
    later(() =>
      (search ?? menu?.querySelector<HTMLElement>("[role=option]:not(:disabled)"))?.focus({
        preventScroll: true,
      }),
    );
  }
  // isOpen reads placement, so every new placement runs this again. The cleanup aborts the former
  // listeners first, and so they do not pile up.
  createEffect(
    on(isOpen, (isOpen) => {
      if (!isOpen) return;
      const listeners = new AbortController();
      const { signal } = listeners;
      addEventListener("resize", place, { signal });
      // Scroll events of an element do not bubble. Capturing on the window hears them from any
      // container around the field.
      addEventListener(
        "scroll",
        ({ target }) => {
          // Scrolling the menu's own list does not move the field, so nothing needs measuring.
          if (!(target instanceof Node && menu?.contains(target))) place();
        },
        { signal, capture: true },
      );
      onCleanup(() => listeners.abort());
    }),
  );
  // The form of a new board has other height limits than the list, so the menu is placed again. It
  // has to go through later: close() clears the composer too, and placing at once would open the
  // menu again.
  createEffect(on(composer, () => later(place), { defer: true }));

  function compose(): void {
    setQuery("");
    props.onNotice(null);
    setComposer(
      createBoardComposer({
        client: props.client,
        // A function, so the names are those of the boards at the time it is called.
        takenNames: () => props.boards.map(({ name }) => name),
        // Kept here to lock the menu and its trigger, and passed on so that the parent can lock
        // what is around them.
        onBusy(isBusy) {
          setBusy(isBusy);
          props.onBusy(isBusy);
        },
        onNotice: props.onNotice,
        onCreated(board) {
          props.onChange(board.id);
          props.onBoardCreated(board);
        },
        // With a board made, the whole menu closes. Otherwise the list comes back and the focus
        // returns to the row that opened the form.
        onCancel(isMade) {
          if (isMade) return close();
          setComposer(undefined);
          later(() => newBoard?.focus({ preventScroll: true }));
        },
      }),
    );
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (!menu) return;
    if (event.key === "Escape" && !event.defaultPrevented) {
      event.preventDefault();
      // The dialog around it would close, too.
      event.stopPropagation();
      // The key is already used up here, so while a board is being made Escape closes neither menu
      // nor dialog. Otherwise it goes back by one step: from the form to the list, from the list
      // to the trigger.
      if (busy()) return;
      if (composer()) composer()!.cancel();
      else close();
    }
    if (event.key !== "Tab") return;
    event.preventDefault();
    event.stopPropagation();
    const all = [...menu.querySelectorAll<HTMLElement>(FOCUSABLE)];
    // Asked after the default is prevented, so the focus stays where it is instead of leaving the
    // menu.
    if (busy() || all.length === 0) return;
    const at = all.indexOf(document.activeElement as HTMLElement);
    // With 5 elements, Shift+Tab on the first gives 5 - 1 = 4, the last, and Tab on the last gives
    // (4 + 1) % 5 = 0. A focus outside the list is -1: Tab then goes to the first and Shift+Tab to
    // the last.
    const next = event.shiftKey ? (at <= 0 ? all.length : at) - 1 : (at + 1) % all.length;
    all[next]!.focus();
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of the menu in it
    <div ref={field} class="upload-field-select" onKeyDown={onKeyDown}>
      <button
        ref={trigger}
        type="button"
        aria-label={`Board: ${chosen().name}`}
        aria-haspopup="listbox"
        aria-expanded={isOpen()}
        disabled={props.disabled || props.loading || busy()}
        class="flex h-12 w-full items-center gap-2.5 rounded-md bg-input pr-2 pl-2 text-left hover:bg-input-hover disabled:pointer-events-none disabled:opacity-50"
        onClick={() => (isOpen() ? close() : open())}
      >
        <OptionThumb option={chosen()} preview={props.preview} />
        <RowText title={chosen().name} meta={chosen().meta} />
        <Icon
          name="chevron-down"
          class={cn("text-muted-foreground transition-transform", isOpen() && "-scale-y-100")}
        />
      </button>
      <Show when={placement()}>
        {(placement) => (
          <BoardChooserList
            ref={(element) => (menu = element)}
            searchRef={(element) => (search = element)}
            newBoardRef={(element) => (newBoard = element)}
            options={options()}
            query={query()}
            showSearch={hasSearch()}
            onQuery={setQuery}
            value={props.value}
            preview={props.preview}
            busy={busy()}
            onSelect={(value) => {
              props.onChange(value);
              close();
            }}
            onClose={close}
            composer={composer()}
            onNewBoard={compose}
            placement={placement()}
          />
        )}
      </Show>
    </div>
  );
}
