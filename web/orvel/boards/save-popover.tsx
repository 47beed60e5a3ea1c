import { Icon } from "@ui/icons";
import { Button, CloseButton, cn, Spinner } from "@ui/kit";
import {
  createEffect,
  createMemo,
  createRoot,
  createSignal,
  For,
  on,
  onCleanup,
  onMount,
  Show,
} from "solid-js";
import { createStore, reconcile } from "solid-js/store";
import { useOrvel } from "../app/context";
import { createLatestRun, READ_MS } from "../changes/latest";
import { type MediaItem, mediaLabel } from "../client";
import { mediaSources } from "../media/sources";
import { type AnchoredPlacement, placeAnchored } from "./anchored";
import { type BoardComposer, createBoardComposer } from "./composer";
import { BoardComposerForm } from "./composer-form";
import { BoardMemberAvatars, BoardThumb, InboxPreviewThumb, NewBoardThumb } from "./pictures";
import { type BoardRecord, boardTitle, formatSaveCount, isInbox } from "./record";
import { CREATED_SAVE_FAILED, readMembership } from "./save-mutation";
import { useBoards } from "./state";

const WIDTH = 288;
const FOCUSABLE = "button:not(:disabled), input:not(:disabled)";

/** Hangs from a picture's button for as long as the person chooses boards for it. */
export function SavePicker() {
  const boards = useBoards();
  const { place } = useOrvel();
  createEffect(on(place.url, boards.closePicker, { defer: true }));
  return (
    <Show when={boards.picked()} keyed>
      {({ item, trigger }) => <SaveToBoardPopover item={item} trigger={trigger} />}
    </Show>
  );
}

