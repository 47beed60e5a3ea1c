/*
 * Shows a layer's row in the list and handles what can be done on it: selecting, dragging to
 * another place, renaming, resizing and switching tags. A row has its own entity, used for hover,
 * drop marks and height, and a target, what selecting it selects, used for name, badges and
 * buttons. The resized, renamed and dropped-on rows are held in the shared list state, so that
 * rows can react to each other. Gestures and typing show their effect at once, yet each ends as a
 * single undo step.
 */
import type { PlacedRow } from "@canvas/edit/rows";
import { selectionTargetOf, selectLayerRow } from "@canvas/edit/selection";
import { beginGestureStep, createDragWriter } from "@canvas/gestures";
import { selectEntitiesOnly, TIMELINE_METRICS } from "@document/clips";
import { entityDisplayName, selectedForEdit } from "@document/commands";
import { useHasComponent, useLiveValue } from "@document/live";
import {
  attachComponent,
  type Component,
  detachComponent,
  detachEverywhere,
  type EditorWorld,
  hasComponent,
  setComponent,
} from "@document/world/core";
import { usePointerDrag } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import { cn, TooltipIconButton } from "@ui/kit";
import { type Accessor, onCleanup, Show } from "solid-js";
import { useTimeline } from "../controller-of";
import { findLayerDropTarget, reparentSelectedLayers } from "./drop-layers";
import { LayerBadges } from "./layer-badges";
import { getLayerIcon } from "./layer-icon";
import {
  INDENT,
  NAME_SHIFT,
  TONE_CLASSES,
  useLayerList,
  useRowHover,
  useRowTone,
  useWorld,
} from "./list-state";

/** Adds a tag to a layer, or takes it off, as the undo step `label`. */
export function toggleTag(
  world: EditorWorld,
  eid: number,
  tag: Component,
  label: string,
  also: readonly number[] = [],
): void {
  // Read once, before anything changes, because the state of `eid` decides for all. If 4 and 6 are
  // muted and 5 isn't, toggling 4 with the others unmutes 4 and 6 and skips 5; the layers end up
  // alike instead of each being flipped.
  const isOn = hasComponent(world, eid, tag);
  world.history.transaction(label, () => {
    for (const one of new Set([eid, ...also])) {
      if (hasComponent(world, one, tag) !== isOn) continue;
      if (isOn) detachComponent(world, one, tag);
      else attachComponent(world, one, tag);
    }
  });
}

/** The layers that a menu is about: all that are selected, where the one under the pointer is among them. */
export const layersOfMenu = (world: EditorWorld, layer: number): number[] =>
  hasComponent(world, layer, world.components.Selected)
    ? [layer, ...selectedForEdit(world).filter((eid) => eid !== layer && eid !== world.selection.scene)]
    : [layer];

/** Only one layer is soloed at a time. */
export function toggleSolo(world: EditorWorld, eid: number): void {
  const { Soloed } = world.components;
  // This has to be read before the tag is taken off everywhere. Afterwards it would be false for
  // every layer, and a second click would solo the layer again instead of ending the solo.
  const wasSoloed = hasComponent(world, eid, Soloed);
  detachEverywhere(world, Soloed, false);
  if (!wasSoloed) world.history.transaction("Solo", () => attachComponent(world, eid, Soloed));
}

