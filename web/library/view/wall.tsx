import { createLazyIntersectionObserver } from "@ui/controls";
import { cn } from "@ui/kit";
import {
  createEffect,
  createMemo,
  createSignal,
  For,
  Index,
  type JSX,
  on,
  onCleanup,
  onMount,
  Show,
} from "solid-js";

/** So many rows of tiles are in the page or out of it together. */
const ROWS_TOGETHER = 2;
/** What is further away than this from the part in sight leaves the page. */
const KEPT_PX = 4000;
const LOOK_AHEAD_PX = 800;
/** About as high as they are, until they have been drawn. */
const TILE_HEIGHT = 150;
const ROW_HEIGHT = 40;

/** Puts pieces of a long list into the page when they come close, and one at a time: each takes some milliseconds. */
function createPieceWatch(scroll: () => HTMLElement) {
  const pieces = new Map<Element, (isNear: boolean) => void>();
  /** With how far away they were when that was told: to measure them anew would cost a layout. */
  const coming = new Map<Element, number>();
  let request = 0;
  const distance = ({ boundingClientRect: { top, bottom }, rootBounds: view }: IntersectionObserverEntry) =>
    view ? Math.max(top - view.bottom + KEPT_PX, view.top + KEPT_PX - bottom) : 0;
  const bringNext = () => {
    request = 0;
    const [next] = [...coming].sort(([, a], [, b]) => a - b)[0] ?? [];
    if (!next) return;
    coming.delete(next);
    pieces.get(next)?.(true);
    if (coming.size > 0) request = requestAnimationFrame(bringNext);
  };
  const tell = (entries: IntersectionObserverEntry[]) => {
    for (const entry of entries) {
      if (entry.isIntersecting) coming.set(entry.target, distance(entry));
      else {
        coming.delete(entry.target);
        pieces.get(entry.target)?.(false);
      }
    }
    if (coming.size > 0) request ||= requestAnimationFrame(bringNext);
  };
  const observer = createLazyIntersectionObserver(tell, () => ({
    root: scroll(),
    rootMargin: `${KEPT_PX}px 0px`,
  }));
  onCleanup(() => {
    cancelAnimationFrame(request);
    observer.disconnect();
  });
  return (piece: Element, set: (isNear: boolean) => void) => {
    pieces.set(piece, set);
    observer.observe(piece);
    onCleanup(() => {
      pieces.delete(piece);
      coming.delete(piece);
      observer.unobserve(piece);
    });
  };
}

/**
 * A long list of tiles or rows. Only those around the part in sight are in the page; the others keep their place.
 * `reveal` brings one into the page and into sight.
 */
export function LongWall(props: {
  ids: readonly string[];
  /** 1 for a list. */
  columns: number;
  scroll: () => HTMLElement;
  hasMore: boolean;
  mountMore: () => void;
  ref: (wall: { reveal: (id: string) => void }) => void;
  children: (id: string) => JSX.Element;
}) {
  const watch = createPieceWatch(() => props.scroll());
  const size = () => (props.columns > 1 ? props.columns : 5) * ROWS_TOGETHER;
  const pieces = createMemo(() => {
    const list: string[][] = [];
    for (let at = 0; at < props.ids.length; at += size()) list.push(props.ids.slice(at, at + size()));
    return list;
  });
  /** The piece that somebody asked to see, wherever it is. */
  const [revealed, setRevealed] = createSignal(-1);
  props.ref({
    reveal(id) {
      const at = props.ids.indexOf(id);
      if (at < 0) return;
      setRevealed(Math.floor(at / size()));
      queueMicrotask(() => {
        const tile = props.scroll().querySelector(`[data-tile-id="${CSS.escape(id)}"]`);
        tile?.scrollIntoView({ block: "nearest" });
      });
    },
  });
  return (
    <>
      <Index each={pieces()}>
        {(ids, at) => (
          <LibraryTileGrid
            columns={props.columns}
            isFirst={at === 0}
            isRevealed={revealed() === at}
            watch={watch}
          >
            <For each={ids()}>{props.children}</For>
          </LibraryTileGrid>
        )}
      </Index>
      <Show when={props.hasMore}>
        <MoreToCome scroll={props.scroll()} count={props.ids.length} mountMore={props.mountMore} />
      </Show>
    </>
  );
}

function LibraryTileGrid(props: {
  columns: number;
  /** It is there at once; the others come one after the other. */
  isFirst: boolean;
  isRevealed: boolean;
  watch: ReturnType<typeof createPieceWatch>;
  children: JSX.Element;
}) {
  let piece!: HTMLDivElement;
  const [isNear, setNear] = createSignal(props.isFirst);
  const guess = () => ROWS_TOGETHER * (props.columns > 1 ? TILE_HEIGHT : ROW_HEIGHT);
  const [height, setHeight] = createSignal(guess());
  onMount(() =>
    props.watch(piece, (near) => {
      if (!near && isNear()) setHeight(piece.offsetHeight);
      setNear(near);
    }),
  );
  const isIn = () => isNear() || props.isRevealed;
  return (
    <div
      ref={piece}
      data-library-grid
      // Out of sight it isn't drawn either. Its edge leaves room for the line around what is selected.
      class={cn(
        "-mx-1 -mt-1 p-1 [content-visibility:auto]",
        props.columns > 1 ? "mb-3 grid items-end gap-x-3 gap-y-4" : "mb-0 -mt-2 flex flex-col",
      )}
      style={{
        "grid-template-columns": `repeat(${props.columns}, minmax(0, 1fr))`,
        "contain-intrinsic-size": `auto ${guess()}px`,
        height: isIn() ? undefined : `${height()}px`,
      }}
    >
      <Show when={isIn()}>{props.children}</Show>
    </div>
  );
}

/** Stands at the end of what is in the page, and brings more once the person comes close. */
function MoreToCome(props: { scroll: HTMLElement; count: number; mountMore: () => void }) {
  let end!: HTMLElement;
  onMount(() => {
    const observer = new IntersectionObserver(
      (entries) => entries.at(-1)!.isIntersecting && props.mountMore(),
      { root: props.scroll, rootMargin: `${LOOK_AHEAD_PX}px` },
    );
    // Observing anew tells again where it is, also when it has stayed in view.
    createEffect(
      on(
        () => props.count,
        () => {
          observer.unobserve(end);
          observer.observe(end);
        },
      ),
    );
    onCleanup(() => observer.disconnect());
  });
  return <i ref={end} class="block h-px" />;
}
