/*
 * Draws grey shapes where a profile will be: the person and their boards beside the pictures, or
 * above them on a mobile. The picture part uses the search skeleton, laid out by the shared
 * geometry. Its width is guessed from the window at first and replaced once the container has been
 * measured.
 */
import { createSignal, For, onMount, Show } from "solid-js";
import type { MediaGeometry } from "../pictures/geometry";
import { watchSize } from "../pictures/size";
import { SearchResultsSkeleton } from "./skeleton";

/**
 * One row of the sidebar for each width; the unequal lengths look like names.
 */
const ROW_WIDTHS = [104, 88, 120, 72, 96];
/**
 * Chips appear in the mobile layout only, where they take the place of the sidebar's rows.
 */
const CHIP_WIDTHS = { own: [96, 136, 120, 104], other: [128, 112, 136] };
/**
 * Lines under the name, fewer on one's own profile.
 */
const DETAIL_WIDTHS = { own: [136, 150], other: [150, 128, 176] };
/** The boards beside the pictures, and the space around them. */
const BESIDE = 292;
/**
 * Keeps the guess usable in a narrow window, where taking off the sidebar would leave too little
 * or a negative width.
 */
const LEAST_WIDTH = 280;

/**
 * Without a height the bar is 10 pixels high. It shrinks with a parent narrower than its width.
 */
function SkeletonBar(props: { width: number; height?: number }) {
  return (
    <span
      class="block max-w-full rounded-sm bg-input"
      style={{ width: `${props.width}px`, height: `${props.height ?? 10}px` }}
    />
  );
}

/**
 * Another person's panel has one more line above the name and a button-shaped bar below. Both are
 * left out on one's own, so the height differs between the two.
 */
function ProfilePanelSkeleton(props: { own: boolean }) {
  return (
    <div class="flex flex-col gap-3 px-3 py-4">
      <div class="flex items-center gap-3">
        <span class="size-14 shrink-0 rounded-full bg-input" />
        <div class="flex flex-col gap-2">
          <Show when={!props.own}>
            <SkeletonBar width={64} />
          </Show>
          <SkeletonBar width={112} height={12} />
        </div>
      </div>
      <Show when={!props.own}>
        <span class="h-7 rounded-md bg-input" />
      </Show>
      <For each={DETAIL_WIDTHS[props.own ? "own" : "other"]}>{(width) => <SkeletonBar width={width} />}</For>
    </div>
  );
}

/** Somebody and their boards, beside the pictures. */
export const ProfileSidebarSkeleton = (props: { own: boolean }) => (
  <aside aria-hidden="true" class="w-66 shrink-0 border-seam border-r bg-background">
    <ProfilePanelSkeleton own={props.own} />
    <div class="flex h-10 items-center border-border border-t px-3">
      <SkeletonBar width={44} />
    </div>
    <For each={ROW_WIDTHS}>
      {(width) => (
        <div class="flex h-11 items-center gap-2 px-3">
          <span class="size-8 rounded-sm bg-input" />
          <span class="flex flex-col gap-1.5">
            <SkeletonBar width={width} />
            <SkeletonBar width={48} height={8} />
          </span>
        </div>
      )}
    </For>
  </aside>
);

/** Stands in a profile's place while it loads. */
export function ProfilePageSkeleton(props: {
  /**
   * Chooses between the sets of widths for one's own profile and for somebody else's.
   */
  own: boolean;
  mobile: boolean;
  geometry: MediaGeometry;
  /**
   * The width of the whole page, sidebar included; the height goes to the pictures as it is.
   */
  width: number;
  height: number;
}) {
  const [measured, setMeasured] = createSignal(0);
  // Zero means not measured yet. A page 1200 wide gives 908 at first, and one 500 wide gives 280
  // instead of 208.
  const width = () => measured() || Math.max(LEAST_WIDTH, props.width - BESIDE);
  let content!: HTMLDivElement;
  // The element exists only after rendering, so measuring has to wait for the mount.
  onMount(() => {
    watchSize(content, () => setMeasured(content.clientWidth));
  });
  // Written once for both arrangements. Only one of them is shown at a time, so the ref has a
  // single element to name.
  const Pictures = () => (
    <div ref={content} class="min-w-0 flex-1 overflow-hidden pt-4">
      <SearchResultsSkeleton
        geometry={props.geometry}
        width={width()}
        height={props.height}
        label="Loading profile"
      />
    </div>
  );
  // The shapes are hidden from screen readers, which get the busy state and the label of the
  // picture part instead.
  return (
    <main aria-label="Profile" aria-busy="true" class="h-full overflow-hidden">
      <Show
        when={!props.mobile}
        fallback={
          <>
            <div aria-hidden="true">
              <ProfilePanelSkeleton own={props.own} />
              <div class="flex gap-2 overflow-hidden px-2">
                <For each={CHIP_WIDTHS[props.own ? "own" : "other"]}>
                  {(width) => (
                    <span class="h-11 shrink-0 rounded-xl bg-background" style={{ width: `${width}px` }} />
                  )}
                </For>
              </div>
              <div class="flex h-10 items-end gap-2 px-3">
                <SkeletonBar width={72} height={12} />
                <SkeletonBar width={48} />
              </div>
            </div>
            <Pictures />
          </>
        }
      >
        <div class="flex h-full">
          <ProfileSidebarSkeleton own={props.own} />
          <Pictures />
        </div>
      </Show>
    </main>
  );
}
