/*
 * Builds the media panel of a template: a button that adds, an area that takes drops, and a list
 * of slots that can be picked, reordered, replaced, hidden and removed. Picked, dropped and
 * imported files all run through one add function, which waits for the history and keeps only
 * pictures and films. Which slots are picked is kept outside the components under the template's
 * key, so the list clears it when it goes away. Much of the rest steers focus and key events,
 * because a key that escapes the panel reaches the canvas and acts on the whole template.
 */
import { importDroppedMedia } from "@editor/dropped-media";
import { ProjectAssetPickerPanel } from "@editor/paints";
import { clamp } from "@ground/basics";
import { ASSET_DRAG_TYPE } from "@library/tiles";
import type { AssetRecord } from "@picture/media/import";
import { newSlot } from "@templates/slots/slots";
import { PanelSection, useDeletionKeys, useWorld } from "@ui/controls";
import {
  Button,
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
  cn,
  TooltipIconButton,
  useMenuActionAfterClose,
} from "@ui/kit";
import { createMemo, createSignal, For, type JSX, onCleanup, onMount, Show } from "solid-js";
import type { EditedTemplate } from "../edited-template";
import { isPictureOrFilm, MoreWaysToAdd } from "./more-ways-to-add";
import {
  clearAllSlotSelections,
  clearSlotSelection,
  getAdjustedSlot,
  getSlotNumbersEnabled,
  OWN_KEYS,
  toggleSlotNumbers,
} from "./picked-slots";
import { type SlotList, useSlotList } from "./slot-list";
import { useSlotReorder } from "./slot-reorder";
import { SlotRow } from "./slot-row";
import { ArtboardCopyChip } from "./small-controls";

/** The photos and films of a template, in the order in which it shows them. */
export function TemplateImagesSection(props: { host: number; edited: EditedTemplate }) {
  const keepKeys = useDeletionKeys();
  const all = useSlotList(props.host, props.edited);
  const list: SlotList = {
    ...all,
    // Removing and clearing are wrapped so that keepKeys runs after each. Code below must go
    // through this list and not through the unwrapped one, or that step is skipped.
    remove(rows) {
      all.remove(rows);
      keepKeys();
    },
    clear() {
      all.clear();
      keepKeys();
    },
  };
  // Index of the first slot without an image, or the number of slots when all are filled. With the
  // second of three slots empty it gives 1; with all three filled it gives 3.
  const next = () => {
    const empty = list.slots().findIndex(({ image }) => !image);
    return empty < 0 ? list.slots().length : empty;
  };
  // With labels, the button names the slot to be filled next, and says Replace once the next index
  // is past the last label. Without labels, only a single slot that is already filled says
  // Replace, as its next index is then 1 and not 0.
  const addLabel = () => {
    const labels = list.labels();
    if (labels.length) return next() < labels.length ? `Add ${labels[next()]}` : "Replace";
    return list.isSingle() && next() ? "Replace" : "Add media";
  };
  const [isAdding, setAdding] = createSignal(false);
  // Set by the ref while rendering, so the children get it as a function and read it only when
  // they need it.
  let addButton!: HTMLButtonElement;
  const world = useWorld();
  // The picker closes before the wait, so it does not stay open while the history is busy. The
  // type filter stands here because dropped files do not pass through the picker's own filter.
  const add = async (assets: readonly AssetRecord[]) => {
    setAdding(false);
    // A drag that is cancelled would take them back.
    await world.history.whenFree();
    list.add(assets.filter(isPictureOrFilm).map(({ id }) => id));
  };
  return (
    <PanelSection
      title="Media"
      subtitle={
        <Show when={list.artboards().length === 1 && list.artboards()[0]}>
          {(artboard) => <ArtboardCopyChip artboard={artboard()} />}
        </Show>
      }
      actions={
        <>
          <Show when={!list.isSingle()}>
            <TooltipIconButton
              icon="list-ordered"
              label={getSlotNumbersEnabled() ? "Hide slot numbers" : "Show slot numbers"}
              pressed={getSlotNumbersEnabled()}
              onClick={toggleSlotNumbers}
            />
            <TooltipIconButton
              icon="trash"
              label="Clear all"
              disabled={!list.slots().length}
              onClick={list.clear}
            />
          </Show>
          <MoreWaysToAdd host={props.host} list={list} />
        </>
      }
    >
      <MediaDrop
        hint={list.isSingle() && next() ? "Drop to replace" : "Drop media here"}
        onDrop={add}
        onKeyDown={(event) => {
          // Keys pressed on the rows bubble up to here; other keys go on their way untouched.
          if (!["Backspace", "Delete"].includes(event.key)) return;
          // Also where no picture is picked: else the canvas would delete the whole template.
          event.preventDefault();
          event.stopPropagation();
          if (!list.selected().size) return;
          list.remove([...list.selected()]);
          // Waits until the removal has been worked through. Only when no slot is left does the
          // focus move to the add button, so that it does not fall out of the panel.
          queueMicrotask(() => list.slots().length || addButton.focus({ preventScroll: true }));
        }}
      >
        <Button ref={addButton} variant="secondary" onClick={() => setAdding((is) => !is)}>
          {addLabel()}
        </Button>
        <Show when={list.artboards().length > 1}>
          <div class="flex flex-wrap gap-x-3">
            <For each={list.artboards()}>
              {(artboard) => <ArtboardCopyChip artboard={artboard} label={artboard.label} />}
            </For>
          </div>
        </Show>
        <Show when={list.labels()[1] === "Cover" && next() === 1}>
          <p class="text-muted-foreground">Cover: shows the {list.labels()[0]} picture</p>
        </Show>
        <SlotRows list={list} addButton={() => addButton} />
      </MediaDrop>
      <ProjectAssetPickerPanel
        anchorRef={() => addButton}
        open={isAdding()}
        onClose={() => setAdding(false)}
        multi={!list.isSingle() && !list.labels().length}
        acceptsAsset={isPictureOrFilm}
        onSelect={(asset) => add([asset])}
        onCommit={add}
        onImported={add}
      />
    </PanelSection>
  );
}

