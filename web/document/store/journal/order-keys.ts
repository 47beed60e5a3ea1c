// Places of layers among their siblings, as texts: between any two there is room for more, so that layers put in on
// different devices both find a place without moving the others.

/** In the order of their codes, so that keys sort as texts do. Ids of entities are made of the same characters. */
const DIGITS = "-0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ_abcdefghijklmnopqrstuvwxyz";
const BASE = DIGITS.length;
/** Ends keys: one that ended in the lowest digit would leave no room below it. */
const MIDDLE = DIGITS[BASE / 2]!;

export const compareOrderKeys = (a: string, b: string): number => (a < b ? -1 : a > b ? 1 : 0);

/** Digits between two keys; null stands for the beginning and the end. Neither key begins with them. */
function orderKeyDigitsBetween(lower: string | null, upper: string | null): string {
  if (lower !== null && upper !== null && lower >= upper) {
    throw new Error("Entity order bounds are not increasing");
  }
  let result = "";
  let isOpen = upper === null;
  for (let place = 0; ; place++) {
    const low = Math.max(DIGITS.indexOf(lower?.[place] ?? "-"), 0);
    const high = isOpen ? BASE : Math.max(DIGITS.indexOf(upper?.[place] ?? "-"), 0);
    if (high - low > 1) return result + DIGITS[(low + high) >> 1];
    result += DIGITS[low];
    if (high > low) isOpen = true;
  }
}

/** The numbers from 1 to `count` in equally many digits. */
function countingKeys(count: number): string[] {
  let width = 1;
  while (BASE ** width <= count) width++;
  return Array.from({ length: count }, (_, i) => {
    let key = "";
    for (let rest = i + 1, place = 0; place < width; place++, rest = Math.floor(rest / BASE)) {
      key = DIGITS[rest % BASE] + key;
    }
    return key + MIDDLE;
  });
}

/** Keys for a whole group of siblings. */
export const spreadOrderKeys = countingKeys;

/**
 * Rising keys between two others for entities that follow each other. Other devices put theirs into the same gap: the
 * first one's id keeps the keys apart, and each device's entities together.
 */
export function orderKeysBetween(
  lower: string | null,
  upper: string | null,
  ids: readonly string[],
): string[] {
  if (ids.length === 0) return [];
  const start = orderKeyDigitsBetween(lower, upper) + ids[0];
  return countingKeys(ids.length).map((key) => start + key);
}
