/*
 * Checks the geometry of boxes with rounded corners, the outlines traced from them and the dashes
 * laid along those outlines. The expected numbers are small enough to work out by hand. Several
 * tests record into a `PathBuilder` and then measure the recorded subpath, so they cover the
 * tracing and the recording together.
 */
import { StrokeAlign } from "@document/world/core";
import { createPathMeasure, getVectorPathBounds, segmentsToVectorPath } from "@document/world/geometry";
import { expect, test } from "vitest";
import {
  alignDashToOutline,
  boxOutlinePieces,
  cornerFiguresFor,
  dashedSideBorders,
  distributeCornerBudgets,
  insetRoundedBox,
  PathBuilder,
  smoothedBoxOutlinePieces,
  smoothedRoundedRectCommands,
  strokeBorderBoxes,
  traceDashedShapeOutline,
  traceRoundedBox,
} from ".";

const even = (radius: number) => [radius, radius, radius, radius] as const;
const corners = (...radii: number[]) => radii.map((r) => ({ rx: r, ry: r }));

test("corners share their sides, the largest first", () => {
  // All radii are equal, so the top left goes first: half of 100 is 50 and half of 40 is 20, and
  // the smaller one wins. The others then find 20 left on their vertical side.
  const names = { topLeft: 30, topRight: 30, bottomRight: 30, bottomLeft: 30 };
  expect(Object.values(distributeCornerBudgets(100, 40, names)).map(({ radius }) => radius)).toEqual([
    20, 20, 20, 20,
  ]);
  // The radius of 80 takes 80/90 of both its sides, about 88.9. Its two neighbours of 10 get the
  // remaining 11.1, which still holds their radius. The square corner keeps a budget although it
  // has no use for it.
  expect(
    distributeCornerBudgets(100, 100, { topLeft: 10, topRight: 80, bottomRight: 10, bottomLeft: 0 }),
  ).toEqual({
    topLeft: { radius: 10, budget: expect.closeTo(100 / 9) },
    topRight: { radius: 80, budget: expect.closeTo(800 / 9) },
    bottomRight: { radius: 10, budget: expect.closeTo(100 / 9) },
    bottomLeft: { radius: 0, budget: expect.closeTo(800 / 9) },
  });
});

test("a smoothed rectangle is one smooth outline within its box", () => {
  expect(
    smoothedRoundedRectCommands(80, 40, even(0), 1)
      .map(({ op }) => op)
      .join(""),
  ).toBe("MLLLZ");
  // A radius of 20 with smoothing 0.6 wants 1.6 × 20 = 32 of each side, and the budget of 50
  // allows it.
  const figures = cornerFiguresFor(20, 0.6, 50);
  expect(figures.p).toBeCloseTo(32);
  // Both transitions and the arc together lead from one side to the other.
  expect(figures.a + figures.b + figures.c + figures.arc + figures.d).toBeCloseTo(figures.p);

  const builder = new PathBuilder();
  const box = insetRoundedBox(100, 80, even(20), 0);
  traceRoundedBox(builder, box, 0.6);
  const [outline] = builder.subs;
  // Each corner is curve, arc, curve, and the arc turns by less than a quarter and so is recorded
  // as one cubic. There are only three lines because closing the path draws the top side.
  expect(outline.segs.map(({ k }) => k).join("")).toBe("CCCLCCCLCCCLCCC");
  const bounds = getVectorPathBounds(segmentsToVectorPath(builder.subs))!;
  for (const [name, value] of Object.entries({ minX: 0, minY: 0, maxX: 100, maxY: 80 }))
    expect(bounds[name as keyof typeof bounds]).toBeCloseTo(value, 6);
  // The direction never jumps.
  const measure = createPathMeasure(outline);
  for (let at = 0; at < measure.length; at += 0.5) {
    // Angles wrap at a full turn, so the shorter way round is compared. A radius of 20 turns by
    // about 0.025 in half a unit, while a kink would go well beyond 0.1.
    const turn = Math.abs(measure.at(at + 0.5).angle - measure.at(at).angle);
    expect(Math.min(turn, 2 * Math.PI - turn)).toBeLessThan(0.1);
  }
});

test("stroke boxes follow the width of each side", () => {
  // Outside, a round corner grows by the thinner of its two sides: 10 + min(8, 2) = 12 at the top
  // left and 10 + min(4, 6) = 14 at the bottom right. The square one stays 0.
  expect(strokeBorderBoxes(100, 50, [10, 0, 10, 4], [2, 4, 6, 8], StrokeAlign.OUTSIDE)).toEqual({
    outer: { x: -8, y: -2, w: 112, h: 58, corners: corners(12, 0, 14, 10) },
    inner: { x: 0, y: 0, w: 100, h: 50, corners: corners(10, 0, 10, 4) },
  });
  // Inside, each axis loses the width of the side it runs into, so the top left has rx 5 - 8, cut
  // off at 0, and ry 5 - 2 = 3.
  expect(strokeBorderBoxes(100, 50, even(5), [2, 4, 6, 8], StrokeAlign.INSIDE)).toMatchObject({
    outer: { x: 0, y: 0, w: 100, h: 50 },
    inner: {
      x: 8,
      y: 2,
      w: 88,
      h: 42,
      corners: [
        { rx: 0, ry: 3 },
        { rx: 1, ry: 3 },
        { rx: 1, ry: 0 },
        { rx: 0, ry: 0 },
      ],
    },
  });
  // Two sides of 6 use up more than the 10 there is, so no inner box is left.
  expect(strokeBorderBoxes(10, 10, even(0), even(6), StrokeAlign.INSIDE).inner).toBeNull();
});

