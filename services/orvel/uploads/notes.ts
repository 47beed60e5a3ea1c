import type { PictureType } from "../../pictures";

const [START, END, SCAN] = [0xd8, 0xd9, 0xda];

/** What a picture needs to be shown: its own data, its colours' profile, and how those are written. */
function isNeeded(marker: number, content: Buffer): boolean {
  if (marker === 0xe2) return content.toString("latin1", 0, 11) === "ICC_PROFILE";
  const isNote = marker >= 0xe1 && marker <= 0xef && marker !== 0xee;
  return !isNote && marker !== 0xfe;
}

/** Says how the picture must be turned, and nothing else. */
const turnOf = (orientation: number) =>
  Buffer.from(`ffe100224578696600004d4d002a0000000800010112000300000001000${orientation}000000000000`, "hex");

/** Without further pictures behind it, too. */
function bareJpeg(bytes: Buffer, orientation: number): Buffer | null {
  if (bytes.readUInt16BE(0) !== 0xff00 + START) return null;
  const pieces = [bytes.subarray(0, 2), turnOf(orientation)];
  for (let at = 2; at + 4 <= bytes.length; ) {
    const marker = bytes[at + 1]!;
    if (bytes[at] !== 0xff) return null;
    const end = at + 2 + bytes.readUInt16BE(at + 2);
    let next = end;
    if (marker === SCAN) {
      // In a picture's data, these are no markers.
      const isData = (byte: number | undefined) => byte === 0 || (byte! >= 0xd0 && byte! <= 0xd7);
      do next = bytes.indexOf(0xff, next === end ? end : next + 2);
      while (next !== -1 && isData(bytes[next + 1]));
      if (next === -1) return null;
    }
    if (isNeeded(marker, bytes.subarray(at + 4, end))) pieces.push(bytes.subarray(at, next));
    if (bytes[next + 1] === END) return Buffer.concat([...pieces, bytes.subarray(next, next + 2)]);
    at = next;
  }
  return null;
}

const PNG_PARTS =
  /^(IHDR|PLTE|IDAT|IEND|tRNS|acTL|fcTL|fdAT|gAMA|cHRM|sRGB|iCCP|cICP|mDCV|cLLI|sBIT|bKGD|pHYs|hIST|sPLT)$/;

function barePng(bytes: Buffer): Buffer | null {
  const pieces = [bytes.subarray(0, 8)];
  for (let at = 8; at + 12 <= bytes.length; ) {
    const end = at + 12 + bytes.readUInt32BE(at);
    const kind = bytes.toString("latin1", at + 4, at + 8);
    if (end > bytes.length) return null;
    if (PNG_PARTS.test(kind)) pieces.push(bytes.subarray(at, end));
    if (kind === "IEND") return Buffer.concat(pieces);
    at = end;
  }
  return null;
}

const WEBP_PARTS = /^(VP8X|VP8 |VP8L|ALPH|ANIM|ANMF|ICCP)$/;
/** Of the first part, which tells what else there is. */
const HAS_NOTES = 0b1100;

function bareWebp(bytes: Buffer): Buffer | null {
  const pieces = [Buffer.from(bytes.subarray(0, 12))];
  for (let at = 12; at + 8 <= bytes.length; ) {
    const length = bytes.readUInt32LE(at + 4);
    const end = at + 8 + length + (length % 2);
    const kind = bytes.toString("latin1", at, at + 4);
    if (at + 8 + length > bytes.length) return null;
    const part = Buffer.from(bytes.subarray(at, end));
    if (kind === "VP8X" && length > 0) part[8]! &= ~HAS_NOTES;
    if (WEBP_PARTS.test(kind)) pieces.push(part);
    at = end;
  }
  const bare = Buffer.concat(pieces);
  bare.writeUInt32LE(bare.length - 8, 4);
  return bare;
}

const [GIF_EXTENSION, GIF_IMAGE, GIF_END] = [0x21, 0x2c, 0x3b];
const [GIF_APPLICATION, GIF_TIMING] = [0xff, 0xf9];

function bareGif(bytes: Buffer): Buffer | null {
  const tableBytes = (flags: number) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0);
  let at = 13 + tableBytes(bytes[10]!);
  const pieces = [bytes.subarray(0, at)];
  while (at < bytes.length && bytes[at] !== GIF_END) {
    const [start, kind, label] = [at, bytes[at], bytes[at + 1]];
    if (kind === GIF_EXTENSION) at += 2;
    else if (kind === GIF_IMAGE) at += 11 + tableBytes(bytes[at + 9]!);
    else return null;
    while (bytes[at]) at += 1 + bytes[at]!;
    at++;
    // How often it plays, and its colours' profile.
    const isPlayed = /^(NETSCAPE|ANIMEXTS|ICCRGBG1)/.test(bytes.toString("latin1", start + 3, start + 14));
    const isNeeded = kind === GIF_IMAGE || label === GIF_TIMING || (label === GIF_APPLICATION && isPlayed);
    if (isNeeded) pieces.push(bytes.subarray(start, at));
  }
  return at > bytes.length ? null : Buffer.concat([...pieces, Buffer.from([GIF_END])]);
}

/**
 * A picture's file without what cameras and programs write beside the picture, which itself stays as it is, to the bit.
 * Null where that can't be had, since the file isn't written as it should be or says there how it must be turned.
 */
export function leaveOutNotes(bytes: Buffer, type: PictureType, orientation: number): Buffer | null {
  if (type === "image/jpeg") return bareJpeg(bytes, orientation);
  if (orientation !== 1) return null;
  if (type === "image/png") return barePng(bytes);
  if (type === "image/webp") return bareWebp(bytes);
  return type === "image/gif" ? bareGif(bytes) : null;
}
