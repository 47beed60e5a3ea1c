import { ScrambleSet } from "@engine/world/core";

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
