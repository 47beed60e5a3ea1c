/*
 * Feeds a tracker of 300 frames with hand-written times, so that the expected texts follow from
 * arithmetic alone. Each sample builds on those before it in its test, so their order matters.
 */
import { expect, test } from "vitest";
import { createExportProgressTracker, timeLeftText } from "./progress";

test("the time left is told once the frames show their speed, whatever the first one took", () => {
  const tracker = createExportProgressTracker(300);
  const left = (done: number, drawn: number, now: number) =>
    timeLeftText(tracker.sample(done, drawn, now).remaining.milliseconds, done);
  expect(left(0, 0, 0)).toBe("");
  expect(left(1, 1, 8000)).toBe("");
  expect(left(1, 5, 8400)).toBe("");
  // Ten frames a second; the encoder still holds all of them back.
  expect(left(1, 21, 10_000)).toBe("30 s left");
  left(2, 30, 10_900);
  // The sample before cleared the older ones: 260 frames in 26.1 s since then leave 10 frames,
  // about 1 s.
  expect(left(260, 290, 37_000)).toBe("a few seconds left");
});

test("what the encoder takes to start says nothing of the time left", () => {
  const tracker = createExportProgressTracker(300);
  const left = (done: number, drawn: number, now: number) =>
    timeLeftText(tracker.sample(done, drawn, now).remaining.milliseconds, done);
  const began = [1, 2, 3, 4].map((drawn) => left(1, drawn, 100 * drawn));
  expect([...began, left(4, 5, 1600), left(22, 25, 2000)]).toEqual(Array(6).fill(""));
  // Counted from frame 5 at 1600: 70 frames took 1.4 s, so the other 225 need 4.5 s.
  expect(left(72, 75, 3000)).toBe("a few seconds left");
});
