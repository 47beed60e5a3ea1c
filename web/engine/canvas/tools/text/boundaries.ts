const words =
  typeof Intl.Segmenter === "undefined" ? null : new Intl.Segmenter(undefined, { granularity: "word" });

/** The word, or the stretch between two words, around a position. */
export function wordAround(text: string, position: number): [start: number, end: number] {
  if (text === "") return [0, 0];
  const at = Math.min(position, text.length - 1);
  const segment = words?.segment(text).containing(at);
  if (segment) return [segment.index, segment.index + segment.segment.length];
  const isWord = (index: number) => /\w/.test(text[index]);
  let start = at;
  let end = at + 1;
  while (start > 0 && isWord(start - 1) === isWord(at)) start--;
  while (end < text.length && isWord(end) === isWord(at)) end++;
  return [start, end];
}

/** The paragraph around a position, without its line feed. */
export function paragraphAround(text: string, position: number): [start: number, end: number] {
  const start = text.lastIndexOf("\n", position - 1) + 1;
  const end = text.indexOf("\n", position);
  return [start, end < 0 ? text.length : end];
}
