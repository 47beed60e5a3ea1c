/*
 * Turns the bin's rows into the filtered, sorted groups on screen and moves selection and preview
 * through them by keyboard. The groups are flattened into one order, which is written back to the
 * bin so that its selection methods see the same rows. When the visible rows change, selection and
 * preview are trimmed to match. The bin outlives this view, so the order, selection and key
 * handlers are withdrawn on cleanup.
 */
import { keyOf } from "@document/commands/keys";
import { createEffect, createMemo, createSignal, on, onCleanup } from "solid-js";
import type { BinRow } from "../../account";
import { pruneSelection, stepSelection } from "../../tiles/tile-selection";
import type { LibraryState } from "../context";
import { ARROWS } from "../keys";
import type { RecentlyDeletedBin } from "./bin";
import { daysLeftOf, filterBinRows, groupBinRows } from "./bin-rows";

/** The files of the bin that stand in `scroll`, and how the keyboard goes through them. */
export function createShownBin(
  bin: RecentlyDeletedBin,
  contents: LibraryState["contents"],
  scroll: () => HTMLElement,
) {
  // Read once, so all rows count their remaining days from the same moment for as long as the view
  // lives.
  const now = Date.now();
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

  createEffect(() => bin.setOrder([...byId().keys()]));
  // `on` tracks the rows alone. The selection is read and written inside, and tracking it would
  // make the effect set itself off again.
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

  const tileOf = (id: string) => scroll().querySelector<HTMLElement>(`[data-bin-id="${CSS.escape(id)}"]`);
  // The microtask lets the running handler finish first, so the tile is looked up after its
  // changes.
  const show = (id: string) => queueMicrotask(() => tileOf(id)?.scrollIntoView({ block: "nearest" }));
  const selectOnly = (id: string) => bin.setSelection({ ids: new Set([id]), anchor: id, focus: id });

  /** The place to which an arrow leads; groups end in rows that aren't full, so the tiles themselves are measured. */
  function stepBinFocus(from: string | null, sign: 1 | -1, vertical: boolean): string | null {
    const order = bin.order();
    const at = from === null ? -1 : order.indexOf(from);
    // Without a known starting point, a forward step enters at the first row and a backward one at
    // the last; an empty order gives null.
    if (at < 0) return (sign > 0 ? order[0] : order.at(-1)) ?? null;
    if (!vertical || isList()) return order[Math.min(order.length - 1, Math.max(0, at + sign))]!;
    const here = tileOf(from!)?.getBoundingClientRect();
    if (!here) return from;
    const centre = ({ left, width }: DOMRect) => left + width / 2;
    // Tiles stand on a shelf: those of a row end at the same height.
    const candidates = order.flatMap((id) => {
      const box = tileOf(id)?.getBoundingClientRect();
      // Multiplying by `sign` makes the distance positive in the direction of travel, for up as
      // well as down. More than one pixel is required, which leaves out the tile's own row.
      const down = box ? (box.bottom - here.bottom) * sign : 0;
      return box && down > 1 ? [{ id, down, aside: Math.abs(centre(box) - centre(here)) }] : [];
    });
    // From a bottom edge at 200, going down, edges at 320, 320.5 and 440 give 120, 120.5 and 240.
    // The first two form the next row, and the one whose centre is nearest sideways wins. With no
    // row beyond, the list is empty and the focus stays put.
    const nearest = Math.min(...candidates.map(({ down }) => down));
    const row = candidates.filter(({ down }) => down - nearest <= 1);
    return row.sort((a, b) => a.aside - b.aside)[0]?.id ?? from;
  }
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
  // Selects what it shows, so the keyboard goes on from that file after the preview closes.
  function preview(id: string | null | undefined): void {
    if (!id || !byId().has(id)) return;
    selectOnly(id);
    setPreviewed(id);
  }

  /** The same keys as among the library's files; Enter brings back, which is what one comes here for. */
  function handleBinKey(event: KeyboardEvent): boolean {
    const { ids, focus: reached, anchor } = bin.selection();
    if (event.metaKey || event.ctrlKey || event.altKey) {
      if (event.altKey || keyOf(event) !== "a") return false;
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
      // Leaves an existing selection alone.
      selectFirst: () => bin.selection().ids.size === 0 && move(1, false, false),
    }),
  );

  return {
    isList,
    groups,
    visible,
    daysLeft: (row: BinRow) => daysLeftOf(row, bin.retentionDays(), now),
    preview,
    // Looked up among the visible rows, so a row that has gone gives undefined.
    previewed: () => byId().get(previewed() ?? ""),
    closePreview: () => setPreviewed(null),
    /** Looks at the file to which an arrow leads. */
    stepPreview(sign: 1 | -1, vertical: boolean) {
      const to = stepBinFocus(previewed(), sign, vertical);
      preview(to);
      if (to) show(to);
    },
  };
}

export type ShownBin = ReturnType<typeof createShownBin>;
