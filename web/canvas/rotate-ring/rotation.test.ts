/*
 * Checks turnAboutAxis against the two rotations applied one after the other, comparing
 * orientations since different angles can look alike.
 */
import { expect, test } from "vitest";
import { type Angles, rotate, rotationOf, turnAboutAxis, type Vector } from "./rotation";

/**
 * Where these three go determines the whole rotation.
 */
const POINTS: Vector[] = [
  [1, 0, 0],
  [0, 1, 0],
  [0, 0, 1],
];

// The rows at 90 and -90 about y cover the case where two axes coincide.
test.each<[Angles, 0 | 1 | 2, number, Angles?]>([
  [[0, 0, 0], 0, 30, [30, 0, 0]],
  [[0, 80, 0], 1, 30, [0, 110, 0]],
  [[20, -35, 140], 2, 75],
  [[160, 40, -20], 0, -95],
  [[10, 60, 25], 1, 170],
  [[30, 90, 0], 2, 40],
  [[30, -90, 15], 0, 20],
])("%j turned about its own axis %d by %d° ends where that turn leads", (from, axis, by, expected) => {
  const turned = turnAboutAxis(from, axis, by);
  const own: [number, number, number] = [0, 0, 0];
  own[axis] = by;
  for (const point of POINTS) {
    // The own turn is applied first, which makes it one about the layer's axis.
    const wanted = rotate(rotationOf(from), rotate(rotationOf(own), point));
    for (const [at, value] of rotate(rotationOf(turned), point).entries()) {
      expect(value).toBeCloseTo(wanted[at], 6);
    }
  }
  // An angle that goes on growing must not jump.
  if (expected) for (const [at, angle] of expected.entries()) expect(turned[at]).toBeCloseTo(angle, 6);
});
