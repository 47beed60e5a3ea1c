/*
 * Checks the affine helpers and the overlap tests for transformed rectangles on small cases that
 * can be worked out by hand. Matrices are built from the elementary constructors, and results are
 * compared with a tolerance where sines and cosines bring in rounding. The last test is about
 * something else: it checks that project cache resets are isolated from each other's errors.
 */
import { clearProjectCaches, registerProjectCacheReset } from "@ground/basics";
import { afterEach, expect, test, vi } from "vitest";
import {
  applyAffine,
  boundsOverlap,
  decomposeAffine,
  invertAffine,
  multiplyAffine,
  pointInQuad,
  quadsOverlap,
  rotationAffine,
  scaleAffine,
  skewAffine,
  transformedRectBounds,
  transformedRectQuad,
  translationAffine,
} from ".";

afterEach(() => vi.restoreAllMocks());

/**
 * Multiplies from left to right, so the last matrix given is the first to act on a point.
 */
const compose = (...matrices: ReturnType<typeof scaleAffine>[]) => matrices.reduce(multiplyAffine);

test("a product applies its right factor first, and the inverse undoes it", () => {
  // The rotation takes (1, 0) to (0, 1) and the translation then moves it to (10, 1); in the other
  // order the result would be (0, 11).
  const m = multiplyAffine(translationAffine(10, 0), rotationAffine(90));
  const point = applyAffine(m, 1, 0);
  expect(point.x).toBeCloseTo(10);
  expect(point.y).toBeCloseTo(1);
  const back = applyAffine(invertAffine(m), point.x, point.y);
  expect(back.x).toBeCloseTo(1);
  expect(back.y).toBeCloseTo(0);
});

test.each([
  [
    "all parts",
    compose(translationAffine(5, 6), rotationAffine(30), skewAffine(20, 0), scaleAffine(2, 3)),
    { x: 5, y: 6, rotation: 30, scaleX: 2, scaleY: 3, skewX: 20, skewY: 0 },
  ],
  ["a mirror", scaleAffine(-1, 1), { x: 0, y: 0, rotation: 180, scaleX: 1, scaleY: -1, skewX: 0, skewY: 0 }],
  [
    "a mirror with a skew",
    compose(rotationAffine(-70), skewAffine(35, 0), scaleAffine(2, -4)),
    { x: 0, y: 0, rotation: -70, scaleX: 2, scaleY: -4, skewX: 35, skewY: 0 },
  ],
  ["no width", scaleAffine(0, 4), { x: 0, y: 0, rotation: 0, scaleX: 0, scaleY: 4, skewX: 0, skewY: 0 }],
])("decomposes %s", (_, matrix, expected) => {
  const parts = decomposeAffine(matrix);
  for (const [name, value] of Object.entries(expected))
    expect(parts[name as keyof typeof parts], name).toBeCloseTo(value, 9);
});

test("overlap of turned boxes follows their shape, not their bounds", () => {
  const square = transformedRectQuad(translationAffine(0, 0), 10, 10);
  // The upper left edge of the turned box lies on x + y = 23, while the square's nearest corner
  // (10, 10) only reaches 20. The bounds still overlap, since those of the box begin at about
  // (8.34, 9).
  const diamond = compose(translationAffine(14, 9), rotationAffine(45));
  expect(boundsOverlap(transformedRectBounds(diamond, 8, 8), { minX: 0, minY: 0, maxX: 10, maxY: 10 })).toBe(
    true,
  );
  expect(quadsOverlap(square, transformedRectQuad(diamond, 8, 8))).toBe(false);
  expect(quadsOverlap(square, transformedRectQuad(translationAffine(10, 0), 5, 10))).toBe(true);
  // Crossing bars: no corner lies inside the other.
  expect(quadsOverlap(square, transformedRectQuad(translationAffine(4, -5), 2, 20))).toBe(true);
  expect(pointInQuad(5, 5, square)).toBe(true);
  expect(pointInQuad(11, 5, square)).toBe(false);
});

test("one failing cache reset does not keep the others from running", () => {
  // The mock keeps the expected warning out of the test output and records its arguments;
  // afterEach puts the real function back.
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const second = vi.fn();
  registerProjectCacheReset(() => {
    throw new Error("broken");
  });
  registerProjectCacheReset(second);
  clearProjectCaches();
  expect(second).toHaveBeenCalledOnce();
  expect(warn).toHaveBeenCalledWith("[velk] project cache clear failed", expect.any(Error));
});
