type Still = ImageBitmap | OffscreenCanvas;

/** Half as large, a quarter … */
const copies = new WeakMap<Still, ImageBitmap[]>();

/**
 * The picture to draw where one that never changes is shown at a scale. Drawn much smaller than it is, a photo flickers
 * when it moves, because only some of its pixels are read; and smoothing it anew each time takes as long as drawing it
 * three times.
 */
export function pictureForScale(picture: Still, scale: number): Still {
  const halvings = Math.floor(Math.log2(1 / scale));
  if (!(halvings >= 1) || !Number.isFinite(halvings)) return picture;
  let known = copies.get(picture);
  if (!known) copies.set(picture, (known = []));
  while (known.length < halvings) {
    const from: Still = known.at(-1) ?? picture;
    if (from.width < 2 || from.height < 2) break;
    const canvas = new OffscreenCanvas(Math.ceil(from.width / 2), Math.ceil(from.height / 2));
    canvas.getContext("2d")?.drawImage(from, 0, 0, canvas.width, canvas.height);
    known.push(canvas.transferToImageBitmap());
  }
  return known[Math.min(halvings, known.length) - 1] ?? picture;
}
