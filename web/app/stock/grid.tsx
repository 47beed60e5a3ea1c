/*
 * Lays pictures out as a masonry wall and draws the tiles, their small copies and the placeholders
 * for pictures still to come. The wall measures its own width and works out the columns from it;
 * each tile turns the column width and its picture's ratio into a number of grid rows to span.
 * Tiles show their menus while pointed at, focused or with a menu open, and report menus upwards
 * so that the owner can take account of them. A small copy that fails gives way to the medium one,
 * and is tried afresh when service trouble ends.
 */
import { apiStockSource, type StockImage, type StockSaveState } from "@library/stock";
import { watchSize } from "@orvel/pictures/size";
import { serviceTrouble } from "@service/session";
import { cn } from "@ui/kit";
import { createEffect, createMemo, createSignal, For, on, onCleanup, onMount, Show } from "solid-js";
import { StockDownloadMenu, StockSaveMenu } from "./menus";

/** Tiles stand on a grid of low rows, so that different heights pack densely. */
const ROW = 10;
/**
 * The classes gap-x-3.5 and mb-3.5 give the same 14 pixels at a root size of 16, and the three
 * have to change together.
 */
const GAP = 14;
const INTENT_MS = 120;
/** A menu that fades gives the focus back to its button, which has to be there for so long. */
const FOCUS_BACK_MS = 400;
const PULSE_STEP_MS = 110;
/**
 * Height by width, as for real tiles. The index wraps, so placeholder 12 looks like placeholder 0.
 */
const PLACEHOLDER_RATIOS = [4 / 3, 1, 4 / 3, 3 / 4, 4 / 3, 4 / 3, 1, 3 / 4, 4 / 3, 1, 4 / 3, 3 / 4];

/**
 * The edges differ: 1380 itself already gives five columns, while 900 still gives three and 600
 * two.
 */
export const masonryColumnCount = (width: number): number =>
  width >= 1380 ? 5 : width > 900 ? 4 : width > 600 ? 3 : 2;

/**
 * At 1000 wide there are 4 columns and 3 gaps: (1000 - 42) / 4 = 239.5. Before the first
 * measurement the width is 0, and the lower bound keeps (0 - 14) / 2 from going through as a
 * negative width.
 */
export const masonryColumnWidth = (width: number): number => {
  const columns = masonryColumnCount(width);
  return Math.max(0, (width - GAP * (columns - 1)) / columns);
};

/** Rows that a picture takes, with the gap below it; `ratio` is height by width. */
export const masonryRowSpan = (columnWidth: number, ratio: number): number =>
  Math.max(1, Math.ceil((columnWidth * ratio + GAP) / ROW));

/**
 * A column of 239.5 and a ratio of 0.75 need 193.625 pixels with the gap, so 20 rows of 10.
 * Rounding up makes a tile slightly taller than its picture, which object-cover then fills.
 */
const place = (columnWidth: number, ratio: number) => ({
  "grid-row-end": `span ${masonryRowSpan(columnWidth, ratio)}`,
});

/** What can be done with a picture wherever it is shown. */
export interface StockImageActions {
  savedIds: ReadonlySet<string>;
  onSaveChanged(id: string, state: StockSaveState): void;
  /** Tells of each menu that opens or closes. */
  onMenuOpenChanged?(open: boolean): void;
}

/** A wall of pictures. */
export function StockImageGrid(
  props: StockImageActions & {
    images: readonly StockImage[];
    onOpen(image: StockImage): void;
    /** The person may open this one next. */
    onIntent?(image: StockImage): void;
    placeholders?: number;
    /** So many pictures load before all others. */
    priorityCount?: number;
  },
) {
  const [width, setWidth] = createSignal(0);
  let wall!: HTMLDivElement;
  onMount(() => {
    const measure = () => setWidth(wall.clientWidth);
    measure();
    // In the next frame: new columns may bring a scroll bar, which changes the width again.
    watchSize(wall, () => requestAnimationFrame(measure));
  });
  const columnWidth = createMemo(() => masonryColumnWidth(width()));
  return (
    <div
      ref={wall}
      data-stock-wall
      class="grid gap-x-3.5"
      style={{
        "grid-template-columns": `repeat(${masonryColumnCount(width())}, minmax(0, 1fr))`,
        "grid-auto-rows": `${ROW}px`,
        "grid-auto-flow": "row dense",
      }}
    >
      <For each={props.images}>
        {(image, index) => (
          <StockImageTile
            image={image}
            columnWidth={columnWidth()}
            priority={index() < (props.priorityCount ?? 0)}
            savedIds={props.savedIds}
            onOpen={props.onOpen}
            onIntent={props.onIntent}
            onSaveChanged={props.onSaveChanged}
            onMenuOpenChanged={props.onMenuOpenChanged}
          />
        )}
      </For>
      <For each={Array.from({ length: props.placeholders ?? 0 }, (_, index) => index)}>
        {(index) => <StockPlaceholderTile index={index} columnWidth={columnWidth()} />}
      </For>
    </div>
  );
}

