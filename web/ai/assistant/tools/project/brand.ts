/*
 * Counts the solid colours and the font families across the whole project and returns the most
 * used of each. Both counts leave out deleted entities and keep their tallies in maps, which are
 * sorted by use and then cut to the limits.
 */
import { type EditorWorld, hasComponent, noneOf, PaintKind, queryEntities } from "@document/world/core";
import { colorToHex } from "../protocol/arguments";

const MOST_COLORS = 10;
const MOST_FONTS = 6;

/** The colours and fonts that the project uses most. */
export function brandSummary(world: EditorWorld) {
  const { Color, Deleted, Paint, TextStyle } = world.components;
  const colors = new Map<string, number>();
  for (const fill of queryEntities(world, [Paint, Color, noneOf(Deleted)])) {
    if (Paint[fill] !== PaintKind.SOLID) continue;
    const hex = colorToHex(Color[fill] ?? 0);
    // Counted by hex, so equal colours on different layers add up.
    colors.set(hex, (colors.get(hex) ?? 0) + 1);
  }
  const fonts = new Map<string, { weights: Set<string>; uses: number }>();
  for (const text of queryEntities(world, [TextStyle, noneOf(Deleted)])) {
    const family = hasComponent(world, text, TextStyle) ? TextStyle.fontFamily[text] : "";
    if (!family) continue;
    const font = fonts.get(family) ?? { weights: new Set(), uses: 0 };
    fonts.set(family, font);
    // A text without a weight counts as "400"; the set keeps each weight once.
    font.weights.add(TextStyle.fontWeight[text] ?? "400");
    font.uses++;
  }
  return {
    colors: [...colors]
      .map(([hex, uses]) => ({ hex, uses }))
      .sort((a, b) => b.uses - a.uses)
      .slice(0, MOST_COLORS),
    fonts: [...fonts]
      .map(([family, { weights, uses }]) => ({ family, weights: [...weights].sort(), uses }))
      .sort((a, b) => b.uses - a.uses)
      .slice(0, MOST_FONTS),
  };
}
