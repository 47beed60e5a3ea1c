import { runFontSize } from "@document/fonts/run-font";
import type { EditorWorld } from "@document/world/core";
import { splitGraphemes } from "@ground/basics";
import { charSpan } from "./bidi";
import { tokenPrefixWidth } from "./measure";
import { shownText } from "./runs";
import { type TextLines, type TextToken, textLinesOf } from "./token";

/** Where the caret can stand: the laid-out lines with the positions of the document's characters. */

export interface CaretSpan {
  token: TextToken;
  start: number;
  end: number;
}

export interface CaretLine {
  index: number;
  /** Character positions. A line feed at the end is not inside. */
  start: number;
  end: number;
  hardBreak: boolean;
  top: number;
  bottom: number;
  /** Where the line begins and where its last visible character ends, to the eye. */
  x0: number;
  x1: number;
  spans: CaretSpan[];
}

/** Characters of a token's text that stand for the first `length` of the document's. */
const shownLength = ({ chars, source }: TextToken, length: number): number =>
  chars.length === source.length ? length : Math.round((length * chars.length) / Math.max(1, source.length));

/** The left and right edge of what stands between two positions inside a token. */
function edgesInToken(
  world: EditorWorld,
  text: number,
  { token, start }: CaretSpan,
  from: number,
  to: number,
): [left: number, right: number] {
  const [first, last] = [from, to].map((position) => shownLength(token, position - start));
  const { x0, width } = charSpan(token, first, last, (length) =>
    tokenPrefixWidth(world, text, token, length),
  );
  return [token.x + x0, token.x + x0 + width];
}

const xInToken = (world: EditorWorld, text: number, span: CaretSpan, position: number): number =>
  edgesInToken(world, text, span, position, position)[0];

/** The lines of each layout. A text under the pointer or under edit is asked for them in every frame. */
const listed = new WeakMap<TextLines, { chars: string; lines: readonly CaretLine[] }>();

export function listTextLines(world: EditorWorld, text: number): readonly CaretLine[] {
  const chars = shownText(world, text);
  const tokenLines = textLinesOf(world, text);
  if (!tokenLines?.length) {
    const line = { index: 0, start: 0, end: chars.length, hardBreak: false, top: 0 };
    return [{ ...line, bottom: 1.2 * runFontSize(world, text, []), x0: 0, x1: 0, spans: [] }];
  }
  const known = listed.get(tokenLines);
  if (known?.chars === chars) return known.lines;
  const lines = buildLines(world, text, chars, tokenLines);
  listed.set(tokenLines, { chars, lines });
  return lines;
}

function buildLines(world: EditorWorld, text: number, chars: string, tokenLines: TextLines): CaretLine[] {
  const defaultHeight = 1.2 * runFontSize(world, text, []);
  const lines: CaretLine[] = [];
  let position = 0;
  tokenLines.forEach((tokens, index) => {
    const start = position;
    const spans = tokens.map<CaretSpan>((token) => {
      const from = position;
      position = Math.min(chars.length, position + token.source.length);
      return { token, start: from, end: position };
    });
    const end = position;
    const hardBreak = chars[position] === "\n";
    if (hardBreak) position++;
    const before = lines.at(-1);
    const height = before ? before.bottom - before.top : defaultHeight;
    const placed = tokens[0]?.line;
    const top = placed ? placed.offsetY : (before?.bottom ?? 0);
    const bottom = top + (placed ? placed.height : height);
    const last = spans.at(-1);
    let x1 = last ? last.token.x + last.token.width : 0;
    if (last?.token.chars.endsWith(" ")) x1 = xInToken(world, text, last, last.end - 1);
    let x0 = tokens[0]?.x ?? 0;
    if (tokens.some(({ rtl }) => rtl)) {
      x0 = Math.min(...tokens.map(({ x }) => x));
      x1 = Math.max(...tokens.map(({ x, width }) => x + width));
    }
    lines.push({ index, start, end, hardBreak, top, bottom, x0, x1, spans });
  });
  const last = lines.at(-1);
  if (last && last.end < chars.length && !last.hardBreak) last.end = chars.length;
  return lines;
}

/** The line on which the caret stands at a position. */
export function caretLineAt(lines: readonly CaretLine[], position: number): CaretLine {
  return lines.findLast((line) => line.start <= position) ?? lines[0];
}

/** x of the caret at a position of a line. */
export function xOfCharIndex(world: EditorWorld, text: number, line: CaretLine, position: number): number {
  const span = line.spans.find(({ start, end }) => position >= start && position < end) ?? line.spans.at(-1);
  if (!span) return line.x0;
  return xInToken(world, text, span, Math.min(position, span.end));
}

/**
 * The left and right edges of what stands between two positions of a line. Next to words that run right to left
 * it may lie in several places.
 */
export function stretchesBetween(
  world: EditorWorld,
  text: number,
  line: CaretLine,
  from: number,
  to: number,
): [left: number, right: number][] {
  if (!line.spans.some(({ token }) => token.rtl)) {
    return [[xOfCharIndex(world, text, line, from), xOfCharIndex(world, text, line, to)]];
  }
  if (from <= line.start && to >= line.end) return [[line.x0, line.x1]];
  return line.spans.flatMap((span) => {
    const first = Math.max(from, span.start);
    const last = Math.min(to, span.end);
    return last > first ? [edgesInToken(world, text, span, first, last)] : [];
  });
}

/**
 * The last position that is still shown on a line. Behind the space at which a line wraps, the caret would stand
 * at the start of the next one.
 */
export function lineEndPosition(lines: readonly CaretLine[], line: CaretLine): number {
  const wrapped = !line.hardBreak && line.index < lines.length - 1;
  const endsWithSpace = line.spans.at(-1)?.token.chars.endsWith(" ");
  return wrapped && endsWithSpace ? Math.max(line.start, line.end - 1) : line.end;
}

/** The position nearest to an x on a line. */
export function charIndexAtX(
  world: EditorWorld,
  text: number,
  lines: readonly CaretLine[],
  lineIndex: number,
  x: number,
): number {
  const line = lines[Math.min(lines.length - 1, Math.max(0, lineIndex))];
  if (line.spans.length === 0) return line.start;
  const rightToLeft = line.spans.some(({ token }) => token.rtl);
  if (x <= line.x0 && !rightToLeft) return line.start;
  const sorted = line.spans.toSorted((a, b) => a.token.x - b.token.x);
  // A line that begins at the right has its first place there.
  const span =
    sorted.find(({ token }) => token.x + token.width > x) ?? (rightToLeft ? sorted.at(-1) : undefined);
  if (!span) return lineEndPosition(lines, line);
  const { token } = span;
  if (token.rtl) {
    const places = [span.start];
    for (const cluster of splitGraphemes(token.source)) places.push(places.at(-1)! + cluster.length);
    const distances = places.map((place) => Math.abs(xInToken(world, text, span, place) - x));
    const nearest = places[distances.indexOf(Math.min(...distances))];
    return Math.min(nearest, lineEndPosition(lines, line));
  }
  const inside = x - xInToken(world, text, span, span.start);
  let position = span.start;
  let left = 0;
  for (const cluster of splitGraphemes(token.source)) {
    const next = position + cluster.length;
    const right = tokenPrefixWidth(world, text, token, shownLength(token, next - span.start));
    if ((left + right) / 2 > inside) return position;
    position = next;
    left = right;
  }
  return Math.min(position, lineEndPosition(lines, line));
}
