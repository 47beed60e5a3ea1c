import { type EditorWorld, hasComponent, ListStyle, listTextRanges } from "@document/world/core";
import { paragraphStarts } from "../layout/lists";
import { shownTextKey } from "../layout/runs";
import { TEXT_STYLE_KEYS, type TextStylePatch } from "./keys";
import { paragraphStyleAt, styleAtPosition } from "./ranges";
import { editedSelection, touchedParagraphs } from "./selection";

/** What an inspector shows of a text's style; `mixed` names the fields that differ inside it. */
export type TextStyleSummary = TextStylePatch & { mixed?: string[] };

const COMPARED = [...TEXT_STYLE_KEYS, "color"] as const;

function summarize(styles: readonly TextStylePatch[]): TextStyleSummary {
  const [first] = styles;
  const mixed = COMPARED.filter((key) => styles.some((style) => style[key] !== first[key]));
  return mixed.length > 0 ? { ...first, mixed } : { ...first };
}

/** The styles at position 0 and at every place inside `from` to `to` where a range begins or ends. */
function stylesBetween(
  world: EditorWorld,
  text: number,
  owner: number,
  from: number,
  to: number,
): TextStylePatch[] {
  const bounds = listTextRanges(world, owner).flatMap(({ start, end }) => [start, end]);
  const inside = [...new Set(bounds)].filter((bound) => bound > from && bound < to);
  return [from, ...inside].map((position) => styleAtPosition(world, text, position, owner));
}

/** The style of a text whose characters come from a text keyframe with ranges of its own; else null. */
export function summarizeKeyframeTextStyle(world: EditorWorld, text: number): TextStyleSummary | null {
  const { Chars, Deleted } = world.components;
  const key = shownTextKey(world, text);
  if (editedSelection(world, text) || key === null || hasComponent(world, key, Deleted)) return null;
  if (listTextRanges(world, key).length === 0) return null;
  return summarize(stylesBetween(world, text, key, 0, Chars[key]?.length ?? 0));
}

/** The style of a whole text, over all its ranges. */
export const summarizeTextStyle = (world: EditorWorld, text: number): TextStyleSummary =>
  summarize(stylesBetween(world, text, text, 0, world.components.Chars[text]?.length ?? 0));

/** The style of the characters selected in a text under edit; null when it isn't. */
export function summarizeSelectedTextStyle(world: EditorWorld, text: number): TextStyleSummary | null {
  const selection = editedSelection(world, text);
  if (!selection) return null;
  const { start, end } = selection;
  if (start === end) return summarize([styleAtPosition(world, text, Math.max(0, start - 1))]);
  return summarize(stylesBetween(world, text, text, start, end));
}

/** The style that several texts show together; null for none. */
export function getCombinedTextStyle(world: EditorWorld, texts: readonly number[]): TextStyleSummary | null {
  if (texts.length === 0) return null;
  const styles = texts.map(
    (text) =>
      summarizeSelectedTextStyle(world, text) ??
      summarizeKeyframeTextStyle(world, text) ??
      summarizeTextStyle(world, text),
  );
  const { mixed = [], ...summary } = summarize(styles);
  const all = new Set([...mixed, ...styles.flatMap((style) => style.mixed ?? [])]);
  return all.size > 0 ? { ...summary, mixed: [...all] } : summary;
}

/** Puts the list style of a text's paragraphs into a summary: of those selected while it is under edit. */
export function summarizeListStyle(
  world: EditorWorld,
  text: number,
  summary: TextStyleSummary,
): TextStyleSummary {
  const chars = world.components.Chars[text] ?? "";
  const selection = editedSelection(world, text);
  const starts = selection
    ? touchedParagraphs(chars, selection).map(({ start }) => start)
    : paragraphStarts(chars);
  const styles = starts.map((start) => paragraphStyleAt(world, text, start));
  const listStyles = styles.map((style) => style.listStyle ?? ListStyle.NONE);
  const levels = styles
    .filter((style) => (style.listStyle ?? ListStyle.NONE) !== ListStyle.NONE)
    .map((style) => style.listLevel ?? 1);
  const mixed = new Set(summary.mixed);
  mixed.delete("listStyle");
  mixed.delete("listLevel");
  if (new Set(listStyles).size > 1) mixed.add("listStyle");
  if (new Set(levels).size > 1) mixed.add("listLevel");
  const { mixed: _, ...fields } = summary;
  return {
    ...fields,
    listStyle: listStyles[0] ?? summary.listStyle,
    listLevel: levels[0] ?? summary.listLevel ?? 1,
    ...(mixed.size > 0 ? { mixed: [...mixed] } : {}),
  };
}
