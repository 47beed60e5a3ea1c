import {
  advance,
  type Code,
  constant,
  createWideProgram,
  get,
  load,
  repeatUntil,
  set,
  store,
  whole,
  wide,
} from "@ground/basics/wide-program";

/** The pixels of two rows that are worked on at once, in each row. */
const PIXELS_AT_ONCE = 8;

const [upper, upperEnd, lower, upperLight, lowerLight, u, v] = [0, 1, 2, 3, 4, 5, 6];
const PLACES = 7;
/** Two registers for each row: every pixel's blue and red, and every pixel's green, in 16 bits each. */
const blueRed = (register: number) => PLACES + register;
const green = (register: number) => PLACES + 4 + register;
const spare = PLACES + 8;

// Of 16 bits …
const [add16, shiftRight16] = [wide(0x8e), wide(0x8d)];
// … and of 32. The products are those of 16 bits, added up in pairs.
const [add, shiftLeft, shiftRight, addProducts] = [wide(0xae), wide(0xab), wide(0xac), wide(0xba)];
const [and, toWords, toBytes] = [wide(0x4e), wide(0x85), wide(0x66)];
const pairs = (first: number, second: number) =>
  constant(Int16Array.from({ length: 8 }, (_, at) => (at % 2 ? second : first)));
const everywhere = (value: number) => constant(new Int32Array(4).fill(value));

/** The colours of a pixel, blue in its lowest byte. */
const split = (register: number, pixels: Code): Code => [
  ...set(spare, pixels),
  ...set(blueRed(register), and(get(spare), pairs(255, 255))),
  ...set(green(register), shiftRight16(get(spare), whole(8))),
];

/** How light each pixel is. The weights are those of BT.709, in 65,536ths; that of green is too large for 16 bits. */
const light = (register: number): Code => {
  const ofGreen = shiftLeft(addProducts(get(green(register)), pairs(20_127, 0)), whole(1));
  const ofOthers = addProducts(get(blueRed(register)), pairs(4_064, 11_966));
  return shiftRight(add(add(ofOthers, ofGreen), everywhere(1_081_344)), whole(16));
};

/** One value for four pixels, whose colours were added up. */
const colour = (ofBlue: number, ofRed: number, ofGreen: number): Code => {
  const ofOthers = addProducts(get(blueRed(0)), pairs(ofBlue, ofRed));
  const all = add(ofOthers, addProducts(get(green(0)), pairs(ofGreen, 0)));
  return shiftRight(add(all, everywhere(33_685_504)), whole(18));
};

const every = (places: readonly number[]) =>
  places.flatMap((place) => [0, 1, 2, 3].map((i) => 4 * place + i));
const choose = (places: readonly number[], register: number): Code => [
  ...[...get(register), ...get(register + 1)],
  ...[0xfd, 0x0d, ...every(places)],
];
/** Adds the colours of two rows up, then those of neighbours. */
const addFour = (first: number): Code => [
  ...set(first, add16(get(first), get(first + 2))),
  ...set(first + 1, add16(get(first + 1), get(first + 3))),
  ...set(first, add16(choose([0, 2, 4, 6], first), choose([1, 3, 5, 7], first))),
];

/** Writes eight values as bytes, or four. */
const storeBytes = (address: number, first: Code, second?: Code): Code => [
  ...set(spare, first),
  ...set(spare, toWords(get(spare), second ?? get(spare))),
  ...[...get(address), ...toBytes(get(spare), get(spare)), 0xfd, second ? 0x5b : 0x5a, 0, 0, 0],
];

const code = repeatUntil(
  upper,
  upperEnd,
  ...[0, 1].flatMap((i) => [split(i, load(upper, 16 * i)), split(i + 2, load(lower, 16 * i))]),
  storeBytes(upperLight, light(0), light(1)),
  storeBytes(lowerLight, light(2), light(3)),
  ...[addFour(blueRed(0)), addFour(green(0))],
  storeBytes(u, colour(28_785, -6_596, -22_189)),
  storeBytes(v, colour(-2_640, 28_785, -26_145)),
  ...[upper, lower].map((address) => advance(address, 4 * PIXELS_AT_ONCE)),
  ...[upperLight, lowerLight].map((address) => advance(address, PIXELS_AT_ONCE)),
  ...[u, v].map((address) => advance(address, PIXELS_AT_ONCE / 2)),
);

