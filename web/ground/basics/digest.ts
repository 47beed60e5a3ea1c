/** The SHA-256 of a text or of bytes, in lower-case hex digits. */
export async function sha256Hex(content: string | BufferSource): Promise<string> {
  const bytes = typeof content === "string" ? new TextEncoder().encode(content) : content;
  const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", bytes));
  return [...digest].map((byte) => byte.toString(16).padStart(2, "0")).join("");
}

const WHOLE_BYTES = 8 * 2 ** 20;

/** Tells files apart by what they contain; of long ones their beginning, middle and end. */
export async function contentDigest(file: Blob): Promise<string> {
  const { size } = file;
  if (size <= WHOLE_BYTES) return sha256Hex(await file.arrayBuffer());
  const part = WHOLE_BYTES / 4;
  const starts = [0, Math.floor((size - part) / 2), size - part];
  const parts = new Blob([`${size}`, ...starts.map((start) => file.slice(start, start + part))]);
  return sha256Hex(await parts.arrayBuffer());
}
