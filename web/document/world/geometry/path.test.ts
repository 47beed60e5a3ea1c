/*
 * Checks the path geometry through SVG path text: a path is parsed from a string, put through one
 * operation and mostly compared as text again, which keeps the flat number lists out of the
 * expectations. Parsing and writing are therefore checked first, since the later tests lean on
 * both. Where text would hide the point, the tests compare boxes, distances or object identity
 * instead.
 */
import { expect, test } from "vitest";
import {
  compoundPathEntries,
  deletePathVertex,
  findNearestPathPoint,
  getVectorPathBounds,
  insertPathVertex,
  interpolateVectorPaths,
  type PathGeometry,
  pairPathsForMorph,
  parseSvgPathData,
  segmentCount,
  segmentsToVectorPath,
  serializeVectorPath,
  transformVectorPath,
  vectorPathToSegments,
  vertexCount,
} from ".";

/**
 * A fault in the text fails the test here, so a mistyped path cannot pass as a shorter one.
 */
const read = (text: string) => {
  const { geometry, error } = parseSvgPathData(text);
  expect(error).toBeNull();
  return geometry;
};
const first = (text: string) => read(text).subpaths[0];
const write = (...subpaths: PathGeometry["subpaths"]) => serializeVectorPath({ subpaths });

// The quadratic row shows the lift to a cubic: control 15 15 with end 30 -5 gives a first control
// of 2/3 × 15 = 10 and a second y of -5 + 2/3 × 20 = 8.33. In the row with 0.0000001 the end lies
// within the join tolerance of the start, so closing snaps it there and adds no further segment.
test.each([
  ["", ""],
  ["M0 0h10v10z", "M0 0 L10 0 L10 10 Z"],
  ["M1 2 3 4", "M1 2 L3 4"],
  ["m1 2 3 4", "M1 2 L4 6"],
  ["M0 0 L10 0 L10 10 L0 0.0000001 Z", "M0 0 L10 0 L10 10 Z"],
  ["M5 5 Z L9 9", "M5 5 Z M5 5 L9 9"],
  ["M0 0Q15,15 30-.5e1", "M0 0 C10 10 20 8.33 30 -5"],
  ["M0 0 L5 0 S10 5 10 10", "M0 0 L5 0 C5 0 10 5 10 10"],
  ["M0 0 C0 1 4 1 5 0 S10 5 10 10", "M0 0 C0 1 4 1 5 0 C6 -1 10 5 10 10"],
  ["M0 0 Q3 6 6 0 T12 0", "M0 0 C2 4 4 4 6 0 C8 -4 10 -4 12 0"],
  ["M0 0a5 5 0 0150 50", "M0 0 C13.81 -13.81 36.19 -13.81 50 0 C63.81 13.81 63.81 36.19 50 50"],
  ["M0.004 0 L-0.004 1", "M0 0 L0 1"],
])("reads %j as %j", (text, expected) => {
  const written = serializeVectorPath(read(text));
  expect(written).toBe(expected);
  // Written text must read back to itself, or a path would drift each time it is saved.
  expect(serializeVectorPath(read(written))).toBe(expected);
});

// Positions count characters from zero. "L10" lacks its y, so the fault lies at 8, the end of the
// text; the arc fails at 17, where a 2 stands in place of a flag.
test.each([
  ["10 10", 'Expected a command at 0, found "1"', ""],
  ["M0 0 Z 5", 'Expected a command at 7, found "5"', "M0 0 Z"],
  ["M0 0 L10", 'Expected 2 parameters for "L" at 8', "M0 0"],
  ["M0 0 l1 1 a5 5 0 2 1 9 9", 'Expected 7 parameters for "a" at 17', "M0 0 L1 1"],
])("tells the fault of %j and keeps what came before", (text, message, kept) => {
  const { geometry, error } = parseSvgPathData(text);
  expect(error).toBe(message);
  expect(serializeVectorPath(geometry)).toBe(kept);
});

test("keyframes keep six decimals", () => {
  expect(serializeVectorPath(read("M0.1234567 1 L2 3"), 6)).toBe("M0.123457 1 L2 3");
});

test("bounds follow the curve and not its controls", () => {
  // With both controls at 40 the curve peaks at t = 0.5, at 3/4 of 40 = 30.
  expect(getVectorPathBounds(read("M0 0 C0 40 100 40 100 0"))).toEqual({
    minX: 0,
    minY: 0,
    maxX: 100,
    maxY: 30,
  });
  expect(getVectorPathBounds(read(""))).toBeNull();
});

