import { isMac, keysLabel } from "@engine/world/commands";
import { RetryButton } from "@ui/controls";
import { Icon } from "@ui/icons";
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
  Spinner,
  useMenuActionAfterClose,
  userFacingErrorMessage,
} from "@ui/kit";
import { createEffect, createMemo, createSignal, For, Match, on, onCleanup, Show, Switch } from "solid-js";
import type { BinRow } from "../../account";
import { MediaPreviewLightbox, type PreviewItem } from "../../preview";
import { FileName } from "../../tiles/file-name";
import { useLassoSelection } from "../../tiles/lasso";
import { LassoOutline } from "../../tiles/lasso-outline";
import {
  clickSelect,
  contextSelect,
  isToggleClick,
  pruneSelection,
  stepSelection,
} from "../../tiles/tile-selection";
import { NoMatchingFiles, SlowSpinner } from "../content-states";
import { useLibrary } from "../context";
import { boxRatioOf, EntryPicture } from "../entry-picture";
import { formatFileCount, formatFileSize, KINDS } from "../formats";
import { ARROWS } from "../keys";
import { LIST_COLUMNS, ListHeader } from "../tiles";
import type { RecentlyDeletedBin } from "./bin";
import { daysLeftOf, filterBinRows, groupBinRows, kindOfRow } from "./bin-rows";

/** From then on a red mark says how long a file is still there. */
const SOON_DAYS = 3;
const COLUMNS = 5;

const daysText = (days: number) => (days === 1 ? "1 day" : `${days} days`);

