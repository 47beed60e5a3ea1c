/*
 * Shows shapes of mixed proportions while pictures load. They go through the same geometry as real
 * pictures, so columns and gaps agree with the wall that follows.
 */
import { createMemo, For } from "solid-js";
import type { MediaGeometry } from "../pictures/geometry";
import type { TilePosition } from "../pictures/masonry";

/** Width by height of the shapes that stand where pictures will. */
const SKELETON_ASPECT_RATIOS = [
  0.74, 1.28, 0.86, 1.58, 0.68, 1.05, 1.36, 0.78, 1.12, 0.64, 1.48, 0.92, 0.72, 1.22, 0.82, 1.7, 0.76, 1.02,
  1.42, 0.7, 0.9, 1.3, 0.66, 1.16,
] as const;

/**
 * The name keeps the ids of different skeletons apart, as places are remembered by id:
 * "search-skeleton-1" to "search-skeleton-24" here.
 */
export const skeletonTiles = (name: string) =>
  SKELETON_ASPECT_RATIOS.map((aspectRatio, at) => ({
    id: `${name}-${at + 1}`,
    aspectRatio,
    width: 0,
    height: 0,
  }));

/** The shape of a picture that is still to come. */
export const SkeletonTile = ({ x, y, width, height }: TilePosition) => (
  <div
    aria-hidden="true"
    class="search-skeleton-tile absolute top-0 left-0 rounded-lg bg-input"
    style={{
      width: `${width}px`,
      height: `${height}px`,
      transform: `translate3d(${x}px, ${y}px, 0)`,
    }}
  />
);

/**
 * Made once, because the geometry remembers layouts by array; a new array each time would be laid
 * out anew.
 */
const SEARCH_TILES = skeletonTiles("search-skeleton");

export function SearchResultsSkeleton(props: {
  geometry: MediaGeometry;
  width: number;
  height: number;
  label?: string;
}) {
  // Always seen from the top. The canvas below is at least as high as the window, even where the
  // tiles end sooner.
  const layout = createMemo(() => props.geometry.feed(SEARCH_TILES, props.width, 0, props.height));
  return (
    <div
      role="status"
      aria-label={props.label ?? "Loading search results"}
      class="virtual-canvas search-skeleton-canvas relative mx-auto overflow-hidden"
      style={{ width: `${layout().width}px`, height: `${Math.max(layout().height, props.height)}px` }}
    >
      <For each={layout().positions}>{SkeletonTile}</For>
    </div>
  );
}
