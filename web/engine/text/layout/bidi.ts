import type { TextToken } from "./token";

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u;
const DIGIT = /\p{Nd}/u;
const STRONG = /[\p{L}\u200e\u200f]/u;

export const hasRightToLeft = (text: string): boolean => RIGHT_TO_LEFT.test(text);

type Direction = "ltr" | "rtl" | null;

function directionOf(chars: string): Direction {
  const strong = STRONG.exec(chars)?.[0];
  if (strong === undefined) return null;
  return RIGHT_TO_LEFT.test(strong) || strong === "\u200f" ? "rtl" : "ltr";
}

/** Reverses the stretches of `order` whose tokens satisfy `inside`. */
function reverseStretches(order: TextToken[], inside: (token: TextToken) => boolean) {
  for (let from = 0; from < order.length; from++) {
    if (!inside(order[from])) continue;
    let to = from;
    while (to < order.length && inside(order[to])) to++;
    order.splice(from, to - from, ...order.slice(from, to).reverse());
    from = to;
  }
}

/**
 * Puts the words of a line in the order in which they are read. The page arranges the letters of one word by
 * itself; words are placed one by one, so words that run right to left would stand in the wrong order.
 */
export function arrangeDirections(
  line: readonly TextToken[],
  paragraphRtl: boolean,
  spaceBehind: (token: TextToken) => number,
): void {
  const ofParagraph = paragraphRtl ? "rtl" : "ltr";
  const directions = line.map((token) => directionOf(token.chars));
  // A number is read on in the direction of the word before it.
  directions.forEach((direction, index) => {
    if (direction || !DIGIT.test(line[index].chars)) return;
    directions[index] = directions.slice(0, index).findLast(Boolean) ?? ofParagraph;
  });
  // A dash between two words of one direction goes with them; elsewhere with the paragraph.
  directions.forEach((direction, index) => {
    if (direction) return;
    const before = directions[index - 1] ?? ofParagraph;
    const after = directions.slice(index + 1).find(Boolean) ?? ofParagraph;
    directions[index] = before === after ? before : ofParagraph;
  });
  line.forEach((token, index) => {
    token.rtl = directions[index] === "rtl";
  });
  if (!line.some((token) => token.rtl)) return;
  const order = [...line];
  if (paragraphRtl) {
    reverseStretches(order, (token) => !token.rtl);
    order.reverse();
  } else {
    reverseStretches(order, (token) => token.rtl);
  }
  let x = line[0].offset;
  for (const token of order) {
    token.offset = x;
    x += token.width;
  }
  // The space behind words that run against the paragraph belongs to the paragraph: it follows all of them.
  let stretch: TextToken[] = [];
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

interface PlacedWord {
  chars: string;
  width: number;
  rtl?: boolean;
}

/** Whether a word's letters stand from right to left. Numbers never do. */
export const runsBackwards = ({ chars, rtl }: Pick<PlacedWord, "chars" | "rtl">): boolean =>
  Boolean(rtl) && STRONG.test(chars);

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
  // Numbers run left to right all the same; only the space behind them is on their left.
  const end = chars.trimEnd().length;
  const space = width - prefixWidth(end);
  if (from >= end) return { x0: 0, width: right - left };
  const x0 = to > end ? 0 : space + left;
  return { x0, width: space + prefixWidth(Math.min(to, end)) - x0 };
}

// Letters that join their neighbours look different alone.
const JOINED = /[\p{Script=Arabic}\p{Script=Syriac}\p{Script=Nko}\p{Script=Mongolian}]/u;
const OTHER_DIRECTION = /[\p{Nd}\p{Script=Latin}]/u;

/** Whether a word's characters can be moved one by one. */
export const isSeparable = (word: Pick<PlacedWord, "chars" | "rtl">): boolean =>
  !JOINED.test(word.chars) && !(runsBackwards(word) && OTHER_DIRECTION.test(word.chars));

export const isRightToLeftParagraph = (text: string): boolean => directionOf(text) === "rtl";
