/** How an error is spread: the weight of each neighbour, to the right in the direction of the scan and down. */
export interface ErrorKernel {
  divisor: number;
  taps: readonly (readonly [right: number, down: number, weight: number])[];
}

export const ERROR_KERNELS: Readonly<Record<string, ErrorKernel>> = {
  "Floyd–Steinberg": {
    divisor: 16,
    taps: [
      [1, 0, 7],
      [-1, 1, 3],
      [0, 1, 5],
      [1, 1, 1],
    ],
  },
  Atkinson: {
    divisor: 8,
    taps: [
      [1, 0, 1],
      [2, 0, 1],
      [-1, 1, 1],
      [0, 1, 1],
      [1, 1, 1],
      [0, 2, 1],
    ],
  },
  Jarvis: {
    divisor: 48,
    taps: [
      [1, 0, 7],
      [2, 0, 5],
      [-2, 1, 3],
      [-1, 1, 5],
      [0, 1, 7],
      [1, 1, 5],
      [2, 1, 3],
      [-2, 2, 1],
      [-1, 2, 3],
      [0, 2, 5],
      [1, 2, 3],
      [2, 2, 1],
    ],
  },
  Stucki: {
    divisor: 42,
    taps: [
      [1, 0, 8],
      [2, 0, 4],
      [-2, 1, 2],
      [-1, 1, 4],
      [0, 1, 8],
      [1, 1, 4],
      [2, 1, 2],
      [-2, 2, 1],
      [-1, 2, 2],
      [0, 2, 4],
      [1, 2, 2],
      [2, 2, 1],
    ],
  },
  Burkes: {
    divisor: 32,
    taps: [
      [1, 0, 8],
      [2, 0, 4],
      [-2, 1, 2],
      [-1, 1, 4],
      [0, 1, 8],
      [1, 1, 4],
      [2, 1, 2],
    ],
  },
  Sierra: {
    divisor: 32,
    taps: [
      [1, 0, 5],
      [2, 0, 3],
      [-2, 1, 2],
      [-1, 1, 4],
      [0, 1, 5],
      [1, 1, 4],
      [2, 1, 2],
      [-1, 2, 2],
      [0, 2, 3],
      [1, 2, 2],
    ],
  },
  "Sierra lite": {
    divisor: 4,
    taps: [
      [1, 0, 2],
      [-1, 1, 1],
      [0, 1, 1],
    ],
  },
};

/** Methods that pass on what a dot's ink misses. */
const SPREADING = [...Object.keys(ERROR_KERNELS), "Riemersma"];
const ORDERED = ["Bayer 2", "Bayer 4", "Bayer 8", "Clustered dot"];
const NOISES = ["Blue noise", "White noise", "Gradient noise"];
const SCREEN_METHODS = ["Dots", "Hex dots", "Lines", "Hatch", "Wave", "Rings", "Spiral", "Diamond", "Cells"];

/** The shader knows them by their place in this list. */
export const DITHER_METHODS = [...SPREADING, ...ORDERED, ...NOISES, ...SCREEN_METHODS];

export const isScreen = (method: unknown): boolean => SCREEN_METHODS.includes(method as string);
export const spreadsError = (method: unknown): boolean => SPREADING.includes(method as string);

/** The others run on the graphics card. */
export const ditherRunsOnCpu = (method: unknown): boolean => spreadsError(method) || method === "Blue noise";
