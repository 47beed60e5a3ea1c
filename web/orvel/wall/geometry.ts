/*
 * Works out where pictures stand, both on the endless wall and on a picture's own page, and hands
 * on the loading helpers beside them. A whole list is laid out once and remembered by its array,
 * and each call of feed then cuts out the tiles near the window. The remembered places are shared
 * by the lists that one instance serves, so a tile that didn't move keeps its object from one
 * layout to the next. Lists must be replaced rather than changed in place, or the old layout is
 * given back.
 */
import { type MediaItem, mediaAspectRatio } from "../client/record";
import { imageLoadStage, pickPriorityTiles, type ScrollLead, scheduleImageDecode } from "../media/loading";
import { mediaSources } from "../media/sources";
import {
  layoutMasonryColumns,
  type MasonryLayout,
  type MetricsOptions,
  masonryMetrics,
  PHONE_WIDTH,
  type TilePosition,
  visibleMasonryPositions,
} from "./masonry";
import {
  layoutViewerPage,
  type ViewerPageLayout,
  viewerDetailHeight,
  viewerDetailSpan,
  viewerGrid,
  viewerMediaBox,
} from "./viewer-layout";

/**
 * How many places are remembered across lists. Dropping one costs only the sameness of its object
 * at the next layout.
 */
export const POSITION_CACHE_LIMIT = 8000;
const PRIORITY_TILES = { high: 8, preload: 4 };

type Placed = Pick<MediaItem, "id" | "aspectRatio" | "width" | "height">;
export interface ViewerLayout extends ViewerPageLayout {
  imageWidth: number;
}

/**
 * The key isn't compared, since both places were found under the same one. The numbers must match
 * exactly.
 */
const isSamePlace = (a: TilePosition, b: TilePosition) =>
  a.x === b.x &&
  a.y === b.y &&
  a.width === b.width &&
  a.height === b.height &&
  a.index === b.index &&
  a.column === b.column;

/** Where every tile stands, and which picture it loads. One serves the whole application. */
export function createMediaGeometry() {
  // Each array has one entry, for the width it was last laid out at. Held weakly, it goes when the
  // list does.
  const layouts = new WeakMap<
    readonly Placed[],
    { width: number; gap: number; padding: number; layout: MasonryLayout }
  >();
  /** The least recently placed first. */
  const places = new Map<string, TilePosition>();

  /** The record of before where a tile hasn't moved, so that what is drawn from it stays. */
  function keep(position: TilePosition): TilePosition {
    const before = places.get(position.key);
    const kept = before && isSamePlace(before, position) ? before : position;
    // A Map keeps a key's first position when it is set again, so it is deleted first to move to
    // the end.
    places.delete(position.key);
    places.set(position.key, kept);
    return kept;
  }

  function layOut(items: readonly Placed[], width: number, options: MetricsOptions) {
    const { columnCount, columnWidth, gap, padding } = masonryMetrics(width, options);
    const known = layouts.get(items);
    // Scrolling comes through here each time and must not lay out the whole list again.
    if (known && known.width === width && known.gap === gap && known.padding === padding) return known;
    const whole = layoutMasonryColumns({
      columnCount,
      columnWidth,
      gap,
      items,
      getAspectRatio: (item: Placed) => mediaAspectRatio(item),
      getKey: (item) => item.id,
    });
    const layout = { ...whole, positions: whole.positions.map(keep) };
    // Runs from the oldest and stops at the limit. With 8100 places the first 100 go; the layout
    // just made still holds its own objects.
    for (const key of places.keys()) {
      if (places.size <= POSITION_CACHE_LIMIT) break;
      places.delete(key);
    }
    const entry = { width, gap, padding, layout };
    layouts.set(items, entry);
    return entry;
  }

  return {
    ...mediaSources,
    decode: scheduleImageDecode,
    /** The wall, with the tiles around the window only. */
    feed(
      items: readonly Placed[],
      width: number,
      top: number,
      viewportHeight: number,
      { lead = 0, ...options }: MetricsOptions & { lead?: number } = {},
    ): MasonryLayout {
      const { layout, gap } = layOut(items, width, options);
      // At a window height of 900 this is 2115 pixels; below about 596 the floor of 1400 counts.
      const reach = Math.max(1400, 2.35 * viewportHeight);
      const positions = visibleMasonryPositions(
        layout.positions,
        Math.max(0, top - reach + Math.min(0, lead)),
        top + viewportHeight + reach + Math.max(0, lead),
        layout.maxTileHeight + gap,
      );
      // Width and height stay those of the whole list, so the scrollbar doesn't change with the
      // cut. A positive lead has widened the cut below, a negative one above.
      return { ...layout, positions };
    },
    /** A picture's own page. What hasn't been measured yet is 0. */
    viewer(
      item: MediaItem,
      related: readonly MediaItem[],
      viewportWidth: number,
      viewportHeight: number,
      measuredHeight = 0,
      measuredWidth = 0,
    ): ViewerLayout {
      const isPhone = viewportWidth <= PHONE_WIDTH;
      // A measured width of 0 falls back to the window's, less 32 pixels except on a phone.
      const grid = viewerGrid(viewportWidth, measuredWidth || viewportWidth - (isPhone ? 0 : 32));
      const gap = isPhone ? 8 : grid.gap;
      // Rounded down so that columns and gaps never exceed the grid: 1000 wide with 4 columns and
      // gaps of 20 gives 235.
      const columnWidth = Math.floor((grid.width - gap * (grid.columnCount - 1)) / grid.columnCount);
      const shown = { ...grid, gap, columnWidth, item, viewportWidth, viewportHeight };
      // The span comes first, because the estimated height of the details depends on it.
      const detailSpan = viewerDetailSpan(shown);
      return {
        ...layoutViewerPage({
          ...shown,
          detailSpan,
          detailHeight: measuredHeight || viewerDetailHeight({ ...shown, span: detailSpan }),
          entries: related.map((item) => ({ kind: "media", item })),
        }),
        imageWidth: viewerMediaBox(item, viewportWidth, viewportHeight, "page").width,
      };
    },
    loading: (position: TilePosition, top: number, height: number, motion?: ScrollLead) =>
      imageLoadStage(position, top, height, { motion }),
    priorities: (positions: readonly TilePosition[], top: number, height: number) =>
      pickPriorityTiles(positions, top, height, PRIORITY_TILES),
  };
}
export type MediaGeometry = ReturnType<typeof createMediaGeometry>;
