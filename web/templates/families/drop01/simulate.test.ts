/*
 * Runs the real physics on falls made from template parameters for a frame of 1080 by 1350, and
 * checks what must hold for the motion rather than recorded numbers. Frames lie flat in one array,
 * with x, y and angle for each card in turn, which is why the tests step by three. Only the test
 * of sharing puts a counter in place of the simulation.
 */
import { expect, test } from "vitest";
import { normalizeGravityParams } from "./draw";
import { showMotion } from "./recordings";
import { type GravityRecording, simulateGravity } from "./simulate";

const slots = [
  { width: 400, height: 300 },
  { width: 300, height: 500 },
];
const pictures = slots.map((size, index) => ({ placeholder: index + 1, ...size }));
const fallWith = (params: object) =>
  normalizeGravityParams({ params: { ...params }, slots, time: 0, width: 1080, height: 1350 }, pictures);

/** The places of all cards, from the top, at a frame. */
const heightsAt = ({ frames, count }: GravityRecording, frame: number) =>
  Array.from({ length: count }, (_, card) => frames[3 * (frame * count + card) + 1]);

test("cards fall from above, lie within the frame, and leave it through the floor", () => {
  const { fall } = fallWith({ hold: 1 });
  const recording = simulateGravity(fall);
  expect(simulateGravity(fall)).toEqual(recording);
  expect(Math.max(...heightsAt(recording, 0))).toBeLessThan(0);
  expect(Math.min(...heightsAt(recording, recording.length - 1))).toBeGreaterThan(1350);

  // A frame counts as resting when no card's height changed by 0.4 or more since the one before.
  // The hold of one second gives 60 such frames, and the calm ones that pileUp awaits before it
  // bring the count above that.
  const resting = Array.from({ length: recording.length }, (_, frame) => heightsAt(recording, frame)).filter(
    (heights, frame, all) =>
      frame > 0 && heights.every((y, card) => Math.abs(y - all[frame - 1][card]) < 0.4),
  );
  expect(resting.length).toBeGreaterThan(60);
  for (const y of resting.at(-1)!) expect(y > 0 && y < 1350).toBe(true);
});

test("cards in space stay in the frame and end where they began", () => {
  const { fall } = fallWith({ mode: "space", gravity: 0, count: 6, cardSize: 150, duration: 4 });
  const { frames, count, length } = simulateGravity(fall);
  expect(length).toBe(240);
  for (let at = 0; at < frames.length; at += 3) {
    expect(frames[at] > -100 && frames[at] < 1180 && frames[at + 1] > -100 && frames[at + 1] < 1450).toBe(
      true,
    );
  }
  // The last frame must equal the first, not merely come near it. Angles may differ by whole
  // turns, since closeLoop leads each to the nearest one: a card that turned 2.3 times ends at 2
  // turns, which looks the same.
  for (let value = 0; value < 3 * count; value++) {
    const turns = (frames[3 * count * (length - 1) + value] - frames[value]) / (2 * Math.PI);
    expect(value % 3 === 2 ? turns - Math.round(turns) : turns).toBeCloseTo(0, 4);
  }
});

test("a cut-out falls with its own shape", () => {
  const { fall } = fallWith({ count: 1, tilt: 0, spin: 0 });
  // Only the lower left quarter of the picture can be seen.
  const corner = [
    { x: -0.5, y: 0 },
    { x: 0, y: 0 },
    { x: 0, y: 0.375 },
    { x: -0.5, y: 0.375 },
  ];
  const { offsets, sizes, frames, length } = simulateGravity({ ...fall, outlines: [[corner]] });
  const [{ width, height }] = sizes;
  // The body lies at the middle of the visible quarter, so the offset leads back from there to the
  // picture's middle. A card of 300 by 225 has 75 and -56.25, and comes to lie at 1350 - 56.25 =
  // 1293.75.
  expect(offsets).toEqual([{ x: expect.closeTo(width / 4, 3), y: expect.closeTo(-height / 4, 3) }]);
  const lowest = 1350 - height / 4;
  expect(
    Array.from({ length }, (_, frame) => frames[3 * frame + 1]).some((y) => Math.abs(y - lowest) < 1),
  ).toBe(true);
});

test("a motion is simulated once for all that follows from the same values, however many are in view", () => {
  let runs = 0;
  const simulate = (): GravityRecording => {
    runs++;
    return { count: 0, length: 0, frames: new Float32Array(), sizes: [], offsets: [] };
  };
  const templates = [1, 2, 3, 4, 5, 6].map((seed) => ({ seed, motion: showMotion() }));
  const drawAll = (params: object) => {
    for (const { seed, motion } of templates) {
      const { key, fall } = fallWith({ seed, ...params });
      motion.getGravitySimulation(key, fall, simulate);
    }
  };
  // Corners and shadow must stay out of the key, so three rounds of six templates need six runs.
  // Six are more than the four unused recordings that are kept: those in view must not be dropped.
  for (const cornerRadius of [0, 20, 40]) drawAll({ cornerRadius, shadow: cornerRadius });
  expect(runs).toBe(6);
  drawAll({ count: 5 });
  expect(runs).toBe(12);
});

test.each([
  { count: 1e9, hold: 1e9 },
  { cardSize: 1e9, gravity: 1e9, stagger: 1e9 },
  { count: -1, cardSize: -1 },
])("the values %o don't hold the page", (params) => {
  // The simulation itself sets no limit to count or hold, so the parameters must be bounded before
  // they reach it. Processor time is measured in microseconds, which makes the limit 20 seconds of
  // work.
  const started = process.cpuUsage();
  const { frames } = simulateGravity(fallWith(params).fall);
  expect(frames.every(Number.isFinite)).toBe(true);
  expect(process.cpuUsage(started).user / 1e6).toBeLessThan(20);
});
