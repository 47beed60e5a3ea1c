/*
 * Turns a text entity into positioned tokens and sets its computed size. `layoutText` drives the
 * work: it gathers the values the layout reads, stops if they and the last results are unchanged,
 * and otherwise breaks the shown text into lines, arranges right-to-left words and places the
 * lines in the box, in that order. The steps hand results on through `TextCache` and through the
 * tokens, whose offsets later steps change. Where the box must not follow the text or letters of
 * the moment, a trial run of the line breaking measures the authored text and then puts the shared
 * state back. The last functions convert between a leading and a displayed line height.
 */
import { animatedTextStyleValue, runFontSize } from "@document/fonts/run-font";
import { findKeyframeTrack } from "@document/world/animation";
import {
  type EditorWorld,
  hasComponent,
  perWorld,
  TextAlign,
  TextBaseline,
  VerticalTrim,
} from "@document/world/core";
import { hasRightToLeft, isSpaceless, splitGraphemes } from "@ground/basics";
import { hasCounterAnimator } from "../glyph-animation/digits";
import { runFontMetrics } from "../glyphs/outline-text";
import { arrangeDirections, rightToLeftParagraphs } from "./bidi";
import { findBreak, joinedPiece } from "./breaks";
import { type ListLayout, layoutTextLists } from "./lists";
import { applyTextCase, openRunMeasure, runTextCase, textFontGeneration, tokenPrefixWidth } from "./measure";
import { shownText, shownTextKey, splitTextRuns, textRangeSpans } from "./runs";
import { listLayoutOf, type PlacedLine, type TextLines, TextToken, textLinesOf } from "./token";

/** `lineHeightUnit`: a factor of the font's own height, or of the font size as in page or design-tool text. */
const ABSOLUTE = 1;
/**
 * `layoutTextLists` compares the stored unit with a literal 2 to choose nested lists, so the two
 * values must change together.
 */
const DESIGN_TOOL = 2;

/**
 * The component alone is not enough: with an empty path the text still wraps at the width of its
 * box.
 */
export const hasTextPath = (world: EditorWorld, text: number): boolean =>
  hasComponent(world, text, world.components.TextPath) && Boolean(world.components.TextPath.path[text]);

/** The side of the box that a text is laid out in: as stored, or as its keyframes have it. */
function boxSide(world: EditorWorld, text: number, side: "width" | "height"): number {
  const { Cache, Computed, Size } = world.components;
  const animated =
    (Cache.keyframeTracks[text]?.length ?? 0) > 0 && findKeyframeTrack(world, text, side) !== null;
  const stored = Size[side][text];
  // A keyframed side comes from `Computed`, even when a stored size exists. A stored side that is
  // missing or not finite falls back the same way, and then to 0.
  return animated || !Number.isFinite(stored) ? (Computed[side][text] ?? 0) : stored;
}

/**
 * An infinite width means that no word is ever too long, so only line feeds break such a text.
 */
const wrapWidth = (world: EditorWorld, text: number): number =>
  hasComponent(world, text, world.components.Size) && !hasTextPath(world, text)
    ? boxSide(world, text, "width")
    : Number.POSITIVE_INFINITY;

/** The longest beginning of a text, in whole characters, that fits; at least one. */
function fittingPrefix(text: string, room: number, measure: (chars: string) => number): string {
  const clusters = splitGraphemes(text);
  // Binary search: `fits` is the count taken to fit, `tooLong` the count taken not to. With 10
  // characters it starts at 1 and 11 and tries 6 first. The 1 is never measured, so a single
  // character comes back even when it is wider than the room, which keeps the cutting loop in
  // `breakTextLines` moving. An empty text gives an empty prefix.
  let fits = 1;
  let tooLong = clusters.length + 1;
  while (tooLong - fits > 1) {
    const half = (fits + tooLong) >> 1;
    if (measure(clusters.slice(0, half).join("")) <= room) fits = half;
    else tooLong = half;
  }
  return clusters.slice(0, fits).join("");
}

