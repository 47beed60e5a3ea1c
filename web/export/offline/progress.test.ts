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
  expect(left(260, 290, 37_000)).toBe("a few seconds left");
});
