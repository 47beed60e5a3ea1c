import type { Box, Size } from "@ground/basics";
import { paintSample } from "@picture/media/decode";
import type { Context2D } from "@templates/draw/shadow";
import { paintBackground } from "@templates/families/recording/background";
import type { RecordingEdit } from "@templates/families/recording/edit";
import { type TakeLayout, takeFrameLayout } from "@templates/families/recording/layout";
import { cutOutScreen, drawTakeFrame } from "@templates/families/recording/paint";
import { drawOuterShadows } from "@templates/families/recording/shadows";
import type { Part } from "@templates/families/recording/zoom";
import type { VideoSample } from "mediabunny";
import { createRedactor } from "./redact";

const MOST_TAPS = 16;

const mix = (from: number, to: number, share: number) => from + (to - from) * share;

/** Draws the part of a picture that fills the screen, blurred along the way that the camera came. */
function paintMoving(
  context: Context2D,
  picture: CanvasImageSource,
  size: Size,
  { part, box, previous, taps }: { part: Part; box: Box; previous: Part | null; taps: number },
) {
  const alpha = context.globalAlpha;
  const count = previous && taps > 1 ? taps : 1;
  // As the project draws it: only a picture that is made smaller needs more.
  context.imageSmoothingQuality = box.width < part.width * size.width ? "medium" : "low";
  for (let tap = 0; tap < count; tap++) {
    const share = count === 1 ? 1 : tap / (count - 1);
    const at = (side: keyof Part) => (previous ? mix(previous[side], part[side], share) : part[side]);
    // Each picture over the mean of those before it gives the mean of all.
    context.globalAlpha = alpha / (tap + 1);
    context.drawImage(
      picture,
      at("x") * size.width,
      at("y") * size.height,
      at("width") * size.width,
      at("height") * size.height,
      box.x,
      box.y,
      box.width,
      box.height,
    );
  }
  context.globalAlpha = alpha;
}

function paintImage(context: Context2D, image: ImageBitmap, size: Size, mode: string | undefined) {
  const contain = mode === "fit";
  const scale = (contain ? Math.min : Math.max)(size.width / image.width, size.height / image.height);
  const [width, height] =
    mode === "none" ? [image.width, image.height] : [image.width * scale, image.height * scale];
  context.drawImage(image, (size.width - width) / 2, (size.height - height) / 2, width, height);
}

/** Draws the film's frames, in their order: each one's blur begins where the one before ended. */
export function createFramePainter(
  document: RecordingEdit,
  { size, recorded, ground }: { size: Size; recorded: Size; ground: ImageBitmap | null },
) {
  const redactor = createRedactor(document);
  const shot = new OffscreenCanvas(recorded.width, recorded.height).getContext("2d")!;
  const taps = Math.round(1 + (MOST_TAPS - 1) * document.frame.motionBlur);
  const paintGround = (context: Context2D) => {
    const { background: look } = document.frame;
    if (!ground) paintBackground(context, look as never, size);
    else paintImage(context, ground, size, look.kind === "image" ? look.scaleMode : undefined);
  };
  /** What lies behind and around the screen while it is flat: that stands still in all of the film. */
  let still: { behind: OffscreenCanvas; around: OffscreenCanvas } | null = null;
  const paintStill = (layout: TakeLayout) => {
    const canvas = new OffscreenCanvas(size.width, size.height);
    const context = canvas.getContext("2d", { alpha: false, willReadFrequently: true })!;
    paintGround(context);
    drawOuterShadows(context, "drop", layout.shadows, layout.screen, layout.radius);
    return { behind: canvas, around: cutOutScreen(canvas, layout) };
  };
  let previous: Part | null = null;

  return async (context: OffscreenCanvasRenderingContext2D, sample: VideoSample, sourceMs: number) => {
    const layout = takeFrameLayout(document, sourceMs, size);
    context.reset();
    if (layout.quad) paintGround(context);
    else context.drawImage((still ??= paintStill(layout)).behind, 0, 0);
    await paintSample(shot, sample);
    const shown = redactor.apply(shot.canvas, recorded.width, recorded.height, sourceMs);
    drawTakeFrame(
      context,
      layout,
      (target, part, box) => paintMoving(target, shown, recorded, { part, box, previous, taps }),
      layout.quad ? undefined : still?.around,
    );
    previous = layout.part;
  };
}
