/** Which tiles of a view are selected. The functions answer a new selection, or the same one when nothing changes. */
export interface TileSelection {
  /** In the order in which they were picked. */
  readonly ids: ReadonlySet<string>;
  /** Where a range begins. */
  readonly anchor: string | null;
  /** Where the keyboard stands. */
  readonly focus: string | null;
}

export const NO_TILES: TileSelection = { ids: new Set(), anchor: null, focus: null };

/** `range` takes everything from the anchor to the tile, `toggle` adds the tile or takes it out. */
export function clickSelect(
  selection: TileSelection,
  visibleOrder: readonly string[],
  id: string,
  { range, toggle }: { range: boolean; toggle: boolean },
): TileSelection {
  const from = selection.anchor === null ? -1 : visibleOrder.indexOf(selection.anchor);
  if (range && from >= 0) {
    const to = visibleOrder.indexOf(id);
    const between = visibleOrder.slice(Math.min(from, to), Math.max(from, to) + 1);
    return {
      ids: new Set(toggle ? [...selection.ids, ...between] : between),
      anchor: selection.anchor,
      focus: id,
    };
  }
  if (!toggle) return { ids: new Set([id]), anchor: id, focus: id };
  const ids = new Set(selection.ids);
  if (!ids.delete(id)) ids.add(id);
  return { ids, anchor: id, focus: id };
}

/** Command on a Mac, Control elsewhere. */
export const isToggleClick = (event: { metaKey: boolean; ctrlKey: boolean }, mac: boolean): boolean =>
  mac ? event.metaKey : event.ctrlKey;
