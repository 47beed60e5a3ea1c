/** Random numbers that are part of a picture: the same seed gives the same ones on every device, for good. */

/** The next number from 0 up to 1. */
export type Random = () => number;

export function createMulberry32(seed: number): Random {
  let state = seed >>> 0 || 1;
  return () => {
    state = (state + 1831565813) | 0;
    let z = Math.imul(state ^ (state >>> 15), state | 1);
    z ^= z + Math.imul(z ^ (z >>> 7), z | 61);
    return ((z ^ (z >>> 14)) >>> 0) / 2 ** 32;
  };
}

export function fnv1aHash(text: string): number {
  let hash = 2166136261;
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 16777619);
  return hash >>> 0;
}

/** A stream for one choice alone: it doesn't depend on how many numbers were drawn for others. */
export const keyedRandom = (seed: number, index: number, tag: string, sub = 0): Random =>
  createMulberry32(fnv1aHash(`${seed}:${index}:${tag}:${sub}`));

/** A number from -1 to 1 that depends on two whole numbers alone. */
export function hashNoise2(a: number, b: number): number {
  let hash = (Math.imul(a + 1, 374761393) + Math.imul(b + 1, 668265263)) | 0;
  hash = Math.imul(hash ^ (hash >>> 13), 1274126177);
  hash ^= hash >>> 16;
  return ((hash & 0x7fffffff) / 0x7fffffff) * 2 - 1;
}
