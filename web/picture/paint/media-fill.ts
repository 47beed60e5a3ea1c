import { fillCropMatrix, isValidFillCrop } from "@document/paints/crop";
import { awaitedPictureOf, isFileAwaited } from "@document/sources";
import { type EditorWorld, hasComponent, PaintKind, ScaleMode } from "@document/world/core";
import type { Affine } from "@document/world/geometry";
import { createSlots, type Size } from "@ground/basics";
import {
  ensureVideoDecoder,
  getImageDecoder,
  getSequenceDecoder,
  type ImageDecoder,
  pictureForScale,
} from "@picture/media/shown";
import { fitImageRect, type Rect } from "./fit";
import type { Outline } from "./outline";
import { canvasScaleOf, type DrawContext } from "./style";
import { getTintedImage } from "./tint";

/** A decoded picture that knows its own size. */
export type Picture = (ImageBitmap | HTMLImageElement | HTMLCanvasElement | OffscreenCanvas) & {
  width: number;
  height: number;
};

/** Fills a shape whose file can't be decoded. */
export const FAILED_MEDIA_COLOR = "#5C2828";
/** Stands for a file that is on its way from another device: nothing is wrong with it. */
const AWAITED_MEDIA_COLOR = "#80808040";

type FullFrames = (mode: EditorWorld["mode"], frame: Picture, displayPixels: number) => Picture;
/** For the service that decodes a paused video's frame at full size: it may answer a finer picture. */
export const fullFrames = createSlots<{ requestFullFrame: FullFrames }>("full frames", {
  // Handing back the very same frame means that there is nothing finer; the caller compares the
  // two by identity.
  requestFullFrame: (_mode, frame) => frame,
});

/** The picture's place by its crop; null when it is placed by its fit mode. */
function cropMatrixOf(
  world: EditorWorld,
  paint: number,
  width: number,
  height: number,
  picture: Size,
): Affine | null {
  // An invalid crop counts as none. The paint's mode is still CROP then, which `fitImageRect`
  // answers with the picture's own size in the corner.
  const { ImageCrop, ScaleMode: mode } = world.components;
  if (mode[paint] !== ScaleMode.CROP || !hasComponent(world, paint, ImageCrop)) return null;
  const crop = ImageCrop[paint];
  return isValidFillCrop(crop) ? fillCropMatrix(crop, width, height, picture.width, picture.height) : null;
}

/** The picture's rectangle in the layer's box as a shader samples it. A turned picture has none, it covers. */
export function shaderSourceRect(
  world: EditorWorld,
  paint: number,
  width: number,
  height: number,
  picture: Size,
): Rect {
  const crop = cropMatrixOf(world, paint, width, height, picture);
  if (!crop)
    return fitImageRect(
      world.components.ScaleMode[paint] ?? ScaleMode.FIT,
      picture.width,
      picture.height,
      width,
      height,
    );
  // Only an upright, unmirrored crop can be told as a rectangle. With a and d at 0.5, e at 10 and
  // f at 20, a picture of 400 by 200 gives [10, 20, 200, 100].
  return crop.b === 0 && crop.a > 0 && crop.d > 0
    ? [crop.e, crop.f, crop.a * picture.width, crop.d * picture.height]
    : fitImageRect(ScaleMode.COVER, picture.width, picture.height, width, height);
}

/**
 * With neither a picture nor a failure nothing is painted, so a fill that isn't ready leaves what
 * lies beneath it in view.
 */
