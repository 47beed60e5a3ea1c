export interface TilePosition {
  column: number;
  height: number;
  /** In the list that was laid out. */
  index: number;
  key: string;
  width: number;
  x: number;
  y: number;
}

export interface MasonryLayout {
  /** With the gap below the last tile. */
  columnHeights: number[];
  height: number;
  maxTileHeight: number;
  /** By `y`, then `x`. */
  positions: readonly TilePosition[];
  width: number;
}

export const masonryColumnCount = (width: number): number =>
  width < 700 ? 2 : width < 980 ? 3 : width < 1240 ? 4 : width < 1380 ? 5 : 6;

/** Up to this width a window is laid out as a phone's. */
export const PHONE_WIDTH = 820;

export interface MetricsOptions {
  mobile?: boolean | undefined;
  /** Left free beside the columns. */
  inset?: number | undefined;
}

export function masonryMetrics(width: number, { mobile, inset }: MetricsOptions = {}) {
  const columnCount = masonryColumnCount(width);
  const gap = (mobile ?? width <= PHONE_WIDTH) ? 8 : 20;
  const padding = inset ?? (width <= PHONE_WIDTH ? 16 : 32);
  const columnWidth = (Math.max(280, width - padding) - gap * (columnCount - 1)) / columnCount;
  return { columnCount, gap, padding, columnWidth };
}

/** For a wall that may have less than the window's width. */
export const metricsOfWindow = (width: number): MetricsOptions =>
  width <= PHONE_WIDTH ? {} : { mobile: false, inset: 32 };

/** Every tile goes into the column that is shortest by now. */
export function layoutMasonryColumns<Item>({
  columnCount,
  columnWidth,
  gap,
  items,
  getAspectRatio,
  getKey,
}: {
  columnCount: number;
  columnWidth: number;
  gap: number;
  items: readonly Item[];
  /** Width by height. */
  getAspectRatio(item: Item): number;
  getKey(item: Item, index: number): string;
}): MasonryLayout {
  const columns = Math.max(1, Math.floor(columnCount));
  return placeInColumns({
    columnHeights: Array<number>(columns).fill(0),
    width: Math.max(1, Math.floor(columnWidth)),
    gap: Math.max(0, Math.floor(gap)),
    items,
    getAspectRatio,
    getKey,
  });
}

/** The same below what stands in the columns already. */
export function placeInColumns<Item>({
  columnHeights,
  width,
  gap,
  items,
  getAspectRatio,
  getKey,
}: {
  columnHeights: number[];
  width: number;
  gap: number;
  items: readonly Item[];
  getAspectRatio(item: Item): number;
  getKey(item: Item, index: number): string;
}): MasonryLayout {
  // The shortest column only gets longer, so each tile stands below or right of the one before.
  const positions: TilePosition[] = [];
  let maxTileHeight = 0;
  for (let index = 0; index < items.length; index++) {
    const item = items[index]!;
    const height = Math.max(1, Math.round(width / Math.max(0.05, getAspectRatio(item))));
    const column = shortestColumn(columnHeights);
    const y = columnHeights[column]!;
    positions.push({ column, height, index, key: getKey(item, index), width, x: column * (width + gap), y });
    columnHeights[column] = y + height + gap;
    if (height > maxTileHeight) maxTileHeight = height;
  }
  return {
    columnHeights,
    height: Math.max(0, Math.max(...columnHeights) - gap),
    maxTileHeight,
    positions,
    width: columnHeights.length * width + (columnHeights.length - 1) * gap,
  };
}

/** The first of several that are equally short. */
export function shortestColumn(heights: readonly number[]): number {
  let best = 0;
  for (let column = 1; column < heights.length; column++) {
    if (heights[column]! < heights[best]!) best = column;
  }
  return best;
}

/** Tiles that reach into the window; none of them begins more than `lookBack` above it. */
export function visibleMasonryPositions(
  positions: readonly TilePosition[],
  top: number,
  bottom: number,
  lookBack: number,
): TilePosition[] {
  const start = Math.max(0, top - lookBack);
  let low = 0;
  let high = positions.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (positions[middle]!.y < start) low = middle + 1;
    else high = middle;
  }
  const visible: TilePosition[] = [];
  for (; low < positions.length && positions[low]!.y <= bottom; low++) {
    const position = positions[low]!;
    if (position.y + position.height >= top) visible.push(position);
  }
  return visible;
}
