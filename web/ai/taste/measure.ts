/*
 * Turns a picture or a film into what the library needs to show it and to recognise it again:
 * size, thumbnail, palette and a 64-bit hash. A film is measured by a single frame, after which
 * both kinds take the same path through measureSource. Duplicates are found in two steps.
 * isDuplicateReference compares the stored measures without decoding anything, and showSame then
 * decodes both thumbnails and compares their pixels.
 */
import type { TasteItem } from "@contracts/taste";
import { closeFilm, filmSeconds, openFilm, seekFilm } from "./film";

/** What tells two references apart. */
export type TasteMeasures = Pick<TasteItem, "kind" | "width" | "height" | "duration_ms" | "phash">;

export interface MeasuredFile extends TasteMeasures {
  phash: string;
  palette: string[];
  thumbnail: Blob;
}

const THUMB_SIDE = 512;
const THUMB_QUALITY = 0.85;
const PALETTE_SIDE = 64;
const PALETTE_COLORS = 5;
const SAME_COLOR = 40;
/** The moment of a film that stands for it. */
const COVER_PART = 0.3;
const SEEK_MS = 2000;

type Source = ImageBitmap | HTMLVideoElement;

function draw(source: Source, width: number, height: number, ground?: string) {
  // A side is at least 1 pixel, because a very flat picture would round to nothing: 4000 by 20
  // scaled to 64 wide gives a height of 0.32. Without a ground, transparent parts stay
  // transparent.
  const canvas = new OffscreenCanvas(Math.max(1, Math.round(width)), Math.max(1, Math.round(height)));
  const context = canvas.getContext("2d", { willReadFrequently: true })!;
  context.imageSmoothingQuality = "high";
  if (ground) {
    context.fillStyle = ground;
    context.fillRect(0, 0, canvas.width, canvas.height);
  }
  context.drawImage(source, 0, 0, canvas.width, canvas.height);
  return { canvas, pixels: () => context.getImageData(0, 0, canvas.width, canvas.height).data };
}

/** The colours that cover most, those that differ. */
export function paletteOf(pixels: Uint8ClampedArray): string[] {
  const buckets = new Map<number, { count: number; sums: [number, number, number] }>();
  for (let at = 0; at < pixels.length; at += 4) {
    const [r, g, b, a] = pixels.subarray(at, at + 4) as unknown as [number, number, number, number];
    if (a < 128) continue;
    // Keeps the top 4 bits of each channel, so near shades share a bucket. For 238, 51, 51 these
    // are 14, 3 and 3, which gives the key 3635. The sums keep the full values, so the bucket's
    // colour is a true average.
    const key = ((r >> 4) << 8) | ((g >> 4) << 4) | (b >> 4);
    const bucket = buckets.get(key) ?? { count: 0, sums: [0, 0, 0] };
    buckets.set(key, bucket);
    bucket.count++;
    bucket.sums[0] += r;
    bucket.sums[1] += g;
    bucket.sums[2] += b;
  }
  const taken: number[][] = [];
  for (const { count, sums } of [...buckets.values()].sort((one, other) => other.count - one.count)) {
    const color = sums.map((sum) => Math.round(sum / count));
    // A colour is new if it is more than 40 away from each taken one in at least one channel.
    // Beside 0, 0, 0 the colour 30, 30, 30 is dropped and 30, 30, 41 is kept. The fullest buckets
    // come first, so the more common of two close colours wins.
    const isNew = taken.every((known) =>
      known.some((value, at) => Math.abs(value - color[at]!) > SAME_COLOR),
    );
    if (isNew) taken.push(color);
    if (taken.length === PALETTE_COLORS) break;
  }
  return taken.map((color) => `#${color.map((value) => value.toString(16).padStart(2, "0")).join("")}`);
}

const HASH_SIDE = 32;
const WAVES = 8;

/** A picture's coarse light and dark as 64 bits, which hardly change with its size and file format. */
function hashOf(pixels: Uint8ClampedArray): string {
  const light = Array.from({ length: HASH_SIDE ** 2 }, (_, at) => {
    const [r, g, b] = pixels.subarray(at * 4, at * 4 + 3) as unknown as [number, number, number];
    return 0.299 * r + 0.587 * g + 0.114 * b;
  });
  const wave = (place: number, count: number) =>
    Math.cos(((2 * place + 1) * count * Math.PI) / (2 * HASH_SIDE));
  // The 64 lowest frequencies of a cosine transform, 8 across by 8 down. Fine detail lives in the
  // higher ones, which is why leaving them out makes the hash stable under scaling and
  // compression.
  const strengths = Array.from({ length: WAVES ** 2 }, (_, index) => {
    const [across, down] = [index % WAVES, Math.floor(index / WAVES)];
    return light.reduce(
      (sum, value, at) => sum + value * wave(at % HASH_SIDE, across) * wave(Math.floor(at / HASH_SIDE), down),
      0,
    );
  });
  // The first one is the picture's mean and says nothing of what is seen.
  const middle = strengths.slice(1).sort((a, b) => a - b)[Math.floor(strengths.length / 2)]!;
  // The first bit stays 0, as the mean is no feature. The threshold is the value at index 32 of
  // the 63 others in order, so at most 30 bits are set.
  const bits = strengths.map((strength, at) => (at > 0 && strength > middle ? 1 : 0));
  return Array.from({ length: bits.length / 4 }, (_, at) =>
    Number.parseInt(bits.slice(at * 4, at * 4 + 4).join(""), 2).toString(16),
  ).join("");
}

