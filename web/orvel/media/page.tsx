/*
 * Lays out the page of one open picture or film, with its details and the related tiles around it.
 * Measured sizes go into geometry.viewer, and each entry of the reconciled related list finds its
 * place in the resulting layout by id. The first related list loads on mount; more follows once
 * the picture has settled or the end comes near, and the first tiles are then handed over for
 * warming. The loading skeleton uses the same geometry with placeholder items.
 */
import { allowsPrefetch } from "@ground/page/connection";
import { Icon } from "@ui/icons";
import { Button, cn } from "@ui/kit";
import {
  type Accessor,
  createEffect,
  createMemo,
  createSignal,
  For,
  type JSX,
  on,
  onCleanup,
  onMount,
  Show,
} from "solid-js";
import type { MediaItem, OrvelClient } from "../client";
import type { MediaGeometry } from "../pictures/geometry";
import { createImageDecodeState, releaseImageElement } from "../pictures/loading";
import type { TilePosition } from "../pictures/masonry";
import type { Films } from "../video/films";
import { LoopingVideoTile, WaitingFilm } from "../video/surfaces";
import { DetailPicture } from "./detail-picture";
import { FullSizeImageOverlay } from "./panel/full-size";
import { createRelatedMedia, type RelatedCache } from "./related";

const SKELETON_RATIOS = [4 / 5, 1.4, 3 / 4, 1, 16 / 10, 5 / 7, 1.25, 3 / 4];
/**
 * The end counts as reached from this far away, so more is asked for before the person gets there.
 */
const END_MARGIN = "1200px";
const WARM_AHEAD = 12;

/**
 * The empty src marks a placeholder: the page draws a SkeletonTile for it instead of calling
 * renderTile. A ratio of 4 / 5 gives 900 by 1125.
 */
const placeholder = (id: string, aspectRatio: number): MediaItem => ({
  id,
  aspectRatio,
  mediaType: "image",
  title: "",
  width: 900,
  height: Math.round(900 / aspectRatio),
  src: "",
  previewUrl: "",
  dominantColor: "",
  tags: [],
});
/**
 * Built once, because For keeps its rows by object identity and would rebuild the tiles for new
 * objects.
 */
const RECOMMENDATIONS = SKELETON_RATIOS.map((ratio, at) =>
  placeholder(`recommendation-skeleton-${at + 1}`, ratio),
);
/**
 * Follows the real entries while more is loading. Its own objects and ids keep it apart from the
 * first skeleton, so no row is carried over from there.
 */
const TAIL = RECOMMENDATIONS.map((item) => ({ ...item, id: `${item.id}-tail` }));
const LOADING_ITEM = placeholder("viewer-loading", 4 / 5);

/** The sizes of what is measured: the page's inner width, and the height of the picture with its words. */
function createMeasures() {
  // Both sizes stay 0 until the first report, and the layout is computed with that 0 until then.
  const [width, setWidth] = createSignal(0);
  const [height, setHeight] = createSignal(0);
  // Only the latest size within a frame is applied. A size of 0, as from a hidden element, is
  // dropped, so the last usable layout stays.
  const measure = (element: HTMLElement, set: (size: number) => void, side: "inlineSize" | "blockSize") => {
    let frame = 0;
    const observer = new ResizeObserver(([entry]) => {
      const size = entry!.contentBoxSize[0]![side];
      cancelAnimationFrame(frame);
      // The new layout changes sizes itself, which a browser reports as a fault within the same frame.
      frame = requestAnimationFrame(() => size > 0 && set(size));
    });
    // Observing brings a first report by itself, so nothing has to be measured by hand.
    observer.observe(element);
    onCleanup(() => {
      cancelAnimationFrame(frame);
      observer.disconnect();
    });
  };
  return {
    width,
    height,
    // Meant as refs: they run while the component is being rendered, so onCleanup has an owner to
    // attach to.
    page: (element: HTMLElement) => measure(element, setWidth, "inlineSize"),
    detail: (element: HTMLElement) => measure(element, setHeight, "blockSize"),
  };
}

