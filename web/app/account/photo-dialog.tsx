/*
 * Lets a person place a picture behind a round hole and saves the square around it as their photo.
 * The file is opened through an object URL and measured, which gives the first crop; pointer,
 * wheel, keys, buttons and slider then edit that one crop through `change`. Saving draws the cut
 * on a canvas and sends the blob. The geometry comes from `photo-crop`, so its limits hold
 * whichever control made the edit.
 */
import { saveProfilePhoto } from "@service/session";
import { Icon } from "@ui/icons";
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  Slider,
  SliderFill,
  SliderInput,
  SliderThumb,
  SliderTrack,
  Spinner,
  toast,
  userFacingErrorMessage,
} from "@ui/kit";
import { createSignal, onCleanup, onMount, Show } from "solid-js";
import {
  AVATAR_CROP_SIZE,
  AVATAR_MAX_ZOOM,
  type Crop,
  cutOf,
  moveCrop,
  scaleOf,
  startCrop,
  zoomCrop,
} from "./photo-crop";

/**
 * In millions of bytes: the limit is 50,000,000.
 */
const MAX_MB = 50;
/** Larger ones fill the memory of a small computer when they are drawn. */
const MAX_MEGAPIXELS = 100;

/** Why a file can't become a photo, in words for the person. */
class NoPhoto extends Error {
  /**
   * `message` becomes the title of the toast and `description` the line below it.
   */
  constructor(
    message: string,
    readonly description: string,
  ) {
    super(message);
  }
}

/** Reads how large the picture is before anything draws it. */
async function openPicture(file: File, address: string): Promise<HTMLImageElement> {
  // The size of a file is known without reading it, so this comes before the browser loads
  // anything.
  if (file.size > MAX_MB * 1e6) {
    throw new NoPhoto("That file is too large", `Choose a picture of at most ${MAX_MB} MB.`);
  }
  const image = new Image();
  // The handlers are in place before `src` starts the loading, so neither outcome can be missed.
  await new Promise<void>((open, fail) => {
    image.onload = () => open();
    image.onerror = () => fail(new NoPhoto("Couldn’t open that image", "Try a JPG, PNG or WebP."));
    image.src = address;
  });
  // A picture of 12,000 by 9,000 has 108 megapixels and is refused, however small its file is.
  const megapixels = (image.naturalWidth * image.naturalHeight) / 1e6;
  if (megapixels > MAX_MEGAPIXELS) {
    const size = `It has ${Math.round(megapixels)} megapixels.`;
    throw new NoPhoto("That picture is too large", `${size} Choose one of at most ${MAX_MEGAPIXELS}.`);
  }
  // A picture can load and still report a side of zero, as an SVG without a size of its own may.
  // `startCrop` would divide by it.
  if (!megapixels) throw new NoPhoto("Couldn’t open that image", "Try a JPG, PNG or WebP.");
  return image;
}

async function cutPhoto(image: HTMLImageElement, crop: Crop): Promise<Blob> {
  const { x, y, side, pixels } = cutOf(crop);
  const canvas = document.createElement("canvas");
  // The canvas has the size of the result, not of the square on screen: a photo of 1600 by 900 at
  // zoom 1 gives 900 of its pixels a side, drawn down to 512.
  canvas.width = canvas.height = pixels;
  const context = canvas.getContext("2d");
  if (!context) throw new Error("Couldn’t prepare the photo");
  context.imageSmoothingQuality = "high";
  context.drawImage(image, x, y, side, side, 0, 0, pixels, pixels);
  // A browser that writes no WebP gives a PNG, which serves as well.
  const photo = await new Promise<Blob | null>((done) => canvas.toBlob(done, "image/webp", 0.9));
  // `toBlob` reports a failure by null, not by an exception.
  if (!photo) throw new Error("Couldn’t prepare the photo");
  return photo;
}

