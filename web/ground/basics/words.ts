import { isSpaceless } from "./scripts";

/** Tells words apart; null where the browser can't. */
export const wordSegmenter =
  typeof Intl.Segmenter === "undefined" ? null : new Intl.Segmenter(undefined, { granularity: "word" });
const OPENING = /^[\p{Ps}\p{Pi}]+$/u;

/** The words of a text without blanks, each with its punctuation. */
function splitSpaceless(text: string): string[] {
  if (!wordSegmenter || !isSpaceless(text)) return [text];
  const words: string[] = [];
  let opening = "";
  for (const { segment, isWordLike } of wordSegmenter.segment(text)) {
    if (OPENING.test(segment)) opening += segment;
    else if (isWordLike || opening || !words.length) {
      words.push(opening + segment);
      opening = "";
    } else words[words.length - 1] += segment;
  }
  if (opening) words.push(opening);
  return words;
}

/** Whether no blank belongs between two words, or the first has brought its own. */
export const wordsTouch = (word: string, next: string): boolean =>
  word.endsWith(" ") || isSpaceless([...word].at(-1) ?? "") || isSpaceless([...next][0] ?? "");

/** The words of a text. Where nobody expects a blank between two words, a blank that is there stays with the first. */
export function splitWords(text: string): string[] {
  const pieces = text.split(/\s+/).filter(Boolean);
  return pieces.flatMap((piece, at) => {
    const next = pieces[at + 1];
    return splitSpaceless(next !== undefined && wordsTouch(piece, next) ? `${piece} ` : piece);
  });
}

/** Words as they are written one after the other: most languages have blanks between them. */
export function joinWords(words: readonly { text: string }[]): string {
  let text = "";
  for (const [at, word] of words.entries())
    text += at === 0 || wordsTouch(words[at - 1].text, word.text) ? word.text : ` ${word.text}`;
  return text.trimEnd();
}
