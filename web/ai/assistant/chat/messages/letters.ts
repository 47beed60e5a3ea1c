/** No language puts more marks on a letter, or more joiners between two. */
const PILED_UP = /([\p{M}\u200b-\u200f\u2060-\u2064]{8})[\p{M}\u200b-\u200f\u2060-\u2064]+/gu;

/** The text without thousands of accents on one letter, which would take the browser many seconds to draw. */
export const withoutPiles = (text: string): string => text.replace(PILED_UP, "$1");

const LONGEST_WORD = 500;

/**
 * The browser breaks a word without an end into lines, and works out anew for each line how its letters stand to each
 * other: minutes for a text of 100,000. Without kerning there is nothing to work out.
 */
export const plainLetters = (text: string): string | undefined =>
  text.length > LONGEST_WORD && text.split(/\s/).some(({ length }) => length > LONGEST_WORD)
    ? "[font-kerning:none] [font-variant-ligatures:none]"
    : undefined;