/** The files that were deleted lately, by the day on which that was. */
export function RecentlyDeletedView() {
  const { bin: open, contents, focus } = useLibrary();
  const bin = open!;
  const mac = isMac();
  const now = Date.now();
  let scroll!: HTMLElement;
  const isList = () => contents.viewMode() === "list";
  const groups = createMemo(() =>
    groupBinRows(
      filterBinRows(bin.rows(), contents.query(), contents.filter(), contents.sort()),
      contents.sort(),
    ),
  );
  const visible = createMemo(() => groups().flatMap(({ rows }) => rows));
  const byId = createMemo(() => new Map(visible().map((row) => [row.id, row])));
  const [previewed, setPreviewed] = createSignal<string | null>(null);
  const [menuRow, setMenuRow] = createSignal<string | null>(null);
  const later = useMenuActionAfterClose(focus);

  createEffect(() => bin.setOrder([...byId().keys()]));
  createEffect(
    on(byId, (known) => {
      bin.setSelection(pruneSelection(bin.selection(), (id) => known.has(id)));
      if (previewed() && !known.has(previewed()!)) setPreviewed(null);
    }),
  );
  onCleanup(() => {
    bin.setOrder([]);
    bin.clearSelection();
  });

  const tileOf = (id: string) => scroll.querySelector<HTMLElement>(`[data-bin-id="${CSS.escape(id)}"]`);
  /** The place to which an arrow leads; groups end in rows that aren't full, so the tiles themselves are measured. */
  function stepBinFocus(from: string | null, sign: 1 | -1, vertical: boolean): string | null {
    const order = bin.order();
    const at = from === null ? -1 : order.indexOf(from);
    if (at < 0) return (sign > 0 ? order[0] : order.at(-1)) ?? null;
    if (!vertical || isList()) return order[Math.min(order.length - 1, Math.max(0, at + sign))]!;
    const here = tileOf(from!)?.getBoundingClientRect();
    if (!here) return from;
    const centre = ({ left, width }: DOMRect) => left + width / 2;
    // Tiles stand on a shelf: those of a row end at the same height.
    const candidates = order.flatMap((id) => {
      const box = tileOf(id)?.getBoundingClientRect();
      const down = box ? (box.bottom - here.bottom) * sign : 0;
      return box && down > 1 ? [{ id, down, aside: Math.abs(centre(box) - centre(here)) }] : [];
    });
    const nearest = Math.min(...candidates.map(({ down }) => down));
    const row = candidates.filter(({ down }) => down - nearest <= 1);
    return row.sort((a, b) => a.aside - b.aside)[0]?.id ?? from;
  }
  const show = (id: string) => queueMicrotask(() => tileOf(id)?.scrollIntoView({ block: "nearest" }));
  const selectOnly = (id: string) => bin.setSelection({ ids: new Set([id]), anchor: id, focus: id });

  function move(sign: 1 | -1, vertical: boolean, extend: boolean): void {
    const selection = bin.selection();
    const from = selection.focus ?? selection.anchor;
    const to = stepBinFocus(from, sign, vertical);
    if (to === null) return;
    const order = bin.order();
    if (from === null || !order.includes(from)) selectOnly(to);
    else bin.setSelection(stepSelection(selection, order, order.indexOf(to) - order.indexOf(from), extend));
    show(to);
  }
  const preview = (id: string | null | undefined) => {
    if (!id || !byId().has(id)) return;
    selectOnly(id);
    setPreviewed(id);
  };

  /** The same keys as among the library's files; Enter brings back, which is what one comes here for. */
  function handleBinKey(event: KeyboardEvent): boolean {
    const { ids, focus: reached, anchor } = bin.selection();
    if (event.metaKey || event.ctrlKey || event.altKey) {
      if (event.altKey || event.key.toLowerCase() !== "a") return false;
      bin.selectAll();
      return true;
    }
    const arrow = ARROWS[event.key];
    if (arrow) move(arrow.sign, arrow.vertical, event.shiftKey);
    else if (event.key === " ") preview(reached ?? anchor ?? bin.order()[0]);
    else if (event.key === "Enter") void bin.restoreRows(bin.selectedRows());
    else if (ids.size === 0) return false;
    else if (event.key === "Escape") bin.clearSelection();
    else if (event.key === "Backspace" || event.key === "Delete") void bin.purgeRows(bin.selectedRows());
    else return false;
    return true;
  }
  onCleanup(
    bin.attachKeys({
      handleKey: handleBinKey,
      selectFirst: () => bin.selection().ids.size === 0 && move(1, false, false),
    }),
  );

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
  const idAt = (event: Event) =>
    (event.target as Element).closest<HTMLElement>("[data-bin-id]")?.dataset.binId ?? null;
  const chooseMenu = (event: MouseEvent) => {
    const id = idAt(event) ?? (event.button === 2 ? null : bin.selection().focus);
    if (id === null) return event.stopPropagation();
    bin.setSelection(contextSelect(bin.selection(), id));
    setMenuRow(id);
  };

  const itemOf = (row: BinRow | undefined): PreviewItem[] =>
    row ? [{ id: row.id, kind: kindOfRow(row), name: row.name, row }] : [];
  const restorePreviewed = (row: BinRow) => {
    const at = visible().indexOf(row);
    const next = visible()[at + 1] ?? visible()[at - 1];
    setPreviewed(null);
    preview(next?.id);
    void bin.restoreRows([row]);
  };

  return (
    <ContextMenu>
      <ContextMenuTrigger
        ref={(element: HTMLElement) => {
          scroll = element;
          element.addEventListener("contextmenu", chooseMenu, { capture: true });
        }}
        class="relative min-h-0 flex-1 overflow-y-auto overflow-x-hidden px-4 pt-1"
        onMouseDown={handleLassoDown}
        onClick={(event: MouseEvent) => {
          const id = idAt(event);
          if (id === null) return;
          const keys = { range: event.shiftKey, toggle: isToggleClick(event, mac) };
          bin.setSelection(clickSelect(bin.selection(), bin.order(), id, keys));
          focus();
        }}
        onDblClick={(event: MouseEvent) => preview(idAt(event))}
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
          <Match when={visible().length === 0}>
            <NoMatchingFiles />
          </Match>
          <Match when={true}>
            <Show when={isList()}>
              <ListHeader last="Days left" />
            </Show>
            <For each={groups().map(({ key }) => key)}>
              {(key) => {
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
                          <Button
                            variant="link"
                            onClick={() => {
                              const ids = rows().map(({ id }) => id);
                              bin.setSelection({
                                ids: new Set(ids),
                                anchor: ids[0] ?? null,
                                focus: ids.at(-1) ?? null,
                              });
                              focus();
                            }}
                          >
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
                          const days = daysLeftOf(row, bin.retentionDays(), now);
                          return (
                            <Show when={isList()} fallback={<BinTile bin={bin} row={row} days={days} />}>
                              <BinListRow bin={bin} row={row} days={days} />
                            </Show>
                          );
                        }}
                      </For>
                    </div>
                  </section>
                );
              }}
            </For>
          </Match>
        </Switch>
        <Show when={lasso()}>{(box) => <LassoOutline box={box()} />}</Show>
        <Show when={byId().get(previewed() ?? "")}>
          {(row) => {
            const at = () => visible().indexOf(row());
            const isBusy = () => bin.restoring().has(row().id);
            return (
              <MediaPreviewLightbox
                tile={itemOf(row())[0]!}
                index={at() + 1}
                count={visible().length}
                neighbours={[at() + 1, at() - 1, at() + 2].flatMap((near) => itemOf(visible()[near]))}
                onClose={() => {
                  setPreviewed(null);
                  focus();
                }}
                onStep={({ sign, vertical }) => {
                  const to = stepBinFocus(row().id, sign, vertical);
                  preview(to);
                  if (to) show(to);
                }}
                action={{
                  label: isBusy() ? "Restoring…" : "Restore",
                  disabled: isBusy(),
                  run: () => restorePreviewed(row()),
                }}
              />
            );
          }}
        </Show>
      </ContextMenuTrigger>
      <ContextMenuContent class="min-w-50" onCloseAutoFocus={later.onCloseAutoFocus}>
        <Show when={menuRow()} keyed>
          {(id) => <BinItemMenu bin={bin} later={later.arm} onOpen={() => preview(id)} />}
        </Show>
      </ContextMenuContent>
    </ContextMenu>
  );
}

