/*
 * Turns photos, SVGs and decoded video frames into small base64 pictures. A file is opened as a
 * drawable source with its size, then scaled down onto a canvas and encoded; thumbnails take the
 * same path with a smaller edge. The source must stay open until the last encoding from it has
 * finished, and only then be closed. Calls share no state, since each encoding makes a canvas of
 * its own.
 */
import type { AttachmentPicture } from "@contracts/agent";
import type { Size } from "@ground/basics";
import { dataAddress } from "@ground/page";
import { imageTypeOf, normalizeImageFile, normalizeSvgFile } from "@picture/media/import";

/** The longest side of a photo that an assistant gets, and of a sheet of frames. */
export const PHOTO_EDGE = 1568;
/** The same of a single frame of a video. */
export const FRAME_EDGE = 768;
export const THUMB_EDGE = 160;
const PHOTO_QUALITY = 0.85;
const THUMB_QUALITY = 0.7;
const LEAST_SVG_EDGE = 1024;
/** Looked at for transparency, whatever the size. */
const ALPHA_SAMPLES = 40_000;
/**
 * Alpha from 250 to 255 counts as opaque, so a barely softened pixel doesn't make the picture a
 * PNG.
 */
const OPAQUE = 250;

export type EncodedPicture = AttachmentPicture & Size;

/** Pictures are never enlarged. */
export function fitToLongestEdge({ width, height }: Size, edge: number): Size {
  // Written as a negation so that NaN is refused along with zero and negative sides.
  if (!(width > 0 && height > 0)) throw new Error("The picture has no size");
  const scale = Math.min(1, edge / Math.max(width, height));
  // With an edge of 1568, 4000 × 3000 is scaled by 0.392 to 1568 × 1176. The short side of a very
  // thin picture could round to 0, which leaves nothing to encode, hence at least 1.
  const side = (length: number) => Math.max(1, Math.round(length * scale));
  return { width: side(width), height: side(height) };
}

export function drawingContext(canvas: OffscreenCanvas): OffscreenCanvasRenderingContext2D {
  // Its pixels are read again, which is slow from the graphics card.
  const context = canvas.getContext("2d", { willReadFrequently: true });
  if (!context) throw new Error("No 2D canvas");
  context.imageSmoothingQuality = "high";
  return context;
}

function hasTransparency(context: OffscreenCanvasRenderingContext2D, { width, height }: Size): boolean {
  const { data } = context.getImageData(0, 0, width, height);
  // Four bytes a pixel, starting at the first alpha byte: 1568 × 1176 has 1,843,968 pixels, so one
  // in 46 is looked at, a step of 184 bytes.
  const step = 4 * Math.max(1, Math.floor((width * height) / ALPHA_SAMPLES));
  for (let at = 3; at < data.length; at += step) if (data[at]! < OPAQUE) return true;
  return false;
}

/** A picture as assistants take it: PNG where it lets something shine through, else JPEG on white. */
export async function encodePicture(
  source: CanvasImageSource,
  size: Size,
  edge: number,
  { keepAlpha = false, quality = PHOTO_QUALITY } = {},
): Promise<EncodedPicture> {
  const { width, height } = fitToLongestEdge(size, edge);
  const canvas = new OffscreenCanvas(width, height);
  try {
    const context = drawingContext(canvas);
    context.drawImage(source, 0, 0, width, height);
    const isTransparent = keepAlpha && hasTransparency(context, { width, height });
    if (!isTransparent) {
      // Puts the white behind what is already drawn. JPEG has no alpha, so clear parts would
      // otherwise turn black.
      context.globalCompositeOperation = "destination-over";
      context.fillStyle = "white";
      context.fillRect(0, 0, width, height);
    }
    const mediaType = isTransparent ? "image/png" : "image/jpeg";
    const file = await canvas.convertToBlob({ type: mediaType, quality });
    const data = (await dataAddress(file)).split(",")[1]!;
    return { mediaType, data, width, height };
  } finally {
    // Gives the memory back at once.
    canvas.width = canvas.height = 0;
  }
}

export async function thumbnailDataUrl(source: CanvasImageSource, size: Size): Promise<string> {
  const { mediaType, data } = await encodePicture(source, size, THUMB_EDGE, { quality: THUMB_QUALITY });
  return `data:${mediaType};base64,${data}`;
}

export interface ReadPicture extends Size {
  source: CanvasImageSource;
  close(): void;
}

async function readSvg(file: File): Promise<ReadPicture> {
  const image = new Image();
  const address = URL.createObjectURL(await normalizeSvgFile(file));
  image.src = address;
  const close = () => URL.revokeObjectURL(address);
  try {
    await image.decode();
  } catch {
    // After a failed decode the caller gets nothing to close, so the address is released here.
    close();
    throw new Error("Can't read this SVG");
  }
  const width = image.naturalWidth || LEAST_SVG_EDGE;
  const height = image.naturalHeight || LEAST_SVG_EDGE;
  // A 24 × 12 icon becomes 1024 × 512. It has to grow here, because encodePicture only shrinks.
  const scale = Math.max(1, LEAST_SVG_EDGE / Math.max(width, height));
  return { source: image, width: Math.round(width * scale), height: Math.round(height * scale), close };
}

/** Whoever reads a picture closes it. */
export async function readPicture(file: File): Promise<ReadPicture> {
  if (file.type === "image/svg+xml" || /\.svg$/i.test(file.name)) return readSvg(file);
  let bitmap = await createImageBitmap(file).catch(() => null);
  if (!bitmap) {
    const type = await imageTypeOf(file);
    const readable = type && (await normalizeImageFile(file, type));
    // Getting the same file back means nothing was converted, so a second decode would only fail
    // again.
    if (readable && readable !== file) bitmap = await createImageBitmap(readable).catch(() => null);
  }
  if (!bitmap) throw new Error("Can't read this picture");
  return { source: bitmap, width: bitmap.width, height: bitmap.height, close: () => bitmap.close() };
}
