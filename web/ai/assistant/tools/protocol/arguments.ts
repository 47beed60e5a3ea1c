/** How tools read what a model sends: a wrong type is an error where a value is needed, else as good as none. */

/** The least and the most that a number may be. */
export type Limits = readonly [least: number, most: number];

/** Pixels of a frame or a layer. */
export const SIDE: Limits = [1, 100_000];
/** Pixels from the corner of what it lies in. */
export const PLACE: Limits = [-1_000_000, 1_000_000];
/** Frames from the beginning of what it plays in. */
export const TIME: Limits = [0, 1_000_000];
/** Frames that something lasts. */
export const LENGTH: Limits = [1, 1_000_000];

export const FONT_SIZE: Limits = [1, 10_000];

export function optionalNumberArg(value: unknown, name = "", limits?: Limits): number | undefined {
  if (typeof value !== "number" || !Number.isFinite(value)) return undefined;
  if (limits && (value < limits[0] || value > limits[1]))
    throw new Error(`"${name}" must be between ${limits[0]} and ${limits[1]}`);
  return value;
}

export function requireNumberArg(value: unknown, name: string, limits?: Limits): number {
  const number = optionalNumberArg(value, name, limits);
  if (number === undefined) throw new Error(`"${name}" must be a number`);
  return number;
}

/** A number is a text, too: 700 names the same weight as "700". */
const asText = (value: unknown): unknown => (Number.isFinite(value) ? String(value) : value);

export function optionalStringArg(value: unknown): string | undefined {
  const text = asText(value);
  return typeof text === "string" && text ? text : undefined;
}

/** More characters than a text layer could be read with. */
const LONGEST_TEXT = 20_000;

/** The characters for a text layer. */
export function requireText(given: unknown, name = "text"): string {
  const value = asText(given);
  if (typeof value !== "string" || !value) throw new Error(`"${name}" must be a text`);
  if (value.length > LONGEST_TEXT) throw new Error(`"${name}" must have at most ${LONGEST_TEXT} characters`);
  return value;
}

/** Words for the values of an argument. Several may stand for one; the first of them is the one that is taught. */
export type Words<T> = readonly (readonly [word: string, value: T])[];

export const taughtWords = <T>(words: Words<T>): string[] =>
  words
    .filter(([, value], at) => words.findIndex(([, other]) => other === value) === at)
    .map(([word]) => word);

/** The value that a word stands for, in capitals or not; undefined where none was given. */
export function wordArg<T>(value: unknown, name: string, words: Words<T>): T | undefined {
  if (value === undefined || value === null || value === "") return undefined;
  const said = String(value).trim().toLowerCase();
  const known = words.find(([word]) => word === said);
  if (!known) throw new Error(`"${name}" is one of ${taughtWords(words).join(", ")}`);
  return known[1];
}

/** A value that was sent, as an answer quotes it. */
export function quoted(value: unknown): string {
  const said = typeof value === "object" && value !== null ? JSON.stringify(value) : String(value ?? "");
  return `"${said.length > 80 ? `${said.slice(0, 79)}…` : said}"`;
}

/** The colour 0xRRGGBB of a number or of a text such as "#ff2900", "ff2900" or "#f20". */
export function velkParseColor(value: unknown): number {
  if (typeof value === "number" && Number.isFinite(value)) return value & 0xffffff;
  const digits = String(value).trim().replace(/^#/, "");
  const six = /^[\da-f]{3}$/i.test(digits) ? digits.replace(/./g, "$&$&") : digits;
  if (!/^[\da-f]{6}$/i.test(six)) throw new Error(`Colour ${quoted(value)} — use hex like "#ff2900"`);
  return Number.parseInt(six, 16);
}

/** As assistants are told of colours. */
export const colorToHex = (color: number): string => `#${(color & 0xffffff).toString(16).padStart(6, "0")}`;