/** A layer in the list beside the tracks. */
export function LayerRow(props: { placed: PlacedRow }) {
  const world = useWorld();
  const list = useLayerList();
  // A row never becomes that of another layer.
  const { eid, velkZoomClips } = props.placed.row;
  // Fixed for the life of the row: the list mounts a new row when the target changes.
  const target = selectionTargetOf(world, eid);
  const placed = () => props.placed;
  const tone = useRowTone(placed);
  const hover = useRowHover(eid);
  const press = useRowPress(eid, target, velkZoomClips);
  const icon = useLiveValue<IconName>((current) => getLayerIcon(current, eid), getLayerIcon(world, eid));
  const name = useLiveValue(
    (current) => entityDisplayName(current, target),
    entityDisplayName(world, target),
  );
  const label = () => (velkZoomClips ? "Zooms" : name());
  const isRenaming = () => list.renaming() === eid;
  // Gives a position in the row that is the current drop target and null in the others, so one
  // mark at most is drawn.
  const dropMark = () => {
    const drop = list.dropTarget();
    return drop?.row === eid ? drop.position : null;
  };

  return (
    <div
      data-layer-eid={eid}
      class={cn("group/row relative flex size-full items-center overflow-hidden pr-2", TONE_CLASSES[tone()])}
      {...hover}
      onPointerDown={press}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a double click anywhere beside the buttons renames */}
      <div
        data-layer-label
        class={cn(
          "flex h-full min-w-0 flex-1 items-center",
          NAME_SHIFT.block,
          !isRenaming() && NAME_SHIFT.fade,
        )}
        style={{ "padding-left": `${6 + placed().depth * INDENT}px` }}
        onDblClick={() => !velkZoomClips && list.setRenaming(eid)}
      >
        <span
          class={cn("flex items-center", isRenaming() ? "min-w-0 flex-1" : "shrink-0")}
          style={{ transform: isRenaming() ? undefined : NAME_SHIFT.name }}
        >
          <Expander row={placed} />
          <Icon name={icon()} class="-ml-0.5 text-muted-foreground" />
          <Show
            when={!isRenaming()}
            fallback={<RenameField eid={target} onDone={() => list.setRenaming(null)} />}
          >
            <span class="whitespace-nowrap [unicode-bidi:plaintext]" title={label()}>
              {label()}
            </span>
            <LayerBadges eid={target} />
          </Show>
        </span>
      </div>
      <Show when={!velkZoomClips && list.resized() === null && !isRenaming()}>
        <LayerButtons eid={target} />
      </Show>
      <Show when={dropMark()}>
        {(mark) => (
          <i
            class={cn(
              "pointer-events-none absolute inset-x-0 z-10",
              mark() === "above" && "top-0 h-0.5 bg-ring",
              mark() === "below" && "bottom-0 h-0.5 bg-ring",
              mark() === "inside" && "inset-y-0 rounded-sm border-2 border-ring",
            )}
          />
        )}
      </Show>
      <Show when={list.dropTarget() === null}>
        <HeightHandle eid={eid} placed={placed} />
      </Show>
    </div>
  );
}

/** Opens and closes a row. */
export function Expander(props: { row: Accessor<PlacedRow> }) {
  const world = useWorld();
  // Read through the accessor at each use, so the arrow and its label follow when the same row
  // opens or closes.
  const row = () => props.row().row;
  return (
    <button
      type="button"
      // The arrow keys open and close the row that has the keyboard.
      tabIndex={-1}
      aria-label={row().expanded ? "Collapse" : "Expand"}
      disabled={!row().expandable}
      class="grid h-6 w-5 shrink-0 place-items-center text-muted-foreground hover:text-foreground disabled:invisible"
      onClick={() =>
        toggleTag(world, row().eid, world.components.Expanded, row().expanded ? "Collapse" : "Expand")
      }
      onDblClick={(event) => event.stopPropagation()}
    >
      <Icon name={row().expanded ? "chevron-down" : "chevron-right"} class="-mx-0.5" />
    </button>
  );
}

function LayerButtons(props: { eid: number }) {
  const world = useWorld();
  const { Muted, Soloed, Hidden } = world.components;
  // These buttons act on this layer alone, even when it is one of several selected; the context
  // menu is what passes the rest of the selection along.
  const muted = useHasComponent(Muted, props.eid);
  const soloed = useHasComponent(Soloed, props.eid);
  const hidden = useHasComponent(Hidden, props.eid);
  // A tag that is on keeps its button in sight as a sign of the state. The others appear only
  // while the pointer is over the row.
  const look = (on: boolean) =>
    cn("size-6 bg-transparent", on ? "text-foreground" : "hidden group-hover/row:inline-flex");
  return (
    <div class="flex shrink-0">
      <TooltipIconButton
        icon="mute"
        label={muted() ? "Unmute" : "Mute"}
        data-on={muted() || undefined}
        class={look(muted())}
        onClick={() => toggleTag(world, props.eid, Muted, muted() ? "Unmute" : "Mute")}
      />
      <TooltipIconButton
        icon="solo"
        label={soloed() ? "Unsolo" : "Solo"}
        data-on={soloed() || undefined}
        class={look(soloed())}
        onClick={() => toggleSolo(world, props.eid)}
      />
      <TooltipIconButton
        icon={hidden() ? "eye-off" : "eye-on"}
        label={hidden() ? "Show" : "Hide"}
        data-on={hidden() || undefined}
        class={look(hidden())}
        onClick={() => toggleTag(world, props.eid, Hidden, hidden() ? "Show" : "Hide")}
      />
    </div>
  );
}

