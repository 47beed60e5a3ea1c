/*
 * Pins how numbers, times and names read on screen, and which spellings a search treats as equal.
 * The tables hold the edges: values that aren't numbers, rounding, and letters made of several
 * code points. Nothing is shared between the tests, and the clock is passed in.
 */
import { formatMediaDuration } from "@document/sources";
import { expect, test } from "vitest";
import {
  formatClockTime,
  formatDimensions,
  formatFrameRate,
  formatFrames,
  formatPlaceInTime,
  formatSeconds,
  initialsFromName,
  relativeTimeText,
  searchForm,
} from ".";

// Lengths round down, so 4.9 seconds read 0:04. A place is given in hundredths: 1096 are 10
// seconds and 96.
test.each([
  [formatSeconds(1.6), "1.60s"],
  [formatFrames(1.5), "45f"],
  [formatClockTime(4.9), "0:04"],
  [formatClockTime(Number.NaN), "0:00"],
  [formatPlaceInTime(1096), "00:10.96"],
  [formatDimensions(1920, 1080), "1920 × 1080"],
  [formatFrameRate(30000 / 1001), "29.97 FPS"],
])("%s", (text, expected) => expect(text).toBe(expected));

// Minutes are rounded, so 90 seconds, or 1.5 minutes, read as 2.
test.each([
  [44, "just now"],
  [60, "1 minute ago"],
  [90, "2 minutes ago"],
  [65 * 24 * 3600, "65 days ago"],
])("%i seconds ago reads %s", (seconds, text) => {
  const now = Date.parse("2027-01-01T00:00:00Z");
  expect(relativeTimeText(new Date(now - seconds * 1000).toISOString(), now)).toBe(text);
});

test.each([
  [{ type: "VIDEO", duration: 59.9 }, "0:59"],
  [{ type: "AUDIO", duration: 3600 }, "1:00:00"],
  [{ type: "SEQUENCE", duration: Number.NaN }, "0:00"],
  [{ type: "IMAGE", duration: 5 }, null],
])("labels %j", (asset, label) => {
  expect(formatMediaDuration(asset)).toBe(label);
});

test.each([
  ["Cafe\u0301 Übersicht.mp4", "café"],
  ["Cafe\u0301 Übersicht.mp4", "ubersicht"],
  ["İSTANBUL", "istanbul"],
  ["第１話 ガラス", "第1話 ガラス"],
  ["हिन्दी", "हिन्दी"],
  ["안녕", "안녕".normalize("NFD")],
])("%j is found by %j", (name, query) => {
  expect(searchForm(name)).toContain(searchForm(query));
});

// Accents on Latin letters are ignored, but these marks make another sound and have to count.
test("letters with marks of their own are others", () => {
  expect(searchForm("が")).not.toContain(searchForm("か"));
  expect(searchForm("की")).not.toBe(searchForm("का"));
});

// A letter with its accent or a joined emoji counts as one initial.
test.each([
  ["Blue River", "BR"],
  ["blue", "BL"],
  ["👩🏽‍🚀 Ana", "👩🏽‍🚀A"],
  ["E\u0301lodie Ko", "E\u0301K"],
  ["नीता देवी", "नीदे"],
  ["田中 花子", "田花"],
])("the initials of %j", (name, initials) => {
  expect(initialsFromName(name)).toBe(initials);
});