test("radii that do not fit shrink together", () => {
  expect(insetRoundedBox(100, 40, [30, 30, 0, 0], -5)).toEqual({
    x: -5,
    y: -5,
    w: 110,
    h: 50,
    corners: corners(35, 35, 0, 0),
  });
  // 60 + 20 needs 80 on a side of 40, so every radius is halved.
  expect(insetRoundedBox(40, 100, [60, 20, 0, 0], 0).corners).toEqual(corners(30, 10, 0, 0));
});

test("outline pieces begin with the top side and cover the outline", () => {
  const box = insetRoundedBox(100, 80, [20, 20, 20, 0], 0);
  // The two lines in a row meet at the square bottom left corner, which adds no piece of its own.
  expect(boxOutlinePieces(box).map(({ kind }) => kind)).toEqual([
    "line",
    "arc",
    "line",
    "arc",
    "line",
    "line",
    "arc",
  ]);
  const smoothed = smoothedBoxOutlinePieces({ ...box, x: 7, y: 3 }, 0.5);
  expect(smoothed[0]).toMatchObject({ kind: "line", y0: expect.closeTo(3), y1: 3 });
  const builder = new PathBuilder();
  traceRoundedBox(builder, box, 0.5);
  const lengths = smoothed.map((piece) =>
    piece.kind === "line"
      ? Math.hypot(piece.x1 - piece.x0, piece.y1 - piece.y0)
      : (piece as { len: number }).len,
  );
  // The tolerance is coarse because curve lengths are sums of chords on one side and arcs have
  // become cubics on the other.
  expect(lengths.reduce((sum, length) => sum + length)).toBeCloseTo(
    createPathMeasure(builder.subs[0]).length,
    1,
  );
});

test("the path builder records what a canvas would draw", () => {
  const builder = new PathBuilder();
  builder.translate(10, 0);
  builder.lineTo(0, 0);
  builder.lineTo(5, 0);
  // A repeated point adds no segment.
  builder.lineTo(5, 0);
  builder.closePath();
  builder.translate(-10, 0);
  builder.arc(0, 0, 10, 0, 2 * Math.PI);
  expect(builder.subs[0]).toEqual({ x: 10, y: 0, closed: true, segs: [{ k: "L", x: 15, y: 0 }] });
  expect(builder.subs[1].segs).toHaveLength(4);
  // Half the circumference of a circle with radius 10 leads to the opposite point.
  expect(createPathMeasure(builder.subs[1]).at(10 * Math.PI)).toMatchObject({
    x: expect.closeTo(-10, 1),
    y: expect.closeTo(0, 1),
  });
});

/** The dash on screen at a distance along the outline. */
function isDash({ dash, offset }: { dash: number[]; offset: number }, distance: number): boolean {
  // The pattern repeats after its total length. Subtracting run after run turns `at` negative in
  // the run that holds the distance, and runs with an even index are dashes.
  const total = dash.reduce((sum, run) => sum + run, 0);
  let at = (distance + offset) % total;
  return dash.findIndex((run) => (at -= run) < 0) % 2 === 0;
}

test("dashes fit every side, so that all corners of a box are drawn", () => {
  const builder = new PathBuilder();
  const box = insetRoundedBox(100, 60, even(0), 0);
  const aligned = traceDashedShapeOutline(builder, { kind: "box", box, smoothing: 0 }, [10, 6]);
  expect(builder.subs).toHaveLength(1);
  // Tracing starts in the middle of the top side, so the first corner is 50 away, and the next
  // ones follow after 60, 100 and 60.
  expect(builder.subs[0]).toMatchObject({ x: 50, y: 0 });
  expect(aligned.dash.reduce((sum, run) => sum + run, 0)).toBeCloseTo(320);
  // Distances of the corners from the middle of the top side.
  for (const corner of [50, 110, 210, 270]) {
    expect(isDash(aligned, corner - 3)).toBe(true);
    expect(isDash(aligned, corner + 3)).toBe(true);
    expect(isDash(aligned, corner + 8)).toBe(false);
  }
  expect(alignDashToOutline([100], [0, 0], 0)).toEqual({ dash: [], offset: 0 });
  expect(traceDashedShapeOutline(builder, { kind: "ellipse", cx: 0, cy: 0, rx: 0, ry: 5 }, [4])).toEqual({
    dash: [],
    offset: 0,
  });
});

test("a border with sides of its own is dashed piece by piece", () => {
  const pieces = dashedSideBorders(100, 60, [0, 20, 0, 0], [4, 8, 0, 2], StrokeAlign.INSIDE, [10, 10]);
  // Each line runs along the middle of its stroke: y 2 for a width of 4 and x 96 for a width of 8.
  // The bottom has no width and so no piece. The arc has radii 20 - 4 and 20 - 2.
  expect(pieces.map(({ width, seg }) => ({ width, ...seg }))).toEqual([
    { width: 4, kind: "line", x0: 0, y0: 2, x1: 80, y1: 2 },
    { width: 8, kind: "line", x0: 96, y0: 20, x1: 96, y1: 60 },
    { width: 2, kind: "line", x0: 1, y0: 60, x1: 1, y1: 0 },
    { width: 4, kind: "arc", cx: 80, cy: 20, rx: 16, ry: 18, a0: -Math.PI / 2, a1: 0 },
  ]);
  // The runs add up to 80, the length of the top line, with half a dash at both ends.
  expect(pieces[0].dash).toEqual([5, 10, 10, 10, 10, 10, 10, 10, 5, 0]);
  const [outside] = dashedSideBorders(100, 60, even(0), [4, 4, 4, 4], StrokeAlign.OUTSIDE, [10]);
  // Outside, the top line reaches over both corners by the width of the sides next to it.
  expect(outside.seg).toEqual({ kind: "line", x0: -4, y0: -2, x1: 104, y1: -2 });
});
