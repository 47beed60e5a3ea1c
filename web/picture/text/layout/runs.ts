import type { StyleRanges } from "@document/fonts/run-font";
import { type EditorWorld, hasComponent } from "@document/world/core";
import { graphemeEnd } from "@ground/basics";
import { textAccentOf } from "./accent";

/** The text that a layer shows now: its own, or that of the current text keyframe. */
export function shownText(world: EditorWorld, text: number): string {
  const { Computed, Chars } = world.components;
  return Computed.chars[text] ?? Chars[text] ?? "";
}

/** The text keyframe whose text is shown, or null when the layer shows its own. */
export function shownTextKey(world: EditorWorld, text: number): number | null {
  const key = world.components.Computed.textKey[text];
  return typeof key === "number" && key >= 0 ? key : null;
}

/** The style ranges of the shown text. */
function shownTextRanges(world: EditorWorld, text: number): StyleRanges {
  const { Cache, Deleted } = world.components;
  const key = shownTextKey(world, text);
  const owner = key !== null && !hasComponent(world, key, Deleted) ? key : text;
  const ranges = Cache.textRanges[owner] ?? [];
  const accent = textAccentOf(world, text);
  return accent === null ? ranges : [...ranges, accent];
}

export interface RangeSpan {
  range: number;
  start: number;
  end: number;
}

/** The live ranges of a shown text, clamped to its length. */
export function textRangeSpans(world: EditorWorld, text: number, length: number): RangeSpan[] {
  const { TextRange, Deleted } = world.components;
  const clamp = (value: number) => Math.min(length, Math.max(0, value));
  return shownTextRanges(world, text)
    .filter((range) => !hasComponent(world, range, Deleted))
    .map((range) => ({
      range,
      start: clamp(TextRange.start[range] ?? 0),
      end: clamp(TextRange.end[range] ?? length),
    }));
}

export interface TextRun {
  words: string[];
  ranges: StyleRanges;
}

/** Each word keeps the space behind it. */
const splitWords = (text: string): string[] => text.split(/(?<= )/);

/** Cuts the shown text where a style range begins or ends. */
export function splitTextRuns(world: EditorWorld, text: number): TextRun[] {
  const chars = shownText(world, text);
  if (chars === "") return [{ words: [""], ranges: [] }];
  const spans = textRangeSpans(world, text, chars.length).map(({ range, start, end }) => ({
    range,
    start: graphemeEnd(chars, start),
    end: graphemeEnd(chars, end),
  }));
  if (spans.length === 0) return [{ words: splitWords(chars), ranges: [] }];
  const cuts = [...new Set([0, chars.length, ...spans.flatMap(({ start, end }) => [start, end])])];
  cuts.sort((a, b) => a - b);
  return cuts.slice(0, -1).map((from, index) => ({
    words: splitWords(chars.slice(from, cuts[index + 1])),
    ranges: spans.filter(({ start, end }) => start <= from && from < end).map(({ range }) => range),
  }));
}
