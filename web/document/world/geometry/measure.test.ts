/*
 * Checks measuring, slicing, trimming, dashing, reversing and crossing detection on outlines
 * written as SVG path text. Input goes through the real parser, and many results are turned back
 * into text, so these tests also depend on the parser and the serializer. The shapes have round
 * lengths, which lets expected distances be added up by hand.
 */
import { expect, test } from "vitest";
import {
  createPathMeasure,
  isPathFreeOfSelfIntersections,
  parseSvgPathSegments,
  reverseSegmentSubpath,
  type SegmentSubpath,
  segmentsToVectorPath,
  serializeVectorPath,
  sliceSegment,
  trimAndDashPath,
} from ".";

const show = (subpaths: SegmentSubpath[]) => serializeVectorPath(segmentsToVectorPath(subpaths));
const square = parseSvgPathSegments("M0 0 L100 0 L100 100 L0 100 Z");

test("reading ends silently at a fault and keeps quadratics", () => {
  // T mirrors the control point (5, 5) at (10, 0), which gives (15, -5). The stray 5 after Z is
  // the fault, and what was read before it is kept.
  expect(parseSvgPathSegments("M0 0 Q5 5 10 0 T20 0 Z 5")).toEqual([
    {
      x: 0,
      y: 0,
      closed: true,
      segs: [
        { k: "Q", x1: 5, y1: 5, x: 10, y: 0 },
        { k: "Q", x1: 15, y1: -5, x: 20, y: 0 },
      ],
    },
  ]);
});

test("arcs reach their end, grow when too small, and vanish between equal points", () => {
  // The ends are 100 apart, so the radius grows from 1 to 50 and the half circle measures 50π.
  const [half] = parseSvgPathSegments("M0 0 A1 1 0 0 1 100 0");
  expect(createPathMeasure(half).length).toBeCloseTo(Math.PI * 50, 1);
  expect(half.segs.at(-1)).toMatchObject({ x: 100, y: 0 });
  const [large] = parseSvgPathSegments("M50 0 A50 50 0 1 0 0 50");
  expect(createPathMeasure(large).length).toBeCloseTo(Math.PI * 75, 1);
  expect(parseSvgPathSegments("M5 5 A9 9 0 0 1 5 5")[0].segs).toEqual([]);
});

test("measures along lines, curves and the unsaid closing line", () => {
  const measure = createPathMeasure(square[0]);
  expect(measure.length).toBe(400);
  // Three sides take 300, and the remaining 50 run up the closing line from (0, 100) to (0, 50).
  expect(measure.at(350)).toEqual({ x: 0, y: 50, angle: -Math.PI / 2 });
  expect(measure.at(-5)).toMatchObject({ x: 0, y: 0 });
  expect(measure.locate(1, 0.25)).toBe(125);
  // The closest place is (0, 30) on the closing line: 300 for three sides plus 70.
  expect(measure.nearest(-3, 30)).toBeCloseTo(370, 3);

  const circle = createPathMeasure(parseSvgPathSegments("M50 0 A50 50 0 0 1 -50 0 A50 50 0 0 1 50 0")[0]);
  const quarter = circle.at(circle.length / 4);
  expect(quarter.x).toBeCloseTo(0, 1);
  expect(quarter.y).toBeCloseTo(50, 1);
  expect(createPathMeasure({ x: 3, y: 4, segs: [], closed: false }).at(10)).toEqual({ x: 3, y: 4, angle: 0 });
});

test("a slice runs over exactly its part of the curve", () => {
  const [{ x, y, segs }] = parseSvgPathSegments("M0 0 C0 40 100 40 100 0");
  const slice = sliceSegment(x, y, segs[0], 0.25, 0.5);
  // With x values 0, 0, 100, 100 the curve is at 100(3t² - 2t³), which is 15.625 for t = 0.25.
  expect(slice.x).toBeCloseTo(15.625);
  expect(slice.seg).toMatchObject({ x: expect.closeTo(50), y: expect.closeTo(30), y2: expect.closeTo(30) });
  expect(sliceSegment(x, y, segs[0], 0, 1)).toEqual({ x, y, seg: segs[0] });
});

