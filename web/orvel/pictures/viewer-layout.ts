/*
 * Works out the measures of the viewer: the box of the picture, the columns that it takes together
 * with its information, and where further media go around it. viewerGrid divides the window into
 * columns, viewerDetailSpan and viewerDetailHeight size the detail block, and layoutViewerPage
 * places the entries around that block. All of it is computed from the arguments, without touching
 * the page, so the same numbers give the same layout.
 */
import { clamp } from "@ground/basics";
import { type MediaItem, mediaAspectRatio } from "../client/record";
import { type MasonryLayout, masonryColumnCount, PHONE_WIDTH, placeInColumns } from "./masonry";

type Shape = Pick<MediaItem, "aspectRatio" | "width" | "height">;

/** From this window width on the information stands beside the picture. */
export const BESIDE_WIDTH = 1180;
const PANEL_GAP = 15;
const PAGE_INSET = 32;
/** Room for the information below a picture. */
const INFO_HEIGHT = 360;
const PORTRAIT_RATIO = 0.82;

/** Widths in which the service has pictures for the viewer. */
export const DETAIL_WIDTHS = [640, 960, 1280, 1600, 2000, 2400] as const;

/**
 * The pixel ratio counts for at most 2: a box of 700 at ratio 3 needs 1400 and gets 1600. Beyond
 * 2400 the largest width has to do.
 */
export function pickResponsiveWidth(cssWidth: number, ratio = 1): number {
  const target = cssWidth * clamp(ratio, 1, 2);
  return DETAIL_WIDTHS.find((width) => width >= target) ?? DETAIL_WIDTHS.at(-1)!;
}

/**
 * The panel gets narrower as the window grows: 348, then 320 from 1600 and 304 from 2200. Beside a
 * portrait it is 288 from 1600 on. Without an item no portrait is assumed.
 */
export function viewerSidePanelWidth(viewportWidth: number, item?: Shape): number {
  const isPortrait = !!item && mediaAspectRatio(item) <= PORTRAIT_RATIO;
  if (isPortrait && viewportWidth >= 1600) return 288;
  return viewportWidth >= 2200 ? 304 : viewportWidth >= 1600 ? 320 : 348;
}

export function viewerGrid(viewportWidth: number, wanted = 0) {
  const gap = viewportWidth < 760 ? 16 : 20;
  const full = Math.max(280, viewportWidth - (viewportWidth <= PHONE_WIDTH ? 0 : PAGE_INSET));
  // A wanted width of 0 means all there is; a larger one than fits is cut to the window.
  const width = wanted > 0 ? Math.min(full, wanted) : full;
  const columnCount = masonryColumnCount(width);
  // Rounded down, so that the columns never exceed the width: 1248 in five columns with gaps of 20
  // gives 233 each, and 3 pixels stay unused.
  const columnWidth = Math.max(1, Math.floor((width - gap * (columnCount - 1)) / columnCount));
  return { columnCount, columnWidth, gap, width };
}

/**
 * Gaps lie between columns, not after the last: three of 233 with a gap of 20 make 739.
 */
export function columnSpanWidth(count: number, columnWidth: number, gap: number): number {
  const columns = Math.max(1, Math.floor(count));
  return columns * columnWidth + (columns - 1) * gap;
}

/** How large a picture is shown, above the wall or on its own page. */
export function viewerMediaBox(
  item: Shape,
  viewportWidth: number,
  viewportHeight: number,
  mode: "overlay" | "page" = "overlay",
) {
  const [w, h, ratio] = [viewportWidth, viewportHeight, mediaAspectRatio(item)];
  const isPage = mode === "page";
  const isSmall = w < 760;
  const beside = w < BESIDE_WIDTH ? 0 : viewerSidePanelWidth(w, item) + PANEL_GAP;
  function pageWidthLimit() {
    const available = w <= PHONE_WIDTH ? w : Math.max(320, w - PAGE_INSET);
    const { columnCount, columnWidth, gap } = viewerGrid(w);
    // On wide windows one column is kept free for other media, and the panel comes off the rest.
    // With five columns of 233, a gap of 20 and 363 for the panel, 992 - 363 leaves 629.
    const cap =
      w < BESIDE_WIDTH || columnCount < 2
        ? Number.POSITIVE_INFINITY
        : Math.max(240, columnSpanWidth(columnCount - 1, columnWidth, gap) - beside);
    return Math.max(240, Math.min(available - beside, cap));
  }
  const widthLimit = isSmall
    ? Math.max(240, isPage ? w : w - 32)
    : isPage
      ? pageWidthLimit()
      : Math.min(0.72 * w, 880);
  const heightLimit = isPage
    ? Math.min(840, Math.max(320, h - 156))
    : Math.max(220, h - (isSmall ? 184 : 202));
  // Height has the last word. At ratio 0.2 and a height limit of 744, the minimum raises the
  // wanted width from 149 to 240, but that would be 1200 high, so the result is 149 by 744.
  const wanted = isPage && !isSmall ? Math.min(widthLimit, Math.max(240, ratio * heightLimit)) : widthLimit;
  const fits = wanted / ratio <= heightLimit;
  const width = Math.round(fits ? wanted : heightLimit * ratio);
  const height = Math.round(fits ? wanted / ratio : heightLimit);
  return { width, height };
}

