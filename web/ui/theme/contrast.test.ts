/*
 * Checks that the theme's colors contrast enough, in dark and in light. The stylesheet is read as
 * text and its colors become one table per theme. Each entry of `TEXT` and `MARKS` names two
 * tokens without their `--color-` prefix, which are looked up there and measured by the WCAG
 * contrast ratio. A failure lists the pairs that fall short.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";

const css = readFileSync(new URL("./tokens.css", import.meta.url), "utf8").split("@theme")[0];
/**
 * Takes only six-digit, lowercase hex values. A listed token written otherwise has no entry, and
 * `luminance` throws on it.
 */
const colorsIn = (block: string) =>
  Object.fromEntries([...block.matchAll(/--color-([\w-]+): (#[\da-f]{6});/g)].map((match) => match.slice(1)));
const [dark, light] = css.split(':root[data-kb-theme="light"]').map(colorsIn);

const GROUNDS = "background canvas muted card popover input input-hover input-fill timeline".split(" ");
const KINDS = "video image audio text caption shape html group mask adjustment scene".split(" ");
const TEXT = [
  ...GROUNDS.flatMap((ground) => [`foreground ${ground}`, `muted-foreground ${ground}`]),
  ...["primary", "secondary", "tertiary", "destructive"].flatMap((button) =>
    ["", "-hover", "-pressed"].map((state) => `${button}-foreground ${button}${state}`),
  ),
  ...["accent-foreground accent", "foreground accent", "muted-foreground accent", "inset-foreground inset"],
  ...["destructive-text", "warning", "success"].flatMap((word) => [`${word} background`, `${word} popover`]),
  ...KINDS.map((kind) => `clip-${kind}-foreground clip-${kind}-background`),
  "clip-caption-foreground clip-caption-primary",
];
const MARKS = [
  ...["background", "canvas", "popover", "input", "timeline"].map((ground) => `ring ${ground}`),
  ...["background", "popover", "input"].map((ground) => `border-input ${ground}`),
  ...["primary background", "destructive background", "keyframe timeline", "border-scrubber timeline"],
];

function luminance(hex: string) {
  const [r, g, b] = [1, 3, 5]
    .map((at) => Number.parseInt(hex.slice(at, at + 2), 16) / 255)
    .map((value) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4));
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}

// The light block is laid over the dark one, so a token it doesn't set is tested with its dark
// value.
test.each([
  ["dark", dark],
  ["light", { ...dark, ...light }],
])("text and marks stand out from their grounds in the %s theme", (_, colors) => {
  const tooFaint = (pairs: string[], least: number) =>
    pairs.filter((pair) => {
      // Sorted by luminance, so the order within a pair doesn't matter. Black and white give 1.05
      // / 0.05 = 21.
      const [darker, lighter] = pair
        .split(" ")
        .map((name) => luminance(colors[name]))
        .sort((a, b) => a - b);
      return (lighter + 0.05) / (darker + 0.05) < least;
    });
  expect(tooFaint(TEXT, 4.5)).toEqual([]);
  expect(tooFaint(MARKS, 3)).toEqual([]);
});