/** Breaks the shown text into lines of measured words and stores them on the entity. */
export function breakTextLines(world: EditorWorld, text: number): void {
  const { TextCache, TextStyle } = world.components;
  const chars = shownText(world, text);
  const width = wrapWidth(world, text);
  const lists = layoutTextLists(world, text, chars);
  const indent = TextStyle.paragraphIndent[text] ?? 0;
  const originOf = (paragraph: number) => lists.paragraphs[paragraph]?.origin ?? 0;
  // In nested layout a list paragraph starts at its list origin alone; elsewhere the paragraph
  // indent is added to the origin.
  const startOf = (paragraph: number) =>
    originOf(paragraph) + (lists.nested && lists.paragraphs[paragraph]?.list ? 0 : indent);

  const lines: TextToken[][] = [[]];
  const lineParagraph = [0];
  let paragraph = 0;
  let lineStart = startOf(0);
  let x = lineStart;
  // `lines` and `lineParagraph` grow together, so the same index always means the same line. Later
  // steps compare neighbouring entries to tell a wrapped line from the end of a paragraph.
  const breakLine = (start: number) => {
    lines.push([]);
    lineParagraph.push(paragraph);
    lineStart = start;
    x = start;
  };
  // A wrapped line goes back to the paragraph's origin without the paragraph indent, which only
  // the first line gets.
  const softBreak = () => breakLine(originOf(paragraph));
  const hardBreak = () => {
    paragraph++;
    breakLine(startOf(paragraph));
  };

  // The last source character before the current piece, kept across words and runs because
  // `applyTextCase` takes it as context. A line feed clears it.
  let before = "";
  /** Where in the text the next piece begins. */
  let position = 0;
  const joins = hasRightToLeft(chars);
  for (const { words, ranges } of splitTextRuns(world, text)) {
    const measure = openRunMeasure(world, text, ranges);
    const textCase = runTextCase(world, text, ranges);
    const put = (part: string, source: string) => {
      // The position counts source characters, not shown ones. If upper case turns "ß" into "SS",
      // two characters are drawn but the position moves on by one, so it still points into
      // `chars`.
      const end = position + source.length;
      const joined = joins ? joinedPiece(chars, position, end, part) : part;
      const metrics = measure(joined);
      lines.at(-1)!.push(new TextToken(x, metrics, ranges, part, source, joined));
      x += metrics.width;
      position = end;
    };
    /** Whether a text without spaces between its words can begin on the line as it is. */
    const beginsHere = (part: string) => {
      if (!isSpaceless(part)) return false;
      const fitting = fittingPrefix(part, width - x, (piece) => measure(piece).width);
      // The prefix is measured again because `fittingPrefix` returns one character even when
      // nothing fits. Without a permitted break inside the prefix, the text moves to the next line
      // instead.
      return measure(fitting).width <= width - x && findBreak(part, fitting.length) > 0;
    };
    for (const word of words) {
      // Each part after the first follows a line feed, which itself takes one position. "a\n\nb"
      // gives "a", "" and "b", and the empty part leaves a token on the middle line that gives it
      // a height.
      word.split("\n").forEach((source, index) => {
        if (index > 0) {
          hardBreak();
          position++;
          before = "";
        }
        let part = applyTextCase(source, textCase, before);
        before = source.at(-1) ?? before;
        const partWidth = measure(part).width;
        // A line on which nothing has taken up room yet is not broken, since that would only leave
        // an empty line above a word that is too wide anyway.
        const tooLong = x + partWidth > width && x > lineStart;
        const begins = tooLong && beginsHere(part);
        if (tooLong && !begins) softBreak();
        // After a soft break `lineStart` is that of the new line, so this asks whether the word
        // fits on a line of its own. A single character is placed even if it does not, as it
        // cannot be cut.
        if (!begins && (partWidth <= width - lineStart || part.length <= 1)) {
          put(part, source);
          return;
        }
        let rest = source;
        // Cuts off one line's worth at a time. With a width of 100 and characters 10 wide, an
        // unbreakable word of 25 gives pieces of 10, 10 and 5; the last is placed after the loop,
        // so that more words can follow it on its line.
        for (;;) {
          const fitting = fittingPrefix(part, width - x, (piece) => measure(piece).width);
          if (fitting === part) break;
          const prefix = part.slice(0, findBreak(part, fitting.length) || fitting.length);
          // A case setting that changes the number of characters keeps them together with the last piece.
          const sourceLength = part.length === rest.length ? prefix.length : 0;
          put(prefix, rest.slice(0, sourceLength));
          part = part.slice(prefix.length);
          rest = rest.slice(sourceLength);
          softBreak();
        }
        put(part, rest);
      });
    }
  }
  // An empty piece stands for an empty line. Beside words it would only lend the line its own font's height.
  TextCache.tokens[text] = lines.map((line) => {
    const filled = line.filter((token) => token.chars !== "");
    return filled.length > 0 ? filled : line.slice(0, 1);
  });
  TextCache.lineParagraph[text] = lineParagraph;
  TextCache.listLayout[text] = lists;
}

