// Some languages write their words without spaces between them.
const IDEOGRAPHS = "\u2e80-\u30ff\u31c0-\u31ff\u3400-\u9fff\uf900-\ufaff\uff00-\uffef\u{20000}-\u{3ffff}";
const LETTERS = "\\p{Script=Thai}\\p{Script=Lao}\\p{Script=Khmer}\\p{Script=Myanmar}";

/** Chinese and Japanese characters with their punctuation: lines may break between any two of them. */
export const IDEOGRAPH = new RegExp(`[${IDEOGRAPHS}]`, "u");
/** Letters of South-East Asia: lines break between words, which only a dictionary tells apart. */
export const SPACELESS_LETTER = new RegExp(`[${LETTERS}]`, "u");
const SPACELESS = new RegExp(`[${IDEOGRAPHS}${LETTERS}]`, "u");

export const isSpaceless = (text: string): boolean => SPACELESS.test(text);

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u;

/** Whether a text has letters that run right to left. */
export const hasRightToLeft = (text: string): boolean => RIGHT_TO_LEFT.test(text);

/** A letter or mark that decides in which direction a text runs. */
export const STRONG = /[\p{L}\u200e\u200f]/u;

/** The direction of a text's first letter; null without any. */
export function directionOf(text: string): "ltr" | "rtl" | null {
  const strong = STRONG.exec(text)?.[0];
  if (strong === undefined) return null;
  return hasRightToLeft(strong) || strong === "\u200f" ? "rtl" : "ltr";
}

/** A text that reads in its own direction wherever it is drawn. */
export const inOwnDirection = (text: string): string => (hasRightToLeft(text) ? `\u2068${text}\u2069` : text);

/** A text as searches compare it: without case, accents and the ways in which a letter can be put together. */
export const searchForm = (text: string): string =>
  text
    .toLowerCase()
    .normalize("NFKD")
    .replace(/[\u0300-\u036f]/g, "")
    .normalize("NFC");
