import type { PlacedRow, TimelineRows } from "@canvas/edit/rows";
import { selectionTargetOf } from "@canvas/edit/selection";
import { togglePlayback } from "@document/clips";
import { entityDisplayName } from "@document/commands";
import { useLiveValue } from "@document/live";
import { type EditorWorld, hasComponent } from "@document/world/core";
import { createEffect, createMemo, createSignal, on, Show } from "solid-js";
import { useTimeline } from "../controller-of";
import { openSubItem, subItemLabel } from "../sub-items";
import { selectRow, toggleTag } from "./layer-row";
import { useLayerList, useWorld } from "./list-state";

const labelOf = (world: EditorWorld, { row }: PlacedRow): string => {
  if (row.kind !== "geometry") return subItemLabel(world, row.eid);
  return row.velkZoomClips ? "Zooms" : entityDisplayName(world, selectionTargetOf(world, row.eid));
};

/**
 * The keyboard's place in the list: one stop for the Tab key, from which the arrow keys go on. It lies over its row
 * and lets the pointer through, so that whoever clicks a row leaves the keys to the editor.
 */
export function LayerCursor(props: { rows: TimelineRows }) {
  const world = useWorld();
  const timeline = useTimeline();
  const { renaming, setRenaming } = useLayerList();
  const { Expanded, Selected } = world.components;
  // Rows of keyframes have controls of their own to go to.
  const rows = createMemo(() => props.rows.list.filter(({ row }) => row.kind !== "keyframe-track"));
  const [current, setCurrent] = createSignal<number | null>(null);
  let index = 0;
  /** Without the row it was on, the cursor stays at its height. */
  const placed = createMemo(() => {
    const found = rows().findIndex(({ row }) => row.eid === current());
    if (found >= 0) index = found;
    return rows()[Math.min(index, rows().length - 1)];
  });
  const [hasFocus, setFocus] = createSignal(false);
  let cursor: HTMLDivElement | undefined;

  const enter = () => {
    const { top, bottom } = timeline.rowsInView();
    const inView = rows().filter((at) => at.top >= top && at.top + at.height <= bottom);
    const selected = inView.find(({ row }) =>
      hasComponent(world, selectionTargetOf(world, row.eid), Selected),
    );
    const stays = inView.find(({ row }) => row.eid === current());
    setCurrent((selected ?? stays ?? inView[0] ?? rows()[0])?.row.eid ?? null);
    setFocus(true);
  };
  const goTo = (to: PlacedRow | undefined, shift = false) => {
    if (!to) return;
    setCurrent(to.row.eid);
    if (to.row.kind === "geometry") selectRow(world, to.row, { shift, toggle: false });
    timeline.scrollTimelineToLayer(to.row.eid);
  };
  const open = ({ row }: PlacedRow) => {
    if (row.kind === "sub-item") openSubItem(world, row.eid);
    else if (!row.velkZoomClips) setRenaming(row.eid);
  };

  const press = (event: KeyboardEvent) => {
    const at = placed();
    if (!at || event.metaKey || event.ctrlKey || event.altKey) return;
    const { row, parent } = at;
    const unfold = () => toggleTag(world, row.eid, Expanded, row.expanded ? "Collapse" : "Expand");
    const actions: Record<string, () => void> = {
      ArrowUp: () => goTo(rows()[index - 1], event.shiftKey),
      ArrowDown: () => goTo(rows()[index + 1], event.shiftKey),
      Home: () => goTo(rows()[0]),
      End: () => goTo(rows().at(-1)),
      ArrowRight: () =>
        row.expandable && !row.expanded ? unfold() : row.expanded && goTo(rows()[index + 1]),
      ArrowLeft: () => (row.expanded ? unfold() : goTo(parent ?? undefined)),
      Enter: () => open(at),
      F2: () => open(at),
      " ": () => togglePlayback(world),
    };
    const action = actions[event.key];
    if (!action) return;
    event.preventDefault();
    event.stopPropagation();
    action();
  };

  // Who has renamed a layer from here goes on here, unless they went elsewhere.
  createEffect(
    on(renaming, (eid, before) => {
      if (eid !== null || before !== current() || document.documentElement.hasAttribute("data-pointed"))
        return;
      setTimeout(() => document.activeElement === document.body && cursor?.focus({ preventScroll: true }));
    }),
  );

  // The list can be empty before these hear of it.
  const label = useLiveValue((shown) => {
    const at = placed();
    return at ? labelOf(shown, at) : "";
  }, "");
  const isSelected = useLiveValue((shown) => {
    const at = placed();
    return at !== undefined && hasComponent(shown, selectionTargetOf(shown, at.row.eid), Selected);
  }, false);

  return (
    <Show when={placed()}>
      {(at) => (
        <div role="tree" aria-label="Layers">
          <div
            ref={cursor}
            role="treeitem"
            tabIndex={0}
            aria-label={label()}
            aria-level={at().depth + 1}
            aria-selected={isSelected()}
            aria-expanded={at().row.expandable ? at().row.expanded : undefined}
            data-layer-eid={hasFocus() && at().row.kind === "geometry" ? at().row.eid : undefined}
            class="-outline-offset-1 pointer-events-none absolute inset-x-0 z-10"
            // Out of view, the browser would scroll to it when it gets the focus.
            style={
              hasFocus()
                ? { top: `${at().top}px`, height: `${at().height}px` }
                : { top: `${timeline.rowsInView().top}px`, height: "1px" }
            }
            onFocus={enter}
            onBlur={() => setFocus(false)}
            onKeyDown={press}
          />
        </div>
      )}
    </Show>
  );
}