const largest = (line: readonly TextToken[], value: (token: TextToken) => number): number =>
  line.reduce((most, token) => Math.max(most, value(token)), Number.NEGATIVE_INFINITY);

/**
 * This is the right edge of the line, not a sum of widths, so a left indent in the offsets counts
 * too. A token at 60 that is 40 wide with an indent of 20 on the right gives 120.
 */
const lineWidth = (line: readonly TextToken[]): number =>
  largest(line, (token) => token.offset + token.width + token.indent);

/** Smaller letters come down to the baseline of the largest, whichever edge of theirs they are drawn from. */
function alignBaselines(line: readonly TextToken[]): void {
  // Height above the alphabetic baseline, whichever baseline the text was measured from. Drawn
  // from the top, letters with alphabetic baselines at -16 and -8 need drops of 0 and 8. Where the
  // platform reports no such baseline, the result is not finite and the drop is 0.
  const ascent = ({ metrics }: TextToken) => metrics.fontBoundingBoxAscent - metrics.alphabeticBaseline;
  const tallest = line.reduce((most, token) => (ascent(token) > ascent(most) ? token : most));
  for (const token of line) {
    const drop = token.metrics.alphabeticBaseline - tallest.metrics.alphabeticBaseline;
    token.drop = Number.isFinite(drop) ? drop : 0;
  }
}

interface LineMeasures {
  /** Height of the glyphs by their font. */
  natural: number;
  /** Height that the line takes, without the gap behind it. */
  box: number;
  /** From this line's top to the next one's. */
  advance: number;
  /**
   * Distance from the line's top to the height its tokens are drawn from, before each token's own
   * `drop`. It is the alphabetic baseline only if the text is drawn from that one.
   */
  baseline: number;
}

