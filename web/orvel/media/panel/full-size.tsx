/*
 * Shows a picture in a dialog that fills the window and swaps in a sharper copy when that pays.
 * FullSizeImageLayer loads one address and reports its status and natural size through onState.
 * The overlay keeps these reports in two signals, base and upgrade, and decides from them which
 * layer is visible. A preview, if given, stands in until the base has loaded, and only after that
 * may the original be requested. Preview and layers share one grid cell, and the whole stack sits
 * inside ImageCopyMenu.
 */
import { CloseButton, cn, Dialog, DialogContent } from "@ui/kit";
import { createEffect, createSignal, onCleanup, Show } from "solid-js";
import { isAnimatedMedia, type MediaItem, mediaAspectRatio, mediaLabel } from "../../client/record";
import type { MediaGeometry } from "../../pictures/geometry";
import { createImageDecodeState, releaseImageElement } from "../../pictures/loading";
import { orderCopySources } from "./copy";
import { ImageCopyMenu } from "./copy-menu";

/**
 * Taken once from the width and once from the height, so a centred picture keeps at least 24
 * pixels free on each side.
 */
const MARGIN = 48;
/** A sharper picture has to be worth the change. */
const FILLS_WINDOW = 0.9;
/**
 * Below 1, so an original slightly smaller than the base still counts as sharper.
 */
const ABOUT_AS_LARGE = 0.92;

/**
 * Width and height are the natural size of the loaded file, not the size on the screen, and both
 * are 0 until it has loaded.
 */
interface LayerState {
  status: "loading" | "loaded" | "failed";
  width: number;
  height: number;
}
const LOADING: LayerState = { status: "loading", width: 0, height: 0 };
const longSide = ({ width, height }: LayerState) => Math.max(width, height);

/** One copy of the picture. Hidden ones stay in their place. */
export function FullSizeImageLayer(props: {
  item: MediaItem;
  source: string;
  geometry: MediaGeometry;
  visible: boolean;
  onState(state: LayerState): void;
}) {
  let image!: HTMLImageElement;
  const picture = createImageDecodeState({
    source: () => props.source,
    priority: () => "high",
    decode: props.geometry.decode,
    release: releaseImageElement,
  });
  // Failure is tested first, since a failed picture isn't loaded either and would otherwise be
  // reported as loading forever. The natural size is read only in the last branch, because before
  // loading it says nothing.
  createEffect(() => {
    if (picture.failed()) props.onState({ ...LOADING, status: "failed" });
    else if (!picture.loaded()) props.onState(LOADING);
    else props.onState({ status: "loaded", width: image.naturalWidth, height: image.naturalHeight });
  });
  return (
    <img
      ref={(element) => {
        // The element is needed twice: here for its natural size and in the decode state, which
        // follows its loading.
        image = element;
        picture.ref(element);
      }}
      src={props.source}
      alt={mediaLabel(props.item)}
      aria-hidden={!props.visible}
      width={props.item.width || undefined}
      height={props.item.height || undefined}
      loading="eager"
      fetchpriority="high"
      decoding="async"
      draggable={false}
      data-loaded={picture.loaded()}
      class={cn("col-start-1 row-start-1 size-full object-contain", !props.visible && "invisible")}
      onLoad={picture.ready}
      onError={picture.error}
    />
  );
}

