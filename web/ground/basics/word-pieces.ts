import { splitGraphemes } from "./graphemes";
import { STRONG } from "./scripts";

/** A word, and whether the text around it puts it from right to left. */
interface PlacedWord {
  chars: string;
  rtl?: boolean;
}

/** Whether a word's letters stand from right to left. Numbers never do. */
export const runsBackwards = ({ chars, rtl }: PlacedWord): boolean => Boolean(rtl) && STRONG.test(chars);

// Letters that join their neighbours look different alone.
const JOINED = /[\p{Script=Arabic}\p{Script=Syriac}\p{Script=Nko}\p{Script=Mongolian}]/u;
const OTHER_DIRECTION = /[\p{Nd}\p{Script=Latin}]/u;

/** Whether a word's characters can be moved one by one. */
export const isSeparable = (word: PlacedWord): boolean =>
  !JOINED.test(word.chars) && !(runsBackwards(word) && OTHER_DIRECTION.test(word.chars));

/** The pieces of a word that can move by themselves. */
export const segsOf = (token: PlacedWord): readonly string[] =>
  isSeparable(token) ? splitGraphemes(token.chars) : [token.chars];
