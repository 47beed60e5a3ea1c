export const isSameOrder = (a: readonly string[], b: readonly string[]): boolean =>
  a.length === b.length && a.every((id, at) => id === b[at]);

const among = (ids: readonly string[], others: readonly string[]) => ids.filter((id) => others.includes(id));

/** Puts those that `wanted` names into its order, each in the place of another of them. */
export function putInOrder(current: readonly string[], wanted: readonly string[]): string[] {
  const named = among(wanted, current);
  return current.map((id) => (wanted.includes(id) ? named.shift()! : id));
}

/** Adds what only `other` has, each behind the one that it follows there. */
function weave(base: readonly string[], other: readonly string[]): string[] {
  const woven = [...base];
  for (const [at, id] of other.entries()) {
    if (!woven.includes(id)) woven.splice(at === 0 ? 0 : woven.indexOf(other[at - 1]!) + 1, 0, id);
  }
  return woven;
}

/**
 * The order from before a plan, with what has come since. Where somebody has put the boards in another order since, that
 * one stays, and boards that have come back stand behind those that they followed.
 */
export function restoredOrder(
  current: readonly string[],
  before: readonly string[],
  /** As the plan left it. */
  after: readonly string[],
): string[] {
  const known = among(before, current);
  const returned = known.filter((id) => !after.includes(id));
  const others = current.filter((id) => !returned.includes(id));
  const isUntouched = isSameOrder(among(others, after), among(after, others));
  return isUntouched ? weave(known, others) : weave(others, known);
}