function convertInScript({ buffer }: WebAssembly.Memory, ...places: number[]): void {
  const bytes = new Uint8Array(buffer);
  let [upper = 0, upperEnd = 0, lower = 0, upperLight = 0, lowerLight = 0, u = 0, v = 0] = places;
  const lightAt = (at: number) =>
    (4_064 * bytes[at]! + 40_254 * bytes[at + 1]! + 11_966 * bytes[at + 2]! + 1_081_344) >> 16;
  for (; upper < upperEnd; upper += 8, lower += 8) {
    for (const at of [0, 4]) {
      bytes[upperLight++] = lightAt(upper + at);
      bytes[lowerLight++] = lightAt(lower + at);
    }
    const sumOf = (at: number) =>
      bytes[upper + at]! + bytes[upper + at + 4]! + bytes[lower + at]! + bytes[lower + at + 4]!;
    const [blue, green, red] = [sumOf(0), sumOf(1), sumOf(2)];
    bytes[u++] = (28_785 * blue - 22_189 * green - 6_596 * red + 33_685_504) >> 18;
    bytes[v++] = (-2_640 * blue - 26_145 * green + 28_785 * red + 33_685_504) >> 18;
  }
}

/** Bytes in a wide register. */
const WORD = 16;

/** Adds the values of a row of a plane up in pairs, eight of 16 bits for sixteen of them, to sums that are there. */
const rowCode = repeatUntil(
  0,
  1,
  store(2, 0, add16(load(2), wide(0x7d)(load(0)))),
  ...[0, 2].map((address) => advance(address, WORD)),
);
function addRowInScript({ buffer }: WebAssembly.Memory, row = 0, end = 0, sums = 0): void {
  const bytes = new Uint8Array(buffer);
  const pairs = new Uint16Array(buffer);
  for (let [at, to] = [row, sums / 2]; at < end; at += 2, to++) pairs[to]! += bytes[at]! + bytes[at + 1]!;
}

const { memory, run: convertRows } = createWideProgram(PLACES, 9, 1, code, convertInScript);

export const { run: addRow } = createWideProgram(3, 0, memory, rowCode, addRowInScript);

/** Memory for the pictures of one size, whose sides are even. There is one at a time. */
export interface PictureRoom {
  /** To be filled with pixels, blue in their lowest bytes. */
  pixels: Uint8Array<ArrayBuffer>;
  /** All of it, with a plane of light and two of colour, one value for four pixels. */
  memory: ArrayBuffer;
  layout: PlaneLayout[];
  /** Where a row's sums have room, as many bytes as it has pixels. */
  sums: number;
  /** Makes the planes from the pixels. */
  convert(): void;
}

export function makePictureRoom(width: number, height: number): PictureRoom {
  // Rows are worked on in whole steps, and may be read and written beyond their ends.
  const stride = WORD * Math.ceil(width / WORD);
  const size = stride * height;
  const first = 4 * (width * height + PIXELS_AT_ONCE);
  const layout = [
    { offset: first, stride },
    { offset: first + size, stride: stride / 2 },
    { offset: first + size * 1.25, stride: stride / 2 },
  ];
  const sums = WORD * Math.ceil((first + size * 1.5) / WORD);
  // The last of them may be read and written beyond their end, too.
  const missing = sums + stride + 2 * WORD - memory.buffer.byteLength;
  if (missing > 0) memory.grow(Math.ceil(missing / 65_536));
  return {
    pixels: new Uint8Array(memory.buffer, 0, 4 * width * height),
    memory: memory.buffer,
    layout,
    sums,
    convert() {
      for (let y = 0; y < height; y += 2) {
        const [row, next] = [y, y + 1].map((at) => 4 * width * at);
        const [light, ofBlue, ofRed] = layout.map(
          (plane, at) => plane.offset + (plane.stride * y) / (at ? 2 : 1),
        );
        convertRows(row!, next!, next!, light!, light! + stride, ofBlue!, ofRed!);
      }
    },
  };
}
