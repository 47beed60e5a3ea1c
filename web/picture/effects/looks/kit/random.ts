/** A number from 0 up to 1 for two whole numbers. Shaders get the same one from `HASH_GLSL`. */
export function hash2(a: number, b: number): number {
  const mixed = (Math.imul(a, 374761393) + Math.imul(b, 668265263)) ^ 0x5bf03635;
  const spread = Math.imul(mixed ^ (mixed >>> 13), 1274126177);
  return ((spread ^ (spread >>> 16)) >>> 0) / 2 ** 32;
}

/** Keeps the upper 24 bits, as many as a float holds: rounding could reach 1. */
export const HASH_GLSL = `
float hash2(int a, int b) {
  uint mixed = (uint(a) * 374761393u + uint(b) * 668265263u) ^ 0x5BF03635u;
  uint spread = (mixed ^ (mixed >> 13)) * 1274126177u;
  return float((spread ^ (spread >> 16)) >> 8) / 16777216.0;
}
`;
