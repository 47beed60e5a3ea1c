/*
 * Reads previews, sizes, aspect ratios and audio peaks out of media metadata, answering null where
 * a value is missing or can't be decoded. Both ThumbHash readers come from `readingThumbhash`, but
 * each has a cache of its own. A further helper shortens peaks.
 */
import type { MediaMeta } from "@contracts/library";
import { thumbHashToApproximateAspectRatio, thumbHashToDataURL } from "thumbhash";

interface Described {
  meta?: MediaMeta | null;
}

const REMEMBERED_HASHES = 5000;

const textOf = (record: Described, field: keyof MediaMeta): string | null => {
  const value = record.meta?.[field];
  return typeof value === "string" && value !== "" ? value : null;
};

const isPositive = (value: unknown): value is number =>
  typeof value === "number" && Number.isFinite(value) && value > 0;

function decodeBase64(text: string): Uint8Array | null {
  // `atob` throws on text that isn't base64; callers get null instead.
  try {
    return Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0));
  } catch {
    return null;
  }
}

/** Remembers what a ThumbHash was read to, failures included: lists ask again at every redraw. */
function readingThumbhash<T>(read: (hash: Uint8Array) => T): (record: Described) => T | null {
  const known = new Map<string, T | null>();
  return (record) => {
    const text = textOf(record, "thumbhash");
    if (!text) return null;
    // Asks `has` because a stored null is an answer too: a hash that failed isn't decoded again.
    if (known.has(text)) return known.get(text) as T | null;
    // Drops everything at once when full, which bounds the memory without tracking use.
    if (known.size >= REMEMBERED_HASHES) known.clear();
    let result: T | null = null;
    try {
      const hash = decodeBase64(text);
      result = hash && read(hash);
    } catch {
      // Not a ThumbHash: there is no preview.
    }
    known.set(text, result);
    return result;
  };
}

/** A blurred preview as a PNG data URL. */
export const getThumbhashPreview = readingThumbhash(thumbHashToDataURL);
const ratioOfThumbhash = readingThumbhash(thumbHashToApproximateAspectRatio);

export function getThumbnailSize({ meta }: Described): { width: number; height: number } | null {
  return isPositive(meta?.tw) && isPositive(meta.th) ? { width: meta.tw, height: meta.th } : null;
}

/**
 * A stored ratio wins; the hash gives only an approximate one.
 */
export function getAssetAspectRatio(record: Described): number | null {
  return isPositive(record.meta?.ar) ? record.meta.ar : ratioOfThumbhash(record);
}

export function getAudioPeaks(record: Described): Uint8Array | null {
  const text = textOf(record, "peaks");
  return text ? decodeBase64(text) : null;
}

/** At most `count` values, each the highest of its stretch. */
export function downsamplePeaks(peaks: ArrayLike<number>, count = 2048): Uint8Array {
  if (peaks.length <= count) return Uint8Array.from(peaks);
  const result = new Uint8Array(count);
  for (let i = 0; i < count; i++) {
    // Stretches meet without gaps: 5 peaks into 2 values gives 0 to 2 and 2 to 5, ends excluded,
    // so [1, 9, 2, 3, 4] becomes [9, 4].
    const start = Math.floor((i * peaks.length) / count);
    const end = Math.max(start + 1, Math.floor(((i + 1) * peaks.length) / count));
    for (let at = start; at < end; at++) result[i] = Math.max(result[i] as number, peaks[at] as number);
  }
  return result;
}
