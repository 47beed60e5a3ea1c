const CHUNK = 32_768;

/** Bytes as a text of letters that addresses and JSON take. */
export function toBase64(bytes: Uint8Array): string {
  let letters = "";
  // A call takes only so many arguments.
  for (let at = 0; at < bytes.length; at += CHUNK) {
    letters += String.fromCharCode(...bytes.subarray(at, at + CHUNK));
  }
  return btoa(letters);
}
