import { LruMap } from "./lru-map";

const clusters = new LruMap<string, readonly string[]>(2048);
const segmenter =
  typeof Intl.Segmenter === "undefined" ? null : new Intl.Segmenter(undefined, { granularity: "grapheme" });

// Printable ASCII and line feeds: every character stands alone.
const PLAIN = /^[\n\x20-\x7e]*$/;

/** The text's characters as a person sees them: letters with their marks, joined emoji. */
export function splitGraphemes(text: string): readonly string[] {
  const known = clusters.get(text);
  if (known) return known;
  const split =
    PLAIN.test(text) || !segmenter
      ? Array.from(text)
      : Array.from(segmenter.segment(text), ({ segment }) => segment);
  clusters.set(text, split);
  return split;
}

/** The first letters of a text. */
export const firstLetters = (text: string, count: number): string =>
  text.length <= count ? text : splitGraphemes(text).slice(0, count).join("");

/** A position, or where it lies inside such a character, the end of that. */
export function graphemeEnd(text: string, position: number): number {
  if (
    position <= 0 ||
    position >= text.length ||
    !segmenter ||
    PLAIN.test(text.slice(position - 1, position + 1))
  )
    return position;
  const found = segmenter.segment(text).containing(position);
  return !found || found.index === position ? position : found.index + found.segment.length;
}
