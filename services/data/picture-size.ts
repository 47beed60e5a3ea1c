/** Width and height from the first bytes of a WebP or PNG file; null when it is neither. */
export function readPictureSize(head: Buffer): { type: string; width: number; height: number } | null {
  // The farthest reads below end at byte 29, so 30 bytes are enough for each format.
  if (head.length < 30) return null;
  const text = (from: number, to: number) => head.toString("latin1", from, to);
  if (text(0, 8) === "\x89PNG\r\n\x1a\n" && text(12, 16) === "IHDR") {
    return { type: "image/png", width: head.readUInt32BE(16), height: head.readUInt32BE(20) };
  }
  if (text(0, 4) !== "RIFF" || text(8, 12) !== "WEBP") return null;
  const webp = (width: number, height: number) => ({ type: "image/webp", width, height });
  switch (text(12, 16)) {
    case "VP8 ":
      // Each size has 14 bits here; the mask drops the two scaling bits above them.
      return text(23, 26) === "\x9d\x01\x2a"
        ? webp(head.readUInt16LE(26) & 0x3fff, head.readUInt16LE(28) & 0x3fff)
        : null;
    case "VP8L": {
      // Width less one is in the low 14 bits, height less one in the next 14: 511 stands for 512.
      const bits = head.readUInt32LE(21);
      return head[20] === 0x2f ? webp((bits & 0x3fff) + 1, ((bits >> 14) & 0x3fff) + 1) : null;
    }
    case "VP8X":
      return webp(head.readUIntLE(24, 3) + 1, head.readUIntLE(27, 3) + 1);
    default:
      return null;
  }
}
