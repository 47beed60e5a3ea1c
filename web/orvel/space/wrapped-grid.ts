import { positiveModulo } from "@ground/basics/numbers";
import { isAnimatedMedia, type MediaItem, mediaAspectRatio } from "../client/record";
import { textHash } from "../lists/validate";

export const WRAPPED_GRID_METRICS = {
  cellWidth: 135,
  /** About the height of a tile. */
  cellHeight: 180,
  cellGap: 17,
  /** Of each segment. Divisible by every stride. */
  columns: 12,
  initialAssetTarget: 120,
} as const;
const { cellWidth, cellHeight, cellGap, columns: COLUMNS, initialAssetTarget } = WRAPPED_GRID_METRICS;
/** From the middle of one column to that of the next. */
const COLUMN_STEP = cellWidth + cellGap;
/** Places that somebody reaches by moving, and not by a jump, show pictures that weren't on the plane yet. */
const FRESH_REACH = 4000;
/** Columns that are met far up or down begin at a multiple of this. */
const START_STEP = 2 * FRESH_REACH;
/** Longer or wider pictures are cropped. */
const ASPECT_RATIOS = [0.4, 3] as const;

export interface WrappedTile {
  item: MediaItem;
  /** A film's still; "" where there is no picture. */
  imageSource: string;
  /** Its picture can move. */
  isLive: boolean;
  w: number;
  h: number;
  /** Its distance from the top of its column. */
  top: number;
}
/** Some pictures, laid out in columns of about the same height. */
export interface WrappedSegment {
  columns: readonly (readonly WrappedTile[])[];
  /** With the gap below the last tile. */
  columnHeights: readonly number[];
}
interface Slice {
  segmentIndex: number;
  sourceCol: number;
}
/** A column of a segment somewhere on the plane. */
interface Cell extends Slice {
  top: number;
  height: number;
}
interface VirtualColumn {
  /** Where cycle 0 begins. */
  start: number;
  /** Cycles 0, 1, 2 … downwards. */
  nonNegative: Cell[];
  /** Cycles -1, -2 … upwards. */
  negative: Cell[];
}

/**
 * A plane without end: columns side by side, each with cells one below the other, and in each cell a column of one of
 * the segments. Cells are chosen when somebody first comes near them, and stay.
 */
export interface WrappedGridLayout {
  /** A feed grows; what is similar to a picture is one list. */
  readonly mode: "feed" | "related";
  readonly seed: number;
  segments: WrappedSegment[];
  /** Only every so many columns may show the same pictures, so that a picture never stands beside its copy. */
  stride: number;
  /** Segments that nobody has seen yet, the oldest first. */
  pendingSegmentIndexes: number[];
  /** Of the present round. */
  usedSlices: Set<string>;
  /** In any round. */
  seenSlices: Set<string>;
  columns: Map<number, VirtualColumn>;
}

export interface WorldRect {
  left: number;
  right: number;
  top: number;
  bottom: number;
}
export interface WrappedHit {
  tile: WrappedTile;
  virtualCol: number;
  virtualCycle: number;
  /** The tile's middle. */
  x: number;
  y: number;
}

/** One of so many, as the seed wants it. The hash's low digits would form a pattern. */
const pick = (text: string, count: number) => Math.floor((textHash(text) / 2 ** 32) * count);
const imageSourceOf = ({ mediaType, src, previewUrl, posterUrl }: MediaItem) =>
  (mediaType === "video" ? posterUrl : previewUrl || src) ?? "";
const heightOf = (item: MediaItem) => {
  const [least, most] = ASPECT_RATIOS;
  return Math.round(cellWidth / Math.min(most, Math.max(least, mediaAspectRatio(item))));
};
/** The columns to both sides of the first one, the nearest first. */
const OUTWARDS = Array.from({ length: COLUMNS }, (_, at) =>
  positiveModulo(at % 2 ? (at + 1) / 2 : -at / 2, COLUMNS),
);

