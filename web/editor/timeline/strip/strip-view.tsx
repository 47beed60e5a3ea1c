import { timelineRows } from "@canvas/edit/rows";
import {
  TIMELINE_METRICS,
  timelinePlayhead,
  timelineResolution,
  timelineScrollX,
  timelineScrollY,
} from "@document/clips";
import { useLiveValue } from "@document/live";
import type { AssetRecord } from "@document/sources";
import { type SlotTrim, segmentSeconds } from "@document/world/templates";
import {
  dropClipThumbnails,
  pictureMoment,
  requestClipThumbnails,
  thumbnailAt,
} from "@picture/media/thumbnails";
import { replaceTemplateMedia } from "@templates/programs";
import { ContextMenu, ContextMenuContent, ContextMenuTrigger, cn, useMenuActionAfterClose } from "@ui/kit";
import { createEffect, createMemo, createSignal, type JSX, onCleanup, onMount, untrack } from "solid-js";
import { Portal } from "solid-js/web";
import { ReplaceMediaPicker } from "../../templates/slots/images-section";
import { useWorld } from "../panel/list-state";
import { STRIP } from "./size";

/** What all strips below the rows of the timeline have in common: each shows one film of a template. */

type Play = NonNullable<SlotTrim["segments"]>[number];

export function useStripView() {
  const world = useWorld();
  const live = <T,>(read: Parameters<typeof useLiveValue<T>>[0]) => useLiveValue(read, read(world));
  const resolution = live(timelineResolution);
  const scrollX = live(timelineScrollX);
  const toPixels = (seconds: number) => seconds * world.frameRate * resolution();
  const [width, setWidth] = createSignal(0);
  return {
    world,
    live,
    resolution,
    toPixels,
    /** Where a second lies, in pixels from the strip's left edge. */
    left: (seconds: number) => toPixels(seconds) - scrollX() * resolution(),
    scrollX,
    width,
    setWidth,
  };
}
export type StripView = ReturnType<typeof useStripView>;

/**
 * One film of a template below the rows of the timeline: its bars, with their keys and their menu, over small pictures
 * of it, and the way to another film. `children` are the bars, as items of a list.
 */
export function FilmStrip(props: {
  view: StripView;
  label: string;
  film: StripFilm;
  /** What another film takes the place of. */
  image: string | undefined;
  picked: number | null;
  /** A press elsewhere picks none. */
  onPick: (bar: number | null) => void;
  onRemove: (bar: number) => void;
  /** The items of the bars' menu. What opens something else waits until the menu has closed. */
  menu: (ways: { later: (action: () => void) => void; replace: () => void }) => JSX.Element;
  children: JSX.Element;
}) {
  const { world, live, resolution, scrollX, setWidth } = props.view;
  const scrollY = live(timelineScrollY);
  const rowsHeight = live((current) => timelineRows(current).height);
  const playhead = live(timelinePlayhead);
  const afterMenu = useMenuActionAfterClose();
  const [isReplacing, setReplacing] = createSignal(false);
  let root!: HTMLDivElement;
  let list!: HTMLElement;
  onMount(() => {
    const sizes = new ResizeObserver(() => setWidth(root.clientWidth));
    sizes.observe(root);
    const leave = ({ target }: PointerEvent) => {
      // Only the bars take the pointer.
      if (!root.contains(target as Node) && !(target as Element).closest?.("[role=menu]")) props.onPick(null);
    };
    window.addEventListener("pointerdown", leave, { capture: true });
    onCleanup(() => {
      sizes.disconnect();
      window.removeEventListener("pointerdown", leave, { capture: true });
    });
  });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps its menu apart from that of the tracks
    <div
      ref={root}
      data-own-menu
      class="pointer-events-none absolute inset-x-0 bottom-0 overflow-hidden"
      style={{ top: `${TIMELINE_METRICS.rulerHeight}px` }}
      onContextMenu={(event) => event.stopPropagation()}
      // Ahead of the bars: what is being typed elsewhere is written before a drag begins.
      on:pointerdown={{ capture: true, handleEvent: () => list.focus({ preventScroll: true }) }}
    >
      <div
        class="absolute inset-x-0"
        style={{ top: `${rowsHeight() + STRIP.gap - scrollY()}px`, height: `${STRIP.height}px` }}
      >
        <ContextMenu>
          <ContextMenuTrigger
            as="ul"
            ref={(element: HTMLElement) => {
              list = element;
            }}
            aria-label={props.label}
            tabIndex={-1}
            class="absolute inset-0 outline-none"
            onKeyDown={(event: KeyboardEvent) => {
              if (!["Backspace", "Delete"].includes(event.key) || props.picked === null) return;
              // The key is about the bar, not about the scene around it.
              event.preventDefault();
              event.stopPropagation();
              props.onRemove(props.picked);
            }}
          >
            {props.children}
          </ContextMenuTrigger>
          <ContextMenuContent onCloseAutoFocus={afterMenu.onCloseAutoFocus}>
            {props.menu({ later: afterMenu.arm, replace: () => afterMenu.arm(() => setReplacing(true)) })}
          </ContextMenuContent>
        </ContextMenu>
        <StripPictures view={props.view} film={props.film} />
        {/* Elsewhere in the page: the strip lets the pointer through, and its wheel moves the tracks. */}
        <Portal>
          <ReplaceMediaPicker
            anchor={() => root}
            open={isReplacing()}
            image={props.image}
            onClose={() => setReplacing(false)}
            onPick={(image) => replaceTemplateMedia(world, props.film.host, 0, [image])}
          />
        </Portal>
        <i
          class="pointer-events-none absolute -inset-y-1.5 w-px bg-ring"
          style={{ left: `${(playhead() - scrollX()) * resolution()}px` }}
        />
      </div>
    </div>
  );
}

