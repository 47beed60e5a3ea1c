import type { Sharp, SharpOptions } from "sharp";
import { refuse } from "../server";

/** A photo of the largest common cameras; more would only take memory from others. */
const MAX_PIXELS = 120e6;
/** Vector pictures are drawn at this density unless they are to become larger. */
const DENSITY = 72;
const MAX_DENSITY = 100_000;

export type PictureType =
  "image/jpeg" | "image/png" | "image/gif" | "image/webp" | "image/avif" | "image/tiff" | "image/svg+xml";

export interface PictureRules {
  /** Width times height; at most 120 million, which also holds without a word. */
  maxPixels?: number;
  /** Whether SVG files are refused. Nobody should let others see one as it came: it can hold programs. */
  noVectors?: boolean;
}

export interface OpenedPicture {
  type: PictureType;
  /** As people see it, turned upright. */
  width: number;
  height: number;
  isAnimated: boolean;
  /** Whether more than the picture stands in the file: where, when and by whom it was taken. */
  hasNotes: boolean;
  /** As it is written in the file: how it must be turned, from 1 to 8. */
  orientation: number;
  /** Begins a new conversion, of vector pictures at a size where the longer side has at least these pixels. */
  draw(longSide: number): Sharp;
}

const latin = (bytes: Uint8Array, from: number, to: number) =>
  String.fromCharCode(...bytes.subarray(from, to));

/** By the first bytes, so that no reader ever sees a kind of file that it isn't meant for. */
function readType(bytes: Uint8Array): PictureType | null {
  const head = latin(bytes, 0, 12);
  if (head.startsWith("\xff\xd8\xff")) return "image/jpeg";
  if (head.startsWith("\x89PNG\r\n\x1a\n")) return "image/png";
  if (/^GIF8[79]a/.test(head)) return "image/gif";
  if (/^RIFF.{4}WEBP/s.test(head)) return "image/webp";
  if (/^(II\*\0|MM\0\*)/.test(head)) return "image/tiff";
  if (head.slice(4, 8) === "ftyp") return /avi[fs]/.test(latin(bytes, 8, 40)) ? "image/avif" : null;
  return /^(\xef\xbb\xbf)?\s*</.test(head) && /<svg[\s>]/i.test(latin(bytes, 0, 4096))
    ? "image/svg+xml"
    : null;
}

export const isVector = (bytes: Uint8Array): boolean => readType(bytes) === "image/svg+xml";

/** The end of a conversion that a broken file can bring down. */
export const unreadable = () => refuse(415, "unreadable_picture", { message: "This picture can't be read." });

/**
 * The first frame of a picture file. Answers the request with a reason when the rules or the file don't allow it. Only
 * for work in a process of its own, since drawing some files takes for ever.
 */
export async function openPicture(
  bytes: Uint8Array,
  { maxPixels = MAX_PIXELS, noVectors = false }: PictureRules = {},
): Promise<OpenedPicture> {
  const type = readType(bytes) ?? unreadable();
  const isDrawn = type === "image/svg+xml";
  if (isDrawn && noVectors) {
    refuse(415, "vector_picture", { message: "Vector pictures can't be used here." });
  }
  const limit = Math.min(maxPixels, MAX_PIXELS);
  // Loaded by whoever first needs it: the service is there sooner, and also where this package can't run.
  const { default: sharp } = await import("sharp");
  const open = (options: SharpOptions = {}) =>
    sharp(bytes, { failOn: "truncated", limitInputPixels: limit, ...options }).autoOrient();
  const facts = await sharp(bytes, { limitInputPixels: false }).metadata().catch(unreadable);
  const { width, height } = facts.autoOrient;
  if (!width || !height) unreadable();
  if (width * height > limit) {
    const message = `A picture may have at most ${Math.floor(limit / 1e6)} million pixels.`;
    refuse(413, "picture_too_large", { message });
  }
  return {
    type,
    width,
    height,
    isAnimated: (facts.pages ?? 1) > 1 && (type === "image/gif" || type === "image/webp"),
    hasNotes: !!(facts.exif || facts.xmp || facts.iptc),
    orientation: facts.orientation ?? 1,
    draw(longSide) {
      if (!isDrawn) return open();
      const density = (DENSITY * longSide) / Math.max(width, height);
      return open({ density: Math.min(Math.max(density, 1), MAX_DENSITY) });
    },
  };
}
