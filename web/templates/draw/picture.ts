import type { PictureSize } from "./cards";

export type Drawable = Exclude<CanvasImageSource, SVGImageElement>;

/** The size of a picture in its own pixels; null until it has one. */
export function sourceNaturalSize(picture: Drawable): PictureSize | null {
  const { width, height } = intrinsicMediaSize(picture);
  return width > 0 && height > 0 ? { width, height } : null;
}

function intrinsicMediaSize(picture: Drawable): PictureSize {
  if (picture instanceof HTMLVideoElement) return { width: picture.videoWidth, height: picture.videoHeight };
  if (picture instanceof VideoFrame) return { width: picture.displayWidth, height: picture.displayHeight };
  return picture;
}
