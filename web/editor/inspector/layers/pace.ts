/**
 * Reads something costly seldom enough that it takes a tenth of the time at most: with one layer selected in every
 * frame, with thousands a few times a second.
 */
export function pacedReader<T>(read: () => T): () => T {
  let value: T;
  let next = 0;
  return () => {
    const now = performance.now();
    if (now < next) return value;
    value = read();
    const after = performance.now();
    next = after + (after - now) * 10;
    return value;
  };
}
