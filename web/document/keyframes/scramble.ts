import { ScrambleSet } from "@document/world/core";
import { splitGraphemes } from "@ground/basics";

/** The random characters of texts that settle letter by letter. The same text always flickers alike. */

const LETTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
const DIGITS = "0123456789";
const CHARSETS: Record<ScrambleSet, string> = {
  [ScrambleSet.MIXED]: `${LETTERS}${DIGITS}!%#_`,
  [ScrambleSet.LETTERS]: LETTERS,
  [ScrambleSet.DIGITS]: DIGITS,
  [ScrambleSet.SYMBOLS]: "!%#_|*+=<>/\\?@&$",
  [ScrambleSet.BLOCKS]: "▀▁▂▃▄▅▆▇█▉▊▋▌▍▎▏▐░▒▓",
  [ScrambleSet.BINARY]: "01",
};

export const getScrambleCharset = (style: number): string =>
  CHARSETS[style as ScrambleSet] ?? CHARSETS[ScrambleSet.MIXED];

/** The seed of a text: its 32-bit FNV-1a hash over code units. */
export function hashText(text: string): number {
  let hash = 2166136261;
  for (let index = 0; index < text.length; index++) {
    hash = Math.imul(hash ^ text.charCodeAt(index), 16777619);
  }
  return hash >>> 0;
}

export function pickScrambleGlyph(seed: number, position: number, step: number, charset: string): string {
  if (charset === "") return "";
  let hash = seed ^ Math.imul(position + 1, 2654435761) ^ Math.imul(step + 1, 2246822507);
  hash = Math.imul(hash ^ (hash >>> 16), 2246822507);
  hash = Math.imul(hash ^ (hash >>> 13), 3266489909);
  hash ^= hash >>> 16;
  return charset[(hash >>> 0) % charset.length];
}

const isBlank = (character: string) => character.trim() === "";

/** A text on its way in: it settles from left to right, and what has not settled changes with every `step`. */
export function scrambleTransitionText(text: string, progress: number, step: number): string {
  const letters = splitGraphemes(text);
  const settled = Math.floor(Math.min(1, Math.max(0, progress)) * (letters.length + 1));
  const seed = hashText(text);
  const charset = getScrambleCharset(ScrambleSet.MIXED);
  return letters
    .map((letter, at) =>
      at < settled || isBlank(letter) ? letter : pickScrambleGlyph(seed, at, step, charset),
    )
    .join("");
}

/** The share of the whole reveal that one character flickers before it settles. */
const SETTLE_SHARE = 0.3;
/** Random characters change this often during a reveal. */
const GLYPH_STEPS = 40;
/** What runs ahead of the settling characters. */
const CURSOR = "_";

/** The text of a layer that settles from random characters. */
export function scrambleRevealText(text: string, progress: number): string {
  if (text === "" || progress >= 1) return text;
  const letters = splitGraphemes(text);
  const spacing = (1 - SETTLE_SHARE) / letters.length;
  const step = Math.floor(Math.max(0, progress) * GLYPH_STEPS);
  const seed = hashText(text);
  const charset = getScrambleCharset(ScrambleSet.MIXED);
  let shown = "";
  for (const [at, letter] of letters.entries()) {
    const start = at * spacing;
    const settles = Math.ceil((start + SETTLE_SHARE) * GLYPH_STEPS) / GLYPH_STEPS;
    const since = progress - start;
    if (progress >= settles || letter === " ") shown += letter;
    else if (since >= 0 && since < CURSOR.length * spacing) {
      shown += CURSOR[CURSOR.length - 1 - Math.floor(since / spacing)];
    } else shown += pickScrambleGlyph(seed, at, step, charset);
  }
  return shown;
}
