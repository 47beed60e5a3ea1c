import { timelineRowHeight } from "@document/clips";
import type { TimelineIndex, TimelineRow } from "@document/time";
import type { EditorWorld } from "@document/world/core";
import { untrack } from "solid-js";

/** A row of the timeline with its place below the ruler, as the layer list and the canvas both show it. */
export interface PlacedRow {
  row: TimelineRow;
  top: number;
  height: number;
  depth: number;
  parent: PlacedRow | null;
  /** The clip on whose clock the row runs; null for what belongs to the scene itself. */
  clip: number | null;
}

export interface TimelineRows {
  root: number | null;
  list: readonly PlacedRow[];
  height: number;
}

const NO_ROWS: TimelineRows = { root: null, list: [], height: 0 };
const known = new WeakMap<EditorWorld, { index: TimelineIndex; rows: TimelineRows }>();

function placeRows(world: EditorWorld, index: TimelineIndex): TimelineRows {
  const list: PlacedRow[] = [];
  let top = 0;
  const visit = (rows: readonly TimelineRow[], parent: PlacedRow | null, clip: number | null) => {
    for (const row of rows) {
      const height = timelineRowHeight(world, row);
      const placed = { row, top, height, depth: parent ? parent.depth + 1 : 0, parent, clip };
      list.push(placed);
      top += height;
      if (row.expanded) visit(row.children, placed, row.kind === "geometry" ? row.eid : clip);
    }
  };
  visit(index.layers, null, null);
  return { root: index.root, list, height: top };
}

/** All rows that are listed, from top to bottom. The same object until something about them changes. */
export function timelineRows(world: EditorWorld): TimelineRows {
  const index = untrack(world.timelineIndex);
  if (index.root === null) return NO_ROWS;
  const last = known.get(world);
  if (
    last?.index === index &&
    last.rows.list.every(({ row, height }) => timelineRowHeight(world, row) === height)
  ) {
    return last.rows;
  }
  const rows = placeRows(world, index);
  known.set(world, { index, rows });
  return rows;
}

/** The rows that touch a stretch of the list. */
export function rowsBetween({ list }: TimelineRows, from: number, to: number): readonly PlacedRow[] {
  let low = 0;
  let high = list.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (list[middle].top + list[middle].height <= from) low = middle + 1;
    else high = middle;
  }
  let end = low;
  while (end < list.length && list[end].top < to) end++;
  return list.slice(low, end);
}
