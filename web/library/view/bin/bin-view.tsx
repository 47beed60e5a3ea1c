/*
 * Shows the deleted files as a grid or a list and lets them be selected, previewed, restored and
 * purged. The selection lives in the bin from the library context, while `createShownBin` supplies
 * the groups, the visible rows and the previewed one. Clicks, double clicks and the context menu
 * are handled on the scroll area, which finds the file through the nearest `data-bin-id`. The menu
 * then acts on all selected rows, whereas the preview steps through the visible ones and restores
 * one at a time.
 */
import { isMac, keysLabel } from "@document/commands";
import { RetryButton } from "@ui/controls";
import {
  Button,
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuShortcut,
  ContextMenuTrigger,
  cn,
  EmptyState,
  useMenuActionAfterClose,
  userFacingErrorMessage,
} from "@ui/kit";
import { createSignal, For, Match, Show, Switch } from "solid-js";
import type { BinRow } from "../../account";
import { MediaPreviewLightbox, type PreviewItem } from "../../preview";
import { useLassoSelection } from "../../tiles/lasso";
import { LassoOutline } from "../../tiles/lasso-outline";
import { clickSelect, contextSelect, isToggleClick } from "../../tiles/tile-selection";
import { NoMatchingFiles, SlowSpinner } from "../content-states";
import { useLibrary } from "../context";
import { formatFileCount } from "../formats";
import { ListHeader } from "../tiles";
import type { RecentlyDeletedBin } from "./bin";
import { kindOfRow } from "./bin-rows";
import { BinListRow, BinTile } from "./bin-tiles";
import { createShownBin, type ShownBin } from "./shown-bin";

/**
 * Applies to the grid only. The list sets the same column style, but without the `grid` class it
 * has no effect.
 */
const COLUMNS = 5;

