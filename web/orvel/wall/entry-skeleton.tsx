/*
 * Measures its own box and lays placeholder tiles out in it by the masonry layout, beside a
 * sidebar if the path is that of a profile. The width starts at 0, and nothing inside is drawn
 * until a real one has been measured; from then on a new width lays the tiles out again.
 */
import { createMemo, createSignal, For, onMount, Show } from "solid-js";
import { layoutMasonryColumns, masonryMetrics, metricsOfWindow, PHONE_WIDTH } from "../pictures/masonry";
import { watchSize } from "../pictures/size";
import { ProfileSidebarSkeleton } from "./profile-skeleton";
import { SkeletonTile, skeletonTiles } from "./skeleton";

const TILES = skeletonTiles("entry-skeleton");
/** Of what stands beside a profile's pictures. */
const SIDEBAR = 264;

/** The shapes of the wall or of a profile, for the time until Orvel itself has been loaded. */
export function OrvelEntrySkeleton() {
  const [width, setWidth] = createSignal(0);
  // `/profile` matches without its group, which makes the sidebar that of one's own profile;
  // `/profile/x` gives `/x`.
  const profile = /\/profile(\/[^/]+)?\/?$/.exec(location.pathname);
  const hasSidebar = () => profile !== null && width() > PHONE_WIDTH;
  let root!: HTMLDivElement;
  onMount(() => {
    watchSize(root, () => setWidth(root.clientWidth));
  });
  // A profile in a box 1200 wide leaves 936 for the tiles.
  const layout = createMemo(() =>
    layoutMasonryColumns({
      ...masonryMetrics(width() - (hasSidebar() ? SIDEBAR : 0), metricsOfWindow(width())),
      items: TILES,
      getAspectRatio: ({ aspectRatio }) => aspectRatio,
      getKey: ({ id }) => id,
    }),
  );
  return (
    <div
      ref={root}
      aria-hidden="true"
      class="orvel-entry-skeleton absolute inset-0 overflow-hidden bg-canvas"
    >
      <Show when={width() > 0}>
        <Show when={width() > PHONE_WIDTH}>
          <div class="h-12 border-seam border-b bg-background" />
        </Show>
        <div class="flex h-full">
          <Show when={hasSidebar()}>
            <ProfileSidebarSkeleton own={!profile![1]} />
          </Show>
          <div class="relative mx-auto mt-4 max-[821px]:mt-2" style={{ width: `${layout().width}px` }}>
            <For each={layout().positions}>{SkeletonTile}</For>
          </div>
        </div>
      </Show>
    </div>
  );
}
