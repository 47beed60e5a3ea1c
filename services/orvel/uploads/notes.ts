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

/**
 * A JPEG file without what cameras and programs write beside the picture, and without further pictures behind it. The
 * picture itself stays as it is, to the bit. Null where the file isn't written as it should be.
 */
export function leaveOutNotes(bytes: Buffer, orientation: number): Buffer | null {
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
