import type { PixelSize } from "@contracts/generation";
import { openPicture } from "../../pictures/open";

/** A picture as a PNG of this size, which it fills. */
export async function drawToFill(given: Buffer, size: PixelSize): Promise<Buffer> {
  const picture = await openPicture(given);
  const drawn = picture.draw(Math.max(picture.width, picture.height));
  return drawn.resize(size.width, size.height, { fit: "cover" }).png().toBuffer();
}

/** In the middle of a larger canvas, which is clear where a maker may paint. */
export async function drawAmidst(given: Buffer, size: PixelSize): Promise<Buffer> {
  const { width, height, draw } = await openPicture(given);
  const [left, top] = [(size.width - width) >> 1, (size.height - height) >> 1];
  const room = { left, top, right: size.width - width - left, bottom: size.height - height - top };
  return draw(Math.max(width, height))
    .ensureAlpha()
    .extend({ ...room, background: "#0000" })
    .png()
    .toBuffer();
}
