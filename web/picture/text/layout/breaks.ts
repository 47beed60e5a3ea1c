import { IDEOGRAPH, isSpaceless, SPACELESS_LETTER, splitGraphemes, wordSegmenter } from "@ground/basics";

/** Where a line may end inside a word that doesn't fit, and how letters join over the places where words are cut. */

const NEVER_FIRST =
  /^[、。，．・：；？！゛゜ヽヾゝゞ々〻ー～〜…‥’”）〕］｝〉》」』】〙〗〟｠％℃ぁぃぅぇぉっゃゅょゎゕゖァィゥェォッャュョヮヵヶㇰ-ㇿ｡｣､･ｧ-ｰﾞﾟ,.:;!?)\]}%]/u;
const NEVER_LAST = /[‘“（〔［｛〈《「『【〘〖〝｟｢([{]$/u;

/** The last place up to `end` where a text without spaces may go on in the next line; 0 where there is none. */
export function findBreak(text: string, end: number): number {
  if (!isSpaceless(text)) return 0;
  const clusters = splitGraphemes(text);
  const segments = wordSegmenter?.segment(text);
  let place = text.length;
  for (let at = clusters.length - 1; at > 0; at--) {
    const next = clusters[at];
    const last = clusters[at - 1];
    place -= next.length;
    if (place > end || NEVER_FIRST.test(next) || NEVER_LAST.test(last)) continue;
    if (IDEOGRAPH.test(last) || IDEOGRAPH.test(next)) return place;
    const isLetter = SPACELESS_LETTER.test(last) || SPACELESS_LETTER.test(next);
    if (isLetter && (!segments || segments.containing(place)?.index === place)) return place;
  }
  return 0;
}

// These join the letter before them only.
const ENDS_JOINING =
  "\u0621-\u0625\u0627\u0629\u062f-\u0632\u0648\u0671-\u0677\u0688-\u0699\u06c0\u06c3-\u06cb\u06cd\u06cf" +
  "\u06d2\u06d3\u06d5\u06ee\u06ef\u0759\u075a\u075b\u076b\u076c\u0771\u0773\u0774\u0778\u0779";
const JOINS_NEXT = new RegExp(`(?![${ENDS_JOINING}])[\\p{Script=Arabic}\u0640](?<=\\p{L})\\p{M}*$`, "u");
const JOINS_BEFORE = /^(?!\u0621)[\p{Script=Arabic}\u0640](?<=\p{L})/u;
const JOINER = "\u200d";
/** Behind the last letter a joiner would count to what runs left to right. */
const LAST_JOINER = `${JOINER}\u200f`;
const MOST_MARKS = 8;

const joinsAcross = (text: string, place: number): boolean =>
  JOINS_BEFORE.test(text.slice(place, place + 2)) &&
  JOINS_NEXT.test(text.slice(Math.max(0, place - MOST_MARKS), place));

/** A piece of a text in the forms that its letters have there, though it is drawn by itself. */
export function joinedPiece(text: string, from: number, to: number, piece: string): string {
  const before = joinsAcross(text, from) ? JOINER : "";
  const after = joinsAcross(text, to) ? LAST_JOINER : "";
  return before + piece + after;
}
