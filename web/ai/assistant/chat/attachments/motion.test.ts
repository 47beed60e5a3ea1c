/*
 * Feeds made-up grey frames, or bare rows of change values, through the measuring and the
 * analysis, and checks the moves, cuts and notes that come out. As every picture is computed from
 * a formula, the right start, distance and easing are known beforehand.
 */
import { expect, test } from "vitest";
import {
  analyseMotion,
  atEvenPace,
  cubicBezierAt,
  describeMotion,
  fitCubicBezier,
  type GreyFrame,
  measureFrameMotion,
} from "./motion";

const [WIDTH, HEIGHT, FPS] = [96, 54, 30];

/** A picture whose pixels are worked out from their place. */
const picture = (brightness: (x: number, y: number) => number): GreyFrame => ({
  w: WIDTH,
  h: HEIGHT,
  data: Uint8Array.from({ length: WIDTH * HEIGHT }, (_, at) =>
    brightness(at % WIDTH, Math.floor(at / WIDTH)),
  ),
});
const plain = (brightness: number) => picture(() => brightness);
/**
 * Stays between 8 and 248, as a byte would wrap around beyond 0 to 255. The waves give columns and
 * rows a profile by which a shift can be found.
 */
const scenery = (x: number, y: number) =>
  128 + 60 * Math.sin(x / 7) + 40 * Math.cos(x / 17 + 1) + 20 * Math.sin(y / 5);
const landscape = (shift: number) => picture((x, y) => scenery(x + shift, y));
/** A black square with soft edges in front of it. */
const square = (left: number) =>
  picture((x, y) => {
    // The share of a pixel that the square covers, so it can move by parts of a pixel: with `left`
    // at 5.25, column 5 is covered by 0.75 and column 21 by 0.25.
    const cover = y >= 20 && y < 36 ? Math.max(0, Math.min(1, x - left + 1, left + 16 - x)) : 0;
    return scenery(x, y) * (1 - cover);
  });

function analyse(frames: GreyFrame[]) {
  const { series, add } = measureFrameMotion();
  // Order matters: each frame is measured against the one added before, and the results go into
  // the `series` taken above.
  frames.forEach(add);
  return analyseMotion(series.change, FPS, { ...series, width: WIDTH });
}
const times = (count: number, frame: (at: number) => GreyFrame) =>
  Array.from({ length: count }, (_, at) => frame(at));

test("follows an element that slows down, between two rests", () => {
  const easeOut = (time: number) => 1 - (1 - time) ** 3;
  // Rests for 15 frames, goes 48 of the 96 pixels in 30 frames, then rests again: a move from 0.5
  // to 1.5 s over half the width.
  const place = (at: number) => 5 + 48 * easeOut(Math.min(1, Math.max(0, (at - 15) / 30)));
  const analysis = analyse(times(75, (at) => square(place(at))));
  expect(analysis.cuts).toEqual([]);
  expect(analysis.moves).toHaveLength(1);
  const [move] = analysis.moves;
  expect(move).toMatchObject({ source: "element", feel: "fast start, slow end (ease-out)" });
  expect(move!.start).toBeCloseTo(0.5, 0);
  expect(move!.travel).toBeGreaterThan(0.4);
  expect(cubicBezierAt(...move!.bezier, 0.5)).toBeGreaterThan(0.68);
  expect(describeMotion(analysis)).toMatch(/an element travels 4\d% of the width; .+ fast start, slow end/);
});

test("tells a pan from a fade", () => {
  const pan = analyse(times(45, (at) => landscape(Math.max(0, at - 15) * 1.5)));
  expect(pan.moves).toMatchObject([
    { source: "pan", feel: "about even speed (near linear)", bezier: [0, 0, 1, 1] },
  ]);
  // The shift grows in the last 29 of the 45 frames, 43.5 pixels in all, or about 0.45 of the
  // width.
  expect(pan.moves[0]!.travel).toBeCloseTo((29 * 1.5) / WIDTH, 1);
  // An even grey has flat profiles, and its changes stay centred on one place, so there is no
  // distance to follow. The brightness ends at 29 × 8 = 232, still within a byte.
  expect(analyse(times(45, (at) => plain(Math.max(0, at - 15) * 8))).moves).toMatchObject([
    { source: "change" },
  ]);
});