/** The new name shows while it is typed, and is one undo step once the field is left. */
function RenameField(props: { eid: number; onDone: () => void }) {
  const world = useWorld();
  const { Name } = world.components;
  const before = Name[props.eid] ?? "";
  let typed = before;
  let done = false;
  // The last name this field wrote itself, or null before any typing. `finish` compares against it
  // to tell its own preview from a name written by something else.
  let shown: string | null = null;
  const preview = (name: string) => {
    shown = name;
    setComponent(world, props.eid, Name, name, false);
  };

  const finish = () => {
    // Both the blur and the removal of the row lead here, and removing a focused input may cause a
    // blur as well. The flag lets only the first call write.
    if (done) return;
    done = true;
    // Somebody else may have renamed it meanwhile.
    if (Name[props.eid] === shown) preview(before);
    const name = typed.trim();
    // A name of nothing but spaces is dropped, and " Intro " is stored as "Intro". An unchanged
    // name makes no undo step.
    if (name && name !== before) {
      world.history.transaction("Rename layer", () => setComponent(world, props.eid, Name, name));
    }
    props.onDone();
  };
  // A row scrolled out of view is unmounted in the middle of renaming; what was typed until then
  // is still recorded.
  onCleanup(finish);

  return (
    <input
      ref={(input) =>
        queueMicrotask(() => {
          // A `ref` runs before the input is in the page, where focusing has no effect, so this
          // waits for a microtask.
          input.focus();
          input.select();
        })
      }
      value={before}
      aria-label="Layer name"
      spellcheck={false}
      class="-outline-offset-1 h-5 w-full min-w-0 rounded-xs bg-input px-1 outline-1 outline-ring"
      onInput={(event) => {
        typed = event.currentTarget.value;
        preview(typed);
      }}
      onBlur={finish}
      onKeyDown={(event) => {
        event.stopPropagation();
        // While an input method composes text, Enter and Escape belong to it and must not end the
        // renaming.
        if (event.isComposing) return;
        // Escape only resets `typed`. Both keys then leave through the blur, which runs `finish`.
        if (event.key === "Escape") typed = before;
        if (event.key === "Escape" || event.key === "Enter") event.currentTarget.blur();
      }}
      onPointerDown={(event) => event.stopPropagation()}
      onDblClick={(event) => event.stopPropagation()}
    />
  );
}

/** The lower edge of a row: dragging it makes the clip taller, as one undo step. */
function HeightHandle(props: { eid: number; placed: Accessor<PlacedRow> }) {
  const world = useWorld();
  const { ClipHeight } = world.components;
  const { resized, setResized } = useLayerList();
  const { minRowHeight, maxRowHeight } = TIMELINE_METRICS;
  let drag: { fromY: number; height: number; writer: ReturnType<typeof createDragWriter> } | null = null;
  const end = () => {
    // Runs at the end of a drag and again on unmount, so without a drag in progress it must do
    // nothing, least of all commit a step that belongs to something else.
    if (!drag) return;
    // The writer finishes before the commit, so that its last height is still part of the step.
    drag.writer.finish();
    drag = null;
    world.history.commitTransaction();
    setResized(null);
  };
  // If the row is unmounted during a drag, this closes the open undo step and clears the shared
  // `resized`, which otherwise keeps hover tones and buttons away from the other rows.
  onCleanup(end);
  const { onPointerDown } = usePointerDrag({
    onDragStart({ y }) {
      // If the step can't begin, `drag` stays null, and the moves and the end that follow are
      // ignored.
      if (!beginGestureStep(world, "Set layer height", props.eid)) return;
      drag = { fromY: y, height: props.placed().height, writer: createDragWriter(world) };
      setResized(props.eid);
    },
    onDragMove({ y }) {
      if (!drag) return;
      // Measured from the start of the drag, not from the last move, so limits add no drift: from
      // a height of 40 at y 100, a pointer at y 130 gives 70, as far as the limits allow.
      const height = Math.min(maxRowHeight, Math.max(minRowHeight, drag.height + y - drag.fromY));
      // A clip without a stored height is compared with the height it started at, so a drag that
      // changes nothing stores nothing.
      if (height !== (ClipHeight[props.eid] ?? drag.height)) drag.writer.set(props.eid, ClipHeight, height);
    },
    onDragEnd: end,
  });
  return (
    <div
      data-row-height
      class="group/edge absolute inset-x-0 bottom-0 z-10 flex h-[5px] cursor-ns-resize items-end"
      onPointerDown={(event) => {
        // Keeps the press from the row, which would select the layer and begin to move it.
        event.stopPropagation();
        onPointerDown(event);
      }}
    >
      <i class={cn("h-px w-full group-hover/edge:bg-ring", resized() === props.eid && "bg-ring")} />
    </div>
  );
}

