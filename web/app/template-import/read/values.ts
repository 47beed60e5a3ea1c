/** Readers for stored values, which may be anything. */

export type Stored = Readonly<Record<string, unknown>>;

export const isObject = (value: unknown): value is Stored =>
  typeof value === "object" && value !== null && !Array.isArray(value);
/** No setting holds more; with such a one the sizes and times that are made of it could become endless. */
const MOST = 1e9;
export const isNumber = (value: unknown): value is number =>
  typeof value === "number" && Math.abs(value) <= MOST;
export const isText = (value: unknown): value is string => typeof value === "string";
export const hasText = (value: unknown): value is string => isText(value) && value.trim() !== "";

const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i;
export const isUuid = (value: unknown): value is string => isText(value) && UUID.test(value);

export const objectOr = (value: unknown): Stored => (isObject(value) ? value : {});
export const numberOr = <Other>(value: unknown, other: Other): number | Other =>
  isNumber(value) ? value : other;
/** A blank text counts as none. */
export const textOr = <Other>(value: unknown, other: Other): string | Other =>
  hasText(value) ? value : other;

/** A value as problems show it. */
export const asJson = (value: unknown): string => JSON.stringify(value) ?? "undefined";
