/**
 * Reads a picture's size from the first bytes of its file, without decoding it. The signature
 * picks the format, and each format has its sides at fixed places, except JPEG, whose segments are
 * walked until one describes the frame. Bytes that are too few or unknown give null.
 */
interface PictureSize {
  width: number;
  height: number;
}
const sizeOf = (width: number, height: number): PictureSize => ({ width, height });

/** How large a picture is in pixels, from the first bytes of its file; null when they don't tell. */
export function readImageHeaderSize(bytes: Uint8Array): PictureSize | null {
  // The offset matters when the bytes are a part of a larger buffer.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const begins = (at: number, ...values: number[]) => values.every((value, i) => bytes[at + i] === value);
  const text = (at: number) => String.fromCharCode(...bytes.subarray(at, at + 4));

  if (bytes.length >= 24 && begins(0, 137, 80, 78, 71)) return sizeOf(view.getUint32(16), view.getUint32(20));
  if (bytes.length >= 10 && text(0) === "GIF8")
    return sizeOf(view.getUint16(6, true), view.getUint16(8, true));
  if (bytes.length >= 30 && begins(0, 82, 73) && bytes[8] === 87) {
    const three = (at: number) => view.getUint16(at, true) + (bytes[at + 2]! << 16);
    switch (text(12)) {
      case "VP8X":
        return sizeOf(1 + three(24), 1 + three(27));
      case "VP8 ":
        return sizeOf(view.getUint16(26, true) & 16383, view.getUint16(28, true) & 16383);
      case "VP8L": {
        // Two sides of 14 bits, each stored less one: 0x14063 holds 99 and 5, thus 100 by 6.
        const packed = view.getUint32(21, true);
        return sizeOf(1 + (packed & 16383), 1 + ((packed >> 14) & 16383));
      }
      default:
        return null;
    }
  }
  return begins(0, 255, 216) ? jpegSize(bytes, view) : null;
}

function jpegSize(bytes: Uint8Array, view: DataView): PictureSize | null {
  let at = 2;
  while (at + 9 < bytes.length) {
    if (bytes[at] !== 255) {
      at += 1;
      continue;
    }
    const marker = bytes[at + 1]!;
    // 196, 200 and 204 lie in the range of frame markers but hold no size.
    const startsFrame = marker >= 192 && marker <= 207 && ![196, 200, 204].includes(marker);
    if (startsFrame) return sizeOf(view.getUint16(at + 7), view.getUint16(at + 5));
    if (marker === 1 || (marker >= 208 && marker <= 217)) {
      at += 2; // These stand alone.
    } else {
      const length = view.getUint16(at + 2);
      if (length < 2) return null;
      at += 2 + length;
    }
  }
  return null;
}