/** The first picture comes into the middle, with the next ones around it. */
export function layoutWrappedSegment(items: readonly MediaItem[]): WrappedSegment {
  const placed = OUTWARDS.map((sourceCol) => ({ sourceCol, height: 0, items: [] as MediaItem[] }));
  for (const item of items) {
    const shortest = placed.reduce((least, column) => (column.height < least.height ? column : least));
    if (shortest.items.length % 2) shortest.items.unshift(item);
    else shortest.items.push(item);
    shortest.height += heightOf(item) + cellGap;
  }
  placed.sort((a, b) => a.sourceCol - b.sourceCol);
  const columns = placed.map((column) => {
    let bottom = 0;
    return column.items.map((item): WrappedTile => {
      const [top, h] = [bottom, heightOf(item)];
      bottom += h + cellGap;
      const isLive = item.mediaType === "video" || isAnimatedMedia(item);
      return { item, imageSource: imageSourceOf(item), isLive, w: cellWidth, h, top };
    });
  });
  return { columns, columnHeights: placed.map(({ height }) => height) };
}

export function createWrappedGridLayout(
  items: readonly MediaItem[],
  mode: WrappedGridLayout["mode"],
  seed: number,
): WrappedGridLayout {
  const layout: WrappedGridLayout = {
    mode,
    seed,
    segments: [],
    stride: 1,
    pendingSegmentIndexes: [],
    usedSlices: new Set(),
    seenSlices: new Set(),
    columns: new Map(),
  };
  appendWrappedGridSegments(layout, items);
  return layout;
}

/** Adds pictures; they come up where nobody has been yet. */
export function appendWrappedGridSegments(layout: WrappedGridLayout, items: readonly MediaItem[]): void {
  const shown = items.filter(({ src, previewUrl, posterUrl }) => src || previewUrl || posterUrl);
  const size = layout.mode === "feed" ? initialAssetTarget : shown.length;
  for (let at = 0; at < shown.length; at += size) {
    const segment = layoutWrappedSegment(shown.slice(at, at + size));
    const index = layout.segments.push(segment) - 1;
    if (index > 0) layout.pendingSegmentIndexes.push(index);
    else {
      const filled = segment.columns.filter(({ length }) => length > 0).length;
      // Each of the neighbours needs two columns of its own, so that it can alternate.
      layout.stride = [4, 3, 2].find((stride) => filled >= 2 * stride) ?? 1;
    }
  }
}

const countSlices = ({ segments }: WrappedGridLayout): number =>
  segments.reduce((sum, { columns }) => sum + columns.filter(({ length }) => length > 0).length, 0);
/** How many columns of segments nobody has come near yet. */
export const countUnseenSlices = (layout: WrappedGridLayout): number =>
  countSlices(layout) - layout.seenSlices.size;

const keyOf = ({ segmentIndex, sourceCol }: Slice) => `${segmentIndex}:${sourceCol}`;

/** The slices of a segment that a virtual column may show, beginning with the one whose turn it is in a cycle. */
function slicesFor(layout: WrappedGridLayout, segmentIndex: number, virtualCol: number, cycle: number) {
  const { stride, segments } = layout;
  const slices: Slice[] = [];
  for (let sourceCol = positiveModulo(virtualCol, stride); sourceCol < COLUMNS; sourceCol += stride) {
    if (segments[segmentIndex]!.columns[sourceCol]!.length > 0) slices.push({ segmentIndex, sourceCol });
  }
  const turn = positiveModulo(
    Math.floor(positiveModulo(virtualCol, COLUMNS) / stride) + cycle,
    slices.length || 1,
  );
  return [...slices.slice(turn), ...slices.slice(0, turn)];
}

