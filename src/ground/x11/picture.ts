/*
 * Fetches pixels from the X server, shrinks them by averaging blocks and packs the result as a
 * PNG. The shrunken rows are written straight in the layout that PNG compresses, one filter byte
 * and then three bytes for each pixel, so the encoder only wraps them in chunks.
 */
import { crc32, deflateSync } from "node:zlib";
import type { Picture } from "x11";
import type { Rect } from "../screens";
import { asked, type DisplayServer } from "./display-server";

const PIXMAP = 2;
const ALL_PLANES = 0xffffffff;
const BYTES = 4;

/** A part of the desktop as a PNG, made small enough for a square. Null where the server gives no such picture. */
export const pictureOf = (server: DisplayServer, part: Rect, side: number) =>
  imageOf(server, server.root, part, side);

/** The same of one window. */
export async function imageOf(
  { X }: DisplayServer,
  window: number,
  { x, y, width, height }: Rect,
  side: number,
): Promise<Uint8Array | null> {
  // A refused request rejects here; null is only for pixels that arrive in another format.
  const { depth, data } = await asked<Picture>((answer) =>
    X.GetImage(PIXMAP, window, x, y, width, height, ALL_PLANES, answer),
  );
  if (depth < 24 || data.length < width * height * BYTES) return null;
  // Never below 1, so small pictures aren't enlarged. 1920 by 1080 for a side of 480 gives a step
  // of 4 and a size of 480 by 270.
  const step = Math.max(1, Math.max(width, height) / side);
  const size = {
    width: Math.max(1, Math.round(width / step)),
    height: Math.max(1, Math.round(height / step)),
  };
  const rows = Buffer.alloc(size.height * (1 + size.width * 3));
  let at = 0;
  for (let row = 0; row < size.height; row++) {
    // No filter: the row's bytes are its pixels.
    at++;
    for (let column = 0; column < size.width; column++) {
      const left = Math.floor(column * step);
      const top = Math.floor(row * step);
      // A block has at least one pixel and ends at the picture's edge, so the count below is never
      // zero.
      const right = Math.min(width, Math.max(left + 1, Math.floor((column + 1) * step)));
      const bottom = Math.min(height, Math.max(top + 1, Math.floor((row + 1) * step)));
      const sum = [0, 0, 0];
      for (let line = top; line < bottom; line++) {
        for (let from = (line * width + left) * BYTES; from < (line * width + right) * BYTES; from += BYTES) {
          // The server's bytes are read as blue, green, red and one unused, while PNG wants red
          // first.
          sum[0]! += data[from + 2]!;
          sum[1]! += data[from + 1]!;
          sum[2]! += data[from]!;
        }
      }
      const count = (right - left) * (bottom - top);
      for (const part of sum) rows[at++] = part / count;
    }
  }
  return encodePng(size, rows);
}

function encodePng({ width, height }: { width: number; height: number }, rows: Buffer): Uint8Array {
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  // Eight bits, three colours.
  header.set([8, 2], 8);
  // The length counts the body alone, but the checksum covers the name as well.
  const part = (name: string, body: Buffer) => {
    const named = Buffer.concat([Buffer.from(name, "latin1"), body]);
    const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)];
    length.writeUInt32BE(body.length);
    check.writeUInt32BE(crc32(named));
    return Buffer.concat([length, named, check]);
  };
  return Buffer.concat([
    Buffer.from("\x89PNG\r\n\x1a\n", "latin1"),
    part("IHDR", header),
    part("IDAT", deflateSync(rows, { level: 3 })),
    part("IEND", Buffer.alloc(0)),
  ]);
}
