import { CopyRefusal } from "./refusal";
import { type RawRecord, readMessage, readSchema } from "./schema";

const MARK = "fig-kiwi";
/** What a clipboard may unpack to. */
const MOST_SCHEMA_BYTES = 4_000_000;
const MOST_DATA_BYTES = 400_000_000;

/** The design tool hides its layers from other applications, in an attribute of the page that it copies. */
const DATA = /\(figma\)([A-Za-z0-9+/=\s]*)\(\/figma\)/;

/** The parts of the packed data: the schema, the message, and what later versions add. */
function partsOf(bytes: Uint8Array): Uint8Array[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const mark = new TextDecoder().decode(bytes.subarray(0, MARK.length));
  if (mark !== MARK) throw new CopyRefusal("The copied layers are in an unknown form.");
  const parts: Uint8Array[] = [];
  // After the mark stands the version, which says nothing that the schema wouldn't.
  for (let at = MARK.length + 4; at + 4 <= bytes.length; ) {
    const length = view.getUint32(at, true);
    at += 4;
    if (length > bytes.length - at) throw new CopyRefusal("The copied layers are cut off. Copy them again.");
    parts.push(bytes.subarray(at, at + length));
    at += length;
  }
  return parts;
}

async function inflate(bytes: Uint8Array, limit: number): Promise<Uint8Array> {
  const stream = new Blob([bytes as Uint8Array<ArrayBuffer>]).stream();
  const reader = stream.pipeThrough(new DecompressionStream("deflate-raw")).getReader();
  const parts: Uint8Array<ArrayBuffer>[] = [];
  let size = 0;
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    parts.push(part.value);
    size += part.value.length;
    if (size > limit) {
      await reader.cancel();
      throw new CopyRefusal("The copied layers are too large.");
    }
  }
  return new Uint8Array(await new Blob(parts).arrayBuffer());
}

const ZSTD_MARK = 0xfd2fb528;

async function unpack(bytes: Uint8Array, limit: number): Promise<Uint8Array> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const isZstd = bytes.length > 4 && view.getUint32(0, true) === ZSTD_MARK;
  if (!isZstd) return inflate(bytes, limit);
  const { decompressZstd } = await import("./zstd");
  return decompressZstd(bytes, limit);
}

/** What the design tool wrote to the clipboard, as it describes it itself. */
export async function unpackDesignClipboard(html: string): Promise<RawRecord> {
  const packed = DATA.exec(html)?.[1];
  if (!packed) throw new CopyRefusal("The copied layers are cut off. Copy them again.");
  const bytes = Uint8Array.from(atob(packed.replace(/\s+/g, "")), (letter) => letter.charCodeAt(0));
  const [schema, data] = partsOf(bytes);
  if (!schema || !data) throw new CopyRefusal("The copied layers are cut off. Copy them again.");
  const definitions = readSchema(await unpack(schema, MOST_SCHEMA_BYTES));
  return readMessage(definitions, "Message", await unpack(data, MOST_DATA_BYTES));
}
