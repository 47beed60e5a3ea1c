/** The discrete Fourier transform of complex values, in their place. Their number is a power of two. */
export function fftInPlace(real: Float64Array, imaginary: Float64Array, inverse: boolean): void {
  const { length } = real;
  // Puts the values into the order of their mirrored indices, which the passes below need;
  // `mirrored` counts up from the highest bit down. Of 8 values, 1 trades places with 4, and 3
  // with 6.
  for (let at = 1, mirrored = 0; at < length; at++) {
    let bit = length >> 1;
    for (; mirrored & bit; bit >>= 1) mirrored ^= bit;
    mirrored ^= bit;
    // Each pair is swapped once; a second swap would undo it.
    if (at >= mirrored) continue;
    [real[at], real[mirrored]] = [real[mirrored]!, real[at]!];
    [imaginary[at], imaginary[mirrored]] = [imaginary[mirrored]!, imaginary[at]!];
  }
  const half = length >> 1;
  const turn = ((inverse ? 2 : -2) * Math.PI) / length;
  const cosines = Float64Array.from({ length: half }, (_, at) => Math.cos(turn * at));
  const sines = Float64Array.from({ length: half }, (_, at) => Math.sin(turn * at));
  // Joins transforms of half the size into larger ones, in place. Smaller sizes take every
  // `step`th entry of the same cosines and sines.
  for (let size = 2; size <= length; size *= 2) {
    const reach = size >> 1;
    const step = length / size;
    for (let from = 0; from < length; from += size) {
      for (let at = 0; at < reach; at++) {
        const [near, far] = [from + at, from + at + reach];
        const [cosine, sine] = [cosines[at * step]!, sines[at * step]!];
        const x = real[far]! * cosine - imaginary[far]! * sine;
        const y = real[far]! * sine + imaginary[far]! * cosine;
        real[far] = real[near]! - x;
        imaginary[far] = imaginary[near]! - y;
        real[near] = real[near]! + x;
        imaginary[near] = imaginary[near]! + y;
      }
    }
  }
  // Divided by the length, the values come back unscaled after both directions.
  if (!inverse) return;
  for (let at = 0; at < length; at++) {
    real[at]! /= length;
    imaginary[at]! /= length;
  }
}