/** The files that were deleted lately, by the day on which that was. */
export function RecentlyDeletedView() {
  const { bin: open, contents, focus } = useLibrary();
  // The view must only be rendered while the library context has a bin; nothing below copes with
  // its absence.
  const bin = open!;
  const mac = isMac();
  // Filled by the trigger's `ref` during rendering, after the calls below. They therefore get a
  // function that reads it later, not the element itself.
  let scroll!: HTMLElement;
  const shown = createShownBin(bin, contents, () => scroll);
  const [menuRow, setMenuRow] = createSignal<string | null>(null);
  const later = useMenuActionAfterClose(focus);
  // The lasso works on the same order and selection as clicks do, so a selection begun with one
  // can be carried on with the other.
  const { lasso, handleLassoDown } = useLassoSelection({
    scrollEl: () => scroll,
    tileSelector: "[data-bin-id]",
    idOf: (tile) => tile.dataset.binId,
    armExclude: "[data-bin-id], button",
    visibleOrder: bin.order,
    selection: bin.selection,
    setSelection: bin.setSelection,
    darwin: mac,
    onDone: focus,
  });
  // Null when the event began outside a tile, such as on a heading or in a gap.
  const idAt = (event: Event) =>
    (event.target as Element).closest<HTMLElement>("[data-bin-id]")?.dataset.binId ?? null;
  // Settles what the menu is about before it opens. A right click must hit a tile. A menu asked
  // for in another way, as with the menu key, falls back to the tile that has the selection's
  // focus.
  const chooseMenu = (event: MouseEvent) => {
    const id = idAt(event) ?? (event.button === 2 ? null : bin.selection().focus);
    // With no file to act on, the event is stopped here and never gets down to the trigger's own
    // handling, so no menu of ours opens.
    if (id === null) return event.stopPropagation();
    // A tile inside the selection leaves it as it is, so the menu covers all of it; a tile outside
    // becomes the only one selected.
    bin.setSelection(contextSelect(bin.selection(), id));
    setMenuRow(id);
  };

  // `Switch` shows the first match, so the order counts: an error comes before loading, and an
  // empty bin is told apart from one whose files are all filtered out.
  return (
    <ContextMenu>
      <ContextMenuTrigger
        ref={(element: HTMLElement) => {
          scroll = element;
          // Capturing makes this run ahead of the trigger's bubbling handlers, so the selection
          // and the menu's row are set by the time the menu opens.
          element.addEventListener("contextmenu", chooseMenu, { capture: true });
        }}
        class="relative min-h-0 flex-1 overflow-y-auto overflow-x-hidden px-4 pt-1"
        onMouseDown={handleLassoDown}
        onClick={(event: MouseEvent) => {
          const id = idAt(event);
          // A click beside the tiles keeps the selection, which also lets a heading's "Select all"
          // button stand.
          if (id === null) return;
          const keys = { range: event.shiftKey, toggle: isToggleClick(event, mac) };
          bin.setSelection(clickSelect(bin.selection(), bin.order(), id, keys));
          focus();
        }}
        onDblClick={(event: MouseEvent) => shown.preview(idAt(event))}
      >
        <Switch>
          <Match when={bin.error()}>
            {(error) => (
              <EmptyState
                page
                icon="alert-warning"
                title="Couldn’t load recently deleted files"
                action={<RetryButton onRetry={bin.reload} />}
              >
                {userFacingErrorMessage(error())}
              </EmptyState>
            )}
          </Match>
          <Match when={bin.isLoading()}>
            <SlowSpinner />
          </Match>
          <Match when={bin.rows().length === 0}>
            <EmptyState page icon="trash-outline" title="Nothing recently deleted">
              Files you delete, and those of deleted projects, stay here for {bin.retentionDays()} days.
            </EmptyState>
          </Match>
          <Match when={shown.visible().length === 0}>
            <NoMatchingFiles />
          </Match>
          <Match when={true}>
            <BinGroups bin={bin} shown={shown} onFocus={focus} />
          </Match>
        </Switch>
        <Show when={lasso()}>{(box) => <LassoOutline box={box()} />}</Show>
        <BinPreview bin={bin} shown={shown} onFocus={focus} />
      </ContextMenuTrigger>
      <ContextMenuContent class="min-w-50" onCloseAutoFocus={later.onCloseAutoFocus}>
        <Show when={menuRow()} keyed>
          {(id) => <BinItemMenu bin={bin} later={later.arm} onOpen={() => shown.preview(id)} />}
        </Show>
      </ContextMenuContent>
    </ContextMenu>
  );
}

interface BinPartProps {
  bin: RecentlyDeletedBin;
  shown: ShownBin;
  /** Gives the focus back to the content. */
  onFocus: () => void;
}

/**
 * Loops over the group keys rather than the groups, because grouping builds new group objects each
 * time. Equal strings let `For` keep a section, and with it the tiles whose row objects are
 * unchanged.
 */
function BinGroups(props: BinPartProps) {
  const { isList, groups, daysLeft } = props.shown;
  const select = (rows: readonly BinRow[]) => {
    const ids = rows.map(({ id }) => id);
    // Replaces any earlier selection. With the anchor on the first file and the focus on the last,
    // a later range starts at the top of the group and arrow keys go on from its end.
    props.bin.setSelection({ ids: new Set(ids), anchor: ids[0] ?? null, focus: ids.at(-1) ?? null });
    props.onFocus();
  };
  return (
    <>
      <Show when={isList()}>
        <ListHeader last="Days left" />
      </Show>
      <For each={groups().map(({ key }) => key)}>
        {(key) => {
          // Looked up again on every read so that a kept section sees its new rows. It can be
          // undefined once the group is gone, hence the optional access below.
          const group = () => groups().find((known) => known.key === key);
          const rows = () => group()?.rows ?? [];
          return (
            <section
              data-bin-group={key}
              aria-label={group()?.label || "Recently deleted files"}
              class="pb-4"
            >
              <Show when={group()?.label}>
                {(label) => (
                  <header class="mb-2 flex h-7 items-center gap-2">
                    <h3 class="font-semibold">{label()}</h3>
                    <span class="flex-1 text-muted-foreground">{formatFileCount(rows().length)}</span>
                    <Button variant="link" onClick={() => select(rows())}>
                      {rows().length > 1 ? "Select all" : "Select"}
                    </Button>
                  </header>
                )}
              </Show>
              <div
                class={cn(!isList() && "grid items-end gap-x-3 gap-y-4")}
                style={{ "grid-template-columns": `repeat(${COLUMNS}, minmax(0, 1fr))` }}
              >
                <For each={rows()}>
                  {(row) => {
                    const days = daysLeft(row);
                    return (
                      <Show when={isList()} fallback={<BinTile bin={props.bin} row={row} days={days} />}>
                        <BinListRow bin={props.bin} row={row} days={days} />
                      </Show>
                    );
                  }}
                </For>
              </div>
            </section>
          );
        }}
      </For>
    </>
  );
}

