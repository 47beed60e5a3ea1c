import { ChildOf, type EditorWorld, noneOf, queryEntities, TextMotion } from "@document/world/core";

/** Whether a text counts: its digits then keep one width while they change. */
export function hasCounterAnimator(world: EditorWorld, text: number): boolean {
  const { TextAnimator, Deleted } = world.components;
  for (const animator of queryEntities(world, [ChildOf(text), TextAnimator, noneOf(Deleted)])) {
    if (TextAnimator.motion[animator] === TextMotion.COUNTER) return true;
  }
  return false;
}

/** The digit that takes the most room. */
export function findWidestDigit(measure: (text: string) => number): string {
  let widest = "0";
  let width = -1;
  for (const digit of "0123456789") {
    const measured = measure(digit);
    if (measured > width) {
      widest = digit;
      width = measured;
    }
  }
  return widest;
}
