import { fftInPlace } from "./fft";

/** Over a shorter time, two talks may be loud and soft together by chance. */
const LEAST_OVERLAP_SECONDS = 10;
/** Of the shorter one, where that lasts less. */
const LEAST_SHARE = 0.8;
const LEAST_CONFIDENCE = 0.6;
/** So much more alike than anywhere else, two sounds can't meet by chance or by a beat that comes again. */
const SURE_CONFIDENCE = 0.8;
const SURE_LEAD = 0.15;
const SAME_PLACE_SECONDS = 0.25;
/** A sound that hardly changes fits everywhere. */
const LEAST_VARIANCE = 1e-9;

export interface Alignment {
  /** The second of the second sound at which the first one begins. */
  offsetSeconds: number;
  /** 0 to 1 */
  confidence: number;
  /** Whether they fit there alone. */
  isSure: boolean;
}

/** Sums of the values up to each place, and of their squares. */
function sumsOf(values: Float64Array) {
  const sums = new Float64Array(values.length + 1);
  const squares = new Float64Array(values.length + 1);
  for (const [at, value] of values.entries()) {
    sums[at + 1] = sums[at]! + value;
    squares[at + 1] = squares[at]! + value * value;
  }
  return { sums, squares };
}

/** For each shift, what the products of the values that then meet add up to. Negative shifts stand at the end. */
function correlate(a: Float64Array, b: Float64Array): Float64Array {
  const length = 2 ** Math.ceil(Math.log2(a.length + b.length));
  const [aReal, aImaginary, bReal, bImaginary] = Array.from({ length: 4 }, () => new Float64Array(length));
  aReal!.set(a);
  bReal!.set(b);
  fftInPlace(aReal!, aImaginary!, false);
  fftInPlace(bReal!, bImaginary!, false);
  for (let at = 0; at < length; at++) {
    const real = aReal![at]! * bReal![at]! + aImaginary![at]! * bImaginary![at]!;
    aImaginary![at] = aReal![at]! * bImaginary![at]! - aImaginary![at]! * bReal![at]!;
    aReal![at] = real;
  }
  fftInPlace(aReal!, aImaginary!, true);
  return aReal!;
}

/** Where one envelope fits into another. Long ones take a while. */
export function alignEnvelopes(a: Float64Array, b: Float64Array, perSecond: number): Alignment {
  const products = correlate(a, b);
  const [ofA, ofB] = [sumsOf(a), sumsOf(b)];
  const least = Math.max(
    1,
    Math.round(Math.min(LEAST_OVERLAP_SECONDS * perSecond, LEAST_SHARE * Math.min(a.length, b.length))),
  );

  /** How alike the two are where they overlap: 1 for the same sound, around 0 for strangers. */
  function scoreAt(lag: number): number {
    const from = Math.max(0, -lag);
    const to = Math.min(a.length, b.length - lag);
    const count = to - from;
    if (count < least) return Number.NEGATIVE_INFINITY;
    const sumA = ofA.sums[to]! - ofA.sums[from]!;
    const sumB = ofB.sums[to + lag]! - ofB.sums[from + lag]!;
    const varianceA = ofA.squares[to]! - ofA.squares[from]! - sumA ** 2 / count;
    const varianceB = ofB.squares[to + lag]! - ofB.squares[from + lag]! - sumB ** 2 / count;
    if (Math.min(varianceA, varianceB) <= LEAST_VARIANCE) return Number.NEGATIVE_INFINITY;
    const product = products[lag < 0 ? lag + products.length : lag]! - (sumA * sumB) / count;
    return product / Math.sqrt(varianceA * varianceB);
  }

  const scores = new Float64Array(a.length + b.length - 1).map((_, at) => scoreAt(at + 1 - a.length));
  let best = { at: 0, score: Number.NEGATIVE_INFINITY };
  for (const [at, score] of scores.entries()) if (score > best.score) best = { at, score };
  if (best.score === Number.NEGATIVE_INFINITY)
    throw new Error("No reliable alignment found: the clips don't overlap enough to align.");
  if (best.score < LEAST_CONFIDENCE)
    throw new Error("No reliable alignment found: the audio tracks share too little common sound.");
  // The peak lies between the places that were tried.
  const [before, after] = [scores[best.at - 1]!, scores[best.at + 1]!];
  const part = (0.5 * (before - after)) / (before - 2 * best.score + after);
  const beyond = Number.isFinite(part) && Math.abs(part) <= 1 ? part : 0;
  const reach = SAME_PLACE_SECONDS * perSecond;
  const isRival = (score: number, at: number) =>
    score > best.score - SURE_LEAD && Math.abs(at - best.at) > reach;
  return {
    offsetSeconds: (best.at + 1 - a.length + beyond) / perSecond,
    confidence: Math.min(1, best.score),
    isSure: best.score >= SURE_CONFIDENCE && !scores.some(isRival),
  };
}
