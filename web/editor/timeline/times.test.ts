import { expect, test } from "vitest";
import { formatRulerLabel, rulerInterval } from "./canvas/ruler-scale";
import { formatTimelineTime } from "./panel/time-format";

test.each([
  [95, 30, ["00:03.16", "00:00:03:05", "95f"]],
  [29.6, 30, ["00:00.98", "00:00:00:29", "30f"]],
  // In floating seconds a hundredth would be missing.
  [69, 30, ["00:02.30", "00:00:02:09", "69f"]],
  [3700 * 30, 30, ["61:40.00", "01:01:40:00", "111000f"]],
  [45, 0, ["00:01.50", "00:00:01:15", "45f"]],
  [Number.NaN, 30, ["00:00.00", "00:00:00:00", "0f"]],
  [-5, 30, ["00:00.00", "00:00:00:00", "0f"]],
])("frame %s at %s frames a second", (frame, fps, texts) => {
  const formats = ["standard", "timecode", "frames"] as const;
  expect(formats.map((format) => formatTimelineTime(frame, fps, format))).toEqual(texts);
});

test("the ruler names frames within a second, else minutes and seconds", () => {
  expect([0, 45, 90, 1800, 30 * 60 * 100].map((frame) => formatRulerLabel(frame, 30))).toEqual([
    "0",
    "45f",
    "00:03",
    "01:00",
    "100:00",
  ]);
});

test.each([
  [30, 1, 150],
  [24, 1, 120],
  [30, 30, 5],
  [30, 1 / 120, 18000],
])("at %s frames a second and %s pixels a frame, labels stand %s frames apart", (fps, resolution, frames) => {
  expect(rulerInterval(fps, resolution).frames).toBe(frames);
});
