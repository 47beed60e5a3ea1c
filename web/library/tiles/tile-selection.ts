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

/** What a menu opened on a tile is about: the selection when the tile belongs to it, else that tile alone. */
export const contextSelect = (selection: TileSelection, id: string): TileSelection =>
  selection.ids.has(id) ? selection : { ids: new Set([id]), anchor: id, focus: id };

/** Moves on by some places, stopping at the ends; `extend` takes everything from the anchor along. */
export function stepSelection(
  selection: TileSelection,
  visibleOrder: readonly string[],
  step: number,
  extend: boolean,
): TileSelection {
  if (visibleOrder.length === 0) return selection;
  const from = selection.focus === null ? -1 : visibleOrder.indexOf(selection.focus);
  const last = visibleOrder.length - 1;
  const start = step > 0 ? 0 : last;
  const id = visibleOrder[from < 0 ? start : Math.min(last, Math.max(0, from + step))]!;
  return clickSelect(selection, visibleOrder, id, { range: extend, toggle: false });
}

/** The very same selection when all of it stays. */
export function pruneSelection(selection: TileSelection, keep: (id: string) => boolean): TileSelection {
  const ids = [...selection.ids].filter(keep);
  if (ids.length === selection.ids.size) return selection;
  const kept = (id: string | null) => (id !== null && keep(id) ? id : null);
  return { ids: new Set(ids), anchor: kept(selection.anchor), focus: kept(selection.focus) };
}

/** How many columns a grid's template gives. Templates that only the browser can count give the fallback. */
export function countGridColumns(template: unknown, fallback: number): number {
  if (typeof template !== "string" || template.trim() === "none") return fallback;
  if (/^\s*repeat\(/.test(template))
    return Number(/^\s*repeat\(\s*(\d+)\s*,/.exec(template)?.[1]) || fallback;
  if (template.includes("[")) return fallback;
  let tracks = template;
  while (/\([^()]*\)/.test(tracks)) tracks = tracks.replace(/\([^()]*\)/g, "");
  return tracks.split(/\s+/).filter(Boolean).length || fallback;
}

/** The columns that a grid shows: so many tiles the arrow keys go up and down. */
export const gridColumnCount = (grid: Element | null | undefined, fallback: number): number =>
  grid ? countGridColumns(getComputedStyle(grid).gridTemplateColumns, fallback) : fallback;