/**
 * Looks at the types alone, since a browser does not reveal the files themselves until they are
 * dropped.
 */
const carriesMedia = ({ dataTransfer }: DragEvent) =>
  [ASSET_DRAG_TYPE, "Files"].some((type) => dataTransfer?.types.includes(type));

/** A drag over the window tells of itself many times a second, and not at all when it has left. */
const DRAG_PAUSE_MS = 300;

/** Whether files or media of the project are being dragged over the window. */
function useMediaDrag() {
  const [isDragging, setDragging] = createSignal(false);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = () => {
    clearTimeout(timer);
    setDragging(false);
  };
  // Every dragover starts the pause anew, so the state ends 300 ms after the last one. This covers
  // a drag that leaves the window or is given up, for which no drop arrives.
  const follow = (event: DragEvent) => {
    if (!carriesMedia(event)) return;
    setDragging(true);
    clearTimeout(timer);
    timer = setTimeout(end, DRAG_PAUSE_MS);
  };
  onMount(() => {
    // Listens in the capture phase, so that the drop is noticed even though the drop area stops
    // its propagation.
    window.addEventListener("dragover", follow, true);
    window.addEventListener("drop", end, true);
    onCleanup(() => {
      // Also clears a timer that is still running, so that it cannot fire after the component has
      // gone.
      end();
      window.removeEventListener("dragover", follow, true);
      window.removeEventListener("drop", end, true);
    });
  });
  return isDragging;
}

/** Takes files and media of the project, and says so while they are dragged. */
function MediaDrop(props: {
  hint: string;
  onDrop: (assets: AssetRecord[]) => void;
  onKeyDown: (event: KeyboardEvent) => void;
  children: JSX.Element;
}) {
  const world = useWorld();
  const isDragging = useMediaDrag();
  // Kept apart from isDragging: a drag anywhere over the window shows the hint, and only one over
  // this area fills it with the stronger colour.
  const [isOver, setOver] = createSignal(false);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the buttons around do the same on the keyboard
    <div
      {...{ [OWN_KEYS]: "" }}
      class={cn(
        "relative flex flex-col gap-2 rounded-md outline-offset-4",
        isDragging() && "outline-1 outline-ring/40",
        isDragging() && isOver() && "outline-2 outline-ring",
      )}
      onKeyDown={(event) => props.onKeyDown(event)}
      onDragOver={(event) => {
        if (!carriesMedia(event)) return;
        // Without this the browser does not accept the area as a target and sends no drop event.
        event.preventDefault();
        setOver(true);
      }}
      onDragLeave={(event) => {
        // The event also fires when the pointer moves onto a child. Only a target outside the area
        // counts as leaving, and so does null, which is not contained in anything.
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(false);
      }}
      onDrop={(event) => {
        if (!event.dataTransfer || !carriesMedia(event)) return;
        // Else the browser would open the dropped file in place of the editor.
        event.preventDefault();
        event.stopPropagation();
        // No dragleave follows a drop, so the mark has to be taken away here.
        setOver(false);
        // The transfer is handed over within the event, because its data can no longer be read
        // once the event is over.
        void importDroppedMedia(world, event.dataTransfer).then(props.onDrop);
      }}
    >
      {props.children}
      <Show when={isDragging()}>
        <span
          class={cn(
            "pointer-events-none absolute inset-x-0 top-0 grid h-7 place-items-center rounded-md text-xs",
            isOver() ? "bg-primary text-primary-foreground" : "bg-tertiary text-tertiary-foreground",
          )}
        >
          {props.hint}
        </span>
      </Show>
    </div>
  );
}

