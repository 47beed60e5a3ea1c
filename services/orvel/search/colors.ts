import { colorVariantsForName } from "@contracts/orvel-colors";

/** How light a colour is, how red against green, and how yellow against blue: even steps look even (OKLab). */
export type Seen = readonly [number, number, number];

export const linearOf = (value: number) =>
  value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;

/** Of light, each channel from 0 to 1. */
export function seenOfLight([r, g, b]: Seen): Seen {
  const l = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b);
  const m = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b);
  const s = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b);
  return [
    0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s,
    1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s,
    0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s,
  ];
}
const seenOf = (red: number, green: number, blue: number) =>
  seenOfLight([linearOf(red / 255), linearOf(green / 255), linearOf(blue / 255)]);
const seenHex = (color: string): Seen =>
  seenOf(
    ...([1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16)) as [number, number, number]),
  );

const strengthOf = ([, a, b]: Seen) => Math.hypot(a, b);
const STRONG = 0.08;

/**
 * How far a colour is from the wanted one. People take lighter and duller tones for the same colour sooner than another
 * hue; but what is grey must not become colourful.
 */
function distance(wanted: Seen, seen: Seen): number {
  const strength = strengthOf(wanted);
  const duller = strengthOf(seen) - strength;
  const hue = Math.hypot(seen[1] - wanted[1], seen[2] - wanted[2]) ** 2 - duller ** 2;
  return Math.hypot(
    0.5 * (seen[0] - wanted[0]),
    (strength >= STRONG ? 0.5 : 1) * duller,
    Math.sqrt(Math.max(0, hue)),
  );
}

/** By the first digit of each channel: so the table of pictures knows their colours. */
const SHADES: readonly (readonly [string, Seen])[] = Array.from({ length: 4096 }, (_, at) => {
  const digits = [at >> 8, (at >> 4) & 15, at & 15] as const;
  const middle = digits.map((digit) => digit * 16 + 8) as [number, number, number];
  return [digits.map((digit) => digit.toString(16)).join(""), seenOf(...middle)];
});

const REACH = 0.1;

/** The shades that look like one of these colours, each with how much: 1 is the same. */
export function shadesLike(colors: readonly string[], reach = REACH): Record<string, number> {
  const wanted = colors.map(seenHex);
  const found: Record<string, number> = {};
  for (const [shade, seen] of SHADES) {
    const nearest = Math.min(...wanted.map((one) => distance(one, seen)));
    if (nearest < reach) found[shade] = Math.round(100 * (1 - nearest / reach)) / 100;
  }
  return found;
}

/** Whether a colour is seen at once, be it a small thing before a large wall. */
export function isStrongColor(color: string): boolean {
  return strengthOf(seenHex(color)) >= STRONG;
}

const NAMED_REACH = 0.05;
/** Words that every picture has for its own colours. */
const PLAIN = new Set(
  "red orange yellow green turquoise blue purple pink beige brown gray black white".split(" "),
);
const named = new Map<string, Readonly<Record<string, number>>>();
/** What looks as a colour's name says; null for a word that names none, or one that pictures are found by anyway. */
export function shadesNamed(word: string): Readonly<Record<string, number>> | null {
  if (PLAIN.has(word)) return null;
  let shades = named.get(word);
  if (!shades) {
    const colors = colorVariantsForName(word);
    if (colors[0]?.token !== word) return null;
    shades = shadesLike(
      colors.map(({ hex }) => hex),
      NAMED_REACH,
    );
    named.set(word, shades);
  }
  return shades;
}