export function BackButton(props: { onBack(): void; children?: string }) {
  return (
    <div class="flex h-10 items-center max-md:h-12 max-md:pl-3">
      <Button
        variant="ghost"
        class="-ml-2 gap-0 pr-2.5 pl-1 text-muted-foreground text-sm hover:text-foreground max-md:h-11"
        onClick={() => props.onBack()}
      >
        <Icon name="chevron-left" />
        {props.children ?? "Back"}
      </Button>
    </div>
  );
}

/**
 * Expects an element at the top left of its container, since x and y are applied as a shift from
 * there.
 */
const place = ({ x, y, width, height }: TilePosition): JSX.CSSProperties => ({
  width: `${width}px`,
  height: `${height}px`,
  transform: `translate3d(${x}px, ${y}px, 0)`,
});
const SkeletonTile = (props: { position: TilePosition }) => (
  <div aria-hidden="true" class="absolute top-0 left-0 rounded-lg bg-input" style={place(props.position)} />
);

interface DetailProps {
  item: MediaItem;
  /** What its tile had shown already. */
  preview?: string | undefined;
  /** The pictures from which it was opened. */
  among?: readonly MediaItem[] | undefined;
  client: Pick<OrvelClient, "related" | "viewed">;
  viewerId: string | undefined;
  expansions: RelatedCache;
  geometry: MediaGeometry;
  viewport: { width: number; height: number };
  /**
   * Its result is the list that is shown, and the positions' indexes are looked up in it.
   */
  reconcile(list: readonly MediaItem[]): MediaItem[];
  films: Films;
  /**
   * The position comes as a function, so a tile can move without being built again.
   */
  renderTile(item: MediaItem, position: () => TilePosition, among: () => readonly MediaItem[]): JSX.Element;
  /** What stands beside the picture. */
  renderInfo(viewCount: Accessor<number>, isFullSize: Accessor<boolean>): JSX.Element;
  onWarmAhead(items: readonly MediaItem[]): void;
  onBack(): void;
  /** Something else opens. */
  onPickerClose(): void;
}

/** What stands around the picture, and where. */
function createSurroundings(
  props: DetailProps,
  related: ReturnType<typeof createRelatedMedia>,
  measures: ReturnType<typeof createMeasures>,
  hasSeenEnd: Accessor<boolean>,
) {
  // Read once, so later changes to props.item don't reach the layout.
  const { item } = props;
  const visible = createMemo(() => props.reconcile(related.items()));
  // An error ends the skeleton too, otherwise a failed load would look as if it were still going
  // on.
  const isSkeleton = () => related.pending() && !related.error() && visible().length === 0;
  const entries = createMemo(() => {
    if (isSkeleton()) return RECOMMENDATIONS;
    // More may be loading long before anybody scrolls down, and the tail stays away until the end
    // has once come near.
    return related.extending() && hasSeenEnd() ? [...visible(), ...TAIL] : visible();
  });
  // This is a loop through the screen: the layout sets the width of the article, that changes its
  // height, and the measured height comes back here a frame later. It comes to rest once the
  // measured size no longer changes.
  const layout = createMemo(() => {
    const { width, height } = props.viewport;
    return props.geometry.viewer(item, entries(), width, height, measures.height(), measures.width());
  });
  // Spares a search through all positions for each tile. The keys have to match the entries' ids,
  // since a tile without a place isn't drawn.
  const places = createMemo(() => new Map(layout().positions.map((position) => [position.key, position])));
  return { visible, isSkeleton, entries, layout, places };
}

