/** Whether the file is upright now, and the file. */
export type OrientationResult =
  | { ok: true; file: File; straightened: boolean }
  | { ok: false; reason: "no-decoder" | "decode-failed" | "encode-failed" };

interface JpegHeader {
  /** 1 to 8, as the camera was held; null where the file doesn't say. */
  orientation: number | null;
  /** The size as stored, before any turn. */
  frame: { width: number; height: number } | null;
  /** The bytes ended before the header did. */
  truncated: boolean;
}

const MOST_READ = 8 * 2 ** 20;
const FIRST_READ = 256 * 1024;
const MOST_ENTRIES = 256;
const QUALITY = 0.95;
const ORIENTATION = 274;
const EXIF_HEAD = [0x45, 0x78, 0x69, 0x66, 0, 0];

function readExifOrientation(view: DataView, start: number, end: number): number | null {
  if (end - start < 14 || EXIF_HEAD.some((byte, at) => view.getUint8(start + at) !== byte)) return null;
  const tiff = start + EXIF_HEAD.length;
  const order = view.getUint16(tiff);
  if (order !== 0x4949 && order !== 0x4d4d) return null;
  const isLittle = order === 0x4949;
  if (view.getUint16(tiff + 2, isLittle) !== 42) return null;
  const directory = tiff + view.getUint32(tiff + 4, isLittle);
  if (directory + 2 > end) return null;
  const entries = Math.min(view.getUint16(directory, isLittle), MOST_ENTRIES);
  for (let index = 0; index < entries; index++) {
    const entry = directory + 2 + index * 12;
    if (entry + 12 > end) return null;
    if (view.getUint16(entry, isLittle) !== ORIENTATION) continue;
    const isNumber = view.getUint16(entry + 2, isLittle) === 3 && view.getUint32(entry + 4, isLittle) === 1;
    const value = view.getUint16(entry + 8, isLittle);
    return isNumber && value >= 1 && value <= 8 ? value : null;
  }
  return null;
}

/** Markers that begin a frame: C4, C8 and CC mean something else. */
const isFrame = (marker: number) => marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);

/** The header of a JPEG file's first bytes; null where they begin no such file. */
export function scanJpegHeader(bytes: Uint8Array): JpegHeader | null {
  if (bytes[0] !== 0xff || bytes[1] !== 0xd8) return null;
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const { length } = bytes;
  let orientation: number | null = null;
  const end = (truncated: boolean): JpegHeader => ({ orientation, frame: null, truncated });
  let at = 2;
  while (at + 2 <= length) {
    if (bytes[at] !== 0xff) return end(false);
    while (bytes[at] === 0xff) at++;
    if (at >= length) return end(true);
    const marker = bytes[at++]!;
    // These have no length.
    if (marker === 0x01 || (marker >= 0xd0 && marker <= 0xd8)) continue;
    if (marker === 0xda || marker === 0xd9) return end(false);
    if (at + 2 > length) return end(true);
    const size = view.getUint16(at);
    if (size < 2) return end(false);
    if (isFrame(marker)) {
      if (at + 7 > length) return end(true);
      const [height, width] = [view.getUint16(at + 3), view.getUint16(at + 5)];
      return { orientation, frame: width > 0 && height > 0 ? { width, height } : null, truncated: false };
    }
    if (marker === 0xe1 && orientation === null) {
      if (at + size > length) return end(true);
      orientation = readExifOrientation(view, at + 2, at + size);
    }
    at += size;
  }
  return end(true);
}

/** Reads as little of a large photo as it takes. */
async function readJpegOrientation(file: File): Promise<JpegHeader | null> {
  const limit = Math.min(file.size, MOST_READ);
  for (let length = Math.min(limit, FIRST_READ); ; length = Math.min(limit, 2 * length)) {
    const header = scanJpegHeader(new Uint8Array(await file.slice(0, length).arrayBuffer()));
    if (!header?.truncated || length >= limit) return header;
  }
}

/** How pictures lie that were stored on their side, by their size as stored. */
const TURNS: Readonly<Record<number, (width: number, height: number) => DOMMatrix2DInit>> = {
  5: () => ({ a: 0, b: 1, c: 1, d: 0, e: 0, f: 0 }),
  6: (_, height) => ({ a: 0, b: 1, c: -1, d: 0, e: height, f: 0 }),
  7: (width, height) => ({ a: 0, b: -1, c: -1, d: 0, e: height, f: width }),
  8: (width) => ({ a: 0, b: -1, c: 1, d: 0, e: 0, f: width }),
};

function drawUpright(
  picture: HTMLImageElement,
  orientation: number,
  frame: JpegHeader["frame"],
): HTMLCanvasElement | null {
  const { naturalWidth: width, naturalHeight: height } = picture;
  if (!(width > 0 && height > 0)) return null;
  // Browsers turn pictures themselves. One that didn't shows the size as stored.
  const isAsStored =
    frame && frame.width !== frame.height && frame.width === width && frame.height === height;
  const turn = isAsStored ? TURNS[orientation] : undefined;
  const canvas = document.createElement("canvas");
  canvas.width = turn ? height : width;
  canvas.height = turn ? width : height;
  const context = canvas.getContext("2d");
  if (!context) return null;
  if (turn) context.setTransform(turn(width, height));
  context.drawImage(picture, 0, 0);
  return canvas;
}

/**
 * Turns a photo upright that only says how it was held: whoever generates from it reads its pixels alone. Every other
 * file comes back as it is.
 */
export async function straightenJpegOrientation(file: File): Promise<OrientationResult> {
  const header = file.type === "image/jpeg" ? await readJpegOrientation(file) : null;
  if (!header?.orientation || header.orientation === 1) return { ok: true, file, straightened: false };
  if (typeof document === "undefined") return { ok: false, reason: "no-decoder" };
  const address = URL.createObjectURL(file);
  try {
    const picture = new Image();
    picture.decoding = "async";
    picture.src = address;
    const isDecoded = await picture.decode().then(
      () => true,
      () => false,
    );
    const canvas = isDecoded ? drawUpright(picture, header.orientation, header.frame) : null;
    if (!canvas) return { ok: false, reason: "decode-failed" };
    const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done, "image/jpeg", QUALITY));
    if (!blob?.size) return { ok: false, reason: "encode-failed" };
    const { name, lastModified } = file;
    return {
      ok: true,
      file: new File([blob], name, { type: "image/jpeg", lastModified }),
      straightened: true,
    };
  } finally {
    URL.revokeObjectURL(address);
  }
}
