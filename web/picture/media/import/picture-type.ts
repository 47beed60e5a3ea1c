/** Drawings may open with a comment. */
const HEAD_BYTES = 2048;
const HEIF_BRANDS = new Set(["mif1", "msf1", "heic", "heix", "hevc", "hevx"]);

/** The type that a picture's own first bytes tell, whatever its file is called; null for all else. */
export async function pictureTypeOf(file: Blob): Promise<string | null> {
  const bytes = new Uint8Array(await file.slice(0, HEAD_BYTES).arrayBuffer());
  const head = String.fromCharCode(...bytes);
  if (head.startsWith("\x89PNG")) return "image/png";
  if (head.startsWith("\xff\xd8\xff")) return "image/jpeg";
  if (head.startsWith("GIF8")) return "image/gif";
  if (head.startsWith("RIFF") && head.startsWith("WEBP", 8)) return "image/webp";
  if (head.startsWith("BM") && head.startsWith("\0\0\0\0", 6)) return "image/bmp";
  if (head.startsWith("ftyp", 4)) {
    const [brand, others] = [head.slice(8, 12), head.slice(16, bytes[3])];
    if (brand === "avif" || brand === "avis") return "image/avif";
    // Both kinds may put the general brand first.
    return HEIF_BRANDS.has(brand) ? (others.includes("avif") ? "image/avif" : "image/heic") : null;
  }
  return /^(\xef\xbb\xbf)?\s*</.test(head) && /<svg[\s>]/i.test(head) && !/<html/i.test(head)
    ? "image/svg+xml"
    : null;
}
