/*
 * Draws an item's picture over the whole of its frame, with the item's main colour and a blurred
 * preview behind it until the image is there. createTilePicture holds the source and the loaded
 * and failed states; the stage handed in decides how eagerly the browser fetches. A load event
 * passes on the natural size and calls ready(), while the fade-in and onDisplayReady both wait for
 * loaded() to turn true.
 */
import { cn } from "@ui/kit";
import { createEffect, Show } from "solid-js";
import { type MediaItem, mediaLabel } from "../client";
import { blurPreviews } from "../media/blur-previews";
import type { ImageLoadStage } from "../media/loading";
import { createTilePicture } from "../media/tile-picture";
import type { MediaGeometry } from "../wall/geometry";

/** A picture that fills its place in a card. */
export function FeedTileImage(props: {
  item: MediaItem;
  geometry: MediaGeometry;
  stage: ImageLoadStage;
  width: number;
  fit?: "cover" | "contain";
  onDisplayReady(): void;
  onShape?(width: number, height: number): void;
}) {
  const isFirst = () => props.stage === "high";
  // Item, stage and width go in as functions, so later changes of the props are seen; geometry is
  // read once, here.
  const picture = createTilePicture({
    item: () => props.item,
    geometry: props.geometry,
    stage: () => props.stage,
    priority: isFirst,
    preloadHint: isFirst,
    width: () => props.width,
  });
  // A failure ends the waiting too: the blur goes, and the muted colour and the status words take
  // its place.
  const isWaiting = () => !picture.loaded() && !picture.failed();
  const preview = blurPreviews().preview(props.item, isWaiting);
  // Runs anew whenever loaded() turns true again, so onDisplayReady has to bear being called more
  // than once.
  createEffect(() => picture.loaded() && props.onDisplayReady());
  return (
    <span
      class="absolute inset-0 bg-cover"
      style={{
        "background-color": picture.failed() ? "var(--color-muted)" : props.item.dominantColor,
        "background-image": preview() && isWaiting() ? `url(${preview()})` : undefined,
      }}
    >
      <Show when={picture.src() && !picture.failed()}>
        <img
          ref={picture.ref}
          alt={mediaLabel(props.item)}
          src={picture.src()}
          loading={props.stage === "lazy" ? "lazy" : "eager"}
          fetchpriority={isFirst() ? "high" : "auto"}
          decoding="async"
          draggable={false}
          data-loaded={picture.loaded()}
          class={cn(
            "size-full transition-opacity duration-200 motion-reduce:transition-none",
            props.fit === "contain" ? "object-contain" : "object-cover",
            !picture.loaded() && "opacity-0",
          )}
          onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) => {
            props.onShape?.(naturalWidth, naturalHeight);
            void picture.ready();
          }}
          onError={picture.onError}
        />
      </Show>
      <Show when={picture.failed()}>
        <span role="status" class="absolute bottom-2 left-2 text-muted-foreground">
          Could not load
        </span>
      </Show>
    </span>
  );
}
