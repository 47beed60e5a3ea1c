import {
  animatedTextStyleValue,
  applyRunFont,
  runFontSize,
  runStyleValue,
  type StyleRanges,
  textMeasureContext,
} from "@document/fonts/run-font";
import { type EditorWorld, ListStyle } from "@document/world/core";
import { findWidestDigit } from "../glyph-animation/digits";
import { glyphOutlineWidth } from "../glyphs/outline-text";
import { measurePlainText, TABULAR_FIGURES } from "./measure";
import { textRangeSpans } from "./runs";

export interface ListItem {
  style: ListStyle;
  level: number;
  marker: string;
  /** Where a number ends or a bullet stands, from the start of the line. */
  markerX: number;
  ranges: StyleRanges;
}

export interface ListParagraph {
  /** Indent of the paragraph's lines. */
  origin: number;
  list: ListItem | null;
  /** Room after this paragraph instead of the paragraph spacing. */
  gapAfter: number | null;
}

export interface ListLayout {
  /** Nested levels with counters of their own, as design tools lay lists out. */
  nested: boolean;
  paragraphs: ListParagraph[];
}

export const BULLET = "•";
const PLAIN_GAP_EM = 0.45;
const INDENT_EM = 1.5;
const NUMBER_GAP_EM = 0.336;
const NUMBER_MARGIN_EM = 0.2475;
const BULLET_OFFSET_EM = 0.75;

const NO_LIST: ListParagraph = { origin: 0, list: null, gapAfter: null };

const ROMAN: readonly [number, string][] = [
  [1000, "m"],
  [900, "cm"],
  [500, "d"],
  [400, "cd"],
  [100, "c"],
  [90, "xc"],
  [50, "l"],
  [40, "xl"],
  [10, "x"],
  [9, "ix"],
  [5, "v"],
  [4, "iv"],
  [1, "i"],
];

function romanNumeral(count: number): string {
  let rest = count;
  let text = "";
  for (const [value, letters] of ROMAN) {
    while (rest >= value) {
      text += letters;
      rest -= value;
    }
  }
  return text;
}

function letterNumeral(count: number): string {
  let text = "";
  for (let rest = count; rest > 0; rest = Math.floor((rest - 1) / 26)) {
    text = String.fromCharCode(97 + ((rest - 1) % 26)) + text;
  }
  return text;
}

/** The marker of a numbered item: numbers, letters and roman numerals take turns as the level rises. */
export function formatListMarker(level: number, count: number): string {
  const numeral = [String, letterNumeral, romanNumeral][(Math.max(1, level) - 1) % 3];
  return `${numeral(count)}.`;
}

/** Width of a marker whose digits all take the same room, in a run's font. */
export function tabularMarkerWidth(
  world: EditorWorld,
  text: number,
  ranges: StyleRanges,
  marker: string,
): number {
  const outline = glyphOutlineWidth(world, text, ranges, marker, TABULAR_FIGURES);
  if (outline !== null) return outline;
  const context = textMeasureContext();
  applyRunFont(context, world, text, ranges);
  const widest = findWidestDigit((digit) => measurePlainText(context, digit).width);
  return measurePlainText(context, marker.replace(/\d/g, widest)).width;
}

/** The ranges that style a paragraph: those over its first character, or, for an empty last one, before it. */
function paragraphRanges(
  spans: ReturnType<typeof textRangeSpans>,
  start: number,
  length: number,
): StyleRanges {
  return (
    spans
      .filter(
        (span) =>
          (span.start <= start && start < span.end) || (start > 0 && start === length && span.end === start),
      )
      // The range of an empty last paragraph itself comes after that of the line feed before it.
      .toSorted((a, b) => a.start - b.start)
      .map(({ range }) => range)
  );
}

/** Where each paragraph of a text begins. */
export function paragraphStarts(chars: string): number[] {
  const starts = [0];
  for (let at = chars.indexOf("\n"); at >= 0; at = chars.indexOf("\n", at + 1)) starts.push(at + 1);
  return starts;
}

