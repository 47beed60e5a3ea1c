import { type Random, seededRandom } from "@ground/basics";

/** Random numbers that are part of a picture: the same seed gives the same ones on every device, for good. */

export const createMulberry32 = (seed: number): Random => seededRandom(seed >>> 0 || 1);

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