test.each([
  ["across the start", { start: 0.2, end: 0.6, offset: 0.5 }, "M0 120 L0 0 L40 0"],
  ["either way round", { start: 0.6, end: 0.2, offset: 0.5 }, "M0 120 L0 0 L40 0"],
  ["to nothing", { start: 0.3, end: 0.3 }, ""],
])("trims a closed outline %s", (_, trim, expected) => {
  // The perimeter is 400. The window 0.2 to 0.6 moved by 0.5 runs from 280 to 440, that is over
  // the start and 40 further, and has to come out as one subpath.
  const box = parseSvgPathSegments("M0 0 L40 0 L40 160 L0 160 Z");
  expect(show(trimAndDashPath(box, trim, null))).toBe(expected);
});

test("a full window and an empty pattern leave the list alone", () => {
  // toBe demands the very same array, not an equal copy.
  expect(trimAndDashPath(square, { start: 0, end: 1, offset: 0.3 }, [0, 0])).toBe(square);
  expect(trimAndDashPath(square, { start: Number.NaN }, [])).toBe(square);
});

test("one window runs over several subpaths and skips those without length", () => {
  // The lengths are 10, 0 and 30, so the window covers 5 to 20 of 40: the second half of the first
  // line and 10 of the last.
  const lines = parseSvgPathSegments("M0 0 L10 0 M5 5 M0 20 L30 20");
  expect(show(trimAndDashPath(lines, { start: 0.125, end: 0.5 }, null))).toBe("M5 0 L10 0 M0 20 L10 20");
});

test("dashes fit each side, so that every corner is drawn whole", () => {
  // Each side of 100 holds two repeats of 50, as runs of 10, 30, 20, 30, 10. Half dashes meeting
  // at a corner join, which leaves two dashes a side.
  const dashes = trimAndDashPath(square, null, [20, 30]);
  expect(dashes).toHaveLength(8);
  expect(show(dashes.slice(0, 2))).toBe("M40 0 L60 0 M90 0 L100 0 L100 10");
  expect(show(dashes.slice(-1))).toBe("M0 10 L0 0 L10 0");
  // Moved by a dash offset they begin earlier.
  const line = parseSvgPathSegments("M0 0 L100 0");
  expect(show(trimAndDashPath(line, null, [20, 30], 5))).toBe("M0 0 L5 0 M35 0 L55 0 M85 0 L100 0");
});

test("a reversed outline is the same outline", () => {
  const [curve] = parseSvgPathSegments("M0 0 L10 0 C12 2 12 8 10 10 Q5 15 0 10");
  expect(show([reverseSegmentSubpath(curve)])).toBe(
    "M0 10 C3.33 13.33 6.67 13.33 10 10 C12 8 12 2 10 0 L0 0",
  );
  expect(reverseSegmentSubpath(reverseSegmentSubpath(curve))).toEqual(curve);
});

test.each([
  ["M0 0 L100 0 L100 100 L0 100 Z", true],
  ["M0 0 L100 100 L100 0 L0 100 Z", false],
  ["M0 0 L9 9 L9 0", true],
  ["M0 0 L100 0 L100 100 L0 100 Z M20 20 L40 20 L40 40 L20 40 Z", true],
  ["M0 0 L100 0 L100 100 L0 100 Z M50 20 L140 20 L140 40 L50 40 Z", false],
  ["M0 50 C0 -20 100 -20 100 50 C100 120 0 120 0 50 Z", true],
  ["M0 0 C150 100 -50 100 100 0", false],
])("%s is free of crossings: %s", (text, expected) => {
  expect(isPathFreeOfSelfIntersections(parseSvgPathSegments(text))).toBe(expected);
});