/** 0 for the same picture, about a half for two that have nothing in common. */
function hashDistance(one: string, other: string): number {
  if (one.length !== other.length) return 1;
  let different = 0;
  for (let at = 0; at < one.length; at++) {
    let bits = Number.parseInt(one[at]!, 16) ^ Number.parseInt(other[at]!, 16);
    // Each round clears the lowest set bit, so the rounds count the bits that differ. The digits a
    // and 3 give 1001, which takes two rounds.
    for (; bits; bits &= bits - 1) different++;
  }
  return different / (one.length * 4);
}

const SAME_PICTURE = 0.3;

/** Whether a file may show what an item of the library shows; `showSame` tells for certain. */
export function isDuplicateReference(item: TasteMeasures, file: TasteMeasures): boolean {
  // Without a hash or a size on record nothing can be compared, so the answer is no.
  if (!item.phash || !file.phash || item.kind !== file.kind || !item.width || !item.height) return false;
  if (Math.abs(item.width / item.height - file.width / file.height) > 0.02) return false;
  if (item.kind === "video" && Math.abs((item.duration_ms ?? 0) - (file.duration_ms ?? 0)) > 200)
    return false;
  // With 64 bits, up to 19 may differ (0.297); 20 are too many (0.3125).
  return hashDistance(item.phash, file.phash) < SAME_PICTURE;
}

const COMPARED_SIDE = 96;
/** Smaller and strongly compressed copies stay below 0.04; two logos that differ in a stroke lie above 0.07. */
const SAME_PIXELS = 0.05;

async function pixelsOf(thumbnail: Blob): Promise<Uint8ClampedArray> {
  const picture = await createImageBitmap(thumbnail);
  try {
    // Both pictures are stretched to one square size, so their arrays match pixel by pixel, and
    // the white ground gives transparent parts a definite colour. The pixels are read before the
    // bitmap is closed.
    return draw(picture, COMPARED_SIDE, COMPARED_SIDE, "#fff").pixels();
  } finally {
    picture.close();
  }
}

/** Whether two small pictures show the same: how far they differ, beside how much there is to see in both. */
export async function showSame(...thumbnails: [Blob, Blob]): Promise<boolean> {
  const [one, other] = (await Promise.all(thumbnails.map(pixelsOf))) as [
    Uint8ClampedArray,
    Uint8ClampedArray,
  ];
  let [difference, content] = [0, 0];
  for (const colour of [0, 1, 2]) {
    let sum = 0;
    for (let at = colour; at < one.length; at += 4) sum += one[at]! + other[at]!;
    // The mean of both pictures together, over half the array's length in values: a quarter from
    // each. Deviations from it measure the content, so a small mark on a wide white ground isn't
    // drowned by the white.
    const mean = sum / (one.length / 2);
    for (let at = colour; at < one.length; at += 4) {
      difference += (one[at]! - other[at]!) ** 2;
      content += (one[at]! - mean) ** 2 + (other[at]! - mean) ** 2;
    }
  }
  // Multiplied rather than divided, so two equal plain areas, where both sums are 0, count as the
  // same.
  return difference <= SAME_PIXELS * content;
}

async function measureSource(source: Source, width: number, height: number) {
  // Never enlarges. A picture of 1920 by 1080 gets a thumbnail of 512 by 288 and a palette copy of
  // 64 by 36. The hash, however, is taken from a copy squeezed into a square, so it says nothing
  // of proportions; isDuplicateReference checks those separately.
  const scaleTo = (side: number) => Math.min(1, side / Math.max(width, height));
  const copy = (scale: number) => draw(source, width * scale, height * scale);
  const thumbnail = await copy(scaleTo(THUMB_SIDE)).canvas.convertToBlob({
    type: "image/webp",
    quality: THUMB_QUALITY,
  });
  return {
    width,
    height,
    thumbnail,
    palette: paletteOf(copy(scaleTo(PALETTE_SIDE)).pixels()),
    phash: hashOf(draw(source, HASH_SIDE, HASH_SIDE).pixels()),
  };
}

/** Reads a picture or a film; an error is a sentence for the person. */
export async function measureFile(file: File): Promise<MeasuredFile> {
  if (file.type.startsWith("image/")) {
    const picture = await createImageBitmap(file).catch(() => {
      throw new Error(`${file.name}: can't read this picture`);
    });
    try {
      const measured = await measureSource(picture, picture.width, picture.height);
      return { kind: "image", duration_ms: null, ...measured };
    } finally {
      picture.close();
    }
  }
  // Whatever isn't typed as an image is tried as a film. The address has to last until the film is
  // closed, hence the nested finally blocks.
  const address = URL.createObjectURL(file);
  try {
    const film = await openFilm(address).catch(() => {
      throw new Error(`${file.name}: can't read this video`);
    });
    try {
      // The frame drawn is the one the film stands at, so the seek must finish before measuring. A
      // film of 10 seconds is measured at second 3.
      await seekFilm(film, filmSeconds(film) * COVER_PART, SEEK_MS);
      const measured = await measureSource(film, film.videoWidth, film.videoHeight);
      return { kind: "video", duration_ms: Math.round(filmSeconds(film) * 1000), ...measured };
    } finally {
      closeFilm(film);
    }
  } finally {
    URL.revokeObjectURL(address);
  }
}
