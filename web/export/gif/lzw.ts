const MAX_CODES = 4096;
/**
 * For each pair of a code and the index that follows it, the code of both, above which stands the generation it
 * belongs to: a new one forgets all codes at once.
 */
let table: Int32Array | undefined;
let generation = 0;
const LAST_GENERATION = 0x7fffe;

function forgetCodes(): Int32Array {
  table ??= new Int32Array(MAX_CODES << 8);
  if (generation >= LAST_GENERATION) {
    table.fill(0);
    generation = 0;
  }
  generation++;
  return table;
}

/** The image data of a GIF: its smallest code size, then its codes in blocks of up to 255 bytes. */
export function encodeGifLzw(indices: Uint8Array, minCodeSize: number): Uint8Array<ArrayBuffer> {
  const clear = 1 << minCodeSize;
  const end = clear + 1;
  let codes = forgetCodes();
  let stamp = generation << 12;
  let next = end + 1;
  let width = minCodeSize + 1;

  let bytes = new Uint8Array(Math.max(1024, indices.length >> 1));
  bytes[0] = minCodeSize;
  // Each block's length goes before it, once it is known.
  let block = 1;
  let size = 2;
  let bits = 0;
  let held = 0;

  const writeByte = (byte: number) => {
    if (size + 2 >= bytes.length) {
      const grown = new Uint8Array(bytes.length * 2);
      grown.set(bytes);
      bytes = grown;
    }
    bytes[size++] = byte;
    if (size - block === 256) {
      bytes[block] = 255;
      block = size++;
    }
  };
  const write = (code: number) => {
    held |= code << bits;
    bits += width;
    while (bits >= 8) {
      writeByte(held & 255);
      held >>>= 8;
      bits -= 8;
    }
  };

  write(clear);
  if (indices.length) {
    let prefix = indices[0]!;
    for (let at = 1; at < indices.length; at++) {
      const index = indices[at]!;
      const pair = (prefix << 8) | index;
      const known = codes[pair]! ^ stamp;
      if (known >>> 12 === 0) {
        prefix = known;
        continue;
      }
      write(prefix);
      if (next === MAX_CODES) {
        write(clear);
        codes = forgetCodes();
        stamp = generation << 12;
        next = end + 1;
        width = minCodeSize + 1;
      } else {
        if (next >= 1 << width) width++;
        codes[pair] = stamp | next++;
      }
      prefix = index;
    }
    write(prefix);
  }
  write(end);
  if (bits > 0) writeByte(held & 255);
  if (size - block > 1) bytes[block] = size - block - 1;
  else size = block;
  bytes[size++] = 0;
  return bytes.slice(0, size);
}
