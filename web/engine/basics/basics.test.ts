/*
 * Checks the texts that times, sizes and frame rates are shown as, including what an unknown
 * duration (NaN) gives.
 */
import { formatMediaDuration } from "@engine/media/source";
import { expect, test } from "vitest";
import {
  formatClockTime,
  formatDimensions,
  formatFrameRate,
  formatFrames,
  formatPlaceInTime,
  formatSeconds,
} from ".";

// The formatters run while the table is built, so one that throws stops the whole file, not a
// single row.
test.each([
  [formatSeconds(1.6), "1.60s"],
  [formatFrames(1.5), "45f"],
  [formatClockTime(4.9), "0:04"],
  [formatClockTime(Number.NaN), "0:00"],
  [formatPlaceInTime(1096), "00:10.96"],
  [formatDimensions(1920, 1080), "1920 × 1080"],
  [formatFrameRate(30000 / 1001), "29.97 FPS"],
])("%s", (text, expected) => expect(text).toBe(expected));

test.each([
  [{ type: "VIDEO", duration: 59.9 }, "0:59"],
  [{ type: "AUDIO", duration: 3600 }, "1:00:00"],
  [{ type: "SEQUENCE", duration: Number.NaN }, "0:00"],
  [{ type: "IMAGE", duration: 5 }, null],
])("labels %j", (asset, label) => {
  // Seconds are cut off, not rounded, and an image gets no label even with a duration.
  expect(formatMediaDuration(asset)).toBe(label);
});
