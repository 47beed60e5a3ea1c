type Still = ImageBitmap | OffscreenCanvas;

/** Half as large, a quarter … */
const copies = new WeakMap<Still, ImageBitmap[]>();

/** How often a picture can be halved and still has a pixel for each one that it is shown with. */
export function halvingsFor(scale: number): number {
  const halvings = Math.floor(Math.log2(1 / scale));
  return halvings >= 1 && Number.isFinite(halvings) ? halvings : 0;
}

/** The picture halved so often, or as often as that is possible. */
export function halved(picture: Still, times: number): Still {
  if (times <= 0) return picture;
  let known = copies.get(picture);
  if (!known) copies.set(picture, (known = []));
  while (known.length < times) {
    const from: Still = known.at(-1) ?? picture;
    if (from.width < 2 || from.height < 2) break;
    const canvas = new OffscreenCanvas(Math.ceil(from.width / 2), Math.ceil(from.height / 2));
    canvas.getContext("2d")?.drawImage(from, 0, 0, canvas.width, canvas.height);
    known.push(canvas.transferToImageBitmap());
  }
  return known[Math.min(times, known.length) - 1] ?? picture;
}

/**
 * The picture to draw where one that never changes is shown at a scale. Drawn much smaller than it is, a photo flickers
 * when it moves, because only some of its pixels are read; and smoothing it anew each time takes as long as drawing it
 * three times. Of one that was halved already, the scale is that of the whole.
 */
export const pictureForScale = (picture: Still, scale: number, wholeWidth = picture.width): Still =>
  halved(picture, halvingsFor(scale) - Math.round(Math.log2(wholeWidth / picture.width)));

/** Frees a picture with all its copies. */
export function closeStill(picture: ImageBitmap): void {
  for (const still of [picture, ...(copies.get(picture) ?? [])]) still.close();
  copies.delete(picture);
}

/** Frees a picture, but for its copy that was halved so often: that is answered. */
export function keepHalved(picture: ImageBitmap, times: number): ImageBitmap {
  const kept = halved(picture, times) as ImageBitmap;
  if (kept === picture) return picture;
  const known = copies.get(picture)!;
  copies.set(kept, known.splice(known.indexOf(kept)).slice(1));
  closeStill(picture);
  return kept;
}