/** What a cell shows. A fresh one takes what hasn't been seen for longest; any other follows from the seed alone. */
export function chooseWrappedSegment(
  layout: WrappedGridLayout,
  virtualCol: number,
  cycle: number,
  isFresh: boolean,
): Slice {
  const { seed, segments, pendingSegmentIndexes: pending, usedSlices, seenSlices } = layout;
  const hashed = pick(`${seed}:${virtualCol}:${cycle}:segment`, segments.length);
  const slicesOf = (index: number) => slicesFor(layout, index, virtualCol, cycle);
  // A small segment could only repeat itself here.
  const own = slicesOf(hashed);
  const fallback = own.length > 1 ? own[0]! : slicesOf(0)[0]!;
  if (!isFresh) return fallback;

  const isFree = (slice: Slice) => !usedSlices.has(keyOf(slice));
  const next = pending.find((index) => slicesOf(index).length > 0);
  let chosen: Slice | undefined;
  if (next !== undefined) {
    pending.splice(pending.indexOf(next), 1);
    const slices = slicesOf(next);
    chosen = slices.find(isFree) ?? slices[0];
  } else {
    if (usedSlices.size === countSlices(layout)) usedSlices.clear();
    const inTurn = segments.map((_, at) => slicesOf((hashed + at) % segments.length));
    chosen = inTurn.map(([first]) => first).find((first) => first && isFree(first));
    chosen ??= inTurn.flat().find(isFree);
  }
  chosen ??= fallback;
  usedSlices.add(keyOf(chosen));
  seenSlices.add(keyOf(chosen));
  return chosen;
}

/**
 * A column begins near where somebody first meets it, else whoever moves aside far below would have all that lies above
 * filled. In the middle of the plane columns begin at about the same height, so that nobody meets a copy at once; further
 * away each begins anywhere, or the whole plane would repeat like wallpaper.
 */
function columnAt(layout: WrappedGridLayout, virtualCol: number, y: number): VirtualColumn {
  let column = layout.columns.get(virtualCol);
  if (!column) {
    const height = Math.max(...layout.segments[0]!.columnHeights);
    const near = START_STEP * Math.round(y / START_STEP);
    const isMiddle = near === 0 && Math.abs(virtualCol) <= COLUMNS / 2;
    const shift = pick(`${layout.seed}:${virtualCol}:start`, isMiddle ? cellHeight : height);
    column = { start: near - height / 2 - shift, nonNegative: [], negative: [] };
    layout.columns.set(virtualCol, column);
  }
  return column;
}

/** What a column has at some height, as far as it is filled. */
function wrappedSegmentsInRange(
  { columns }: WrappedGridLayout,
  virtualCol: number,
  top: number,
  bottom: number,
): Cell[] {
  const { nonNegative = [], negative = [] } = columns.get(virtualCol) ?? {};
  return [...nonNegative, ...negative].filter((cell) => cell.top < bottom && cell.top + cell.height > top);
}

/** The same of the next columns that may show the same: a copy there would be seen together with it. */
function keysAround(layout: WrappedGridLayout, virtualCol: number, top: number, bottom: number) {
  const cells = [virtualCol - layout.stride, virtualCol + layout.stride].flatMap((near) =>
    wrappedSegmentsInRange(layout, near, top, bottom),
  );
  return new Set(cells.map(keyOf));
}

/** Fills the next cell below or above those that a column has. */
function addCell(layout: WrappedGridLayout, virtualCol: number, isDown: boolean, isFresh: boolean): void {
  const { start, nonNegative, negative } = layout.columns.get(virtualCol)!;
  const [list, others] = isDown ? [nonNegative, negative] : [negative, nonNegative];
  const cycle = isDown ? list.length : -list.length - 1;
  const from = list.at(-1);
  const edge = from ? from.top + (isDown ? from.height : 0) : start;
  const heightOf = ({ segmentIndex, sourceCol }: Slice) =>
    layout.segments[segmentIndex]!.columnHeights[sourceCol]!;

  let slice = chooseWrappedSegment(layout, virtualCol, cycle, isFresh);
  const height = heightOf(slice);
  const around = keysAround(layout, virtualCol, isDown ? edge : edge - height, isDown ? edge + height : edge);
  const beside = from ?? others[0];
  const isBeside = (other: Slice) => !!beside && keyOf(beside) === keyOf(other);
  if (isBeside(slice) || around.has(keyOf(slice))) {
    const rest = layout.segments.flatMap((_, index) => slicesFor(layout, index, virtualCol, cycle));
    const apart = [slice, ...rest].filter((other) => !isBeside(other));
    slice = apart.find((other) => !around.has(keyOf(other))) ?? apart[0] ?? slice;
  }
  const length = heightOf(slice);
  list.push({ ...slice, top: isDown ? edge : edge - length, height: length });
}

