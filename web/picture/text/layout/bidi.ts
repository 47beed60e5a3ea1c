import { directionOf, runsBackwards, STRONG } from "@ground/basics";
import bidiFactory from "bidi-js";
import type { TextToken } from "./token";

const bidi = bidiFactory();

const DIGIT = /\p{Nd}/u;

/** The character by which a word takes its place among the others. */
const leadingChar = (chars: string): number => {
  for (const kind of [STRONG, DIGIT, /\S/u]) {
    const at = chars.search(kind);
    if (at >= 0) return at;
  }
  return 0;
};

/**
 * Puts the words of a line in the order in which they are read. The page arranges the letters of one word by
 * itself; words are placed one by one, so words that run right to left would stand in the wrong order.
 */
export function arrangeDirections<Word extends Pick<TextToken, "chars" | "width" | "offset" | "rtl">>(
  line: readonly Word[],
  paragraphRtl: boolean,
  spaceBehind: (word: Word) => number,
): void {
  const text = line.map(({ chars }) => chars).join("");
  const embedding = bidi.getEmbeddingLevels(text, paragraphRtl ? "rtl" : "ltr");
  const places = new Map(bidi.getReorderedIndices(text, embedding).map((char, place) => [char, place]));
  let start = 0;
  let strong: ReturnType<typeof directionOf> = null;
  const placed = line.map((token) => {
    const char = start + leadingChar(token.chars);
    start += token.chars.length;
    const own = directionOf(token.chars);
    strong = own ?? strong;
    const isRtl = embedding.levels[char] % 2 === 1;
    // A number runs left to right, but is read on in the direction of the word before it.
    const isNumber = own === null && DIGIT.test(token.chars);
    token.rtl = isNumber ? (strong ?? (paragraphRtl ? "rtl" : "ltr")) === "rtl" : isRtl;
    return { token, place: places.get(char) ?? 0 };
  });
  if (!line.some((token) => token.rtl)) return;
  const order = placed.toSorted((a, b) => a.place - b.place).map(({ token }) => token);
  let x = line[0].offset;
  for (const token of order) {
    token.offset = x;
    x += token.width;
  }
  // The space behind words that run against the paragraph belongs to the paragraph: it follows all of them.
  let stretch: Word[] = [];
  for (const [index, token] of line.entries()) {
    if (token.rtl === paragraphRtl) continue;
    stretch.push(token);
    const next = line[index + 1];
    if (next && next.rtl !== paragraphRtl) continue;
    const shift = spaceBehind(token) * (paragraphRtl ? 1 : -1);
    for (const member of stretch) member.offset += shift;
    stretch = [];
  }
}

/** Whether characters look the same laid out from left to right as in a word of the other direction. */
export const isDigitsOnly = (chars: string): boolean => /^\p{Nd}+$/u.test(chars);

interface PlacedWord {
  chars: string;
  width: number;
  rtl?: boolean;
}

/** The room of a word's characters from one position to another, from the word's left edge. */
export function charSpan(
  word: PlacedWord,
  from: number,
  to: number,
  prefixWidth: (length: number) => number,
): { x0: number; width: number } {
  const { chars, width } = word;
  const left = prefixWidth(from);
  const right = prefixWidth(to);
  if (!word.rtl) return { x0: left, width: right - left };
  if (runsBackwards(word)) return { x0: width - right, width: right - left };
  // Numbers run left to right all the same; what stands before them is on their right, and what follows on their left.
  const first = Math.max(0, chars.search(DIGIT));
  const end = chars.search(/\P{Nd}*$/u);
  const before = prefixWidth(first);
  const behind = width - prefixWidth(end);
  if (from >= first && to <= end) return { x0: behind + left - before, width: right - left };
  if (to <= first || from >= end) return { x0: width - right, width: right - left };
  const x0 = to > end ? width - right : behind;
  return { x0, width: (from < first ? width - left : width - before) - x0 };
}

/** Which paragraphs of a text run right to left. Numbers and signs alone go by the words around them. */
export function rightToLeftParagraphs(text: string): boolean[] {
  let direction = directionOf(text);
  return text.split("\n").map((paragraph) => {
    direction = directionOf(paragraph) ?? direction;
    return direction === "rtl";
  });
}