/** The person's boards, each with a mark that says whether the picture is there; a press changes that. */
export function SaveToBoardPopover(props: { item: MediaItem; trigger: HTMLElement }) {
  const { item, trigger } = props;
  const { client, viewer } = useOrvel();
  const boards = useBoards();
  const { saves, creator } = boards;
  // Rows stay where they are while the list is told anew.
  const [list, setList] = createStore<BoardRecord[]>(boards.list().map((board) => ({ ...board })));
  const [membership, setMembership] = createSignal<readonly string[]>([]);
  const [status, setStatus] = createSignal<"loading" | "ready" | "error">("loading");
  const [placement, setPlacement] = createSignal<AnchoredPlacement>({ left: 12, top: 12, room: 520 });
  const [composer, setComposer] = createSignal<BoardComposer>();
  const [isComposing, setComposing] = createSignal(false);
  const [notice, setNotice] = createSignal("");
  const latest = createLatestRun(() => viewer().id);
  let panel!: HTMLElement;
  let close!: HTMLButtonElement;
  let newBoard: HTMLButtonElement | undefined;
  let scroller!: HTMLDivElement;
  let givesFocusBack = true;

  const dismiss = () => {
    givesFocusBack = false;
    boards.closePicker();
  };
  const measure = () =>
    setPlacement(
      placeAnchored(trigger.getBoundingClientRect(), WIDTH, { width: innerWidth, height: innerHeight }),
    );

  const load = () =>
    latest.run(
      async (signal) => {
        setStatus("loading");
        const asked = boards.read(signal);
        const readMine = async () => {
          const ids = await readMembership(client, item.id, signal);
          if (signal.aborted) return;
          setMembership(ids);
          saves.membershipConfirmed(item.id);
          if (list.length > 0) setStatus("ready");
        };
        await Promise.all([
          readMine(),
          asked.then((told) => {
            if (signal.aborted) return;
            setList(reconcile(told, { key: "id" }));
            boards.install(told);
          }),
        ]);
        if (!signal.aborted) setStatus("ready");
      },
      () => status() !== "ready" && setStatus("error"),
      READ_MS,
    );
  createEffect(
    on([() => saves.state().pending, creator.locked], ([isPending, isLocked]) => {
      if (isPending || isLocked) latest.stop();
      else void load();
    }),
  );
  const life = new AbortController();
  boards.readPreview(life.signal).catch(() => {});

  onMount(() => {
    measure();
    close.focus({ preventScroll: true });
    const { signal } = life;
    // The pictures find their new places after the event.
    addEventListener("resize", () => setTimeout(measure), { signal });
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
        if (!isInside && !isComposing()) dismiss();
      },
      { signal, capture: true },
    );
  });
  onCleanup(() => {
    life.abort();
    if (givesFocusBack && trigger.isConnected) trigger.focus({ preventScroll: true });
  });

  const own = () => saves.state().itemId === item.id;
  const isBusy = (board: BoardRecord) => own() && saves.state().pending && saves.state().boardId === board.id;
  const isIn = (board: BoardRecord) =>
    isBusy(board) ? saves.state().saved : membership().includes(board.id);
  const isLocked = () => saves.state().pending || creator.locked() || isComposing();

  /** One change at a time: another that is asked for meanwhile would be dropped. */
  const changeEnded = () =>
    new Promise<void>((done) =>
      createRoot((dispose) =>
        createEffect(() => {
          if (saves.state().pending) return;
          dispose();
          done();
        }),
      ),
    );
  async function toggle(board: BoardRecord, failureText?: string): Promise<void> {
    const isSaved = !membership().includes(board.id);
    const now = await saves.toggle(item.id, board.id, isSaved, failureText);
    if (life.signal.aborted || !now) return;
    setMembership(now);
    if (!now.includes(board.id) || !isSaved) return;
    if (!board.coverUrl) boards.setCover(board.id, mediaSources.layerSource(item));
    const saved = { ...item, savedAt: new Date().toISOString() };
    boards.setPreview([saved, ...boards.preview().filter(({ id }) => id !== item.id)]);
  }

  function compose(): void {
    setNotice("");
    setComposer(
      createBoardComposer({
        client,
        takenNames: () => list.map(({ name }) => name),
        onBusy: setComposing,
        onNotice: setNotice,
        async onCreated(board) {
          boards.created(board);
          setList((before) => [board, ...before.filter(({ id }) => id !== board.id)]);
          requestAnimationFrame(() => scroller.scrollTo(0, 0));
          await changeEnded();
          await toggle(board, CREATED_SAVE_FAILED);
        },
        onCancel() {
          setComposer(undefined);
          requestAnimationFrame(() => newBoard?.focus({ preventScroll: true }));
        },
      }),
    );
  }

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === "Escape") {
      event.preventDefault();
      event.stopPropagation();
      if (isComposing()) return;
      if (composer()) composer()!.cancel();
      else boards.closePicker();
    }
    if (event.key !== "Tab") return;
    const all = [...panel.querySelectorAll<HTMLElement>(FOCUSABLE)];
    const next = event.shiftKey ? all[0] : all.at(-1);
    if (document.activeElement !== next && document.activeElement !== panel) return;
    event.preventDefault();
    (event.shiftKey ? all.at(-1) : all[0])?.focus();
  };

  const inOrder = createMemo(() => [
    ...list.filter((board) => isInbox(board)),
    ...list.filter((board) => !isInbox(board)),
  ]);
  const shared = createMemo(() => inOrder().filter(({ viewerRole }) => viewerRole === "editor"));
  const mine = createMemo(() => inOrder().filter(({ viewerRole }) => viewerRole !== "editor"));

  const Row = (row: { board: BoardRecord }) => {
    const isDisabled = () => status() !== "ready" || isLocked();
    return (
      <button
        type="button"
        aria-pressed={isIn(row.board)}
        aria-disabled={isDisabled()}
        data-saved={isIn(row.board) || undefined}
        data-shared={row.board.viewerRole === "editor" || undefined}
        data-pending={isBusy(row.board) || undefined}
        class={cn(
          "flex h-11 w-full items-center gap-2.5 pr-2 pl-3 text-left hover:bg-accent focus-visible:-outline-offset-2",
          "transition-opacity duration-leave",
          // A short look at the service is no reason to flicker.
          isDisabled() && !isBusy(row.board) && "cursor-default opacity-62 delay-200",
        )}
        onClick={() => !isDisabled() && void toggle(row.board)}
      >
        <Show
          when={isInbox(row.board)}
          fallback={<BoardThumb board={row.board} cover={boards.covers()[row.board.id]} />}
        >
          <InboxPreviewThumb preview={boards.preview()} />
        </Show>
        <span class="min-w-0 flex-1 leading-4">
          <span class="block truncate font-medium text-sm">{boardTitle(row.board)}</span>
          <span class="block truncate text-muted-foreground">
            {isInbox(row.board) ? "Default" : formatSaveCount(row.board.count)}
          </span>
        </span>
        <BoardMemberAvatars board={row.board} size="picker" />
        <Show when={!isBusy(row.board)} fallback={<Spinner label="Saving" class="text-muted-foreground" />}>
          <Icon
            name={isIn(row.board) ? "confirm-check" : "plus-add"}
            class={isIn(row.board) ? undefined : "text-muted-foreground"}
          />
        </Show>
      </button>
    );
  };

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
        {/* Boards that are known from before can't be pressed as long as nobody knows where the picture is. */}
        <Show when={status() === "error"}>
          <div role="alert" class="flex flex-col items-start gap-2 px-3 py-2 text-muted-foreground">
            Could not load your boards.
            <Button
              variant="secondary"
              onClick={() => {
                close.focus({ preventScroll: true });
                void load();
              }}
            >
              Try again
            </Button>
          </div>
        </Show>
        <Show when={status() === "loading" && list.length === 0}>
          <p role="status" class="flex h-11 items-center gap-1 px-2 text-muted-foreground">
            <Spinner /> Loading boards
          </p>
        </Show>
        <For each={mine()}>{(board) => <Row board={board} />}</For>
        <Show when={shared().length > 0}>
          <h3 class="px-3 pt-2 pb-1 text-muted-foreground">Shared</h3>
          <For each={shared()}>{(board) => <Row board={board} />}</For>
        </Show>
      </div>
      <Show when={own() && saves.state().error}>
        <p role="alert" class="px-3 py-2 text-destructive-text">
          {saves.state().error}
        </p>
      </Show>
      <Show when={notice()}>
        <p role="status" class="px-3 py-2 text-muted-foreground">
          {notice()}
        </p>
      </Show>
      <footer class="shrink-0 border-border border-t py-1">
        <Show
          when={composer()}
          fallback={
            <button
              ref={newBoard}
              type="button"
              disabled={saves.state().pending}
              class="flex h-11 w-full items-center gap-2.5 pr-2 pl-3 text-left font-medium text-sm hover:bg-accent focus-visible:-outline-offset-2 disabled:opacity-50"
              onClick={compose}
            >
              <NewBoardThumb />
              New board
            </button>
          }
        >
          {(composer) => <BoardComposerForm composer={composer()} />}
        </Show>
      </footer>
    </section>
  );
}