/** One picture large, its story beside it, and around them what is like it. */
export function MediaDetailPage(props: DetailProps) {
  // A page belongs to one picture; another one gets a page of its own.
  const { item, client } = props;
  const related = createRelatedMedia(client, item, props.among ?? [], props.viewerId, props.expansions);
  const measures = createMeasures();
  // The item's own count stands until the service has answered.
  const [viewCount, setViewCount] = createSignal(item.viewCount ?? 0);
  const [hasSeenEnd, setSeenEnd] = createSignal(false);
  /** The button that has opened the picture at full size. */
  const [fullSizeFrom, setFullSizeFrom] = createSignal<HTMLElement>();
  // Cancels the view report when the page goes, and tells the load's follow-up that it is too
  // late.
  const abort = new AbortController();
  let region!: HTMLElement;
  let end!: HTMLDivElement;

  const source = createMemo(() => {
    // Read only to subscribe, so that detailSource is asked again when the viewport changes.
    void props.viewport;
    return item.mediaType === "image" ? props.geometry.detailSource(item) : "";
  });
  const picture = createImageDecodeState({
    source,
    priority: () => "high",
    decode: props.geometry.decode,
    release: releaseImageElement,
  });
  // Taken from props.item, so that it follows updates that the item read at the start might miss.
  const poster = () => props.preview ?? props.geometry.feedSource(props.item);
  // A failed picture counts as well, otherwise neither extending nor warming would start for it. A
  // film doesn't hold them back at all.
  const isSettled = () => item.mediaType === "video" || picture.loaded() || picture.failed();

  const { visible, isSkeleton, entries, layout, places } = createSurroundings(
    props,
    related,
    measures,
    hasSeenEnd,
  );

  onMount(() => {
    // Keyboard and screen reader start at the new page, without the browser scrolling to it.
    region.focus({ preventScroll: true });
    // Anything but a finite number from 0 up is ignored, and a failed report leaves the earlier
    // count standing.
    client.viewed(item.id, abort.signal).then(
      (count) => typeof count === "number" && count >= 0 && Number.isFinite(count) && setViewCount(count),
      () => {},
    );
    const observer = new IntersectionObserver(
      ([entry]) => {
        if (!entry!.isIntersecting) return;
        // Stays true from here on, so later extensions show their tail at once.
        setSeenEnd(true);
        void related.extend();
      },
      { root: region.closest("[data-orvel-solid-entry]"), rootMargin: END_MARGIN },
    );
    observer.observe(end);
    void related.load().then(() => {
      // One that is in sight already tells it anew.
      observer.unobserve(end);
      // A disconnected observer would start working again if it were given a target, hence the
      // look at abort first.
      if (!abort.signal.aborted) observer.observe(end);
    });
    onCleanup(() => observer.disconnect());
  });
  onCleanup(() => {
    abort.abort();
    related.dispose();
  });
  createEffect(() => {
    // Gets more without any scrolling, but only after the picture itself, so the two don't compete
    // for the line. Where prefetching isn't allowed, it is left to the observer at the end.
    if (!related.pending() && !related.error() && isSettled() && allowsPrefetch()) void related.extend();
  });
  // Only the three listed values trigger this. What is read inside is untracked, and a change in
  // visible arrives through the layout.
  createEffect(
    on([isSkeleton, isSettled, layout], ([isSkeleton, isSettled, { positions }]) => {
      if (isSkeleton || !isSettled) return;
      // The positions cover the tail too. With 20 visible items and 8 of the tail, indexes 20 to
      // 27 find nothing here and drop out.
      const first = positions.flatMap(({ index }) => visible()[index] ?? []);
      props.onWarmAhead(first.slice(0, WARM_AHEAD));
    }),
  );

  return (
    <main
      ref={region}
      tabIndex={-1}
      aria-label="Expanded media view"
      class="px-4 pb-4 outline-none max-md:px-0"
    >
      <BackButton onBack={props.onBack} />
      <section
        ref={measures.page}
        aria-label="Media detail and related media"
        aria-busy={isSkeleton()}
        class="relative mx-auto"
      >
        <div
          class="relative mx-auto"
          style={{ width: `${layout().width}px`, height: `${layout().height}px` }}
        >
          <article
            ref={measures.detail}
            class={cn("flex gap-[15px]", !layout().isBeside && "flex-col")}
            style={{ width: `${layout().detailWidth}px` }}
          >
            <Show
              when={item.mediaType === "image"}
              fallback={
                <Show
                  when={(props.item.status ?? "ready") === "ready"}
                  fallback={<WaitingFilm item={props.item} width={layout().imageWidth} poster={poster()} />}
                >
                  <LoopingVideoTile
                    item={item}
                    width={layout().imageWidth}
                    films={props.films}
                    poster={poster()}
                  />
                </Show>
              }
            >
              <DetailPicture
                item={item}
                preview={props.preview}
                source={source()}
                picture={picture}
                geometry={props.geometry}
                width={layout().imageWidth}
                isFullSize={!!fullSizeFrom()}
                onFullSize={(button) => {
                  // Has to come before the overlay opens, so that a picker doesn't stay open
                  // beneath it.
                  props.onPickerClose();
                  // The button is both the sign that the overlay is open and the trigger handed to
                  // it. Closing sets it back to undefined.
                  setFullSizeFrom(button);
                }}
              />
            </Show>
            {props.renderInfo(viewCount, () => !!fullSizeFrom())}
          </article>
          <For each={entries()}>
            {(entry) => (
              <Show when={places().get(entry.id)}>
                {(position) =>
                  entry.src ? (
                    props.renderTile(entry, position, visible)
                  ) : (
                    <SkeletonTile position={position()} />
                  )
                }
              </Show>
            )}
          </For>
        </div>
        <div ref={end} aria-hidden="true" class="h-px" />
      </section>
      <Show when={fullSizeFrom()}>
        {(trigger) => (
          <FullSizeImageOverlay
            item={item}
            geometry={props.geometry}
            viewport={props.viewport}
            trigger={trigger()}
            preview={picture.loaded() ? source() : props.preview}
            onClose={() => setFullSizeFrom(undefined)}
          />
        )}
      </Show>
    </main>
  );
}

