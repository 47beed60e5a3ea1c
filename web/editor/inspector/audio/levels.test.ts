/*
 * Pins the conversions between amplitudes, decibels, angles and fader positions, with values
 * beyond both ends.
 */
import { expect, test } from "vitest";
import {
  angleToVolume,
  clampSectionVolume,
  faderToVolume,
  meterPercent,
  readLevels,
  volumeToAngle,
} from "./levels";

test("meters are filled by decibels", () => {
  // An amplitude of 0.5 is −6.02 dB: 53.98 of the meter's 63 dB, or 85.7%.
  const filled = [0, 0.001, 0.5, 1, 2].map((amplitude) => Math.round(meterPercent(amplitude) * 10) / 10);
  expect(filled).toEqual([0, 0, 85.7, 95.2, 100]);
});

test("one channel stands for both", () => {
  expect(readLevels([0.25, 0.5])).toEqual([
    { rms: 0.25, peak: 0.5 },
    { rms: 0.25, peak: 0.5 },
  ]);
});

test("a knob points up at 0 dB and has two scales", () => {
  // Half of either range is half the turn: −30 of −60 and 6 of 12 both give 67.5°.
  expect([-60, -30, 0, 6, 12].map((volume) => volumeToAngle(volume, -60, 12))).toEqual([
    -135, -67.5, 0, 67.5, 135,
  ]);
  expect([-170, -67.5, 0, 170].map((angle) => angleToVolume(angle, -60, 12))).toEqual([-60, -30, 0, 12]);
});

test("volumes stay within their range", () => {
  expect([20, Number.NaN, -90].map(clampSectionVolume)).toEqual([12, -60, -60]);
  expect([0, 50, 120].map(faderToVolume)).toEqual([60, 0, -60]);
});