/** Selects what a row stands for. */
export function selectRow(
  world: EditorWorld,
  { eid, velkZoomClips }: { eid: number; velkZoomClips?: readonly number[] },
  modifiers: { shift: boolean; toggle: boolean },
): void {
  if (!velkZoomClips) {
    selectLayerRow(world, eid, selectionTargetOf(world, eid), modifiers);
    return;
  }
  // The first zoom takes the modifiers of the press; the others are toggled so that they join it.
  // A plain press on zooms 7, 8 and 9 selects 7, then adds 8 and 9.
  const [first, ...others] = velkZoomClips;
  selectLayerRow(world, first, first, modifiers);
  for (const zoom of others) selectLayerRow(world, zoom, zoom, { shift: false, toggle: true });
}

/** Presses select, and drags move the selected layers to another place in the list. */
function useRowPress(eid: number, target: number, zooms: readonly number[] | undefined) {
  const world = useWorld();
  const timeline = useTimeline();
  const { setDropTarget, pointer } = useLayerList();

  return (press: PointerEvent) => {
    // Presses on buttons and on the rename field are theirs, and other mouse buttons don't select.
    if (press.button !== 0 || (press.target as Element).closest("button, input")) return;
    const modifiers = { shift: press.shiftKey, toggle: press.metaKey || press.ctrlKey };
    const { Selected } = world.components;
    const select = () => selectRow(world, { eid, velkZoomClips: zooms }, modifiers);
    // A press on one of several selected layers may begin to drag them all.
    const waits =
      !zooms &&
      !modifiers.shift &&
      !modifiers.toggle &&
      hasComponent(world, target, Selected) &&
      selectedForEdit(world).length > 1;
    // When it waits, the selection stays whole for a drag, and a release without one narrows it to
    // this layer in `onEnd`.
    if (!waits) select();
    if (zooms) return;

    let isDrag = false;
    let last = press;
    let request = 0;
    const targetAt = ({ clientY }: PointerEvent) => findLayerDropTarget(world, timeline.clientToRow(clientY));
    // Repeats every frame once a drag has begun, because a pointer resting at the edge sends no
    // moves. Scrolling puts other rows under it, so the target is worked out again from the last
    // event.
    const scrollAtEdge = () => {
      if (timeline.scrollRowsAtEdge(last.clientY)) setDropTarget(targetAt(last));
      request = requestAnimationFrame(scrollAtEdge);
    };
    pointer.follow(press, {
      capture: null,
      onMove(event) {
        last = event;
        // The larger of the two distances counts: 3 across and 5 down make 5, which must exceed
        // the threshold before the press becomes a drag.
        const travel = Math.max(
          Math.abs(event.clientX - press.clientX),
          Math.abs(event.clientY - press.clientY),
        );
        if (!isDrag && travel > TIMELINE_METRICS.dragThreshold) {
          isDrag = true;
          scrollAtEdge();
        }
        if (isDrag) setDropTarget(targetAt(event));
      },
      onEnd(release) {
        // Comes before any return, so that neither the scrolling nor the drop mark outlives the
        // gesture, however it ends.
        cancelAnimationFrame(request);
        setDropTarget(null);
        // A gesture that ends without a real release, such as a cancelled one, neither selects nor
        // moves anything.
        if (release?.type !== "pointerup") return;
        if (!isDrag) {
          if (waits) select();
          return;
        }
        // Looked up afresh, as the rows may have scrolled since the last move.
        const drop = targetAt(release);
        if (drop) reparentSelectedLayers(world, drop);
        selectEntitiesOnly(world, []);
      },
    });
  };
}