/** A press outside these means no slot any more. */
const KEEPS_SELECTION =
  "canvas, [data-slot-row], button, input, select, textarea, label, summary, [role=dialog], [role=menu], [role=menuitem], [role=slider], [contenteditable]";

const NO_SLOT = newSlot("");

function SlotRows(props: { list: SlotList; addButton: () => HTMLElement }) {
  const { list } = props;
  /** What goes takes the focus with it, and the next key would be for the canvas. */
  const remove = (indices: readonly number[]) => {
    list.remove(indices);
    // The list is hidden while it has no rows and cannot take focus then, so the add button takes
    // it instead.
    queueMicrotask(() => (list.slots().length ? rows : props.addButton()).focus({ preventScroll: true }));
  };
  let rows!: HTMLElement;
  onMount(() => {
    const onPress = ({ button, target }: PointerEvent) => {
      // Only the main button counts, so a right press keeps the selection for the menu. A target
      // without closest, such as the document itself, is treated as lying outside.
      if (button === 0 && !(target as Element).closest?.(KEEPS_SELECTION)) clearAllSlotSelections();
    };
    window.addEventListener("pointerdown", onPress);
    onCleanup(() => {
      window.removeEventListener("pointerdown", onPress);
      // Whoever opens a slot comes back to the same selection.
      if (getAdjustedSlot()?.key !== list.key) clearSlotSelection(list.key);
    });
  });
  const reorder = useSlotReorder({ list: () => rows, rowsWith: list.rowsWith, onMove: list.move });

  /**
   * Rows keep their pictures while they change places: each is known by its file, and by which of its kind it is.
   * It asks for its slot by that, too: its place is told later, and it would show another one's name for a moment.
   */
  const slotOfRow = createMemo(() => {
    // Three slots with the files a, b, a get the keys "a 1", "b 1" and "a 2". The keys are strings
    // and equal by value, so For keeps the rows whose key remains. The map keeps the order of
    // insertion, which makes the place of a key the index of its slot.
    const counts = new Map<string, number>();
    return new Map(
      list.slots().map((slot) => {
        const count = (counts.get(slot.image) ?? 0) + 1;
        counts.set(slot.image, count);
        return [`${slot.image} ${count}`, slot];
      }),
    );
  });
  // Hidden slots get a dash and are not counted: shown, hidden, shown reads 1, –, 2. A single slot
  // has no number.
  const numberOf = (at: number) => {
    if (list.isSingle()) return undefined;
    const shown = list.slots().slice(0, at + 1);
    return shown[at]?.hidden ? "–" : shown.filter(({ hidden }) => !hidden).length;
  };

  // The row under the last right press. Editing and replacing concern this row alone, while hiding
  // and removing take all of menuRows.
  const [menuRow, setMenuRow] = createSignal(0);
  const menuSlot = () => list.slots()[menuRow()];
  const menuRows = () => list.rowsWith(menuRow());
  const assets = () => (menuRows().length > 1 ? `${menuRows().length} files` : "file");
  const afterMenu = useMenuActionAfterClose();
  // The picker also needs the menu's slot to exist, so it closes if that slot is removed while it
  // is open.
  const [isReplacing, setReplacing] = createSignal(false);

  return (
    <>
      <ContextMenu>
        <ContextMenuTrigger
          as="div"
          ref={(element: HTMLElement) => {
            rows = element;
          }}
          role="list"
          aria-label="Media"
          tabIndex={-1}
          class="-mr-2 -ml-3 flex max-h-[234px] flex-col overflow-y-auto overflow-x-hidden outline-none [scrollbar-width:none] empty:hidden"
          on:contextmenu={{
            capture: true,
            // Runs in the capture phase, before handlers that see the event as it bubbles, so the
            // menu finds its row already set.
            handleEvent(event: MouseEvent) {
              const row = (event.target as Element).closest<HTMLElement>("[data-slot-row]");
              // The attribute is text, and the set of selected rows holds numbers, so "2" would
              // not be found in it.
              const at = Number(row?.dataset.slotRow);
              // A right press on a picked row keeps the whole selection, so the menu can act on
              // several; on another row it picks that one alone.
              if (!list.selected().has(at)) list.select([at], at);
              setMenuRow(at);
            },
          }}
          onKeyDown={(event: KeyboardEvent) => {
            const [first] = list.selected();
            const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
            // Arrow keys count only while the list itself has the focus and something is picked.
            // Those pressed in a control inside a row are left to that control.
            if (first === undefined || event.target !== rows || !step) return;
            // Else the canvas would move the whole template.
            event.preventDefault();
            event.stopPropagation();
            // Stops at the ends: with five rows, stepping down from index 4 gives 5, which is
            // clamped back to 4.
            const next = clamp(first + step, 0, list.slots().length - 1);
            list.select([next], next);
            rows.querySelector(`[data-slot-row="${next}"]`)?.scrollIntoView({ block: "nearest" });
          }}
        >
          <For each={[...slotOfRow().keys()]}>
            {(row, at) => (
              <SlotRow
                templateKey={list.key}
                index={at()}
                // A row that is going is still asked for its name.
                slot={slotOfRow().get(row) ?? NO_SLOT}
                number={numberOf(at())}
                unseenBecause={list.unseenBecause(at())}
                label={list.labels()[at()]}
                selected={list.selected().has(at())}
                raised={reorder.isMoved(at())}
                style={reorder.styleOf(at())}
                loopSec={list.loopSec()}
                onPress={(event) => reorder.press(at(), event)}
                onPick={(event) => {
                  // While a reorder is under way a press must not change the selection as well;
                  // opening a slot is held back in the same way.
                  if (reorder.isBusy()) return;
                  list.pick(at(), event);
                  // The next Backspace is for the picked slots, not for the whole template.
                  rows.focus({ preventScroll: true });
                }}
                onOpen={() => !reorder.isBusy() && list.open(at())}
                onRemove={() => remove(list.rowsWith(at()))}
              />
            )}
          </For>
        </ContextMenuTrigger>
        <ContextMenuContent onCloseAutoFocus={afterMenu.onCloseAutoFocus}>
          <ContextMenuItem onSelect={() => afterMenu.arm(() => list.open(menuRow()))}>
            Edit media…
          </ContextMenuItem>
          <ContextMenuItem onSelect={() => afterMenu.arm(() => setReplacing(true))}>
            Replace media…
          </ContextMenuItem>
          <ContextMenuItem onSelect={() => list.hide(menuRows(), !menuSlot()?.hidden)}>
            {menuSlot()?.hidden ? "Show" : "Hide"} {assets()}
          </ContextMenuItem>
          <ContextMenuSeparator />
          <ContextMenuItem danger onSelect={() => list.remove(menuRows())}>
            Remove {assets()}
          </ContextMenuItem>
          <Show when={!list.isSingle()}>
            <ContextMenuSeparator />
            <ContextMenuItem onSelect={() => list.select(list.slots().keys(), 0)}>Select all</ContextMenuItem>
            <ContextMenuItem danger onSelect={list.clear}>
              Clear all
            </ContextMenuItem>
          </Show>
        </ContextMenuContent>
      </ContextMenu>
      <ReplaceMediaPicker
        anchor={() => rows.querySelector<HTMLElement>(`[data-slot-row="${menuRow()}"]`) ?? undefined}
        open={isReplacing() && menuSlot() !== undefined}
        image={menuSlot()?.image}
        onClose={() => setReplacing(false)}
        onPick={(image) => list.replace(menuRow(), image)}
      />
    </>
  );
}

/** Offers the project's pictures and films for one slot. */
export function ReplaceMediaPicker(props: {
  /**
   * A function, because the row it points to may be replaced or gone by the time the panel needs
   * it; undefined stands for no such row.
   */
  anchor: () => HTMLElement | undefined;
  open: boolean;
  image: string | undefined;
  onClose: () => void;
  onPick: (image: string) => void;
}) {
  return (
    <ProjectAssetPickerPanel
      title="Replace file"
      anchorRef={props.anchor}
      open={props.open}
      onClose={props.onClose}
      selectedAssetId={props.image}
      showActions={false}
      acceptsAsset={isPictureOrFilm}
      onSelect={({ id }) => {
        // One choice is enough: the panel is closed first, then the id is passed on.
        props.onClose();
        props.onPick(id);
      }}
    />
  );
}
