/*
 * Draws a picture or film as an absolutely placed box, moved to its spot by a transform from the
 * position the caller worked out. Position, scroll offset and motion go through the geometry to a
 * loading stage, which the image receives. A link covers the whole tile and reports warming,
 * pressing and opening to the caller. Above it lie, depending on media type and status, the
 * player, a status mark and a duration mark, and last the caller's children. The player writes the
 * duration into a signal that the mark reads.
 */
import { formatClockTime } from "@ground/basics";
import { cn, Spinner } from "@ui/kit";
import { createMemo, createSignal, type JSX, Show } from "solid-js";
import { type MediaItem, mediaLabel } from "../client/record";
import type { MediaGeometry } from "../pictures/geometry";
import type { ScrollLead } from "../pictures/loading";
import type { TilePosition } from "../pictures/masonry";
import { FeedTileImage, PictureEdge } from "../pictures/tile-image";
import { isPlainClick } from "../root/context";
import { type Films, filmSource } from "../video/films";
import { OrvelVideoPlayer } from "../video/surfaces";

/** Marks on pictures lie on the picture, not on the page: they look the same in both themes. */
export const markClass = "absolute flex items-center rounded-sm bg-black/70 text-white";

/** One picture or film among others, at its place. */
export function MediaGridTile(props: {
  item: MediaItem;
  position: TilePosition;
  /** How far the place of the tiles is scrolled, and how much of it is seen. */
  top: number;
  height: number;
  /**
   * Whether it is given at all also matters: the image is told it is followed as soon as this is
   * not undefined.
   */
  motion?: ScrollLead | undefined;
  geometry: MediaGeometry;
  priority?: boolean;
  preload?: boolean;
  /** Without them a film is only its picture. */
  films?: Films;
  /** Buttons and words that lie on the picture. */
  children?: JSX.Element;
  /** The person may open it next. */
  onWarm?(): void;
  /**
   * Takes the place of onWarm when the pointer goes down; without it a press warms the item
   * instead. Hover and focus call onWarm in either case.
   */
  onPress?(): void;
  /** Where it opens in a tab of its own. */
  href: string;
  onOpen(link: HTMLElement): void;
}) {
  // Scrolling changes top often, while the stage may stay the same. The memo tells the image of a
  // new stage just when the result is no longer identical to the last one.
  const stage = createMemo(() =>
    props.geometry.loading(props.position, props.top, props.height, props.motion),
  );
  const isFirst = createMemo(() => !!props.priority);
  const isFilm = () => props.item.mediaType === "video";
  // Read once, when the tile is made, so a film whose length the session already knows shows its
  // time before the player reports it. 0 stands for an unknown length, and the mark then says
  // VIDEO.
  const [duration, setDuration] = createSignal(
    (isFilm() && props.films?.session.read(filmSource(props.item).key)?.duration) || 0,
  );
  // Null for a missing status as well as for "ready". Anything else greys the picture, keeps the
  // player away and shows a mark: FAILED for "failed", PROCESSING with a spinner for other values.
  const status = () => (props.item.status && props.item.status !== "ready" ? props.item.status : null);
  return (
    <div
      data-media-id={props.item.id}
      class="media-tile group absolute top-0 left-0 overflow-hidden rounded-lg outline-foreground outline-offset-2 has-aria-expanded:outline-2"
      style={{
        width: `${props.position.width}px`,
        height: `${props.position.height}px`,
        transform: `translate3d(${props.position.x}px, ${props.position.y}px, 0)`,
      }}
    >
      <a
        data-media-link
        href={props.href}
        draggable={false}
        aria-label={mediaLabel(props.item)}
        class="absolute inset-0 size-full rounded-lg focus-visible:-outline-offset-2 focus-visible:outline-2"
        onPointerDown={() => (props.onPress ?? props.onWarm)?.()}
        onPointerEnter={(event) => event.pointerType !== "touch" && props.onWarm?.()}
        onFocus={() => props.onWarm?.()}
        onClick={(event) => {
          // Other clicks are left to the browser, which follows href in its own way, for example
          // into a new tab.
          if (!isPlainClick(event)) return;
          event.preventDefault();
          props.onOpen(event.currentTarget);
        }}
      >
        <FeedTileImage
          item={props.item}
          geometry={props.geometry}
          stage={stage()}
          priority={isFirst()}
          preload={!!props.preload}
          isFollowed={props.motion !== undefined}
          width={props.position.width}
          class={status() ? "brightness-60 grayscale" : undefined}
        />
      </a>
      <Show when={isFilm() && !status() && props.films}>
        {(films) => <OrvelVideoPlayer item={props.item} films={films()} onDuration={setDuration} />}
      </Show>
      <Show when={status()}>
        {(status) => (
          <span
            data-status={status()}
            class={cn(markClass, "bottom-2 left-2 h-5 px-1.5 text-2xs tracking-wide")}
          >
            <Show when={status() !== "failed"}>
              <Spinner class="-ml-1.5" />
            </Show>
            {status() === "failed" ? "FAILED" : "PROCESSING"}
          </span>
        )}
      </Show>
      <Show when={isFilm()}>
        <span
          role="img"
          aria-label={duration() ? `Video duration ${formatClockTime(duration())}` : "Video"}
          class={cn(markClass, "top-2 left-2 h-4 px-1 text-2xs")}
        >
          {duration() ? formatClockTime(duration()) : "VIDEO"}
        </span>
      </Show>
      {props.children}
      <PictureEdge />
    </div>
  );
}
