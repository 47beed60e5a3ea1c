/**
 * Checks blurhash strings and decodes them into RGBA pixels. The text is read as base 83 digits:
 * the first gives the number of waves across and down, the second the strength of the waves, the
 * next four the average colour, and each further pair one wave's colour. The decoder adds up
 * cosine waves in linear light and turns each sum into a byte through a table that is built on
 * first use and then shared.
 */
const DIGITS = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz#$%*+,-.:;=?@[]^_{|}~";
const VALUE_OF = new Map([...DIGITS].map((digit, value) => [digit, value]));

const read = (text: string) => [...text].reduce((value, digit) => value * 83 + VALUE_OF.get(digit)!, 0);
/**
 * The flag packs both counts: 21 gives 21 % 9 + 1 = 4 across and 2 + 1 = 3 down. Such a hash is 4
 * + 2 * 4 * 3 = 28 characters long.
 */
const sizeOf = (hash: string) => {
  const flag = VALUE_OF.get(hash[0]!)!;
  return { across: (flag % 9) + 1, down: Math.floor(flag / 9) + 1 };
};

export function isValidBlurhash(value: unknown): value is string {
  if (typeof value !== "string" || value.length < 6 || value.length > 166) return false;
  // Has to come before sizeOf, which takes for granted that the first character is a known digit.
  if (![...value].every((digit) => VALUE_OF.has(digit))) return false;
  const { across, down } = sizeOf(value);
  return value.length === 4 + 2 * across * down;
}

const linearOf = (encoded: number) =>
  encoded <= 0.04045 ? encoded / 12.92 : ((encoded + 0.055) / 1.055) ** 2.4;

function encode(linear: number): number {
  const value = Math.min(1, Math.max(0, linear));
  return Math.floor(
    value <= 0.0031308 ? value * 12.92 * 255 + 0.5 : (1.055 * value ** (1 / 2.4) - 0.055) * 255 + 0.5,
  );
}

const bits = new DataView(new ArrayBuffer(8));
/** The next number up or down that a variable can hold. */
function neighbour(value: number, step: 1 | -1): number {
  bits.setFloat64(0, value);
  // Neighbouring positive doubles have neighbouring bit patterns, so adding 1 to the integer gives
  // the next larger number. This doesn't hold going down from 0; the table only starts from values
  // above it.
  bits.setBigInt64(0, bits.getBigInt64(0) + BigInt(step));
  return bits.getFloat64(0);
}

let steps: Float64Array | undefined;
/** The smallest linear value of each byte: looking it up is faster than a power for each pixel, and as exact. */
function linearSteps(): Float64Array {
  if (steps) return steps;
  steps = new Float64Array(256);
  for (let byte = 1; byte < 256; byte++) {
    // The inverse formula lands close to the border but may miss it by rounding. The two loops
    // then move one double at a time, first up until encode reaches the byte, then down to the
    // smallest value that still does.
    let value = linearOf((byte - 0.5) / 255);
    while (encode(value) < byte) value = neighbour(value, 1);
    for (let below = neighbour(value, -1); encode(below) >= byte; below = neighbour(value, -1)) value = below;
    steps[byte] = value;
  }
  return steps;
}

/**
 * Finds the last byte whose step isn't above the value. Sums below 0 give 0 and sums above the
 * last step give 255, so no clamping is needed before.
 */
function byteOf(linear: number, table: Float64Array): number {
  let low = 0;
  let high = 255;
  while (low < high) {
    // Rounds up, because low = middle must make progress: with 254 and 255 left, rounding down
    // would pick 254 forever.
    const middle = (low + high + 1) >> 1;
    if (table[middle]! <= linear) low = middle;
    else high = middle - 1;
  }
  return low;
}

const cosines = (length: number, waves: number) => {
  const table = new Float64Array(length * waves);
  for (let at = 0; at < length; at++) {
    for (let wave = 0; wave < waves; wave++)
      table[at * waves + wave] = Math.cos((Math.PI * at * wave) / length);
  }
  return table;
};

/** The blurred preview as RGBA bytes; null for a hash that is none. */
export function decodeBlurhash(
  hash: string,
  width: number,
  height: number,
  punch = 1,
): Uint8ClampedArray<ArrayBuffer> | null {
  if (!isValidBlurhash(hash) || width < 1 || height < 1) return null;
  const { across, down } = sizeOf(hash);
  const most = ((VALUE_OF.get(hash[1]!)! + 1) / 166) * punch;
  // Digits run from 0 to 18 with 9 as zero, and the square makes small waves finer: 12 gives (3 /
  // 9) ** 2, a ninth of the strongest, and 0 gives the strongest negative.
  const wave = (digit: number) => Math.sign(digit - 9) * ((digit - 9) / 9) ** 2 * most;
  const flat = read(hash.slice(2, 6));
  const colors = [[flat >> 16, (flat >> 8) & 255, flat & 255].map((byte) => linearOf(byte / 255))];
  for (let at = 6; at < hash.length; at += 2) {
    const value = read(hash.slice(at, at + 2));
    // Three digits of base 19 in one number: 3429 is 9 * 361 + 9 * 19 + 9, so all three channels
    // are 9 and the wave adds nothing.
    colors.push([wave(Math.floor(value / 361)), wave(Math.floor(value / 19) % 19), wave(value % 19)]);
  }
  const table = linearSteps();
  const [xs, ys] = [cosines(width, across), cosines(height, down)];
  const pixels = new Uint8ClampedArray(width * height * 4);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const sum: [number, number, number] = [0, 0, 0];
      for (let j = 0; j < down; j++) {
        for (let i = 0; i < across; i++) {
          const weight = xs[x * across + i]! * ys[y * down + j]!;
          // The colours follow row by row, with the average at 0, where both cosines are 1.
          const color = colors[j * across + i]!;
          for (let channel = 0; channel < 3; channel++) sum[channel]! += color[channel]! * weight;
        }
      }
      const at = 4 * (y * width + x);
      for (let channel = 0; channel < 3; channel++) pixels[at + channel] = byteOf(sum[channel]!, table);
      pixels[at + 3] = 255;
    }
  }
  return pixels;
}