/** Stands in the page's place until the picture is known. */
export function MediaDetailSkeleton(props: {
  geometry: MediaGeometry;
  viewport: { width: number; height: number };
  onBack(): void;
}) {
  // Only the page's width is measured here. There are no real words yet, so the layout below gets
  // 0 as the height of the detail.
  const measures = createMeasures();
  const layout = createMemo(() => {
    const { width, height } = props.viewport;
    return props.geometry.viewer(LOADING_ITEM, RECOMMENDATIONS, width, height, 0, measures.width());
  });
  let heading!: HTMLHeadingElement;
  // The focus waits until the code now running has finished. The hidden heading takes it, so a
  // screen reader has something to announce while loading.
  onMount(() => queueMicrotask(() => heading.focus({ preventScroll: true })));
  return (
    <main aria-label="Loading media" aria-busy="true" class="px-4 pb-4 max-md:px-0">
      <h1 ref={heading} tabIndex={-1} class="sr-only">
        Loading media
      </h1>
      <span role="status" class="sr-only">
        Loading media
      </span>
      <BackButton onBack={props.onBack} />
      <div ref={measures.page}>
        <div
          class="relative mx-auto"
          style={{ width: `${layout().width}px`, height: `${layout().height}px` }}
        >
          <div class="flex gap-[15px]" aria-hidden="true">
            <div
              class="shrink-0 rounded-lg bg-input"
              style={{ width: `${layout().imageWidth}px`, "aspect-ratio": String(LOADING_ITEM.aspectRatio) }}
            />
            <Show when={layout().isBeside}>
              <div class="flex flex-col gap-3 px-2">
                <For
                  each={[
                    ["28px", "220px"],
                    ["12px", "260px"],
                    ["12px", "180px"],
                  ]}
                >
                  {([height, width]) => <div class="rounded-sm bg-input" style={{ height, width }} />}
                </For>
              </div>
            </Show>
          </div>
          <For each={layout().positions}>{(position) => <SkeletonTile position={position} />}</For>
        </div>
      </div>
    </main>
  );
}
