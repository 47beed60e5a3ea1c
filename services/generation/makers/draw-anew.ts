import type { PixelSize } from "@contracts/generation";
import { openPicture } from "../../pictures/open";

/** Any picture as a PNG that every maker reads: upright, and where a size is given, filling it. */
export async function drawAnew(given: Buffer, size?: PixelSize) {
  const picture = await openPicture(given);
  const drawn = picture.draw(Math.max(picture.width, picture.height));
  if (size) drawn.resize(size.width, size.height, { fit: "cover" });
  const { data: bytes, info } = await drawn.png().toBuffer({ resolveWithObject: true });
  return { bytes, width: info.width, height: info.height };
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
