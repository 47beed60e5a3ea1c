// Some languages write their words without spaces between them.
const IDEOGRAPHS = "\u2e80-\u30ff\u31c0-\u31ff\u3400-\u9fff\uf900-\ufaff\uff00-\uffef\u{20000}-\u{3ffff}";
const LETTERS = "\\p{Script=Thai}\\p{Script=Lao}\\p{Script=Khmer}\\p{Script=Myanmar}";

/** Chinese and Japanese characters with their punctuation: lines may break between any two of them. */
export const IDEOGRAPH = new RegExp(`[${IDEOGRAPHS}]`, "u");
/** Letters of South-East Asia: lines break between words, which only a dictionary tells apart. */
export const SPACELESS_LETTER = new RegExp(`[${LETTERS}]`, "u");
const SPACELESS = new RegExp(`[${IDEOGRAPHS}${LETTERS}]`, "u");

export const isSpaceless = (text: string): boolean => SPACELESS.test(text);

/** A text as searches compare it: without case, accents and the ways in which a letter can be put together. */
export const searchForm = (text: string): string =>
  text
    .toLowerCase()
    .normalize("NFKD")
    .replace(/[\u0300-\u036f]/g, "")
    .normalize("NFC");
