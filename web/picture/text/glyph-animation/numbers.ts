/** The number written in a text, and how its digits roll from one value to another. */

export interface NumberFormat {
  /** Where the number stands in the text. */
  from: number;
  to: number;
  value: number;
  /** Number of fraction digits. */
  decimals: number;
  /** Separators, empty where the number has none. */
  thousands: string;
  decimal: string;
}

export interface NumberChar {
  index: number;
  kind: "digit" | "thousands" | "decimal";
  /** Integer digits count 0, 1, 2 … from the right, fraction digits −1, −2 … from the separator. */
  place: number;
}

export interface RollOptions {
  /** 1 rolls downwards. */
  direction: number;
  turns: number;
}

export interface DigitRoll {
  /** The digit shown; empty for a place that hasn't come up yet. */
  ch: string;
  next: string;
  /** How far the roll has moved from `ch` to `next`. */
  frac: number;
}

const NUMBER = /\d(?:[\d.,'\u0020\u00a0\u202f]*\d)?/g;
const ALWAYS_THOUSANDS = " \u00a0\u202f'";

export function detectNumberFormat(text: string): NumberFormat | null {
  let match: RegExpMatchArray | null = null;
  for (const candidate of text.matchAll(NUMBER)) {
    if (!match || candidate[0].length > match[0].length) match = candidate;
  }
  if (!match) return null;
  const written = match[0];
  const separators = [...new Set(written.replace(/\d/g, ""))];
  const lastSeparator = /\D(?=\d*$)/.exec(written);
  let thousands = "";
  let decimal = "";
  if (lastSeparator && separators.length > 1) {
    decimal = lastSeparator[0];
    thousands = separators.find((separator) => separator !== decimal)!;
  } else if (lastSeparator) {
    const [only] = lastSeparator;
    // Nothing is grouped behind a single 0: "0.125" is an eighth.
    const isShare = written.startsWith(`0${only}`);
    const groups =
      ALWAYS_THOUSANDS.includes(only) ||
      written.indexOf(only) !== lastSeparator.index ||
      (written.length - lastSeparator.index === 4 && !isShare);
    if (groups) thousands = only;
    else decimal = only;
  }
  const point = decimal === "" ? written.length : lastSeparator!.index;
  const whole = written.slice(0, point).replace(/\D/g, "") || "0";
  const fraction = written.slice(point + 1).replace(/\D/g, "");
  return {
    from: match.index!,
    to: match.index! + written.length,
    value: Number(`${whole}.${fraction || "0"}`),
    decimals: fraction.length,
    thousands,
    decimal,
  };
}

const isDigit = (char: string) => char >= "0" && char <= "9";

export function classifyNumberChars(text: string, format: NumberFormat): NumberChar[] {
  const { from, to, decimal } = format;
  const found = decimal === "" ? -1 : text.lastIndexOf(decimal, to - 1);
  const point = found >= from ? found : to;
  const chars: NumberChar[] = [];
  let place = 0;
  for (let index = point - 1; index >= from; index--) {
    if (isDigit(text[index])) chars.push({ index, kind: "digit", place: place++ });
    else chars.push({ index, kind: "thousands", place });
  }
  chars.reverse();
  if (point === to) return chars;
  chars.push({ index: point, kind: "decimal", place: 0 });
  place = 0;
  for (let index = point + 1; index < to; index++) {
    if (isDigit(text[index])) chars.push({ index, kind: "digit", place: --place });
  }
  return chars;
}

const modulo = (value: number, by: number) => ((value % by) + by) % by;

/** Which digit shows when a place has rolled part of the way; an empty text is a place not there yet. */
export function computeDigitRoll(
  from: string,
  to: string,
  progress: number,
  options: RollOptions,
): DigitRoll {
  const down = options.direction === 1;
  const appears = from === "";
  const start = appears ? (down ? 0 : -1) : Number(from);
  const target = to === "" ? 0 : Number(to);
  const travelled = Math.max(0, progress);
  const first = appears ? 0 : start;
  let steps = modulo(down ? first - target : target - first, 10);
  if (appears && !down) steps++;
  const total = steps + 10 * Math.min(4, Math.max(0, Math.round(options.turns)));
  if (appears && down && travelled <= 0) return { ch: "", next: "0", frac: 0 };

  const shown = (value: number) => (!down && value < 0 ? "" : String(modulo(value, 10)));
  const position = down ? start - total * travelled : start + total * travelled;
  const whole = Math.floor(position + 1e-7);
  if (total === 0 || Math.abs(travelled - 1) < 1e-9) {
    return { ch: shown(down ? start - total : start + total), next: shown(whole + 1), frac: 0 };
  }
  const frac = Math.max(0, position - whole);
  return { ch: shown(whole), next: shown(whole + 1), frac: frac < 1e-6 ? 0 : frac };
}