function measureLine(
  world: EditorWorld,
  text: number,
  line: readonly TextToken[],
  leading: number,
  unit: number,
): Omit<LineMeasures, "advance"> {
  const tokenHeight = largest(line, (token) => token.height);
  const absolute = unit === ABSOLUTE || unit === DESIGN_TOOL;
  let fontMetrics: { ascent: number; descent: number } | null = null;
  if (unit === DESIGN_TOOL) {
    const ofRuns = [...new Set(line.map((token) => token.ranges))].map((ranges) =>
      runFontMetrics(world, text, ranges),
    );
    // The two maxima may come from different runs: 10 above and 2 below beside 8 above and 4 below
    // make a line of 14, though each run alone needs 12.
    fontMetrics = {
      ascent: Math.max(...ofRuns.map(({ ascent }) => ascent)),
      descent: Math.max(...ofRuns.map(({ descent }) => descent)),
    };
  }
  const natural = fontMetrics ? fontMetrics.ascent + fontMetrics.descent : tokenHeight;
  let box = tokenHeight;
  if (absolute) {
    const fontSize = largest(line, (token) => runFontSize(world, text, token.ranges));
    // With these two units a leading of 0 means the font's own height. A leading of 1.5 at size 20
    // gives a box of 30. For the other units `placeTextLines` applies the leading to the step
    // between lines instead.
    box = leading > 0 ? leading * fontSize : unit === DESIGN_TOOL ? Math.round(natural) : natural;
  }
  // Half of the added room goes above the glyphs: a box of 30 around a natural height of 24 gives
  // 3. A tight leading makes this negative, and the glyphs then reach out of the box.
  const inset = absolute ? (box - natural) / 2 : 0;
  const height = absolute ? natural : tokenHeight;
  const ascent = largest(line, (token) => token.metrics.fontBoundingBoxAscent);

  let baseline = inset;
  if (unit === DESIGN_TOOL) {
    baseline = inset + ascent;
    const aboveBaseline = largest(
      line,
      ({ metrics }) => metrics.fontBoundingBoxAscent - metrics.alphabeticBaseline,
    );
    // Puts the alphabetic baseline of the tallest token at the font's ascent below the inset,
    // whichever edge the text is drawn from.
    if (fontMetrics && Number.isFinite(aboveBaseline)) baseline += fontMetrics.ascent - aboveBaseline;
  } else {
    // A baseline not listed here keeps the inset alone, so the text hangs from its top.
    switch (world.components.TextStyle.textBaseline[text]) {
      case TextBaseline.MIDDLE:
        baseline = inset + height / 2;
        break;
      case TextBaseline.BOTTOM:
        baseline = inset + height;
        break;
      case TextBaseline.ALPHABETIC:
        baseline = inset + (ascent || height * 0.75);
        break;
    }
  }
  return { natural, box, baseline };
}

/**
 * Whether a text that is as wide as its words grows from its middle or its end in the film: where keyframes change its
 * letters or the room between them. What is placed is its corner.
 */
function growsSideways(world: EditorWorld, text: number): boolean {
  const { Cache, Size, TextStyle } = world.components;
  const align = TextStyle.textAlign[text];
  return (
    (Cache.keyframeTracks[text]?.length ?? 0) > 0 &&
    (align === TextAlign.CENTER || align === TextAlign.RIGHT) &&
    !hasComponent(world, text, Size) &&
    ["textStyle.fontSize", "textStyle.letterSpacing"].some(
      (channel) => findKeyframeTrack(world, text, channel) !== null,
    )
  );
}

