type Color = readonly [number, number, number];

const MOST = 5;
const ROUNDS = 12;
/** Of all pixels: what covers less isn't seen as one of the picture's colours. */
const LEAST_SHARE = 0.01;

const distance = (a: Color, b: Color) => (a[0] - b[0]) ** 2 + (a[1] - b[1]) ** 2 + (a[2] - b[2]) ** 2;

const hex = (color: Color) =>
  `#${color.map((value) => Math.round(value).toString(16).padStart(2, "0")).join("")}`;

function nearest(color: Color, centres: readonly Color[]): number {
  let best = 0;
  for (let index = 1; index < centres.length; index++) {
    if (distance(centres[index]!, color) < distance(centres[best]!, color)) best = index;
  }
  return best;
}

/** Up to five colours of RGBA pixels as "#rrggbb", the one that covers most first. Clear pixels don't count. */
export function findColors(pixels: Uint8Array): string[] {
  const colors: Color[] = [];
  for (let at = 0; at < pixels.length; at += 4) {
    if (pixels[at + 3]! > 127) colors.push([pixels[at]!, pixels[at + 1]!, pixels[at + 2]!]);
  }
  if (colors.length === 0) return [];
  // They start far apart, so that a small bright thing counts as well as the wall behind it.
  let centres: Color[] = [colors[0]!];
  while (centres.length < MOST) {
    let farthest = 0;
    let next = colors[0]!;
    for (const color of colors) {
      const far = distance(color, centres[nearest(color, centres)]!);
      if (far > farthest) [farthest, next] = [far, color];
    }
    if (farthest === 0) break;
    centres.push(next);
  }
  let counts: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const sums = centres.map(() => [0, 0, 0, 0] as [number, number, number, number]);
    for (const color of colors) {
      const sum = sums[nearest(color, centres)]!;
      for (let channel = 0; channel < 3; channel++) sum[channel]! += color[channel]!;
      sum[3]++;
    }
    centres = sums.map(([r, g, b, n], index) => (n > 0 ? [r / n, g / n, b / n] : centres[index]!));
    counts = sums.map((sum) => sum[3]);
  }
  const found = centres
    .map((color, index) => ({ name: hex(color), count: counts[index]! }))
    .filter(({ count }) => count >= colors.length * LEAST_SHARE)
    .sort((a, b) => b.count - a.count);
  return [...new Set(found.map(({ name }) => name))];
}