/**
 * Gives a list of one or none, so that `flatMap` drops neighbours beyond either end of the visible
 * rows.
 */
const itemOf = (row: BinRow | undefined): PreviewItem[] =>
  row ? [{ id: row.id, kind: kindOfRow(row), name: row.name, row }] : [];

/** The file that is looked at, from which it can be brought back. */
function BinPreview(props: BinPartProps) {
  const { visible, previewed, preview, closePreview, stepPreview } = props.shown;
  const restore = (row: BinRow) => {
    // The neighbour is picked before anything is restored, while the row still has its place. The
    // next file is preferred, else the one before: of three files, restoring the third goes to the
    // second.
    const at = visible().indexOf(row);
    const next = visible()[at + 1] ?? visible()[at - 1];
    closePreview();
    preview(next?.id);
    void props.bin.restoreRows([row]);
  };
  return (
    <Show when={previewed()}>
      {(row) => {
        // Counts from 0, while the lightbox is given a position from 1. The neighbours are the
        // next file, the one before and the one after the next, in that order.
        const at = () => visible().indexOf(row());
        const isBusy = () => props.bin.restoring().has(row().id);
        return (
          <MediaPreviewLightbox
            tile={itemOf(row())[0]!}
            index={at() + 1}
            count={visible().length}
            neighbours={[at() + 1, at() - 1, at() + 2].flatMap((near) => itemOf(visible()[near]))}
            onClose={() => {
              // The preview closes first; then the focus goes back to the content, so that its
              // keys work again.
              closePreview();
              props.onFocus();
            }}
            onStep={({ sign, vertical }) => stepPreview(sign, vertical)}
            action={{
              label: isBusy() ? "Restoring…" : "Restore",
              disabled: isBusy(),
              run: () => restore(row()),
            }}
          />
        );
      }}
    </Show>
  );
}

/** The menu of all that is selected, which the file under the pointer belongs to. */
function BinItemMenu(props: {
  bin: RecentlyDeletedBin;
  /**
   * Puts an action off until the menu has closed. Preview and purge go through it, while restoring
   * starts at once.
   */
  later: (action: () => void) => void;
  onOpen: () => void;
}) {
  // A function, so the rows are read when an action runs and not when the menu is built.
  const rows = () => props.bin.selectedRows();
  // Adds the count only for several files; a single one leaves plain "Restore" and "Delete
  // permanently…".
  const many = () => (rows().length > 1 ? ` ${formatFileCount(rows().length)}` : "");
  return (
    <>
      <ContextMenuItem onSelect={() => void props.bin.restoreRows(rows())}>Restore{many()}</ContextMenuItem>
      <Show when={rows().length === 1}>
        <ContextMenuItem onSelect={() => props.later(props.onOpen)}>
          Preview<ContextMenuShortcut>Space</ContextMenuShortcut>
        </ContextMenuItem>
      </Show>
      <ContextMenuSeparator />
      <ContextMenuItem danger onSelect={() => props.later(() => void props.bin.purgeRows(rows()))}>
        Delete{many()} permanently…<ContextMenuShortcut>{keysLabel("Backspace")}</ContextMenuShortcut>
      </ContextMenuItem>
    </>
  );
}
