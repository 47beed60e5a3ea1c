import { imageHasTransparency, tintImage } from "@document/world/templates";
import type { Box } from "@ground/basics";
import { mayHaveAlpha } from "@picture/media/decode";
import { pictureForScale } from "@picture/media/shown";
import { canvasScaleOf } from "@picture/paint";
import { drawBlurred, drawShapeShadow } from "./blur";
import type { Card, PictureSize } from "./cards";
import { type Drawable, sourceNaturalSize } from "./picture";
import { drawPlaceholder, isPlaceholderImage, type Placeholder } from "./placeholders";
import { type Context2D, contextPixelScale, drawCardShadow } from "./shadow";
import { isStill, needsSmoothing } from "./slot-pictures";

/** What a slot shows: a picture, or a card that stands for one. */
export type SlotPicture = Drawable | Placeholder;

export const sizeOfSlotPicture = (picture: SlotPicture): PictureSize | null =>
  isPlaceholderImage(picture) ? picture : sourceNaturalSize(picture);

/** The largest part of a picture that has an aspect, from its middle. */
export function coverCropRect({ width, height }: PictureSize, aspect: number) {
  const isWider = width / height > aspect;
  const part = isWider ? { width: height * aspect, height } : { width, height: width / aspect };
  return { x: (width - part.width) / 2, y: (height - part.height) / 2, ...part };
}

/** A film's decoder knows; asking its pixels again for every frame would take too long. */
export const canSeeThrough = (picture: Drawable) =>
  isStill(picture) ? imageHasTransparency(picture) : mayHaveAlpha(picture);

const MIN_FADE = 0.01;

/** Draws the cards of a frame with their pictures, the first one lowest. */
export function paintCards(
  context: Context2D,
  pictures: readonly (SlotPicture | null)[],
  cards: readonly Card[],
): void {
  for (const card of cards) {
    const picture = card.slot === null ? null : pictures[card.slot];
    const size = picture ? sizeOfSlotPicture(picture) : null;
    if (!size && card.slot !== null) continue;
    context.save();
    context.translate(card.cx, card.cy);
    if (card.rotation) context.rotate(card.rotation);
    if (card.opacity !== undefined) context.globalAlpha *= card.opacity;
    if (picture && size) {
      context.save();
      paintCard(context, picture, size, card);
      context.restore();
    }
    if (card.shade) {
      const { width, height, cornerRadius = 0 } = card;
      if (cornerRadius > 0) {
        traceCard(context, width, height, cornerRadius);
        context.clip();
      }
      layColour(context, "#000000", card.shade, { x: -width / 2, y: -height / 2, width, height });
    }
    context.restore();
  }
}

function paintCard(context: Context2D, picture: SlotPicture, size: PictureSize, card: Card): void {
  const { width, height, cornerRadius = 0, shadow = 0, bleed = 0, fade } = card;
  if (width < 0.5) return;
  drawPictureShadow(context, picture, { x: -width / 2, y: -height / 2, width, height }, cornerRadius, shadow);

  const crop = coverCropRect(size, width / height);
  const [fullWidth, fullHeight] = [width + bleed, height + bleed];
  const isFading = fade !== undefined && fade.amount > MIN_FADE;
  let tinted: HTMLCanvasElement | null = null;
  if (isFading && !isPlaceholderImage(picture) && canSeeThrough(picture)) {
    const scale = contextPixelScale(context);
    tinted = tintImage(picture, fullWidth * scale, fullHeight * scale, fade.color, fade.amount, crop);
  }
  if (cornerRadius > 0) {
    traceCard(context, fullWidth, fullHeight, cornerRadius);
    context.clip();
  }
  const box = { x: -fullWidth / 2, y: -fullHeight / 2, width: fullWidth, height: fullHeight };
  if (tinted) {
    context.drawImage(tinted, box.x, box.y, fullWidth, fullHeight);
    return;
  }
  if (card.blur) {
    drawBlurred(context, picture, box, card.blur, (target, area) => drawPart(target, picture, crop, area));
  } else drawPart(context, picture, crop, box);
  if (!isFading) return;
  // Laid over the picture: under it, the colour would show as a line around the card.
  layColour(context, fade.color, Math.min(1, fade.amount), box);
}

let pixel: OffscreenCanvas | null = null;

/** Covers the very pixels that a picture in the box does: a filled box covers those at its edges only in part. */
function layColour(context: Context2D, color: string, opacity: number, { x, y, width, height }: Box): void {
  pixel ??= new OffscreenCanvas(1, 1);
  const own = pixel.getContext("2d")!;
  own.fillStyle = color;
  own.fillRect(0, 0, 1, 1);
  context.globalAlpha *= opacity;
  context.drawImage(pixel, x, y, width, height);
}

/** Draws a part of a picture into a box. */
function drawPart(context: Context2D, picture: SlotPicture, part: Box, box: Box): void {
  const { x, y, width, height } = box;
  if (isPlaceholderImage(picture)) {
    drawPlaceholder(context, picture, box, width / part.width);
    return;
  }
  const scale = (width / part.width) * canvasScaleOf(context);
  if (isStill(picture) && !(picture instanceof HTMLImageElement)) {
    const source = pictureForScale(picture, scale);
    const [across, down] = [source.width / picture.width, source.height / picture.height];
    const shown = [part.x * across, part.y * down, part.width * across, part.height * down] as const;
    context.drawImage(source, ...shown, x, y, width, height);
    return;
  }
  const quality = context.imageSmoothingQuality;
  if (scale < 0.99 && needsSmoothing(picture)) context.imageSmoothingQuality = "medium";
  context.drawImage(picture, part.x, part.y, part.width, part.height, x, y, width, height);
  context.imageSmoothingQuality = quality;
}

/** Draws as much of a picture as fills a box, from its middle. One without a size yet draws nothing. */
export function drawCovering(context: Context2D, picture: SlotPicture | null, box: Box): boolean {
  const size = picture && sizeOfSlotPicture(picture);
  if (!size || !(box.width > 0 && box.height > 0)) return false;
  drawPart(context, picture, coverCropRect(size, box.width / box.height), box);
  return true;
}

/** The soft shadow of a card; that of a cut-out has its own shape. */
export function drawPictureShadow(
  context: Context2D,
  picture: SlotPicture,
  box: Box,
  cornerRadius: number,
  strength: number,
): void {
  if (!(strength > 0)) return;
  if (isPlaceholderImage(picture) || !canSeeThrough(picture))
    drawCardShadow(context, box, cornerRadius, strength);
  else {
    const draw = (target: Context2D, area: Box) => void drawCovering(target, picture, area);
    drawShapeShadow(context, picture, box, strength, draw);
  }
}

export function traceCard(context: Context2D, width: number, height: number, cornerRadius: number): void {
  context.beginPath();
  context.roundRect(-width / 2, -height / 2, width, height, Math.max(0, cornerRadius));
}
