/*
 * Joins the layout of the wall, the layout of a picture's own page and the loading rules into one
 * object. The wall's layout is computed for the whole list and remembered, so scrolling only cuts
 * out the tiles near the window. Both feed and find go through the same remembered layout and
 * therefore agree on places when they get the same width and options.
 */
import { type MediaItem, mediaAspectRatio } from "../client/record";
import { imageLoadStage, pickPriorityTiles, type ScrollLead, scheduleImageDecode } from "./loading";
import {
  layoutMasonryColumns,
  type MasonryLayout,
  type MetricsOptions,
  masonryMetrics,
  PHONE_WIDTH,
  type TilePosition,
  visibleMasonryPositions,
} from "./masonry";
import { mediaSources } from "./sources";
import {
  BESIDE_WIDTH,
  layoutViewerPage,
  type ViewerPageLayout,
  viewerDetailHeight,
  viewerDetailSpan,
  viewerGrid,
  viewerMediaBox,
} from "./viewer-layout";

const PRIORITY_TILES = { high: 8, preload: 4 };

type Placed = Pick<MediaItem, "id" | "aspectRatio" | "width" | "height">;
export interface ViewerLayout extends ViewerPageLayout {
  imageWidth: number;
  /** Whether the information stands beside the picture, and not below. */
  isBeside: boolean;
}

/**
 * Where every tile stands, and which picture it loads. One serves the whole application. `usual` holds for the walls that
 * ask for nothing else: a wall beside something is narrower than its window.
 */
export function createMediaGeometry(usual: () => MetricsOptions = () => ({})) {
  // Keyed by the array itself, with one entry for each list. A list must be replaced and not
  // changed in place, or its old layout is returned; another width or spacing overwrites the
  // entry.
  const layouts = new WeakMap<
    readonly Placed[],
    { width: number; gap: number; padding: number; layout: MasonryLayout }
  >();

  function layOut(items: readonly Placed[], width: number, options: MetricsOptions) {
    // The options of a call win over the usual ones, also where they name a key with the value
    // undefined.
    const { columnCount, columnWidth, gap, padding } = masonryMetrics(width, { ...usual(), ...options });
    const known = layouts.get(items);
    // These three are enough to compare: the column count follows from the width, and the column
    // width from all of them.
    if (known && known.width === width && known.gap === gap && known.padding === padding) return known;
    const layout = layoutMasonryColumns({
      columnCount,
      columnWidth,
      gap,
      items,
      getAspectRatio: (item: Placed) => mediaAspectRatio(item),
      getKey: (item) => item.id,
    });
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
      // Options must match those given to find, or the two overwrite each other's layout and place
      // tiles differently.
      const { layout, gap } = layOut(items, width, options);
      const { columnHeights, height, maxTileHeight } = layout;
      // A window 800 high reaches 1880 beyond each edge, one 500 high the minimum of 1400. The
      // lead widens only one side: a negative one moves the upper limit up, a positive one the
      // lower limit down.
      const reach = Math.max(1400, 2.35 * viewportHeight);
      const positions = visibleMasonryPositions(
        layout.positions,
        Math.max(0, top - reach + Math.min(0, lead)),
        top + viewportHeight + reach + Math.max(0, lead),
        maxTileHeight + gap,
      );
      // The heights are those of the whole wall, though positions holds only a part, so the scroll
      // height doesn't change with the window.
      return { columnHeights, height, maxTileHeight, positions, width: layout.width };
    },
    /** The place of one picture of the wall, also far from the window. */
    find: (items: readonly Placed[], width: number, id: string, options: MetricsOptions = {}) =>
      layOut(items, width, options).layout.positions.find(({ key }) => key === id),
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
      // A measured width of 0 falls back to the window, less 32 except on a phone.
      const grid = viewerGrid(viewportWidth, measuredWidth || viewportWidth - (isPhone ? 0 : 32));
      const gap = isPhone ? 8 : grid.gap;
      // Worked out again here because a phone's gap of 8 replaces the grid's own. A grid 390 wide
      // with 2 columns gives (390 - 8) / 2 = 191.
      const columnWidth = Math.floor((grid.width - gap * (grid.columnCount - 1)) / grid.columnCount);
      const shown = { ...grid, gap, columnWidth, item, viewportWidth, viewportHeight };
      // The span comes first, since the estimated height of the information depends on it. That
      // estimate serves until a measured height is given.
      const detailSpan = viewerDetailSpan(shown);
      return {
        ...layoutViewerPage({
          ...shown,
          detailSpan,
          detailHeight: measuredHeight || viewerDetailHeight({ ...shown, span: detailSpan }),
          entries: related.map((item) => ({ kind: "media", item })),
        }),
        imageWidth: viewerMediaBox(item, viewportWidth, viewportHeight, "page").width,
        isBeside: viewportWidth >= BESIDE_WIDTH,
      };
    },
    loading: (position: TilePosition, top: number, height: number, motion?: ScrollLead) =>
      imageLoadStage(position, top, height, { motion }),
    priorities: (positions: readonly TilePosition[], top: number, height: number) =>
      pickPriorityTiles(positions, top, height, PRIORITY_TILES),
  };
}
export type MediaGeometry = ReturnType<typeof createMediaGeometry>;
