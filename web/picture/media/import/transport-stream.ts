import { openMediaInput } from "@document/sources";
import type { StreamTargetChunk } from "mediabunny";
import { baseName } from "./normalize-image";

const PACKET = 188;
const SYNC = 0x47;
/** Of a stream's beginning: what it holds is told several times a second. */
const HEAD_BYTES = 2 ** 20;
const PIECE_BYTES = 2 ** 24;
/** What a stream says that it holds, whether that can be read here or not. */
const PICTURES = new Set([0x01, 0x02, 0x10, 0x1b, 0x24, 0x33, 0x42, 0xd1, 0xea]);
const SOUNDS = new Set([0x03, 0x04, 0x0f, 0x11, 0x80, 0x81, 0x82, 0x83, 0x84, 0x85, 0x86, 0x87, 0x8a]);
const [PRIVATE, AAC] = [0x06, 0x0f];

/** Where the first packet begins and how far one is from the next, as camcorders put a time before each. */
function packetsOf(bytes: Uint8Array): { first: number; distance: number } | null {
  for (const [first, distance] of [
    [0, PACKET],
    [4, PACKET + 4],
  ] as const)
    if ([0, 1, 2].every((at) => bytes[first + at * distance] === SYNC)) return { first, distance };
  return null;
}

/** Films of camcorders and recordings of television. */
export async function isTransportStream(file: Blob): Promise<boolean> {
  return packetsOf(new Uint8Array(await file.slice(0, 3 * (PACKET + 4)).arrayBuffer())) !== null;
}

interface StreamPart {
  kind: number;
  /** Where that stands. */
  at: number;
  /** The number of its packets. */
  id: number;
}

const headOf = async (file: Blob) => new Uint8Array(await file.slice(0, HEAD_BYTES).arrayBuffer());

/** A stream's parts, by its own map of them. */
function listParts(bytes: Uint8Array): StreamPart[] {
  const { first, distance } = packetsOf(bytes) ?? { first: bytes.length, distance: 1 };
  const two = (at: number) => ((bytes[at] ?? 0) << 8) + (bytes[at + 1] ?? 0);
  for (let packet = first; packet + PACKET <= bytes.length; packet += distance) {
    const startsTable = (bytes[packet + 1]! & 0x40) !== 0 && (bytes[packet + 3]! & 0x10) !== 0;
    if (!startsTable) continue;
    const hasExtra = (bytes[packet + 3]! & 0x20) !== 0;
    const payload = packet + 4 + (hasExtra ? 1 + bytes[packet + 4]! : 0);
    const table = payload + 1 + (bytes[payload] ?? 0);
    // A map of the parts; those of picture and sound begin with 0, 0, 1.
    if (two(payload) === 0 && bytes[payload + 2] === 1) continue;
    if (bytes[table] !== 2 || (bytes[table + 1]! & 0xf0) !== 0xb0) continue;
    const end = Math.min(table + 3 + (two(table + 1) & 0xfff) - 4, packet + PACKET);
    const parts: StreamPart[] = [];
    for (
      let part = table + 12 + (two(table + 10) & 0xfff);
      part + 5 <= end;
      part += 5 + (two(part + 3) & 0xfff)
    )
      parts.push({ kind: bytes[part]!, at: part, id: two(part + 1) & 0x1fff });
    return parts;
  }
  return [];
}

/** Whether what a part first holds is a frame of AAC. */
function holdsAac(bytes: Uint8Array, { id }: StreamPart): boolean {
  const { first, distance } = packetsOf(bytes)!;
  for (let packet = first; packet + PACKET <= bytes.length; packet += distance) {
    const [flags, low, more] = bytes.subarray(packet + 1, packet + 4) as unknown as [number, number, number];
    if (((flags & 0x1f) << 8) + low !== id || !(flags & 0x40)) continue;
    const payload = packet + 4 + (more & 0x20 ? 1 + bytes[packet + 4]! : 0);
    const frame = payload + 9 + bytes[payload + 8]!;
    return bytes[frame] === 0xff && (bytes[frame + 1]! & 0xf6) === 0xf0;
  }
  return false;
}

/** The same stream with its AAC called so: some programs write "private" in its place. */
async function nameSounds(file: Blob): Promise<Blob> {
  const bytes = await headOf(file);
  const unnamed = listParts(bytes).filter((part) => part.kind === PRIVATE && holdsAac(bytes, part));
  for (const { at } of unnamed) bytes[at] = AAC;
  return unnamed.length ? new Blob([bytes, file.slice(HEAD_BYTES)]) : file;
}

/** Whether a film has a sound that can't even be found here, such as the uncompressed one of camcorders. */
export async function hasUnreadSound(file: Blob): Promise<boolean> {
  if (!(await isTransportStream(file))) return false;
  const input = await openMediaInput(file);
  try {
    const isRead = (await input.getPrimaryAudioTrack()) !== null;
    return !isRead && listParts(await headOf(file)).some(({ kind }) => SOUNDS.has(kind));
  } finally {
    input.dispose();
  }
}

/** What is written piece by piece, also over earlier pieces, as one file that needn't fit into memory. */
function createBlobWriter() {
  let whole = new Blob([]);
  const writable = new WritableStream<StreamTargetChunk>({
    write({ data, position }) {
      whole = new Blob([whole.slice(0, position), data, whole.slice(position + data.byteLength)]);
    },
  });
  return { writable, result: () => whole };
}

/**
 * A camcorder's film in an MP4, with picture and sound as they are: the browser's own player, which shows films beside the
 * canvas, opens no transport streams. The very same file where that can't be done.
 */
export async function unwrapTransportStream(file: File): Promise<File> {
  const input = await openMediaInput(await nameSounds(file));
  try {
    const hasPicture = (await input.getPrimaryVideoTrack()) !== null;
    // It would pass for its sound.
    if (!hasPicture && listParts(await headOf(file)).some(({ kind }) => PICTURES.has(kind))) return file;
    const { Conversion, Mp4OutputFormat, Output, StreamTarget } = await import("mediabunny");
    const { result, writable } = createBlobWriter();
    const output = new Output({
      format: new Mp4OutputFormat({ fastStart: false }),
      target: new StreamTarget(writable, { chunked: true, chunkSize: PIECE_BYTES }),
    });
    // The same stream gives the same file, by which it is known when it comes again.
    const tags = { creationTime: null };
    const conversion = await Conversion.init({ input, output, tags, showWarnings: false });
    // Tracks that an MP4 can't hold stay in the stream, which plays on the canvas.
    if (!conversion.isValid || conversion.discardedTracks.length > 0) return file;
    await conversion.execute();
    const [ending, type] = hasPicture ? [".mp4", "video/mp4"] : [".m4a", "audio/mp4"];
    const { name, lastModified } = file;
    return new File([result()], baseName(name, "video") + ending, { type, lastModified });
  } catch (error) {
    console.warn("[velk] A transport stream stays as it is.", error);
    return file;
  } finally {
    input.dispose();
  }
}
