import { colorIntToRgb } from "@document/world/colour";

/** Colours are texts such as "#ff2900", or their three channels from 0 to 255. */

type Channels = readonly [red: number, green: number, blue: number];

export function channelsOf(hex: string): Channels {
  const { r, g, b } = colorIntToRgb(Number.parseInt(hex.slice(1, 7), 16));
  return [r, g, b];
}

export const hexOf = (channels: readonly number[]): string =>
  `#${channels.map((value) => Math.round(value).toString(16).padStart(2, "0")).join("")}`;

/** The largest difference of a channel, 0 to 255. */
export function colorDifference(a: string, b: string): number {
  const other = channelsOf(b);
  return Math.max(...channelsOf(a).map((value, at) => Math.abs(value - other[at]!)));
}

const LINEAR = Float64Array.from({ length: 256 }, (_none, value) => {
  const share = value / 255;
  return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
});

export const luminanceOf = (red: number, green: number, blue: number): number =>
  0.2126 * LINEAR[red]! + 0.7152 * LINEAR[green]! + 0.0722 * LINEAR[blue]!;

/** How well one can be told from the other, 1 to 21. */
export const ratioOf = (one: number, other: number): number =>
  one > other ? (one + 0.05) / (other + 0.05) : (other + 0.05) / (one + 0.05);

/** How well one colour can be read on another, 1 to 21. */
export const contrastRatio = (a: string, b: string): number =>
  ratioOf(luminanceOf(...channelsOf(a)), luminanceOf(...channelsOf(b)));