/** A picture as large as the window: at once with what is there, then with all that the picture has. */
export function FullSizeImageOverlay(props: {
  item: MediaItem;
  geometry: MediaGeometry;
  viewport: { width: number; height: number };
  /** Gets the focus back. */
  trigger: HTMLElement;
  /** What is on the screen already. */
  preview?: string | undefined;
  onClose(): void;
}) {
  // Read once: when it closes, they are gone before the focus goes back.
  const { geometry, item, trigger } = props;
  // If the base fails, the preview stays, or a text appears when there is none. The original isn't
  // tried then, because hasUpgrade asks for a loaded base.
  const [base, setBase] = createSignal(LOADING);
  const [upgrade, setUpgrade] = createSignal(LOADING);
  const source = geometry.fullSizeSource(item);
  const original = geometry.originalSource(item);
  // Read once on opening. When true it rules out the original as an upgrade and also makes copying
  // try the smaller source before the original.
  const isSlow = geometry.skipOriginalUpgrade();
  // Waiting for the base keeps the two downloads from competing. Animated pictures stay with the
  // base, and an original at the same address would only load the same file again.
  const hasUpgrade = () =>
    base().status === "loaded" && !isAnimatedMedia(item) && !isSlow && !!original && original !== source;
  // A window of 1280 × 800 leaves 1232 × 752. A picture twice as wide as high then gets min(1232,
  // 1504) = 1232 as its width, a square one min(1232, 752) = 752; the height follows from the
  // aspect ratio.
  const room = () => ({ width: props.viewport.width - MARGIN, height: props.viewport.height - MARGIN });
  const isSharper = () => {
    // With a room of 1232 × 752 this is 1109. If the base has a long side of 1600, the second
    // bound is 1472 and wins: an original of 1500 is shown, one of 1400 stays hidden.
    const filling = Math.ceil(FILLS_WINDOW * Math.max(room().width, room().height));
    const least = Math.max(filling, ABOUT_AS_LARGE * longSide(base()));
    return upgrade().status === "loaded" && longSide(upgrade()) >= least;
  };
  // The place doesn't depend on which copy is there, so that nothing moves when a sharper one comes.
  const width = () => Math.min(room().width, room().height * mediaAspectRatio(item));
  let preview: HTMLImageElement | undefined;
  let close!: HTMLButtonElement;
  onCleanup(() => preview && releaseImageElement(preview));
  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || props.onClose()}>
      <DialogContent
        aria-label="Full size image"
        class="orvel grid size-full max-w-none place-items-center overflow-hidden border-0 bg-transparent p-0 shadow-none"
        overlayClass="bg-black/85"
        showCloseButton={false}
        onOpenAutoFocus={(event) => {
          // Replaces the dialog's own choice, so that the focus starts on the close button.
          event.preventDefault();
          close.focus({ preventScroll: true });
        }}
        onCloseAutoFocus={(event) => {
          event.preventDefault();
          if (trigger.isConnected) trigger.focus({ preventScroll: true });
        }}
        onPointerDownOutside={(event) => event.preventDefault()}
        onEscapeKeyDown={(event) => event.stopPropagation()}
        onClick={(event: MouseEvent) => event.target === event.currentTarget && props.onClose()}
      >
        <ImageCopyMenu
          sources={() => orderCopySources(original, source, isSlow)}
          thumbnail={props.preview}
          class="grid grid-cols-1 grid-rows-[100%] overflow-hidden rounded-lg"
          style={{
            width: `${width()}px`,
            "aspect-ratio": String(mediaAspectRatio(item)),
            // A black logo would be lost on the dark page.
            "background-color": item.dominantColor,
          }}
        >
          <Show when={props.preview && base().status !== "loaded"}>
            <img
              ref={preview}
              src={props.preview}
              alt=""
              aria-hidden="true"
              draggable={false}
              class="col-start-1 row-start-1 size-full object-contain"
            />
          </Show>
          <Show when={base().status === "failed" && !props.preview}>
            <p role="status" class="col-start-1 row-start-1 place-self-center text-sm text-white">
              Could not load image
            </p>
          </Show>
          <FullSizeImageLayer
            item={item}
            source={source}
            geometry={geometry}
            visible={base().status === "loaded" && !isSharper()}
            onState={setBase}
          />
          <Show when={hasUpgrade()}>
            <FullSizeImageLayer
              item={item}
              source={original}
              geometry={geometry}
              visible={isSharper()}
              onState={setUpgrade}
            />
          </Show>
        </ImageCopyMenu>
        <CloseButton
          ref={close}
          aria-label="Close full size image"
          class="absolute top-0 right-0 size-9 bg-black/70 text-white hover:bg-black hover:text-white max-md:size-11"
          onClick={() => props.onClose()}
        />
      </DialogContent>
    </Dialog>
  );
}
