/*
 * Checks and parses the options once, so bad ones throw before any colour is mapped; the function
 * it returns then only compares or inverts 24-bit numbers.
 */
import { colorIntToRgb } from "@document/world/colour";

type Recolor = (colour: number) => number | null;

function readHexColour(text: unknown): number {
  const [, short, long] = /^\s*#?(?:([\da-f]{3})|([\da-f]{6}))\s*$/i.exec(String(text)) ?? [];
  if (!short && !long) throw new Error(`"${text}" is not a hex colour`);
  // Short digits double: `f80` becomes `ff8800`.
  return Number.parseInt(long ?? [...short].map((digit) => digit + digit).join(""), 16);
}

/** Maps colours to others: each to its opposite, or those near the ones listed. Others give null. */
export function createRecolorFunction(options: {
  invert?: boolean;
  map?: unknown;
  tolerance?: unknown;
}): Recolor {
  // `~0` is -1; the mask keeps 24 bits of it, 0xffffff. A map given as well is ignored.
  if (options.invert === true) return (colour) => ~colour & 0xffffff;
  const { map } = options;
  const entries = typeof map === "object" && map !== null ? Object.entries(map) : [];
  if (!entries.length) throw new Error('Give `map` {"#from": "#to", …} or invert: true');
  const changes = entries.map(([from, to]) => ({ from: readHexColour(from), to: readHexColour(to) }));
  const tolerance = typeof options.tolerance === "number" ? options.tolerance : 0;
  // The first listed entry within tolerance wins, even if a later one is nearer. `??` lets a black
  // target, 0, through.
  return (colour) => changes.find(({ from }) => distance(from, colour) <= tolerance)?.to ?? null;
}

/** The largest difference of a channel. */
function distance(a: number, b: number): number {
  const [first, second] = [colorIntToRgb(a), colorIntToRgb(b)];
  return Math.max(...(["r", "g", "b"] as const).map((channel) => Math.abs(first[channel] - second[channel])));
}