/** The cycle of a column in which a height lies. */
export function findWrappedCycle(layout: WrappedGridLayout, virtualCol: number, y: number): number {
  if (layout.segments.length === 0) return 0;
  const { start, nonNegative, negative } = columnAt(layout, virtualCol, y);
  const isDown = y >= start;
  const list = isDown ? nonNegative : negative;
  const isBefore = ({ top, height }: Cell) => (isDown ? top + height <= y : top > y);
  for (let last = list.at(-1); !last || isBefore(last); last = list.at(-1)) {
    const end = last ? last.top + (isDown ? last.height : 0) : start;
    addCell(layout, virtualCol, isDown, Math.abs(y - end) <= FRESH_REACH);
  }
  let [low, high] = [0, list.length - 1];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (isBefore(list[middle]!)) low = middle + 1;
    else high = middle;
  }
  return isDown ? low : -low - 1;
}

function cellOf(layout: WrappedGridLayout, virtualCol: number, cycle: number): Cell {
  const { nonNegative, negative } = layout.columns.get(virtualCol)!;
  return cycle >= 0 ? nonNegative[cycle]! : negative[-cycle - 1]!;
}
const tilesOf = ({ segments }: WrappedGridLayout, { segmentIndex, sourceCol }: Slice) =>
  segments[segmentIndex]!.columns[sourceCol]!;

/** Calls back for each tile that reaches into a part of the plane. */
export function visitWrappedTiles(
  layout: WrappedGridLayout,
  { left, right, top, bottom }: WorldRect,
  visit: (tile: WrappedTile, left: number, top: number, virtualCol: number, cycle: number) => void,
): void {
  if (layout.segments.length === 0) return;
  const half = cellWidth / 2;
  const last = Math.floor((right + half) / COLUMN_STEP);
  for (let virtualCol = Math.ceil((left - half) / COLUMN_STEP); virtualCol <= last; virtualCol++) {
    const tileLeft = virtualCol * COLUMN_STEP - half;
    const lastCycle = findWrappedCycle(layout, virtualCol, bottom);
    for (let cycle = findWrappedCycle(layout, virtualCol, top); cycle <= lastCycle; cycle++) {
      const cell = cellOf(layout, virtualCol, cycle);
      for (const tile of tilesOf(layout, cell)) {
        const tileTop = cell.top + tile.top;
        if (tileTop > bottom) break;
        if (tileTop + tile.h >= top) visit(tile, tileLeft, tileTop, virtualCol, cycle);
      }
    }
  }
}

/** The tile at a point of the plane. */
export function hitTestWrappedGrid(layout: WrappedGridLayout, x: number, y: number): WrappedHit | null {
  const virtualCol = Math.round(x / COLUMN_STEP);
  const middle = virtualCol * COLUMN_STEP;
  if (layout.segments.length === 0 || Math.abs(x - middle) > cellWidth / 2) return null;
  const virtualCycle = findWrappedCycle(layout, virtualCol, y);
  const cell = cellOf(layout, virtualCol, virtualCycle);
  const below = y - cell.top;
  const tile = tilesOf(layout, cell).find(({ top, h }) => below >= top && below <= top + h);
  return tile ? { tile, virtualCol, virtualCycle, x: middle, y: cell.top + tile.top + tile.h / 2 } : null;
}

/** The middle of the plane's first picture, from which all others go out. */
export function findFirstTile(layout: WrappedGridLayout): { x: number; y: number } {
  findWrappedCycle(layout, 0, columnAt(layout, 0, 0).start);
  const cell = cellOf(layout, 0, 0);
  const tiles = tilesOf(layout, cell);
  const first = tiles[tiles.length >> 1]!;
  return { x: 0, y: cell.top + first.top + first.h / 2 };
}