// Joining two curves keeps the first control of the one and the second control of the other. Two
// vertices are the least that remain, and an index out of range changes nothing.
test.each([
  ["M0 0 L10 0 L20 5", 0, "M10 0 L20 5"],
  ["M0 0 L10 0 L20 5", 1, "M0 0 L20 5"],
  ["M0 0 L10 0 L20 5", 2, "M0 0 L10 0"],
  ["M0 0 C1 1 2 2 3 0 C4 4 5 5 6 0", 1, "M0 0 C1 1 5 5 6 0"],
  ["M0 0 L10 0 L10 10 L0 10 Z", 0, "M10 0 L10 10 L0 10 Z"],
  ["M0 0 L10 0 L10 10 L0 10 Z", 3, "M0 0 L10 0 L10 10 Z"],
  ["M0 0 L10 0", 0, "M0 0 L10 0"],
  ["M0 0 L10 0 Z", 1, "M0 0 L10 0 Z"],
  ["M0 0 L10 0 L20 5", 3, "M0 0 L10 0 L20 5"],
])("%s without vertex %i is %s", (text, vertex, expected) => {
  expect(write(deletePathVertex(first(text), vertex))).toBe(expected);
});

test("a new vertex leaves lines straight and curves in shape", () => {
  // Segment 2 is the closing line from 10 10 to 0 0, so its middle is 5 5 and the new last line is
  // covered by Z.
  expect(write(insertPathVertex(first("M0 0 L10 0 L10 10 Z"), 2, 0.5))).toBe("M0 0 L10 0 L10 10 L5 5 Z");
  const curve = first("M0 0 C0 40 100 40 100 0");
  const split = insertPathVertex(curve, 0, 0.25);
  expect(vertexCount(split)).toBe(3);
  expect(getVectorPathBounds({ subpaths: [split] })!.maxY).toBeCloseTo(30);
});

test("finds the nearest place over all subpaths", () => {
  const path = read("M0 0 L100 0 M0 50 C0 90 100 90 100 50");
  // The nearest place is sampled, not solved, so the distance is only compared to one decimal.
  expect(findNearestPathPoint(path, 30, 4)).toMatchObject({
    subpath: 0,
    segment: 0,
    distance: expect.closeTo(4, 1),
  });
  // The second curve peaks at 50 + 3/4 × 40 = 80, one below the probe.
  expect(findNearestPathPoint(path, 50, 81)).toMatchObject({
    subpath: 1,
    t: 0.5,
    distance: expect.closeTo(1),
  });
  // A lone start point has no segment to be near to.
  expect(findNearestPathPoint(read("M5 5"), 0, 0)).toBeNull();
});

test("paths of different detail blend; paths of different structure change over at the end", () => {
  const triangle = read("M0 0 L10 0 L0 10 Z");
  const square = read("M0 0 L20 0 L20 20 L0 20 Z");
  const [a, b] = pairPathsForMorph(triangle, square)!;
  expect(segmentCount(a.subpaths[0])).toBe(segmentCount(b.subpaths[0]));
  // The pair is remembered by the identity of both paths, so the same objects come back.
  expect(pairPathsForMorph(triangle, square)![0]).toBe(a);
  // The triangle's longest side is halved at 5 5 to match four segments. Halfway, 10 0 and 20 0
  // blend to 15 0, and 0 10 and 0 20 to 0 15.
  expect(getVectorPathBounds(interpolateVectorPaths(triangle, square, 0.5))).toEqual({
    minX: 0,
    minY: 0,
    maxX: 15,
    maxY: 15,
  });
  const open = read("M0 0 L5 5");
  expect(pairPathsForMorph(triangle, open)).toBeNull();
  expect(interpolateVectorPaths(triangle, open, 0.99)).toBe(triangle);
  expect(interpolateVectorPaths(triangle, open, 1)).toBe(open);
});

test("the segment form leaves the closing line out and gives the same path back", () => {
  const path = read("M0 0 L10 0 C12 2 12 8 10 10 Z M1 1 L2 2");
  const segments = vectorPathToSegments(path);
  // The first subpath has three segments, but its closing line is told by the closed flag alone.
  expect(segments.map(({ segs }) => segs.map(({ k }) => k).join(""))).toEqual(["LC", "L"]);
  expect(segmentsToVectorPath(segments)).toEqual(path);
  expect(serializeVectorPath(transformVectorPath(path, 2, 1, 5, 0))).toBe(
    "M5 0 L25 0 C29 2 29 8 25 10 Z M7 1 L9 2",
  );
});

test("an edited compound path goes back into its entries with their fill rules", () => {
  const value = { paths: [{ d: "M0 0 L1 1 M2 2 L3 3", rule: "evenodd" as const }, { d: "M4 4 L5 5" }] };
  const edited = read("M0 0 L1 1 M2 2 L3 9 M4 4 L5 5 M6 6 L7 7");
  // Subpaths are dealt out by how many each entry held before: two to the first, one to the
  // second. The added fourth goes to the last entry.
  expect(compoundPathEntries(value, edited)).toEqual([
    { d: "M0 0 L1 1 M2 2 L3 9", rule: "evenodd" },
    { d: "M4 4 L5 5 M6 6 L7 7" },
  ]);
  expect(compoundPathEntries({ paths: [] }, read("M0 0 L1 1"))).toEqual([{ d: "M0 0 L1 1" }]);
});
