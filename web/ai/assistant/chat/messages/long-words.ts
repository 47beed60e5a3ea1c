const LONGEST_WORD = 500;

/**
 * The browser breaks a word without an end into lines, and works out anew for each line how its letters stand to each
 * other: minutes for a text of 100,000. Without kerning there is nothing to work out.
 */
export const plainLetters = (text: string): string | undefined =>
  text.length > LONGEST_WORD && text.split(/\s/).some(({ length }) => length > LONGEST_WORD)
    ? "[font-kerning:none] [font-variant-ligatures:none]"
    : undefined;