interface Grid {
  columnCount: number;
  columnWidth: number;
  gap: number;
  width: number;
}

function seriesDetailSpan({ columnCount, columnWidth, gap, width }: Grid): number {
  if (width < 1500 || columnCount < 5) return columnCount;
  // Two columns stay free only if the rest still spans 1280. Six columns of 316 with a gap of 20
  // leave 1324 and give a span of 4; at 303 they leave 1272 and give 5.
  const isWide =
    width >= 1900 && columnCount >= 6 && columnSpanWidth(columnCount - 2, columnWidth, gap) >= 1280;
  return columnCount - (isWide ? 2 : 1);
}

interface Viewed {
  item: Shape;
  seriesLayout?: boolean;
  viewportWidth: number;
  viewportHeight: number;
}

/** Columns that the picture and its information take. */
export function viewerDetailSpan(of: Grid & Viewed): number {
  const { columnCount, columnWidth, gap, width, item, viewportWidth, viewportHeight } = of;
  if (width < BESIDE_WIDTH) return columnCount;
  if (of.seriesLayout) return seriesDetailSpan(of);
  const media = viewerMediaBox(item, viewportWidth, viewportHeight, "page").width;
  const needed = media + PANEL_GAP + viewerSidePanelWidth(viewportWidth, item);
  const holds = (columns: number) => columnSpanWidth(columns, columnWidth, gap) >= needed;
  // The most columns allowed: one stays free, or up to three from six columns on, as long as
  // picture and panel still fit.
  let most = Math.max(1, columnCount - 1);
  if (columnCount >= 6 && holds(columnCount - 2)) most = columnCount - (holds(columnCount - 3) ? 3 : 2);
  // Counts one gap more on both sides of the division, as each column but the last brings one. For
  // 1000 pixels, columns of 250 and a gap of 20, 1020 / 270 rounds up to 4. At least three are
  // taken, unless the limit above is lower.
  return Math.min(most, Math.max(Math.min(columnCount, 3), Math.ceil((needed + gap) / (columnWidth + gap))));
}

export const seriesDetailHeight = (viewportWidth: number, viewportHeight: number): number =>
  viewportWidth <= 560 ? clamp(viewportHeight - 236, 320, 620) : clamp(viewportHeight - 168, 460, 860);

/** A first guess, until the page has been measured. */
export function viewerDetailHeight({
  columnWidth,
  gap,
  item,
  seriesLayout,
  span,
  viewportWidth,
  viewportHeight,
}: Viewed & { columnWidth: number; gap: number; span: number }): number {
  // Also tells the cases apart: 0 means that the information stands beside the picture and adds no
  // height. Otherwise a span of 739 at ratio 1.5 gives 493 + 360 = 853.
  const below = viewportWidth < BESIDE_WIDTH ? INFO_HEIGHT : 0;
  if (seriesLayout) return seriesDetailHeight(viewportWidth, viewportHeight) + below;
  if (below) return Math.round(columnSpanWidth(span, columnWidth, gap) / mediaAspectRatio(item)) + below;
  return Math.max(1, Math.round(viewerMediaBox(item, viewportWidth, viewportHeight, "page").height));
}

export type ViewerEntry =
  { kind: "media"; item: MediaItem } | { kind: string; id: string; aspectRatio: number };
/**
 * The second form allows any string as its kind, even "media", so the presence of an item decides.
 */
const itemOf = (entry: ViewerEntry) => ("item" in entry ? entry.item : null);

export interface ViewerPageLayout extends Omit<MasonryLayout, "columnHeights"> {
  detailHeight: number;
  detailWidth: number;
}

/** The detail block in the first columns, and further media around it. */
export function layoutViewerPage({
  columnCount,
  columnWidth,
  detailHeight,
  detailSpan,
  entries,
  gap,
}: {
  columnCount: number;
  columnWidth: number;
  detailHeight: number;
  detailSpan: number;
  entries: readonly ViewerEntry[];
  gap: number;
}): ViewerPageLayout {
  const columns = Math.max(1, Math.floor(columnCount));
  const width = Math.max(1, Math.floor(columnWidth));
  const space = Math.max(0, Math.floor(gap));
  const span = Math.min(columns, Math.max(1, Math.floor(detailSpan)));
  const height = Math.max(1, Math.round(detailHeight));
  // The detail block is entered as height already used. With a height of 500, a gap of 20 and a
  // span of 2 in three columns, placing starts from 520, 520 and 0. The trailing gap comes off the
  // total again, so without entries the page is 500 high.
  const { columnHeights, ...layout } = placeInColumns({
    columnHeights: Array.from({ length: columns }, (_, column) => (column < span ? height + space : 0)),
    width,
    gap: space,
    items: entries,
    getAspectRatio: (entry) => {
      const item = itemOf(entry);
      return item ? mediaAspectRatio(item) : (entry as { aspectRatio: number }).aspectRatio;
    },
    getKey: (entry) => itemOf(entry)?.id ?? (entry as { id: string }).id,
  });
  return {
    ...layout,
    height: Math.max(height, Math.max(...columnHeights) - space),
    detailHeight: height,
    detailWidth: columnSpanWidth(span, width, space),
  };
}
