import { rgbaToThumbHash } from "thumbhash";
import { findColors } from "./colors";
import { type OpenedPicture, openPicture, type PictureRules, type PictureType, unreadable } from "./open";

/** The file, or what brings it. */
export type PictureSource = Uint8Array | (() => Promise<Uint8Array>);

export interface PictureFacts {
  type: PictureType;
  /** As people see it, turned upright. */
  width: number;
  height: number;
  /** Up to five as "#rrggbb", the one that covers most first; none of a clear picture. */
  colors: string[];
  /** A blurred preview for the time until the picture is there: a ThumbHash in base64. */
  thumbhash: string;
  /** Whether it moves. */
  isAnimated: boolean;
  /** Whether a camera or program has written more into it, such as the place where it was taken. */
  hasNotes: boolean;
  /** How the picture in the file must be turned, from 1 to 8. */
  orientation: number;
}

export interface SmallPicture {
  bytes: Buffer;
  type: PictureType;
  width: number;
  height: number;
}

export interface SmallPictureRules extends PictureRules {
  type?: "image/webp" | "image/jpeg" | "image/png";
  quality?: number;
}

/** ThumbHash takes no more. */
const PREVIEW_SIDE = 100;
const QUALITY = 80;

const open = async (source: PictureSource, rules?: PictureRules) =>
  openPicture(typeof source === "function" ? await source() : source, rules);

async function readPixels(picture: OpenedPicture, longSide: number) {
  const { data, info } = await picture
    .draw(longSide)
    .resize(longSide, longSide, { fit: "inside" })
    .toColourspace("srgb")
    .ensureAlpha()
    .raw({ depth: "uchar" })
    .toBuffer({ resolveWithObject: true })
    .catch(unreadable);
  return { pixels: data, width: info.width, height: info.height };
}

export const samplePicture = async (source: PictureSource, longSide: number, rules?: PictureRules) =>
  readPixels(await open(source, rules), longSide);

export async function describePicture(source: PictureSource, rules?: PictureRules): Promise<PictureFacts> {
  const picture = await open(source, rules);
  const { pixels, width, height } = await readPixels(picture, PREVIEW_SIDE);
  return {
    type: picture.type,
    width: picture.width,
    height: picture.height,
    colors: findColors(pixels),
    isAnimated: picture.isAnimated,
    hasNotes: picture.hasNotes,
    orientation: picture.orientation,
    thumbhash: Buffer.from(rgbaToThumbHash(width, height, pixels)).toString("base64"),
  };
}

export async function shrinkPicture(
  source: PictureSource,
  side: number | "own",
  { type = "image/webp", quality = QUALITY, ...rules }: SmallPictureRules = {},
): Promise<SmallPicture> {
  const picture = await open(source, rules);
  const longSide = side === "own" ? Math.max(picture.width, picture.height) : side;
  const small = picture
    .draw(longSide)
    .resize(longSide, longSide, { fit: "inside", withoutEnlargement: picture.type !== "image/svg+xml" });
  if (type === "image/jpeg") small.flatten({ background: "#fff" }).jpeg({ quality, mozjpeg: true });
  else if (type === "image/png") small.png();
  else small.webp({ quality });
  const { data, info } = await small.toBuffer({ resolveWithObject: true }).catch(unreadable);
  return { bytes: data, type, width: info.width, height: info.height };
}
