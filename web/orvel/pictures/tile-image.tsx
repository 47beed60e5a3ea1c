import { cn } from "@ui/kit";
import { createEffect, Show } from "solid-js";
import { type MediaItem, mediaLabel } from "../client/record";
import { blurPreviews } from "./blur-previews";
import type { MediaGeometry } from "./geometry";
import type { ImageLoadStage } from "./loading";
import { createTilePicture } from "./tile-picture";

/** A picture that fills its place in a tile or a card. */
export function FeedTileImage(props: {
  item: MediaItem;
  geometry: MediaGeometry;
  stage: ImageLoadStage;
  /** Among the first that load. Otherwise the stage tells. */
  priority?: boolean;
  /** Also told to the browser before it meets the picture, as those are that load first. */
  preload?: boolean;
  /** Whether the stage changes while the page scrolls, as it does unless told otherwise. */
  isFollowed?: boolean;
  width: number;
  class?: string | undefined;
  onDisplayReady?(): void;
  onShape?(width: number, height: number): void;
}) {
  const isFirst = () => props.priority ?? props.stage === "high";
  const picture = createTilePicture({
    item: () => props.item,
    geometry: props.geometry,
    stage: () => props.stage,
    priority: isFirst,
    preloadHint: () => props.preload ?? isFirst(),
    width: () => props.width,
    isFollowed: props.isFollowed,
  });
  const isWaiting = () => !picture.loaded() && !picture.failed();
  const preview = blurPreviews().preview(props.item, isWaiting);
  const isFar = () => props.stage === "far" || props.stage === "lazy";
  createEffect(() => picture.loaded() && props.onDisplayReady?.());
  return (
    <span
      class="block size-full bg-cover"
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
          width={props.item.width || undefined}
          height={props.item.height || undefined}
          loading={isFar() ? "lazy" : "eager"}
          fetchpriority={isFirst() ? "high" : isFar() ? "low" : "auto"}
          decoding="async"
          draggable={false}
          data-loaded={picture.loaded()}
          data-failed={picture.failed()}
          class={cn(
            "size-full object-cover transition-opacity duration-200 motion-reduce:transition-none",
            !picture.loaded() && "opacity-0",
            props.class,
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

/** A hair of light keeps the edge of a picture that is as dark as the page. */
export const PictureEdge = () => (
  <span class="pointer-events-none absolute inset-0 rounded-lg shadow-[inset_0_0_0_1px_#ffffff12] light:shadow-[inset_0_0_0_1px_#0000000f]" />
);
