import { extensionForMimeType } from "@document/sources";
import { decodeHeic } from "./heic";
import { readImageHeaderSize } from "./image-header";
import { pictureTypeOf } from "./picture-type";

/** Of an imported photo: with more editing grows slow. A long one, such as the picture of a whole page, keeps its width. */
const MAX_IMAGE_PIXELS = 4096 ** 2;
/** Browsers draw nothing beyond it. */
const MAX_IMAGE_SIDE = 16_384;
const QUALITY = 0.92;
const HEADER_BYTES = 262_144;
const RESIZABLE = new Set(["image/png", "image/jpeg", "image/jpg", "image/webp"]);

const HEIC = "image/heic";

/** What kind of picture a file holds: its bytes know better than its name. Null for all that is none. */
export async function imageTypeOf(file: File): Promise<string | null> {
  const own = await pictureTypeOf(file);
  if (own) return own;
  if (/^image\/hei[cf]/i.test(file.type) || /\.hei[cf]$/i.test(file.name)) return HEIC;
  return file.type.startsWith("image/") ? file.type.toLowerCase() : null;
}

let webpEncodes: Promise<boolean> | undefined;

function canEncodeWebp(): Promise<boolean> {
  if (!webpEncodes) {
    const canvas = new OffscreenCanvas(1, 1);
    // Without one there is nothing to encode.
    canvas.getContext("2d");
    webpEncodes = canvas.convertToBlob({ type: "image/webp" }).then(
      (blob) => blob.type === "image/webp",
      () => false,
    );
  }
  return webpEncodes;
}

/** What part of its sides a picture may keep. */
const fittingScale = ({ width, height }: { width: number; height: number }): number =>
  Math.min(1, Math.sqrt(MAX_IMAGE_PIXELS / (width * height)), MAX_IMAGE_SIDE / Math.max(width, height));

export const baseName = (name: string, otherwise: string): string =>
  name.replace(/\.[^.]*$/, "") || otherwise;

/**
 * The photo as the project can use it: HEIC becomes JPEG, very large pictures become smaller. The same object
 * when there is nothing to gain. Only a HEIC photo that can't be decoded is refused.
 */
export async function normalizeImageFile(file: File, type: string): Promise<File> {
  const heic = type === HEIC;
  if (!heic) {
    if (!RESIZABLE.has(type)) return file;
    const header = await file
      .slice(0, HEADER_BYTES)
      .arrayBuffer()
      .catch(() => new ArrayBuffer(0));
    const size = readImageHeaderSize(new Uint8Array(header));
    if (size && fittingScale(size) === 1) return file;
  }
  let bitmap: ImageBitmap;
  try {
    bitmap = heic ? await createImageBitmap(await decodeHeic(file)) : await createImageBitmap(file);
  } catch {
    if (!heic) return file;
    throw new Error(
      "This HEIC photo can’t be read in your browser — convert it to JPEG first (iPhone: Settings → Camera → Formats → Most Compatible).",
    );
  }
  try {
    const scale = fittingScale(bitmap);
    const width = Math.max(1, Math.round(bitmap.width * scale));
    const height = Math.max(1, Math.round(bitmap.height * scale));
    const transparent = !heic && (type === "image/png" || type === "image/webp");
    const canvas = new OffscreenCanvas(width, height);
    // Off the graphics card, where such a picture may not fit and would be read back anyway.
    const context = canvas.getContext("2d", { willReadFrequently: true });
    if (!context) return file;
    if (!transparent) {
      context.fillStyle = "#ffffff";
      context.fillRect(0, 0, width, height);
    }
    context.imageSmoothingQuality = "high";
    context.drawImage(bitmap, 0, 0, width, height);
    const wanted = !transparent ? "image/jpeg" : (await canEncodeWebp()) ? "image/webp" : "image/png";
    const blob = await canvas.convertToBlob({ type: wanted, quality: QUALITY });
    if (!heic && blob.size >= file.size) return file;
    const name = `${baseName(file.name, "image")}${extensionForMimeType(blob.type) || ".jpg"}`;
    return new File([blob], name, { type: blob.type, lastModified: file.lastModified });
  } finally {
    bitmap.close();
  }
}