/** Gives every line its place in the entity's box, and the box its size where the text decides it. */
export function placeTextLines(world: EditorWorld, text: number): void {
  const { TextStyle, TextCache, Computed, Size, AutoHeight } = world.components;
  const lines = textLinesOf(world, text);
  if (!lines?.length) return;
  const lineParagraph = TextCache.lineParagraph[text] ?? [];
  const lists = listLayoutOf(world, text);
  const unit = TextStyle.lineHeightUnit[text] ?? 0;
  const absolute = unit === ABSOLUTE || unit === DESIGN_TOOL;
  const leading = animatedTextStyleValue(world, text, "leading") ?? 1;
  const last = lines.length - 1;
  // Must come before the trimming below, which reads each token's `drop`.
  lines.forEach(alignBaselines);

  const measures = lines.map<LineMeasures>((line, index) => {
    const measured = measureLine(world, text, line, leading, unit);
    const endsParagraph = index < last && lineParagraph[index + 1] !== lineParagraph[index];
    const gap = endsParagraph ? gapAfter(world, text, lists, lineParagraph[index]) : 0;
    // For a leading that multiplies the font's height, the last line adds only its own box: three
    // lines of 20 with a leading of 1.5 make 30 + 30 + 20 = 80.
    const step = absolute || index === last ? measured.box : measured.box * leading;
    return { ...measured, advance: step + gap };
  });
  let height = measures.reduce((sum, { advance }) => sum + advance, 0);

  let topTrim = 0;
  if (TextStyle.verticalTrim[text] === VerticalTrim.TIGHT) {
    const first = measures[0];
    const end = measures[last];
    const inkTop = first.baseline - largest(lines[0], (t) => t.metrics.actualBoundingBoxAscent - t.drop);
    const inkBottom = end.baseline + largest(lines[last], (t) => t.metrics.actualBoundingBoxDescent + t.drop);
    // With an absolute unit the trim may be negative, as a tight leading can leave ink outside the
    // line box; the height then grows to take it in. Other units only ever trim.
    topTrim = absolute ? inkTop : Math.max(0, inkTop);
    const bottomTrim = absolute ? end.box - inkBottom : Math.max(0, end.box - inkBottom);
    height = Math.max(0, height - topTrim - bottomTrim);
  }

  const sized = hasComponent(world, text, Size);
  const box = sized && { width: boxSide(world, text, "width"), height: boxSide(world, text, "height") };
  const grows = hasComponent(world, text, AutoHeight);
  // While a text keyframe decides what is shown, a text without a size keeps the width of its
  // authored characters, so the box does not jump with every change.
  const steady = !sized && shownTextKey(world, text) !== null;
  // A stored box counts only with a positive width, and a positive height unless the height
  // follows the text. Otherwise the text's own measures decide both sides.
  if (box && box.width > 0 && (grows || box.height > 0)) {
    Computed.width[text] = box.width;
    Computed.height[text] = grows ? Math.ceil(height) : box.height;
  } else {
    const width = steady ? measureAuthoredTextWidth(world, text) : Math.max(...lines.map(lineWidth));
    Computed.width[text] = Math.ceil(width);
    Computed.height[text] = Math.ceil(height);
  }
  const boxWidth = Computed.width[text];
  const grown = growsSideways(world, text)
    ? boxWidth - Math.ceil(measureAuthoredTextWidth(world, text, true))
    : 0;
  // Shifts the text back by what it has grown since it was set. If it was 100 wide and is now 120,
  // the lead is -10 when centred and -20 when aligned right.
  TextCache.lead[text] = grown
    ? -grown * (TextStyle.textAlign[text] === TextAlign.CENTER ? 0.5 : 1)
    : undefined;
  // Negative when the lines are taller than the box; middle alignment then lets them overflow
  // equally above and below.
  const room = Computed.height[text] - height;

  const vertical = TextStyle.textBaseline[text];
  let offsetY = -topTrim;
  if (vertical === TextBaseline.MIDDLE) offsetY += room / 2;
  else if (vertical === TextBaseline.BOTTOM) offsetY += room;
  const align = TextStyle.textAlign[text] ?? TextAlign.LEFT;
  lines.forEach((line, index) => {
    const { box, baseline, advance } = measures[index];
    const softWrapped = index < last && lineParagraph[index + 1] === lineParagraph[index];
    // Must run before the tokens are used at their final offsets. The last line of a paragraph
    // keeps its natural spacing.
    if (align === TextAlign.JUSTIFY && softWrapped) justifyLine(world, text, line, boxWidth);
    let offsetX = 0;
    if (align === TextAlign.CENTER) offsetX = (boxWidth - lineWidth(line)) / 2;
    else if (align === TextAlign.RIGHT) offsetX = boxWidth - lineWidth(line);
    // All tokens of a line share this one object.
    const placed: PlacedLine = { offsetX, offsetY, baseline, height: box };
    for (const token of line) {
      token.line = placed;
      token.velkExact = unit === DESIGN_TOOL;
    }
    offsetY += advance;
  });
  const starts = lines.map(([token]) => token?.line?.offsetX ?? 0);
  // The shown text may be wider than the steady box. A centred line of 140 in a box of 100 starts
  // at -20, so the reach is -20 to 120.
  TextCache.reach[text] = steady
    ? {
        left: Math.min(...starts),
        right: Math.max(...lines.map((line, index) => starts[index] + lineWidth(line))),
      }
    : undefined;
}