export function StockImageTile(
  props: StockImageActions & {
    image: StockImage;
    columnWidth: number;
    priority: boolean;
    onOpen(image: StockImage): void;
    onIntent?(image: StockImage): void;
  },
) {
  const [isPointed, setPointed] = createSignal(false);
  // Focus that moves between the tile's own buttons keeps this true. When the next element is
  // null, contains gives false and the buttons may go.
  const [isFocused, setFocused] = createSignal(false);
  const [isMenuNear, setMenuNear] = createSignal(false);
  let openMenus = 0;
  let intent: ReturnType<typeof setTimeout>;
  // Without this a tile removed within the delay would still report intent.
  onCleanup(() => clearTimeout(intent));
  const hasActions = () => isPointed() || isFocused() || isMenuNear();
  const countMenu = (open: boolean) => {
    openMenus = Math.max(0, openMenus + (open ? 1 : -1));
    // On closing, the count is read when the delay ends and not when it starts, so a menu opened
    // meanwhile keeps the buttons in place.
    if (open) setMenuNear(true);
    else setTimeout(() => setMenuNear(openMenus > 0), FOCUS_BACK_MS);
    props.onMenuOpenChanged?.(open);
  };
  // A menu that goes with its tile says nothing any more.
  onCleanup(() => {
    // Otherwise the owner would go on counting a menu that is gone, and a reload could keep
    // waiting for it.
    if (openMenus > 0) props.onMenuOpenChanged?.(false);
  });
  return (
    <div
      class="relative mb-3.5 overflow-hidden rounded-lg bg-muted"
      style={{
        ...place(props.columnWidth, props.image.height / props.image.width),
        "background-color": props.image.dominantColors[0],
      }}
      onPointerEnter={(event) => {
        if (event.pointerType === "touch") return;
        setPointed(true);
        intent = setTimeout(() => props.onIntent?.(props.image), INTENT_MS);
      }}
      onPointerLeave={() => {
        setPointed(false);
        clearTimeout(intent);
      }}
      onFocusIn={() => setFocused(true)}
      onFocusOut={(event) => setFocused(event.currentTarget.contains(event.relatedTarget as Node | null))}
    >
      <button
        type="button"
        aria-label={props.image.title}
        class="absolute inset-0 size-full rounded-lg focus-visible:-outline-offset-2 focus-visible:outline-2"
        onClick={() => props.onOpen(props.image)}
        onFocus={() => props.onIntent?.(props.image)}
      >
        <StockThumb image={props.image} priority={props.priority} class="object-cover" />
      </button>
      <Show when={hasActions()}>
        <div class="pointer-events-none absolute inset-0 bg-linear-to-t from-black/35 to-35% to-transparent" />
        <div class="absolute right-2 bottom-2 flex gap-1">
          <StockSaveMenu
            image={props.image}
            saved={props.savedIds.has(props.image.id)}
            onChanged={props.onSaveChanged}
            onOpenChanged={countMenu}
          />
          <StockDownloadMenu image={props.image} onOpenChanged={countMenu} />
        </div>
      </Show>
    </div>
  );
}

/** A picture's small copy. It fades in, and comes again once the service does. */
export function StockThumb(props: { image: StockImage; priority?: boolean; class?: string }) {
  const [isLoaded, setLoaded] = createSignal(false);
  const [isMissing, setMissing] = createSignal(false);
  /** The larger copy, in the place of a small one that has failed. Null where there is none. */
  const [instead, setInstead] = createSignal<string | null>();
  createEffect(
    on([() => props.image.thumbUrl, serviceTrouble], ([, trouble]) => {
      // During trouble nothing changes. When it ends the effect runs again and clears the failure,
      // which puts a missing image back and requests it anew.
      if (trouble) return;
      setInstead();
      setMissing(false);
    }),
  );
  const onError = async () => {
    setMissing(true);
    // Undefined means that the larger copy wasn't asked for yet. A failure of that copy too stops
    // here with the image hidden, so the two don't take turns without end.
    if (instead() !== undefined) return;
    const { id } = props.image;
    const address = await apiStockSource.getMediumUrl(id);
    // The tile may have been given another picture during the wait, and this address belongs to
    // the old one.
    if (id !== props.image.id) return;
    setInstead(address);
    setMissing(!address);
  };
  // An image from the browser's cache may be complete before its load event is heard, so the ref
  // checks for that as well. A natural width of 0 marks one that is broken, which must not count
  // as loaded.
  return (
    <Show when={props.image.thumbUrl && !isMissing()}>
      <img
        ref={(element) =>
          queueMicrotask(() => element.complete && element.naturalWidth > 0 && setLoaded(true))
        }
        src={instead() ?? props.image.thumbUrl}
        alt=""
        draggable={false}
        decoding="async"
        loading={props.priority ? "eager" : "lazy"}
        fetchpriority={props.priority ? "high" : "auto"}
        class={cn(
          "size-full transition-opacity duration-300 motion-reduce:transition-none",
          !isLoaded() && "opacity-0",
          props.class,
        )}
        onLoad={() => setLoaded(true)}
        onError={() => void onError()}
      />
    </Show>
  );
}

/**
 * The delays run 0, 110, 220, 330 and 440 ms and start over at every fifth tile, so neighbours
 * don't pulse in step.
 */
export function StockPlaceholderTile(props: { index: number; columnWidth: number }) {
  return (
    <div
      aria-hidden="true"
      data-stock-placeholder
      class="mb-3.5 rounded-lg bg-muted motion-safe:animate-pulse"
      style={{
        ...place(props.columnWidth, PLACEHOLDER_RATIOS[props.index % PLACEHOLDER_RATIOS.length]!),
        "animation-delay": `${(props.index % 5) * PULSE_STEP_MS}ms`,
      }}
    />
  );
}
