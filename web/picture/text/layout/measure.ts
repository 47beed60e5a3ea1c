import { fontLoadGeneration, outlineGeneration } from "@document/fonts";
import {
  applyRunFont,
  runStyleValue,
  type StyleRanges,
  type TextContext,
  textMeasureContext,
} from "@document/fonts/run-font";
import { type EditorWorld, TextCase } from "@document/world/core";
import { LruMap, splitGraphemes } from "@ground/basics";
import { findWidestDigit, hasCounterAnimator } from "../glyph-animation/digits";
import {
  glyphOutlineBoundaries,
  glyphOutlineWidth,
  hasTabularFigures,
  isOutlineDrawnRun,
} from "../glyphs/outline-text";
import type { TextToken, TokenMetrics } from "./token";

const measured = new LruMap<string, TokenMetrics>(16_384);
let measuredFonts = -1;

/** Goes up when texts measured before may now have other widths. */
export const textFontGeneration = (): number => fontLoadGeneration() + outlineGeneration();

/** What tells apart the fonts that a context measures in. */
const fontKeyOf = ({ font, textBaseline, letterSpacing, fontVariantCaps }: TextContext): string =>
  [font, textBaseline, letterSpacing, fontVariantCaps, ""].join("\u0001");

/** Measures on a context whose font is set; the same words come back throughout a document. */
export function measurePlainText(
  context: TextContext,
  text: string,
  fontKey = fontKeyOf(context),
): TokenMetrics {
  if (measuredFonts !== fontLoadGeneration()) {
    measuredFonts = fontLoadGeneration();
    measured.clear();
  }
  const key = fontKey + text;
  const known = measured.get(key);
  if (known) return known;
  const read = context.measureText(text);
  const metrics: TokenMetrics = {
    width: read.width,
    actualBoundingBoxLeft: read.actualBoundingBoxLeft,
    actualBoundingBoxRight: read.actualBoundingBoxRight,
    actualBoundingBoxAscent: read.actualBoundingBoxAscent,
    actualBoundingBoxDescent: read.actualBoundingBoxDescent,
    fontBoundingBoxAscent: read.fontBoundingBoxAscent,
    fontBoundingBoxDescent: read.fontBoundingBoxDescent,
    alphabeticBaseline: read.alphabeticBaseline,
  };
  measured.set(key, metrics);
  return metrics;
}

const withMeasuredWidth = (metrics: TokenMetrics, width: number): TokenMetrics =>
  width === metrics.width
    ? metrics
    : {
        ...metrics,
        width,
        actualBoundingBoxRight: metrics.actualBoundingBoxRight + width - metrics.width,
      };

export const TABULAR_FIGURES = '"tnum" 1';

/**
 * The measuring of one run, with its font set on the shared context: use it before the next run is opened.
 * Texts that count take the room of the widest digit for each digit, unless the font has figures of one width.
 */
export function openRunMeasure(
  world: EditorWorld,
  text: number,
  ranges: StyleRanges,
  counts = hasCounterAnimator(world, text),
): (chars: string) => TokenMetrics {
  const context = textMeasureContext();
  applyRunFont(context, world, text, ranges);
  const fontKey = fontKeyOf(context);
  const tabular = counts && hasTabularFigures(world, text, ranges);
  const fromOutlines = tabular || isOutlineDrawnRun(world, text, ranges);
  const widest =
    counts && !tabular ? findWidestDigit((digit) => measurePlainText(context, digit).width) : null;
  return (chars) => {
    const substituted = widest ? chars.replace(/\d/g, widest) : chars;
    const width = fromOutlines ? glyphOutlineWidth(world, text, ranges, substituted) : null;
    return width === null
      ? measurePlainText(context, substituted, fontKey)
      : withMeasuredWidth(measurePlainText(context, chars, fontKey), width);
  };
}

/** Width of the first characters of a token as they are drawn within it: with their kerning to the rest. */
export function kernedPrefixWidth(context: TextContext, chars: string, prefix: string): number {
  if (prefix === "") return 0;
  const next = splitGraphemes(chars.slice(prefix.length))[0];
  if (next === undefined) return measurePlainText(context, prefix).width;
  return measurePlainText(context, prefix + next).width - measurePlainText(context, next).width;
}

/** x of each character boundary within a token: the same places for drawing, caret and animation. */
export function tokenPrefixWidth(world: EditorWorld, text: number, token: TextToken, length: number): number {
  if (length <= 0) return 0;
  if (length >= token.chars.length) return token.width;
  const boundaries = glyphOutlineBoundaries(world, text, token.ranges, token.chars);
  if (boundaries) return boundaries[length];
  const context = textMeasureContext();
  applyRunFont(context, world, text, token.ranges);
  return kernedPrefixWidth(context, token.chars, token.chars.slice(0, length));
}

/**
 * A text after its case setting; `before` is the character in front of it. Small capitals are left to the font.
 */
export function applyTextCase(chars: string, textCase: TextCase | undefined, before = ""): string {
  switch (textCase) {
    case TextCase.UPPER:
      return chars.toUpperCase();
    case TextCase.LOWER:
      return chars.toLocaleLowerCase();
    case TextCase.TITLE: {
      const letters = before === "" || /\s/.test(before) ? /(^|\s)(\S)/gu : /(\s)(\S)/gu;
      return chars.replace(letters, (_, gap: string, letter: string) => gap + letter.toUpperCase());
    }
    default:
      return chars;
  }
}

export const runTextCase = (world: EditorWorld, text: number, ranges: StyleRanges): TextCase | undefined =>
  runStyleValue(world, text, ranges, "textCase");