test("finds hard cuts, and takes neither a flash nor a twitch for a move", () => {
  const cut = analyse(times(60, (at) => (at < 30 ? landscape(0) : plain(10))));
  expect(cut).toMatchObject({ cuts: [1], moves: [], stillShare: 1 });
  expect(describeMotion(cut)).toContain("- Hard cuts at 1.00 s.");
  // A flash changes two frames running, there and back. Each is as strong as its neighbour, so
  // neither is a cut, and two frames are too few for a move.
  expect(analyse(times(60, (at) => plain(at === 30 ? 250 : 10)))).toMatchObject({ cuts: [], moves: [] });
  expect(describeMotion(analyse(times(60, () => landscape(0))))).toContain("No visible motion");
  expect(analyseMotion([], FPS)).toMatchObject({ duration: 0, stillShare: 1 });
});

test("a short pause belongs to the move around it", () => {
  // Frames 10 to 29 move except 18 and 19, the longest pause that is bridged. At 10 fps that is
  // one move from 1 to 3 s.
  const change = Array.from({ length: 40 }, (_, at) =>
    at >= 10 && at < 30 && at !== 18 && at !== 19 ? 0.05 : 0,
  );
  expect(analyseMotion(change, 10).moves).toMatchObject([{ start: 1, end: 3 }]);
});

test("moves of a recording that has no frames while nothing moves are told when they are seen", () => {
  const count = 60;
  const steady = new Array<number>(count).fill(0.05);
  const series = { change: steady, pan: steady, element: steady };
  // Frame 29 is at 0.97 s and frame 30 at 5 s, so 120 frames are missing between them. Filled up
  // with zeros, 60 frames become 180, or 6 s.
  const later = (at: number) => (at < 30 ? at : at + 120) / FPS;
  const { fps, ...even } = atEvenPace(
    series,
    steady.map((_, at) => later(at)),
  );
  expect(fps).toBeCloseTo(FPS);
  expect(analyseMotion(even.change, fps)).toMatchObject({
    duration: 6,
    moves: [
      { start: 0, end: 1 },
      { start: 5, end: 6 },
    ],
  });
  const regular = atEvenPace(
    series,
    steady.map((_, at) => at / 25),
  );
  expect(regular).toMatchObject({ ...series, fps: 25 });
});

test("leaves out the shortest moves of a busy film", () => {
  // One move each second for 100 s: 5 frames long in the first half, 13 in the second.
  const change = Array.from({ length: 3000 }, (_, at) => (at % 30 < 5 + (at > 1500 ? 8 : 0) ? 0.05 : 0));
  const analysis = analyseMotion(change, FPS);
  const notes = describeMotion(analysis, 6000);
  expect(analysis.moves.length).toBeGreaterThan(90);
  expect(notes.length).toBeLessThanOrEqual(6000);
  // The short moves go first, then the latest of the equally long ones. Those from 50 s on
  // therefore remain, in order of time.
  expect(notes).toMatch(
    /\n- 50\.00–.+\n- 51\.00–[\s\S]+\n- \d+ further moves are left out here\.\n- Still for/,
  );
});

test("fits the curve that a move was made with", () => {
  // A curve this close to a straight line is given as exactly linear.
  expect(fitCubicBezier((time) => time)).toEqual([0, 0, 1, 1]);
  const [x1, y1, x2, y2] = fitCubicBezier((time) => time ** 2);
  expect(x1).toBeGreaterThan(y1);
  expect(x2 + y2).toBeGreaterThan(1);
});
