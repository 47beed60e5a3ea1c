/**
 * Turns RGBA pixels into a BlurHash text and reads such a text back into the strengths of its
 * waves. Encoding weighs the picture, in linear light, against cosine waves; the first is flat and
 * gives the average colour, the others give the detail. Both directions share these 83 digits and
 * one layout: a digit for the size, one for the strongest wave, four for the average colour and
 * two for each further wave.
 */
const DIGITS = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz#$%*+,-.:;=?@[]^_{|}~";

/**
 * Fixed width, highest digit first: 100 in two digits is 1 and 17, written "1H".
 */
const write = (value: number, length: number) =>
  Array.from({ length }, (_, at) => DIGITS[Math.floor(value / 83 ** (length - 1 - at)) % 83]).join("");

function linearOf(byte: number): number {
  const value = byte / 255;
  return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
}
function byteOf(linear: number): number {
  const value = Math.min(1, Math.max(0, linear));
  return Math.round((value <= 0.0031308 ? value * 12.92 : 1.055 * value ** (1 / 2.4) - 0.055) * 255);
}

/** The text by which pages paint a blurred preview of RGBA pixels. A small copy of the picture is enough. */
export function encodeBlurhash(pixels: Uint8Array, width: number, height: number): string {
  const [across, down] = width >= height ? [4, 3] : [3, 4];
  const parts: [number, number, number][] = [];
  for (let j = 0; j < down; j++) {
    for (let i = 0; i < across; i++) {
      const sum: [number, number, number] = [0, 0, 0];
      for (let y = 0; y < height; y++) {
        for (let x = 0; x < width; x++) {
          const wave = Math.cos((Math.PI * i * x) / width) * Math.cos((Math.PI * j * y) / height);
          const at = 4 * (y * width + x);
          for (let channel = 0; channel < 3; channel++)
            sum[channel]! += wave * linearOf(pixels[at + channel]!);
        }
      }
      // The flat wave is 1 everywhere, so its sum becomes the plain average; the others count
      // double.
      const scale = (i || j ? 2 : 1) / (width * height);
      parts.push(sum.map((value) => value * scale) as [number, number, number]);
    }
  }
  const [[red, green, blue], ...waves] = parts as [[number, number, number], ...typeof parts];
  const strongest = Math.max(...waves.flat().map(Math.abs));
  // Kept within one digit. A strongest wave of 0.3 gives step 49, and most is then 50 / 166, about
  // 0.301.
  const step = Math.max(0, Math.min(82, Math.floor(strongest * 166 - 0.5)));
  const most = (step + 1) / 166;
  // Maps -most to 0, nothing to 9 and most to 18; the square root leaves finer steps for faint
  // waves. Three such values have 6859 combinations, which fit the 6889 of two digits.
  const digit = (value: number) =>
    Math.max(0, Math.min(18, Math.floor(Math.sign(value) * Math.sqrt(Math.abs(value) / most) * 9 + 9.5)));
  return [
    write(across - 1 + (down - 1) * 9, 1),
    write(step, 1),
    write((byteOf(red) << 16) + (byteOf(green) << 8) + byteOf(blue), 4),
    ...waves.map(([r, g, b]) => write(digit(r) * 361 + digit(g) * 19 + digit(b), 2)),
  ].join("");
}

const VALUES = new Map([...DIGITS].map((digit, value) => [digit, value]));

/** What such a text holds: how much light of each colour waves in how many steps across and down. */
export function readBlurhash(hash: string): {
  across: number;
  down: number;
  waves: [number, number, number][];
} {
  // An unknown character counts as 0 and a missing one adds nothing, so a damaged text raises no
  // error.
  const read = (from: number, to: number) =>
    [...hash.slice(from, to)].reduce((value, digit) => value * 83 + (VALUES.get(digit) ?? 0), 0);
  const size = read(0, 1);
  // Size 21 means 4 across and 3 down: 21 % 9 is 3, 21 / 9 rounds down to 2, and each gets 1 more.
  const [across, down] = [(size % 9) + 1, Math.floor(size / 9) + 1];
  const most = (read(1, 2) + 1) / 166;
  // Squares to undo the root taken in encoding: 18 gives most again, 9 gives 0.
  const waveOf = (digit: number) => Math.sign(digit - 9) * ((digit - 9) / 9) ** 2 * most;
  const middle = read(2, 6);
  const waves = Array.from({ length: across * down - 1 }, (_, at): [number, number, number] => {
    const value = read(6 + 2 * at, 8 + 2 * at);
    return [waveOf(Math.floor(value / 361)), waveOf(Math.floor(value / 19) % 19), waveOf(value % 19)];
  });
  return {
    across,
    down,
    waves: [[linearOf(middle >> 16), linearOf((middle >> 8) & 255), linearOf(middle & 255)], ...waves],
  };
}
