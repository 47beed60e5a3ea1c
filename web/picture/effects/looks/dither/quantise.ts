import { seededRandom } from "@ground/basics";
import { keptFloats } from "../kit/field";
import { blueNoise } from "./blue-noise";
import { hilbertOrder } from "./hilbert";
import { ERROR_KERNELS, type ErrorKernel } from "./methods";

/** The inks that dots choose from: one value each for tones, red, green and blue for colours. */
export interface Inks {
  channels: 1 | 3;
  values: Float32Array;
  /** The ink for a wanted value, which it may bring into its range. */
  choose: (dot: number, wanted: Float32Array) => number;
}

export interface DitherOptions {
  method: string;
  /** How much of an error is passed on. */
  strength: number;
  serpentine: boolean;
  noise: number;
  /** How far a threshold moves the wanted value. */
  spread: number;
  /** The frame, for noise that moves; 0 for noise that stands. */
  frame: number;
  state: Map<string, unknown>;
}

/** Room for errors that leave the grid, so that spreading them needs no questions. */
const PAD = 2;

/**
 * Gives each dot of a grid an ink. `wanted` holds the channels of every dot one after the other and is left as it is.
 */
export function ditherDots(
  wanted: Float32Array,
  width: number,
  height: number,
  inks: Inks,
  options: DitherOptions,
) {
  const { channels } = inks;
  const stride = (width + 2 * PAD) * channels;
  const work = keptFloats(options.state, "errors", stride * (height + PAD));
  // What is left of the last frame lies in the padding, which is never read.
  for (let row = 0; row < height; row++) {
    const line = wanted.subarray(row * width * channels, (row + 1) * width * channels);
    work.set(line, row * stride + PAD * channels);
  }
  if (options.noise > 0) addNoise(work, stride, width, height, inks, options);
  const chosen = new Uint8Array(width * height);
  const kernel = ERROR_KERNELS[options.method];
  if (kernel) spreadErrors(work, stride, width, height, inks, kernel, options, chosen);
  else if (options.method === "Riemersma") followCurve(work, stride, width, height, inks, options, chosen);
  else compareThresholds(work, stride, width, height, inks, options, chosen);
  return chosen;
}

function addNoise(
  work: Float32Array,
  stride: number,
  width: number,
  height: number,
  { channels }: Inks,
  { noise, frame }: DitherOptions,
): void {
  const random = seededRandom(frame * 7919 + 11);
  for (let row = 0; row < height; row++) {
    for (let column = 0, at = row * stride + PAD * channels; column < width; column++) {
      const shift = (random() - 0.5) * noise;
      for (let channel = 0; channel < channels; channel++) work[at++] += shift;
    }
  }
}

function spreadErrors(
  work: Float32Array,
  stride: number,
  width: number,
  height: number,
  { channels, values, choose }: Inks,
  { divisor, taps }: ErrorKernel,
  { strength, serpentine }: DitherOptions,
  chosen: Uint8Array,
): void {
  const weights = Float32Array.from(taps, ([, , weight]) => (weight * strength) / divisor);
  const offsets = [1, -1].map((direction) =>
    Int32Array.from(taps, ([right, down]) => down * stride + right * direction * channels),
  );
  const own = new Float32Array(channels);
  for (let row = 0; row < height; row++) {
    const isBackward = serpentine && row % 2 === 1;
    const reach = offsets[isBackward ? 1 : 0];
    const step = isBackward ? -1 : 1;
    let column = isBackward ? width - 1 : 0;
    for (let left = width; left > 0; left--, column += step) {
      const dot = row * width + column;
      const at = row * stride + (column + PAD) * channels;
      for (let channel = 0; channel < channels; channel++) own[channel] = work[at + channel];
      const ink = choose(dot, own);
      chosen[dot] = ink;
      for (let channel = 0; channel < channels; channel++) {
        const error = own[channel] - values[ink * channels + channel];
        const from = at + channel;
        for (let tap = 0; tap < weights.length; tap++) work[from + reach[tap]] += error * weights[tap];
      }
    }
  }
}

const REMEMBERED = 16;
/** Each remembered error weighs this much more than the one before it; the newest weighs 1, the oldest a sixteenth. */
const GROWTH = REMEMBERED ** (1 / (REMEMBERED - 1));

function followCurve(
  work: Float32Array,
  stride: number,
  width: number,
  height: number,
  { channels, values, choose }: Inks,
  { strength, state }: DitherOptions,
  chosen: Uint8Array,
): void {
  let curve = state.get("curve") as { width: number; order: Uint32Array } | undefined;
  if (curve?.width !== width || curve.order.length !== width * height) {
    curve = { width, order: hilbertOrder(width, height) };
    state.set("curve", curve);
  }
  const errors = new Float32Array(REMEMBERED * channels);
  const sums = new Float64Array(channels);
  const wanted = new Float32Array(channels);
  let oldest = 0;
  for (const dot of curve.order) {
    const row = Math.floor(dot / width);
    const at = row * stride + (dot - row * width + PAD) * channels;
    for (let channel = 0; channel < channels; channel++) {
      wanted[channel] = work[at + channel] + sums[channel] * strength;
    }
    const ink = choose(dot, wanted);
    chosen[dot] = ink;
    for (let channel = 0; channel < channels; channel++) {
      const error = work[at + channel] - values[ink * channels + channel];
      const slot = oldest * channels + channel;
      sums[channel] = (sums[channel] - errors[slot] / REMEMBERED) / GROWTH + error;
      errors[slot] = error;
    }
    oldest = (oldest + 1) % REMEMBERED;
  }
}

const GOLDEN = 0.6180339;

function compareThresholds(
  work: Float32Array,
  stride: number,
  width: number,
  height: number,
  { channels, choose }: Inks,
  { spread, frame }: DitherOptions,
  chosen: Uint8Array,
): void {
  const turn = (frame * GOLDEN) % 1;
  const own = new Float32Array(channels);
  for (let row = 0, dot = 0; row < height; row++) {
    let at = row * stride + PAD * channels;
    for (let column = 0; column < width; column++, dot++) {
      const shift = (((blueNoise(column, row) + turn) % 1) - 0.5) * spread;
      for (let channel = 0; channel < channels; channel++) own[channel] = work[at++] + shift;
      chosen[dot] = choose(dot, own);
    }
  }
}