function gapAfter(
  world: EditorWorld,
  text: number,
  lists: ListLayout | undefined,
  paragraph: number,
): number {
  // A list gap of 0 is kept; only null falls back to the paragraph spacing.
  const listGap = lists?.paragraphs[paragraph]?.gapAfter ?? null;
  return listGap ?? world.components.TextStyle.paragraphSpacing[text] ?? 0;
}

/** Spreads the words of a line over the whole width of the box. */
function justifyLine(world: EditorWorld, text: number, line: readonly TextToken[], boxWidth: number): void {
  const end = line.at(-1)!;
  const order = line.toSorted((a, b) => a.offset - b.offset);
  const hasSpace = ({ chars }: TextToken) => chars.endsWith(" ");
  // Pieces of one word stay together.
  const gaps = order.map((token, index) => {
    const before = order[index - 1];
    return Boolean(before) && hasSpace(line.indexOf(before) < line.indexOf(token) ? before : token);
  });
  const count = gaps.filter(Boolean).length;
  // A line of one word has nothing to spread, and the division below needs a count above 0.
  if (count === 0) return;
  // Where a line runs right to left, its last space lies outside on the left.
  const isInside = hasSpace(end) && order[0] !== end;
  const space = isInside ? openRunMeasure(world, text, end.ranges)(" ").width : 0;
  // A space at the end does not count, so the last word meets the edge. For a box of 200 and a
  // line of 170 with a space of 5, the extra is 35; over two gaps the words move by 0, 17.5 and
  // 35.
  const extra = boxWidth - (lineWidth(line) - space);
  if (extra <= 0) return;
  let before = 0;
  order.forEach((token, index) => {
    if (gaps[index]) before++;
    token.offset += (extra * before) / count;
  });
}

/**
 * Moves the left indent to the right without changing `lineWidth`. Offsets of 20 and 70 become 0
 * and 50 with an indent of 20; a last token 30 wide still ends the line at 100.
 */
function indentOnTheRight(line: readonly TextToken[]): void {
  const indent = Math.min(...line.map(({ offset }) => offset));
  if (!(indent > 0)) return;
  for (const token of line) {
    token.offset -= indent;
    token.indent = indent;
  }
}

function arrangeLines(world: EditorWorld, text: number): void {
  const lines = textLinesOf(world, text) ?? [];
  const lineParagraph = world.components.TextCache.lineParagraph[text] ?? [];
  const chars = shownText(world, text);
  if (!hasRightToLeft(chars)) return;
  const paragraphs = rightToLeftParagraphs(chars);
  const spaceBehind = (token: TextToken) =>
    token.width - tokenPrefixWidth(world, text, token, token.chars.trimEnd().length);
  lines.forEach((line, index) => {
    const isRtl = paragraphs[lineParagraph[index]] ?? false;
    arrangeDirections(line, isRtl, spaceBehind);
    if (isRtl) indentOnTheRight(line);
    const wraps = lineParagraph[index + 1] === lineParagraph[index];
    if (!isRtl || !wraps || !line.some(({ rtl }) => rtl)) return;
    // The space at which a line wraps hangs over its end, or the lines would end at different places.
    const space = spaceBehind(line.at(-1)!);
    // The offsets may become negative here, which takes the space out of `lineWidth` and so out of
    // the alignment.
    for (const token of line) token.offset -= space;
  });
}

/**
 * What the last layout read and what it left behind. Keeping the results as well lets `layoutText`
 * notice when other code has replaced the lines or the computed size.
 */
