/*
 * Draws the layer names beside the timeline tracks and keeps them in step with the world. The rows
 * in or near the view are cut out by height and handed on as entity numbers; each number is then
 * looked up again for its current place. The row's kind picks the component, which sits at an
 * absolute position inside a list of the full height. One context menu serves the whole list, and
 * its subject is chosen before the menu can open.
 */
import { type PlacedRow, rowsBetween, timelineRows } from "@canvas/edit/rows";
import { clearSelection, selectionTargetOf } from "@canvas/edit/selection";
import { useLiveValue } from "@document/live";
import { type EditorWorld, noneOf, queryEntities } from "@document/world/core";
import { ContextMenu, ContextMenuContent, ContextMenuTrigger } from "@ui/kit";
import { createEffect, createMemo, createSignal, For, on, onCleanup, onMount, Show } from "solid-js";
import { useTimeline } from "../controller-of";
import { timelineLabels } from "../overlays";
import { KeyframeTrackRow } from "./keyframe-track-row";
import { LayerCursor } from "./layer-cursor";
import { LayerMenu } from "./layer-menu";
import { LayerRow } from "./layer-row";
import { LayerListProvider, useWorld } from "./list-state";
import { SubItemRow } from "./sub-item-row";

/** Rows kept ready above and below the view. */
const OVERSCAN = 120;

const ROW_COMPONENTS = {
  geometry: LayerRow,
  "keyframe-track": KeyframeTrackRow,
  "sub-item": SubItemRow,
};

/** The selected layer, when it is the only one. */
function loneSelection(world: EditorWorld): number | null {
  // Keyframes and deleted entities don't count: layer 5 selected together with two keyframes gives
  // 5, while layers 5 and 6 give null, as does an empty selection.
  const { Selected, Keyframe, Deleted } = world.components;
  const selected = queryEntities(world, [Selected, noneOf(Keyframe, Deleted)]);
  return selected.length === 1 ? selected[0]! : null;
}

/** Whether the pointer is on the timeline, whose rows then stay under it. */
const isPointedAt = () =>
  document.querySelector("[data-timeline-layers-container]:hover, #timeline-canvas:hover") !== null;

/** The names beside the tracks. Only rows in view are in the page, however many layers there are. */
export function LayerList() {
  const world = useWorld();
  const timeline = useTimeline();
  const rows = useLiveValue(timelineRows, timelineRows(world));
  // `For` keeps its elements by the identity of the items. Numbers stay equal when the placed rows
  // are rebuilt, so a row stays mounted, with its drag or rename field, and reads its new place
  // from this map.
  const placedRows = createMemo(() => new Map(rows().list.map((placed) => [placed.row.eid, placed])));
  const shown = createMemo(() => {
    const { top, bottom } = timeline.rowsInView();
    // With the view from 300 to 700, the rows between 180 and 820 are asked for.
    return rowsBetween(rows(), top - OVERSCAN, bottom + OVERSCAN).map(({ row }) => row.eid);
  });
  const selected = useLiveValue(loneSelection, loneSelection(world));
  // `defer` skips the selection found at mount, so only a later change to a lone layer scrolls the
  // timeline.
  createEffect(
    on(selected, (layer) => layer !== null && !isPointedAt() && timeline.scrollTimelineToLayer(layer), {
      defer: true,
    }),
  );
  const [menuRow, setMenuRow] = createSignal<PlacedRow | null>(null);
  let list!: HTMLDivElement;
  let viewport!: HTMLDivElement;
  onMount(() => onCleanup(timeline.attachLayers({ list, viewport })));

  /** The menu is about the layer under the pointer; elsewhere there is none. */
  const chooseMenu = (event: MouseEvent) => {
    // Outside a row the number becomes NaN, which is no key of the map, so the lookup ends in
    // null.
    const row = (event.target as Element).closest<HTMLElement>("[data-layer-eid]");
    const placed = placedRows().get(Number(row?.dataset.layerEid)) ?? null;
    setMenuRow(placed);
    if (placed) return;
    // With no subject the event stops here, so that neither the browser's menu nor the trigger's
    // own handler answers it.
    event.preventDefault();
    event.stopPropagation();
  };

  return (
    <LayerListProvider>
      <ContextMenu modal={false}>
        <ContextMenuTrigger
          ref={(element: HTMLElement) => {
            viewport = element as HTMLDivElement;
            // The capture phase runs this ahead of the handlers on the elements inside, so the
            // subject is set by the time a menu opens.
            element.addEventListener("contextmenu", chooseMenu, { capture: true });
          }}
          data-timeline-layers-viewport
          class="group/list relative min-h-0 overflow-hidden"
        >
          <div
            ref={list}
            data-timeline-layers
            class="relative min-h-full will-change-transform"
            style={{ height: `${rows().height}px` }}
            onPointerDown={(event) => {
              if (event.button === 0 && event.target === event.currentTarget) clearSelection(world);
            }}
          >
            <LayerCursor rows={rows()} />
            <For each={shown()}>{(eid) => <TimelineLayerRow placed={placedRows().get(eid)} />}</For>
            <div class="absolute inset-x-0" style={{ top: `${rows().height + 6}px` }}>
              <For each={timelineLabels}>{(Label) => <Label />}</For>
            </div>
          </div>
        </ContextMenuTrigger>
        <ContextMenuContent class="min-w-40">
          <Show when={menuRow()} keyed>
            {(placed) => <LayerMenu placed={placed} />}
          </Show>
        </ContextMenuContent>
      </ContextMenu>
    </LayerListProvider>
  );
}

function TimelineLayerRow(props: { placed: PlacedRow | undefined }) {
  // A row that is just going away keeps its last place.
  const placed = createMemo<PlacedRow>((last) => props.placed ?? last!);
  const { eid, kind } = placed().row;
  const Component = ROW_COMPONENTS[kind];
  // A template's surface stands for its frame, until the template is moved out of that.
  const world = useWorld();
  // `LayerRow` reads its target once, so a changed target needs a new row; the keyed `Show` below
  // mounts one.
  const standsFor = useLiveValue((current) => selectionTargetOf(current, eid), selectionTargetOf(world, eid));
  return (
    <div class="absolute inset-x-0" style={{ top: `${placed().top}px`, height: `${placed().height}px` }}>
      <Show when={standsFor()} keyed>
        <Component placed={placed()} />
      </Show>
    </div>
  );
}
