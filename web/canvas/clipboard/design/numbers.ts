/** A value counts only when it is a finite number. */
export const numberOr = (value: unknown, otherwise = 0): number =>
  typeof value === "number" && Number.isFinite(value) ? value : otherwise;

export function round(value: number, places: number): number {
  const factor = 10 ** places;
  // No negative zero: stored rows are compared as texts.
  return Math.round(value * factor) / factor + 0;
}
