/*
 * Checks how quadratic contours turn into path segments: how closely one cubic follows a chain,
 * when a chain is split, and which contours give no subpath.
 */
import { expect, test } from "vitest";
import { contourToSubpath, fitCubicToQuadChain } from "./subpaths";

const on = (x: number, y: number) => ({ x, y, onCurve: true });
const off = (x: number, y: number) => ({ x, y, onCurve: false });

// A circle of radius 100 in eight quadratic pieces, as TrueType files store it.
const k = 41.42;
/**
 * Two off-curve points stand between neighbouring on-curve ones, so each quarter is one chain with
 * an implied point in its middle.
 */
const circle = [
  on(100, 0),
  off(100, k),
  off(k, 100),
  on(0, 100),
  off(-k, 100),
  off(-100, k),
  on(-100, 0),
  off(-100, -k),
  off(-k, -100),
  on(0, -100),
  off(k, -100),
  off(100, -k),
];

test("a round contour becomes one cubic for each quarter", () => {
  const subpath = contourToSubpath(circle, 0.5)!;
  expect(subpath.closed).toBe(true);
  expect(subpath.segs.map((seg) => seg.k)).toEqual(["C", "C", "C", "C"]);
  const { segment, error } = fitCubicToQuadChain(circle[0], circle.slice(1, 3), circle[3]);
  expect(error).toBeLessThan(0.5);
  expect(segment).toMatchObject({ k: "C", x: 0, y: 100 });
});

test("a chain that one cubic can't follow is halved", () => {
  const wave = [on(0, 0), off(10, 40), off(20, -40), off(30, 40), off(40, -40), on(50, 0)];
  const { segs } = contourToSubpath(wave, 0.01)!;
  // Unsplit, the four controls would give one cubic and the closing line, two segments in all; a
  // third shows that the chain was halved.
  expect(segs.length).toBeGreaterThan(2);
  expect(segs.at(-1)).toEqual({ k: "L", x: 0, y: 0 });
});

test("a single off-curve point gives its own piece, and nothing starts without a point on the curve", () => {
  expect(contourToSubpath([on(0, 0), off(5, 10), on(10, 0)], 0.1)!.segs[0]).toEqual({
    k: "Q",
    x1: 5,
    y1: 10,
    x: 10,
    y: 0,
  });
  expect(contourToSubpath([off(0, 0), off(1, 1), off(2, 0)], 0.1)).toBeNull();
});
