/** Too near to be told apart, and far enough to stay in order. */
const JUST_BESIDE = 1e-5;

/**
 * Where a colour stop comes to stand that is moved to an offset. Where another one stands already it stays on the side that
 * it came from: on the other one's place, either could be the first, and the colours between them and their neighbours
 * would jump.
 */
export function besideOthers(
  stops: readonly { id: number; offset: number }[],
  moved: number,
  offset: number,
): number {
  const from = stops.find(({ id }) => id === moved)?.offset ?? offset;
  const isMet = stops.some((other) => other.id !== moved && other.offset === offset);
  return isMet ? offset + Math.sign(from - offset) * JUST_BESIDE : offset;
}