/** Cuts a square from a picture, which becomes the person's photo. */
export function AvatarCropDialog(props: { file: File; onClose: () => void; onPickAnother: () => void }) {
  const [image, setImage] = createSignal<HTMLImageElement>();
  const [crop, setCrop] = createSignal<Crop>();
  const [isSaving, setSaving] = createSignal(false);
  // Each edit builds on the latest crop. Before the picture is open there is none, and the edit is
  // dropped.
  const change = (edit: (crop: Crop) => Crop) => setCrop((present) => present && edit(present));

  onMount(async () => {
    const address = URL.createObjectURL(props.file);
    let isGone = false;
    // Registered before the first `await`: after it, Solid no longer knows which component is
    // running, and the address would not be released with the dialog.
    onCleanup(() => {
      isGone = true;
      URL.revokeObjectURL(address);
    });
    try {
      const opened = await openPicture(props.file, address);
      // The dialog may have been closed while the picture was opening.
      if (isGone) return;
      // The browser's own dragging of images would otherwise cut off the pointer moves.
      opened.draggable = false;
      opened.alt = "";
      // The crop comes before the image, because `CropArea` reads `props.crop!` as soon as it has
      // an image to show.
      setCrop(startCrop(opened.naturalWidth, opened.naturalHeight));
      setImage(opened);
    } catch (error) {
      if (isGone) return;
      // The refusals of `openPicture` are all `NoPhoto`. Another error would show its message
      // without a description.
      const { message, description } = error as NoPhoto;
      toast.error(message, { description });
      props.onClose();
    }
  });

  async function save() {
    // Both are taken once. Edits replace the crop and don't change it in place, so a move during
    // the upload leaves this cut as it was.
    const [picture, present] = [image(), crop()];
    if (!picture || !present || isSaving()) return;
    setSaving(true);
    try {
      const { error } = await saveProfilePhoto(await cutPhoto(picture, present));
      // The service gives its error as a value. Thrown, it ends in the same toast as a failure of
      // the canvas.
      if (error) throw error;
      toast.success("Profile photo updated");
      props.onClose();
    } catch (error) {
      toast.error(userFacingErrorMessage(error, "Couldn’t save the photo"));
    }
    // Reached after a failure, too: the dialog is still open then, with its crop, for another try.
    setSaving(false);
  }

  // A wish to close is ignored while the photo is being saved, just as the buttons are disabled.
  return (
    <Dialog open onOpenChange={(open) => !open && !isSaving() && props.onClose()} preventScroll={false}>
      <DialogContent showCloseButton={false} class="w-80" data-velk-avatar-crop>
        <DialogHeader class="text-left">
          <DialogTitle>Edit photo</DialogTitle>
          <DialogDescription>Drag to reposition. Scroll or use the slider to zoom.</DialogDescription>
        </DialogHeader>
        <CropArea image={image()} crop={crop()} change={change} />
        <ZoomRow crop={crop()} change={change} />
        <div class="flex gap-2">
          <Button variant="link" class="mr-auto" disabled={isSaving()} onClick={() => props.onPickAnother()}>
            Choose another
          </Button>
          <Button variant="secondary" disabled={isSaving()} onClick={() => props.onClose()}>
            Cancel
          </Button>
          <Button disabled={!crop() || isSaving()} onClick={save}>
            <Show when={isSaving()}>
              <Spinner class="-ml-2" />
            </Show>
            Save
          </Button>
        </div>
      </DialogContent>
    </Dialog>
  );
}

interface CropProps {
  crop: Crop | undefined;
  change: (edit: (crop: Crop) => Crop) => void;
}
/**
 * Zooms around the middle of the square. `zoomCrop` keeps the result between 1 and 4, so 3.9 and
 * 0.25 more give 4.
 */
const zoomBy = (props: CropProps, more: number) =>
  props.change((present) => zoomCrop(present, present.zoom + more));

