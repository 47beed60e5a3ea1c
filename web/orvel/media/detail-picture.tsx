/*
 * Draws a still image in a box of fixed proportions, with the tile's preview underneath until the
 * larger source has loaded. It keeps no state: the caller owns the decode state, whose ref, ready
 * and error are wired to the img, and whose loaded and failed decide which layer shows. A failed
 * source is taken out again, so a preview stays visible, and the failure text appears only when
 * there is no preview to fall back on.
 */
import { Icon } from "@ui/icons";
import { cn } from "@ui/kit";
import { Show } from "solid-js";
import type { MediaItem } from "../client";
import type { MediaGeometry } from "../pictures/geometry";
import type { createImageDecodeState } from "../pictures/loading";
import { orderCopySources } from "./panel/copy";
import { ImageCopyMenu } from "./panel/copy-menu";

/** The picture of its own page, over what its tile had shown already. */
export function DetailPicture(props: {
  item: MediaItem;
  /**
   * Without one, the box shows the item's dominant color until the source has loaded.
   */
  preview: string | undefined;
  /**
   * An empty text leaves the img out altogether, so nothing is requested.
   */
  source: string;
  picture: ReturnType<typeof createImageDecodeState>;
  geometry: MediaGeometry;
  /**
   * In CSS pixels. The height follows from the item's aspect ratio, so 600 at a ratio of 1.5
   * reserves 400 before the picture arrives.
   */
  width: number;
  isFullSize: boolean;
  onFullSize(button: HTMLElement): void;
}) {
  // Handed over as a function, so the sources and their order follow the item and geometry at the
  // moment of the call.
  const copySources = () => {
    const { geometry, item } = props;
    return orderCopySources(
      geometry.originalSource(item),
      geometry.fullSizeSource(item),
      geometry.skipOriginalUpgrade(),
    );
  };
  return (
    <div
      data-loaded={props.picture.loaded()}
      class="relative max-w-full shrink-0 self-start overflow-hidden rounded-lg max-md:rounded-none mx-auto"
      style={{
        width: `${props.width}px`,
        "aspect-ratio": String(props.item.aspectRatio),
        "background-color": props.item.dominantColor,
      }}
    >
      <ImageCopyMenu
        sources={copySources}
        thumbnail={props.picture.loaded() ? props.source : props.preview}
        class="absolute inset-0"
      >
        <Show when={props.preview && !props.picture.loaded()}>
          <img src={props.preview} alt="" class="absolute inset-0 size-full object-cover" />
        </Show>
        <Show when={props.source && !props.picture.failed()}>
          <img
            ref={props.picture.ref}
            src={props.source}
            alt={props.item.title || "Media"}
            width={props.item.width || undefined}
            height={props.item.height || undefined}
            class={cn("absolute inset-0 size-full object-cover", !props.picture.loaded() && "opacity-0")}
            onLoad={props.picture.ready}
            onError={props.picture.error}
          />
        </Show>
      </ImageCopyMenu>
      <Show when={props.picture.failed() && !props.preview}>
        <p role="status" class="absolute inset-0 grid place-items-center bg-muted text-muted-foreground">
          Could not load image
        </p>
      </Show>
      <fieldset aria-label="Image actions" class="absolute right-2 bottom-2">
        <button
          type="button"
          aria-label="View full size"
          title="View full size"
          aria-haspopup="dialog"
          aria-expanded={props.isFullSize}
          class="grid size-7 place-items-center rounded-md bg-black/70 text-white hover:bg-black max-md:size-11"
          onClick={(event) => props.onFullSize(event.currentTarget)}
        >
          <Icon name="arrow-scale" />
        </button>
      </fieldset>
    </div>
  );
}