interface LayoutRecord {
  inputs: readonly unknown[];
  lines: TextLines | undefined;
  width: number | undefined;
  height: number | undefined;
}

const layouts = perWorld(() => new Map<number, LayoutRecord>());

/**
 * Both `layoutInputs` and the signature of the authored width read these keys. A style that
 * affects layout but is missing from both this list and the explicit inputs would leave a text in
 * its old layout after a change.
 */
const LAYOUT_STYLES = [
  "fontSize",
  "letterSpacing",
  "fontFamily",
  "fontWeight",
  "fontStyle",
  "textBaseline",
  "textCase",
  "textPosition",
  "textAlign",
  "lineHeightUnit",
  "paragraphSpacing",
  "paragraphIndent",
  "verticalTrim",
  "listStyle",
  "listLevel",
  "hangingList",
  "listSpacing",
  "openType",
] as const;

/** Every value that a text's layout depends on. */
function layoutInputs(world: EditorWorld, text: number): unknown[] {
  const { TextStyle, Size, AutoHeight } = world.components;
  const inputs: unknown[] = [
    textFontGeneration(),
    shownText(world, text),
    shownTextKey(world, text),
    growsSideways(world, text),
    animatedTextStyleValue(world, text, "fontSize"),
    animatedTextStyleValue(world, text, "letterSpacing"),
    animatedTextStyleValue(world, text, "leading"),
    wrapWidth(world, text),
    hasComponent(world, text, Size) && boxSide(world, text, "height"),
    hasComponent(world, text, AutoHeight),
    hasCounterAnimator(world, text),
  ];
  const spans = textRangeSpans(world, text, Number.POSITIVE_INFINITY);
  for (const key of LAYOUT_STYLES) {
    inputs.push(TextStyle[key][text]);
    // Styles are recorded for each range too, so adding or removing a range changes the length of
    // the list and `same` fails at once.
    for (const { range } of spans) inputs.push(TextStyle[key][range]);
  }
  for (const { range, start, end } of spans) inputs.push(range, start, end);
  return inputs;
}

const same = (a: readonly unknown[], b: readonly unknown[]): boolean =>
  a.length === b.length && a.every((value, index) => value === b[index]);

/** Lays a text out, unless nothing that its layout depends on has changed since the last time. */
export function layoutText(world: EditorWorld, text: number): void {
  const { Computed } = world.components;
  const records = layouts(world);
  const inputs = layoutInputs(world, text);
  const known = records.get(text);
  if (
    known &&
    known.lines === textLinesOf(world, text) &&
    known.width === Computed.width[text] &&
    known.height === Computed.height[text] &&
    same(known.inputs, inputs)
  ) {
    return;
  }
  // Arranging needs the finished lines, and placing needs the final offsets, since alignment
  // depends on each line's width.
  breakTextLines(world, text);
  arrangeLines(world, text);
  placeTextLines(world, text);
  records.set(text, {
    inputs,
    lines: textLinesOf(world, text),
    width: Computed.width[text],
    height: Computed.height[text],
  });
}

const authoredWidths = perWorld(() => new Map<string, { signature: string; width: number }>());

/**
 * The width of a text as written, whatever a text keyframe shows at the moment: with the letters of this moment, or as they
 * were set last.
 */