/** The picture behind a round hole, to be moved and sized by pointer, wheel and keys. */
function CropArea(props: CropProps & { image: HTMLImageElement | undefined }) {
  // "=" does the same as "+", since many keyboards have both on one key and "+" would need Shift.
  const KEYS: Record<string, (step: number) => void> = {
    ArrowLeft: (step) => props.change((present) => moveCrop(present, step, 0)),
    ArrowRight: (step) => props.change((present) => moveCrop(present, -step, 0)),
    ArrowUp: (step) => props.change((present) => moveCrop(present, 0, step)),
    ArrowDown: (step) => props.change((present) => moveCrop(present, 0, -step)),
    "+": () => zoomBy(props, 0.1),
    "=": () => zoomBy(props, 0.1),
    "-": () => zoomBy(props, -0.1),
  };
  // Keys without an entry pass on, so Tab and Escape still work. One that is used neither scrolls
  // the page nor reaches listeners further up.
  function pressKey(event: KeyboardEvent) {
    const act = KEYS[event.key];
    if (!act) return;
    event.preventDefault();
    event.stopPropagation();
    // Steps in CSS pixels of the square, longer with Shift. The zoom keys take no notice of them.
    act(event.shiftKey ? 20 : 4);
  }
  function turnWheel(event: WheelEvent & { currentTarget: HTMLElement }) {
    // Has an effect because the listener below is registered with `passive: false`; otherwise the
    // page would scroll along.
    event.preventDefault();
    const { left, top } = event.currentTarget.getBoundingClientRect();
    // The pointer's place within the square: what lies under it stays there while the photo grows,
    // unless an edge has to be kept covered.
    const at = { x: event.clientX - left, y: event.clientY - top };
    // Equal turns multiply the zoom by equal factors: a `deltaY` of −100 enlarges by e^0.2, about
    // 1.22, and 100 takes it back, short of the limits.
    props.change((present) => zoomCrop(present, present.zoom * Math.exp(-event.deltaY * 0.002), at));
  }
  // The drag under way: its pointer, where that went down, and the crop at that moment.
  let from: { pointer: number; x: number; y: number; crop: Crop } | null = null;

  return (
    <div
      role="application"
      aria-label="Photo crop. Arrow keys move the photo, plus and minus zoom."
      // biome-ignore lint/a11y/noNoninteractiveTabindex: its keys move and enlarge the photo
      tabIndex={0}
      class="relative mx-auto grid shrink-0 touch-none place-items-center overflow-hidden bg-canvas"
      classList={{ "cursor-grab": !!props.image }}
      style={{ width: `${AVATAR_CROP_SIZE}px`, height: `${AVATAR_CROP_SIZE}px` }}
      on:keydown={pressKey}
      on:wheel={{ handleEvent: turnWheel as never, passive: false }}
      onPointerDown={(event) => {
        const present = props.crop;
        if (event.button !== 0 || !present) return;
        // Moves keep arriving when the pointer leaves the square. Losing the capture, by release
        // or otherwise, is what ends the drag.
        event.currentTarget.setPointerCapture(event.pointerId);
        from = { pointer: event.pointerId, x: event.clientX, y: event.clientY, crop: present };
      }}
      onPointerMove={(event) => {
        const start = from;
        // Without a drag this is undefined and matches no pointer; a second finger doesn't match
        // either.
        if (start?.pointer !== event.pointerId) return;
        const { x, y } = start.crop;
        // The way is counted from the start of the drag, not from the last event. Whoever pulls 50
        // pixels past an edge has to come back those 50 before the photo moves, so it stays under
        // the pointer. The zoom is the present one.
        props.change((present) =>
          moveCrop({ ...present, x, y }, event.clientX - start.x, event.clientY - start.y),
        );
      }}
      onLostPointerCapture={() => {
        from = null;
      }}
    >
      <Show when={props.image} fallback={<Spinner label="Opening the picture" />}>
        {(picture) => (
          <div
            class="absolute top-0 left-0 origin-top-left *:max-w-none"
            style={{
              transform: `translate(${props.crop!.x}px, ${props.crop!.y}px) scale(${scaleOf(props.crop!)})`,
            }}
          >
            {picture()}
          </div>
        )}
      </Show>
      <div class="pointer-events-none absolute inset-0 rounded-full shadow-[0_0_0_1px_#fff,0_0_0_200px_#0009]" />
    </div>
  );
}

/**
 * The buttons zoom by 0.25 and stop at the limits, the slider goes in steps of 0.01. Until there
 * is a crop all three are disabled and the slider stands at 1.
 */
function ZoomRow(props: CropProps) {
  return (
    <div class="flex items-center gap-1">
      <Button
        variant="ghost"
        size="icon"
        aria-label="Zoom out"
        disabled={!props.crop || props.crop.zoom <= 1}
        onClick={() => zoomBy(props, -0.25)}
      >
        <Icon name="minus" />
      </Button>
      <Slider
        minValue={1}
        maxValue={AVATAR_MAX_ZOOM}
        step={0.01}
        value={[props.crop?.zoom ?? 1]}
        disabled={!props.crop}
        onChange={([zoom]: number[]) => props.change((present) => zoomCrop(present, zoom!))}
      >
        <SliderTrack>
          <SliderFill />
          <SliderThumb aria-label="Zoom">
            <SliderInput />
          </SliderThumb>
        </SliderTrack>
      </Slider>
      <Button
        variant="ghost"
        size="icon"
        aria-label="Zoom in"
        disabled={!props.crop || props.crop.zoom >= AVATAR_MAX_ZOOM}
        onClick={() => zoomBy(props, 0.25)}
      >
        <Icon name="plus-add" />
      </Button>
    </div>
  );
}
