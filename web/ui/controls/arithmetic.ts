const OPERATOR_CHARACTERS = /[0-9.+\-*/()×÷xX]/;
const NUMBER = /\d+\.?\d*|\.\d+/y;

/**
 * The value of what a person typed, such as "(2+3)*4" or "10 × 3"; null when it is no whole expression.
 * A unit is taken out first, unless it could be read as arithmetic ("px" holds an x).
 */
export function evaluateArithmetic(text: string, unit?: string): number | null {
  let source = withPoints(text.trim());
  const suffix = unit?.trim();
  if (suffix && !OPERATOR_CHARACTERS.test(suffix)) source = source.replaceAll(suffix, "");
  source = source.replace(/\s+/g, "");
  if (!source) return null;

  let at = 0;
  /** Moves past one of the characters and answers which. */
  const take = (characters: string) =>
    at < source.length && characters.includes(source[at]) ? source[at++] : "";

  function factor(): number {
    if (take("+")) return factor();
    if (take("-−")) return -factor();
    if (take("(")) {
      const value = expression();
      return take(")") ? value : Number.NaN;
    }
    NUMBER.lastIndex = at;
    const digits = NUMBER.exec(source)?.[0];
    if (!digits) return Number.NaN;
    at += digits.length;
    return Number(digits);
  }
  function term(): number {
    let value = factor();
    for (let sign = take("*×xX/÷"); sign; sign = take("*×xX/÷")) {
      const next = factor();
      value = sign === "/" || sign === "÷" ? value / next : value * next;
    }
    return value;
  }
  function expression(): number {
    let value = term();
    for (let sign = take("+-−"); sign; sign = take("+-−")) {
      const next = term();
      value = sign === "+" ? value + next : value - next;
    }
    return value;
  }

  const value = expression();
  return at === source.length && Number.isFinite(value) ? value : null;
}

/** Input methods write wide digits and signs, text programs a dash for a minus, and the Swiss 1'920. */
const withPlainSigns = (text: string): string =>
  text
    .replace(/[！-～]/g, (wide) => String.fromCharCode(wide.charCodeAt(0) - 0xfee0))
    .replace(/(?<=\d)['’](?=\d{3})/g, "")
    .replaceAll("–", "-");

/**
 * Numbers of any country with a point: "1,5" is 1.5 and "1.234,5" is 1234.5. A comma before three digits parts thousands,
 * as in "1,920".
 */
export const withPoints = (text: string): string =>
  withPlainSigns(text).replace(/[\d.,]*,[\d.,]*/g, (number) => {
    if (/^[1-9]\d{0,2}(,\d{3})+(\.\d*)?$/.test(number)) return number.replaceAll(",", "");
    const isDecimal = /^(\d*|\d{1,3}(\.\d{3})+),\d*$/.test(number);
    return isDecimal ? number.replaceAll(".", "").replace(",", ".") : number;
  });

/** What a slider's label says, whatever unit stands behind the number. */
export function parseSliderText(text: string): number | null {
  const bare = text.replace(/px/gi, "").replace(/[%°]|(?![xX])\p{L}/gu, "");
  const value = evaluateArithmetic(bare);
  if (value !== null) return value;
  return readLeadingNumber(withPlainSigns(bare).replace(/[^\d.,-]/g, ""));
}

/** The decimal number that a text begins with: 12 of "12abc". */
export function readLeadingNumber(text: string): number | null {
  const value = Number.parseFloat(withPoints(text).replace("−", "-"));
  return Number.isFinite(value) ? value : null;
}

/** As many numbers as are asked for out of one text, parted by commas, blanks or semicolons; null when there are others. */
export function readNumbers(text: string, count: number): number[] | null {
  const plain = withPlainSigns(text).replaceAll("−", "-");
  for (const one of [/-?(?:\d+\.?\d*|\.\d+)/g, /-?(?:\d+(?:[.,]\d+)?|[.,]\d+)/g]) {
    const numbers = plain.match(one)?.map((number) => Number(number.replace(",", "."))) ?? [];
    if (numbers.length === count) return numbers;
  }
  return null;
}

/** How many digits stand behind the point when the number is written out. */
export function decimalPlaces(value: number): number {
  const [digits, exponent] = String(value).split("e");
  const places = (digits.split(".")[1]?.length ?? 0) - Number(exponent ?? 0);
  return Math.min(100, Math.max(0, places));
}

/** Rounds the stored number as `toFixed` does: 1.45 is stored a little lower and gives 1.4. */
export const roundToPlacesOf = (value: number, step: number) =>
  Number(value.toFixed(decimalPlaces(step))) + 0;

/** Halves go up, so −2.5 gives −2; the second rounding takes away what the division left behind the point. */
export const roundToStep = (value: number, step: number) =>
  roundToPlacesOf(Math.round(value / step) * step, step);

export const formatToStep = (value: number, step: number) =>
  String(decimalPlaces(step) === 0 ? Math.round(value) + 0 : roundToPlacesOf(value, step));

export const clampTo = (value: number, min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY) =>
  Math.min(Math.max(value, min), max);