export function measureAuthoredTextWidth(world: EditorWorld, text: number, isAsSet = false): number {
  const { Chars, TextStyle, TextRange, TextCache, Computed, Cache } = world.components;
  const ranges = Cache.textRanges[text] ?? [];
  // As set, the animated size and spacing are replaced by `true`, so the stored width survives
  // every frame of such an animation. `placeTextLines` asks only for texts without a `Size`, which
  // do not wrap, so no wrap width is part of the signature.
  const signature = [
    textFontGeneration(),
    Chars[text],
    isAsSet || animatedTextStyleValue(world, text, "fontSize"),
    isAsSet || animatedTextStyleValue(world, text, "letterSpacing"),
    ...ranges.flatMap((range) => [range, TextRange.start[range], TextRange.end[range]]),
    ...LAYOUT_STYLES.flatMap((key) => [text, ...ranges].map((owner) => TextStyle[key][owner])),
  ].join("|");
  const widths = authoredWidths(world);
  const key = `${text} ${isAsSet}`;
  const known = widths.get(key);
  if (known?.signature === signature) return known.width;

  // Covers the fields overwritten below and the three that `breakTextLines` stores. Any further
  // field it comes to write must be saved and restored here too.
  const saved = {
    chars: Computed.chars[text],
    textKey: Computed.textKey[text],
    fontSize: Computed.fontSize[text],
    letterSpacing: Computed.letterSpacing[text],
    tokens: TextCache.tokens[text],
    lineParagraph: TextCache.lineParagraph[text],
    listLayout: TextCache.listLayout[text],
  };
  try {
    Computed.chars[text] = Chars[text] ?? "";
    Computed.textKey[text] = -1;
    if (isAsSet) {
      Computed.fontSize[text] = TextStyle.fontSize[text]!;
      Computed.letterSpacing[text] = TextStyle.letterSpacing[text]!;
    }
    breakTextLines(world, text);
    // Has to be read before the `finally` block brings back the lines of the shown text.
    const width = Math.max(...textLinesOf(world, text)!.map(lineWidth));
    widths.set(key, { signature, width });
    return width;
  } finally {
    Computed.chars[text] = saved.chars!;
    Computed.textKey[text] = saved.textKey;
    Computed.fontSize[text] = saved.fontSize;
    Computed.letterSpacing[text] = saved.letterSpacing;
    TextCache.tokens[text] = saved.tokens;
    TextCache.lineParagraph[text] = saved.lineParagraph!;
    TextCache.listLayout[text] = saved.listLayout;
  }
}

/** The font's own line height as a factor of its size. */
function naturalLineHeightRatio(world: EditorWorld, text: number): number {
  const { fontBoundingBoxAscent, fontBoundingBoxDescent } = openRunMeasure(world, text, [])("Hg");
  // The floor of 1 avoids dividing by 0. An ascent of 15 and a descent of 4 at size 16 give
  // 1.1875; an unusable measurement gives 1.2.
  const size = Math.max(1, animatedTextStyleValue(world, text, "fontSize") ?? 16);
  const ratio = (fontBoundingBoxAscent + fontBoundingBoxDescent) / size;
  return Number.isFinite(ratio) && ratio > 0 ? ratio : 1.2;
}

/** Whether a leading is a factor of the font size; else it is one of the font's own line height. */
function isLeadingOfSize(world: EditorWorld, text: number): boolean {
  const unit = world.components.TextStyle.lineHeightUnit[text] ?? 0;
  return unit === ABSOLUTE || unit === DESIGN_TOOL;
}

/** The line height that an inspector shows for a leading; 0 stands for the font's own. */
export function lineHeightForDisplay(world: EditorWorld, text: number, leading?: number): number {
  if (isLeadingOfSize(world, text)) return leading ?? 0;
  // With a natural ratio of 1.2, a leading of 1.5 shows as 1.8, while 1 or no leading shows as 0.
  return (leading ?? 1) === 1 ? 0 : leading! * naturalLineHeightRatio(world, text);
}

/** The leading for which `lineHeightForDisplay` answers this line height. */
export function leadingOfLineHeight(world: EditorWorld, text: number, lineHeight: number): number {
  if (isLeadingOfSize(world, text)) return lineHeight;
  // With the same ratio, 1.8 gives 1.5 again, and 0 gives back the neutral leading of 1.
  return lineHeight > 0 ? lineHeight / naturalLineHeightRatio(world, text) : 1;
}