export function drawPictureFill(
  world: EditorWorld,
  ctx: DrawContext,
  eid: number,
  fill: number,
  outline: Outline,
): void {
  const { AssetId, Color, Computed, Paint, WorldTransform } = world.components;
  const width = Computed.width[eid] ?? 0;
  const height = Computed.height[eid] ?? 0;
  let picture: Picture | ImageDecoder | null = null;
  let failed = false;
  let quality: ImageSmoothingQuality | null = null;
  let tint: number | null = null;

  if (Paint[fill] === PaintKind.IMAGE) {
    const decoder = getImageDecoder(world, fill)?.decoder;
    failed = decoder?.failed === true;
    // The decoder itself is passed on, not a bitmap, because the scale to ask it for is known only
    // once the picture has been placed.
    if (decoder && !failed) picture = decoder;
    if (decoder?.isTintable && hasComponent(world, fill, Color)) tint = Computed.color[fill] ?? Color[fill];
  } else if (Paint[fill] === PaintKind.VIDEO) {
    const decoder = ensureVideoDecoder(world, fill);
    // The length of the transformed x axis stands for the scale both ways: a layer of 100 by 50 at
    // a scale of 2 counts as 20000 pixels.
    const scale = Math.hypot(WorldTransform.a[eid] ?? 1, WorldTransform.b[eid] ?? 0);
    const pixels = width * scale * height * scale;
    if (world.mode === "realtime" && decoder && "hintDisplayPixels" in decoder) {
      decoder.hintDisplayPixels(pixels);
    }
    const frame = (decoder?.toBitmap() as Picture | null | undefined) ?? null;
    failed = decoder?.errored === true;
    picture =
      frame && world.mode === "realtime" ? fullFrames.requestFullFrame(world.mode, frame, pixels) : frame;
    // Smoothing is raised only when another picture has taken the frame's place.
    if (picture !== frame) quality = "high";
  } else {
    const decoder = getSequenceDecoder(world, fill);
    picture = (decoder?.toBitmap() as Picture | null | undefined) ?? null;
    failed = decoder?.errored === true;
  }

  const isAwaited = failed && isFileAwaited(world.assets.get(AssetId[fill] ?? ""));
  // A frame that was decoded in spite of the failure goes before the awaited picture.
  if (isAwaited) picture ??= awaitedPictureOf(world, AssetId[fill]!) ?? null;
  if (picture) {
    drawPicture(world, ctx, fill, outline, picture, width, height, tint, quality);
  } else if (failed) {
    ctx.fillStyle = isAwaited ? AWAITED_MEDIA_COLOR : FAILED_MEDIA_COLOR;
    ctx.fill(outline.path, outline.rule);
  }
}

function drawPicture(
  world: EditorWorld,
  ctx: DrawContext,
  fill: number,
  outline: Outline,
  picture: Picture | ImageDecoder,
  width: number,
  height: number,
  tint: number | null,
  quality: ImageSmoothingQuality | null,
): void {
  // Written as a negation so that NaN is turned away as well as zero. It has to come before the
  // save, which would otherwise stay without its restore, and before the divisions by the
  // picture's size.
  if (!(picture.width > 0) || !(picture.height > 0)) return;
  ctx.save();
  ctx.clip(outline.path, outline.rule);
  if (quality) ctx.imageSmoothingQuality = quality;
  const crop = cropMatrixOf(world, fill, width, height, picture);
  // With a crop the picture is drawn at its own size from the origin, and the matrix does all of
  // the placing.
  const [x, y, shownWidth, shownHeight] = crop
    ? [0, 0, picture.width, picture.height]
    : fitImageRect(
        world.components.ScaleMode[fill] ?? ScaleMode.FIT,
        picture.width,
        picture.height,
        width,
        height,
      );
  const take = (scale: number) =>
    "getBitmap" in picture ? (picture.getBitmap(width, height, scale) as Picture | null) : picture;
  let source = tint === null ? null : take(0);
  if (source && tint !== null) {
    // The crop isn't on the context yet, so its stretch is counted by hand: a picture 400 wide
    // under a column of length 0.5 is tinted for a width of 200.
    const across = crop ? Math.hypot(crop.a, crop.b) : 1;
    const down = crop ? Math.hypot(crop.c, crop.d) : 1;
    source = getTintedImage(ctx, source, tint, shownWidth * across, shownHeight * down);
  }
  if (crop) ctx.transform(crop.a, crop.b, crop.c, crop.d, crop.e, crop.f);
  // Worked out after the crop has gone onto the context, so that the context's scale includes it.
  // Without a crop, a picture 400 wide shown at 100 on a canvas scale of 2 needs a scale of 0.5.
  const scale = (shownWidth / picture.width) * canvasScaleOf(ctx);
  // Also reached when tinting gave no picture; the untinted one is drawn then.
  source ??= take(scale);
  if (world.components.Paint[fill] === PaintKind.IMAGE && source instanceof ImageBitmap)
    source = pictureForScale(source, scale, picture.width);
  // The target rectangle comes from the picture's stated size, so a smaller or larger source
  // changes the sharpness and not the place.
  if (source) ctx.drawImage(source, x, y, shownWidth, shownHeight);
  ctx.restore();
}