/** Indents, markers and gaps of every paragraph. */
export function layoutTextLists(world: EditorWorld, text: number, chars: string): ListLayout {
  const nested = world.components.TextStyle.lineHeightUnit[text] === 2;
  const spans = textRangeSpans(world, text, chars.length);
  const items = paragraphStarts(chars).map((start) => {
    const ranges = paragraphRanges(spans, start, chars.length);
    const style = runStyleValue(world, text, ranges, "listStyle") ?? ListStyle.NONE;
    return { style, ranges };
  });
  if (items.every(({ style }) => style === ListStyle.NONE)) {
    return { nested, paragraphs: items.map(() => NO_LIST) };
  }
  const paragraphs = nested ? nestedLists(world, text, items) : plainLists(world, text, items);
  return { nested, paragraphs };
}

interface ListSource {
  style: ListStyle;
  ranges: StyleRanges;
}

function plainLists(world: EditorWorld, text: number, items: readonly ListSource[]): ListParagraph[] {
  const gap = PLAIN_GAP_EM * (animatedTextStyleValue(world, text, "fontSize") ?? 16);
  const context = textMeasureContext();
  applyRunFont(context, world, text, []);
  /** The room that a marker takes, with the gap behind it. */
  const listMarkerWidth = (style: ListStyle) =>
    Math.ceil(measurePlainText(context, style === ListStyle.NUMBER ? "88." : BULLET).width + gap);
  return items.map(({ style }, index) => {
    if (style === ListStyle.NONE) return NO_LIST;
    const origin = listMarkerWidth(style);
    const marker = style === ListStyle.NUMBER ? `${index + 1}.` : BULLET;
    const list = { style, level: 1, marker, markerX: origin - gap, ranges: [] };
    return { origin, list, gapAfter: null };
  });
}

function nestedLists(world: EditorWorld, text: number, items: readonly ListSource[]): ListParagraph[] {
  const { TextStyle } = world.components;
  const spacing = TextStyle.listSpacing[text] ?? 0;
  const hanging = (TextStyle.hangingList[text] ?? 0) > 0;
  const counters: number[] = [];
  const entries = items.map(({ style, ranges }) => {
    if (style === ListStyle.NONE) {
      counters.length = 0;
      return null;
    }
    const stored = Math.round(runStyleValue(world, text, ranges, "listLevel") ?? 1);
    const level = Math.min(9, Math.max(1, stored));
    counters.length = Math.min(counters.length, level + 1);
    const count = style === ListStyle.NUMBER ? (counters[level] ?? 0) + 1 : 0;
    counters[level] = count;
    const marker = style === ListStyle.NUMBER ? formatListMarker(level, count) : BULLET;
    return { style, level, marker, em: runFontSize(world, text, ranges), ranges };
  });

  const paragraphs: ListParagraph[] = [];
  for (let first = 0; first < entries.length; ) {
    if (!entries[first]) {
      paragraphs.push(NO_LIST);
      first++;
      continue;
    }
    const end = entries.indexOf(null, first);
    const together = entries.slice(first, end < 0 ? undefined : end).map((entry) => entry!);
    // Wide numbers push the texts of their level, and of all levels inside it, further in.
    const extra = new Array<number>(10).fill(0);
    for (const { style, level, marker, em, ranges } of together) {
      if (style !== ListStyle.NUMBER) continue;
      const width = tabularMarkerWidth(world, text, ranges, marker);
      const excess = width + (NUMBER_MARGIN_EM + NUMBER_GAP_EM - INDENT_EM) * em;
      if (excess > 0.01) extra[level] = Math.max(extra[level], excess);
    }
    together.forEach(({ style, level, marker, em, ranges }, index) => {
      const pushed = extra.slice(1, level + 1).reduce((sum, width) => sum + width, 0);
      const origin = (hanging ? level - 1 : level) * INDENT_EM * em + pushed;
      const offset = style === ListStyle.NUMBER ? NUMBER_GAP_EM : BULLET_OFFSET_EM;
      paragraphs.push({
        origin,
        list: { style, level, marker, markerX: origin - offset * em, ranges },
        gapAfter: index < together.length - 1 ? spacing : null,
      });
    });
    first += together.length;
  }
  return paragraphs;
}