/** The name of a bar stays in view while the strip is scrolled. */
export const BarName = (props: { left: number; class?: string; children: JSX.Element }) => (
  <span
    class={cn("block truncate px-1.5 text-2xs", props.class)}
    style={{
      "line-height": `${STRIP.nameHeight}px`,
      "padding-left": `${Math.max(0, -props.left) + 6}px`,
    }}
  >
    {props.children}
  </span>
);

export interface StripFilm {
  host: number;
  /** The film; null where `photo` stands for it, or nothing does. */
  asset: AssetRecord | null;
  photo?: ImageBitmap | null;
  plays: readonly Play[];
  /** Marks where it begins anew. */
  marksPlays: boolean;
}

const TILE = { height: STRIP.tileHeight };

/** Small pictures of a film where it plays. */
function StripPictures(props: { view: StripView; film: StripFilm }) {
  const { live, toPixels, left, width } = props.view;
  let canvas!: HTMLCanvasElement;
  /** Pictures are kept by clip; no clip has this number. */
  const clipId = -1 - props.film.host;
  onCleanup(() => dropClipThumbnails(clipId));

  const step = () => {
    const { photo, asset } = props.film;
    const [wide, high] = photo ? [photo.width, photo.height] : [asset?.width || 16, asset?.height || 9];
    return Math.max(8, Math.round((TILE.height * wide) / high));
  };
  /** The tiles in view of one play, and what each shows. */
  const tilesOf = (play: Play) => {
    const [start, interval] = [left(play.at), (step() / toPixels(1)) * (play.rate ?? 1)];
    const end = Math.min(width(), start + toPixels(segmentSeconds(play)));
    const first = Math.max(0, Math.floor(-start / step()));
    return Array.from({ length: Math.max(0, Math.ceil((end - start) / step()) - first) }, (_, i) => ({
      x: start + (first + i) * step(),
      moment: pictureMoment(play.in + (first + i) * interval, interval),
    }));
  };
  const request = createMemo(() => ({
    clipId,
    asset: props.film.asset!,
    width: step(),
    height: TILE.height,
    interval: step() / toPixels(1),
    moments: props.film.plays.flatMap((play) => tilesOf(play).map(({ moment }) => moment)),
  }));
  const made = live(() => {
    const wanted = untrack(request);
    if (!wanted.asset || !wanted.moments.length) return "";
    requestClipThumbnails(wanted);
    return wanted.moments.map((moment) => thumbnailAt(wanted, moment)?.timestamp).join(" ");
  });
  const pictureAt = (moment: number): CanvasImageSource | null => {
    if (props.film.photo || !props.film.asset) return props.film.photo ?? null;
    return thumbnailAt(request(), moment)?.canvas ?? null;
  };
  createEffect(() => {
    made();
    const { plays, marksPlays } = props.film;
    const ratio = devicePixelRatio;
    canvas.width = Math.max(1, Math.round(width() * ratio));
    canvas.height = TILE.height * ratio;
    const context = canvas.getContext("2d")!;
    context.scale(ratio, ratio);
    context.fillStyle = getComputedStyle(canvas).color;
    for (const [index, play] of plays.entries()) {
      const [start, length] = [left(play.at), Math.max(STRIP.smallest, toPixels(segmentSeconds(play)))];
      if (start > width() || start + length < 0) continue;
      context.save();
      context.beginPath();
      context.rect(start, 0, length, TILE.height);
      context.clip();
      for (const { x, moment } of tilesOf(play)) {
        const picture = pictureAt(moment);
        if (picture) context.drawImage(picture, x, 0, step(), TILE.height);
      }
      if (index > 0 && marksPlays) context.fillRect(start, 0, 2, TILE.height);
      context.restore();
    }
  });
  return (
    <canvas
      ref={canvas}
      class="pointer-events-none absolute left-0 w-full text-clip-video-foreground"
      style={{ top: `${STRIP.nameHeight}px`, height: `${TILE.height}px` }}
    />
  );
}