interface BinItem {
  bin: RecentlyDeletedBin;
  row: BinRow;
  days: number | null;
}

const isBusy = ({ bin, row }: BinItem) => bin.restoring().has(row.id) || bin.purging().has(row.id);
const busyLabel = ({ bin, row }: BinItem) =>
  `${bin.purging().has(row.id) ? "Deleting" : "Restoring"} ${row.name}`;
const isSoon = (days: number | null): days is number => days !== null && days <= SOON_DAYS;

/** The menu of all that is selected, which the file under the pointer belongs to. */
function BinItemMenu(props: {
  bin: RecentlyDeletedBin;
  later: (action: () => void) => void;
  onOpen: () => void;
}) {
  const rows = () => props.bin.selectedRows();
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

function DaysLeftBadge(props: { days: number | null; class?: string }) {
  return (
    <Show when={props.days !== null}>
      <span
        title={
          props.days === 0 ? "Deleted for good within a day" : `Deleted for good in ${daysText(props.days!)}`
        }
        class={cn("rounded-sm bg-destructive px-1.25 text-2xs text-white leading-4", props.class)}
      >
        {props.days === 0 ? "Today" : daysText(props.days!)}
      </span>
    </Show>
  );
}

function BinTile(props: BinItem) {
  const file = () => ({ kind: kindOfRow(props.row), name: props.row.name, row: props.row });
  const isSelected = () => props.bin.selection().ids.has(props.row.id);
  const caption = () => {
    if (props.days === null) return "";
    return props.days === 0 ? "Less than a day left" : `${daysText(props.days)} left`;
  };
  return (
    <div
      data-bin-id={props.row.id}
      data-tile-id={`bin:${props.row.id}`}
      data-selected={isSelected() ? "" : undefined}
      class={cn(
        "group/tile flex min-w-0 flex-col gap-1 text-muted-foreground transition duration-200",
        props.bin.leaving().has(props.row.id) && "pointer-events-none scale-95 opacity-0",
      )}
    >
      <div
        class={cn(
          "relative w-full overflow-hidden rounded-lg bg-muted group-hover/tile:ring-1 group-hover/tile:ring-border-input",
          isSelected() && "outline-2 outline-ring outline-offset-1",
        )}
        style={{ "aspect-ratio": `${boxRatioOf(file())}` }}
      >
        <EntryPicture file={file()} />
        <Show when={isSoon(props.days)}>
          <DaysLeftBadge days={props.days} class="absolute top-1 left-1" />
        </Show>
        <Show
          when={!isBusy(props)}
          fallback={
            <span class="absolute inset-0 grid place-items-center bg-black/50 text-white">
              <Spinner label={busyLabel(props)} />
            </span>
          }
        >
          <RestoreButton
            {...props}
            class="absolute top-1 right-1 rounded-md bg-black/65 text-white opacity-0 focus-visible:opacity-100 group-hover/tile:opacity-100"
          />
        </Show>
      </div>
      <div>
        <FileName
          name={props.row.name}
          class={cn("group-hover/tile:text-foreground", isSelected() && "text-foreground")}
        />
        <span>{caption()}</span>
      </div>
    </div>
  );
}

function RestoreButton(props: BinItem & { class: string }) {
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={`Restore ${props.row.name}`}
      title="Restore"
      class={props.class}
      onClick={(event) => {
        event.stopPropagation();
        void props.bin.restoreRows([props.row]);
      }}
      onDblClick={(event) => event.stopPropagation()}
    >
      <Icon name="undo-3" />
    </button>
  );
}

function BinListRow(props: BinItem) {
  const file = () => ({ kind: kindOfRow(props.row), name: props.row.name, row: props.row });
  const isSelected = () => props.bin.selection().ids.has(props.row.id);
  return (
    <div
      data-bin-id={props.row.id}
      data-selected={isSelected() ? "" : undefined}
      class={cn(
        LIST_COLUMNS,
        "group/tile h-11 transition-opacity duration-200",
        isSelected() ? "bg-accent" : "hover:bg-accent/70",
        props.bin.leaving().has(props.row.id) && "pointer-events-none opacity-0",
      )}
    >
      <span class="flex min-w-0 items-center gap-2 text-foreground">
        <span class="relative size-8 shrink-0 overflow-hidden rounded-sm bg-muted">
          <EntryPicture file={file()} small />
        </span>
        <FileName name={props.row.name} />
      </span>
      <span>{KINDS[kindOfRow(props.row)].label}</span>
      <span>{formatFileSize(props.row.size_bytes)}</span>
      <span class="flex items-center justify-end gap-2">
        <Show when={!isBusy(props)} fallback={<Spinner label={busyLabel(props)} />}>
          <RestoreButton
            {...props}
            class={cn(
              "rounded-md text-foreground",
              !isSelected() && "opacity-0 group-hover/tile:opacity-100",
            )}
          />
        </Show>
        <Show when={isSoon(props.days)} fallback={props.days !== null && daysText(props.days)}>
          <DaysLeftBadge days={props.days} />
        </Show>
      </span>
    </div>
  );
}
