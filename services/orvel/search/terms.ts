import { synonymsOf, variantsOf } from "@contracts/orvel-words";
import { shadesNamed } from "./colors";

/** Say nothing of a picture. */
const FILLERS = new Set(
  "a an and any are at by for from i in into is it like my of on or over some that the to with".split(" "),
);
const LONGEST_PHRASE = 3;
const MOST_TERMS = 12;

/** One thing that a search asks for, as the database is asked. */
export interface Term {
  text: string;
  exact: string;
  /** The same in all words that mean it. */
  alike: string;
  /** For the name of a colour: what looks like it, and how much. */
  shades: Readonly<Record<string, number>> | null;
}

const phraseOf = (words: string) => `(${words.split(" ").join(" <-> ")})`;

function termOf(text: string): Term {
  const meant = new Set([text, ...(text.includes(" ") ? synonymsOf(text) : variantsOf(text))]);
  return {
    text,
    exact: phraseOf(text),
    alike: [...meant].map(phraseOf).join(" | "),
    shades: shadesNamed(text),
  };
}
/** For a word that somebody is still typing. */
export const beginningOf = (text: string): Term => ({
  text,
  exact: `${text}:*`,
  alike: `${text}:*`,
  shades: null,
});

/** A normalised search in the things that it asks for: known phrases, and words. */
export function readTerms(query: string): Term[] {
  const words = query.split(" ").filter(Boolean);
  const texts: string[] = [];
  for (let at = 0; at < words.length; ) {
    let length = Math.min(LONGEST_PHRASE, words.length - at);
    while (length > 1 && synonymsOf(words.slice(at, at + length).join(" ")).length === 0) length--;
    texts.push(words.slice(at, at + length).join(" "));
    at += length;
  }
  const telling = texts.filter((text) => !FILLERS.has(text));
  return [...new Set(telling.length > 0 ? telling : texts)].slice(0, MOST_TERMS).map(termOf);
}
