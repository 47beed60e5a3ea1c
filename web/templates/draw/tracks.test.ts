/*
 * Checks that the position sampled 0.4 of a frame after the shutter opens doesn't pass a jump
 * between keyframes.
 */
import { expect, test } from "vitest";
import { paramsInShutter } from "./tracks";

/**
 * Keyframes one such frame apart, about 0.033 s, fall under the 0.045 s limit and so count as a
 * jump.
 */
const FRAME = 1 / 30;
const key = (frame: number, value: number, easing = "linear") => ({ time: frame * FRAME, value, easing });

test.each([
  ["a value that moves", [key(0, 0), key(30, 30)], 14, [14, 14.4]],
  ["one that is held until the next frame", [key(0, -1, "steps(1)"), key(15, 1)], 14, [-1, -1]],
  ["one that has just jumped", [key(0, -1, "steps(1)"), key(15, 1)], 15, [1, 1]],
  ["one that jumps from frame to frame", [key(0, 0), key(14, 0), key(15, 9), key(30, 9)], 14, [0, 0]],
  ["one that moves until it jumps", [key(0, 0), key(14.2, 14.2), key(15, 99)], 14, [14, 14.2]],
])("an open shutter sees %s as far as the next cut", (_, track, frame, seen) => {
  const values = [0, 0.4].map(
    (after) => paramsInShutter({ paramTracks: { posX: track } }, frame * FRAME, after * FRAME).posX,
  );
  // Rounding to thousandths hides the float error of times multiplied by FRAME.
  expect(values.map((value) => Math.round(Number(value) * 1000) / 1000)).toEqual(seen);
});
