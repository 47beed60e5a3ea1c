/** A thing and all that it leads to, at any distance. */
export function reachableSet<T>(start: T, neighbours: (reached: T) => Iterable<T>): Set<T> {
  const found = new Set([start]);
  // A set is walked with what is added on the way.
  for (const reached of found) for (const next of neighbours(reached)) found.add(next);
  return found;
}
