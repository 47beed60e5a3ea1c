import { ZSTDDecoder } from "three/examples/jsm/libs/zstddec.module.js";
import { CopyRefusal } from "./refusal";

const DICTIONARY_ID_BYTES = [0, 1, 2, 4];
const SIZE_BYTES = [0, 2, 4, 8];
/**
 * The decoder wants room for all that comes out, and keeps it: neither a frame that doesn't tell its size nor one that
 * boasts gets more than this for a byte.
 */
const ROOM_PER_BYTE = 200;

/** The size that the frame's header gives for its content; null where it gives none. */
function contentSize(bytes: Uint8Array): number | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const described = view.getUint8(4);
  const isWhole = (described & 32) !== 0;
  const length = SIZE_BYTES[described >> 6] || (isWhole ? 1 : 0);
  const at = 5 + (isWhole ? 0 : 1) + DICTIONARY_ID_BYTES[described & 3]!;
  if (length === 0) return null;
  if (length === 1) return view.getUint8(at);
  // Two bytes count from where one ends.
  if (length === 2) return view.getUint16(at, true) + 256;
  return length === 4 ? view.getUint32(at, true) : Number(view.getBigUint64(at, true));
}

export async function decompressZstd(bytes: Uint8Array, limit: number): Promise<Uint8Array> {
  const size = contentSize(bytes);
  const most = Math.min(limit, bytes.length * ROOM_PER_BYTE + 1_000_000);
  const room = size ?? most;
  if (room > most) throw new CopyRefusal("The copied layers are too large.");
  const decoder = new ZSTDDecoder();
  await decoder.init();
  const content = decoder.decode(bytes, room);
  if (size === null ? content.length === 0 || content.length > room : content.length !== size) {
    throw new Error("The packed data is damaged");
  }
  return content;
}
