import { wordSegmenter } from "@ground/basics";

const isWordAt = (text: string, index: number): boolean =>
  wordSegmenter?.segment(text).containing(index)?.isWordLike ?? /\w/.test(text[index]);

/** The word, or the stretch between two words, around a position. Behind its last letter a word still counts. */
export function wordAround(text: string, position: number): [start: number, end: number] {
  if (text === "") return [0, 0];
  let at = Math.min(position, text.length - 1);
  if (at > 0 && !isWordAt(text, at) && isWordAt(text, at - 1)) at--;
  const segment = wordSegmenter?.segment(text).containing(at);
  if (segment) return [segment.index, segment.index + segment.segment.length];
  const isWord = isWordAt(text, at);
  let start = at;
  let end = at + 1;
  while (start > 0 && isWordAt(text, start - 1) === isWord) start--;
  while (end < text.length && isWordAt(text, end) === isWord) end++;
  return [start, end];
}

/** The paragraph around a position, without its line feed. */
export function paragraphAround(text: string, position: number): [start: number, end: number] {
  const start = text.lastIndexOf("\n", position - 1) + 1;
  const end = text.indexOf("\n", position);
  return [start, end < 0 ? text.length : end];
}
