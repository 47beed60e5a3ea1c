/*
 * Checks that reading stored export settings replaces what is unusable and keeps the rest.
 */
import { expect, test } from "vitest";
import { parseExportPrefs } from "./export-prefs";

test("what a project remembers of its exports survives only as far as it makes sense", () => {
  const defaults = { image: { format: "png", scale: 1, transparent: false, quality: 92 }, modes: {} };
  for (const text of [null, "", "not json", "7", "null", '{"image":3,"modes":[]}']) {
    expect(parseExportPrefs(text)).toEqual(defaults);
  }
  // Each field falls back by itself: scale 4 becomes 1, quality 150 is clamped to 100, and the
  // mode "sound" loses its entry while its neighbours stay.
  const stored = {
    image: { format: "gif", scale: 4, transparent: "yes", quality: 150 },
    modes: { title: "image", "eid:7": "video", odd: "sound" },
  };
  expect(parseExportPrefs(JSON.stringify(stored))).toEqual({
    image: { format: "png", scale: 1, transparent: false, quality: 100 },
    modes: { title: "image", "eid:7": "video" },
  });
  // Valid values that differ from the defaults come through unchanged.
  const image = { format: "jpg", scale: 3, transparent: true, quality: 61 };
  expect(parseExportPrefs(JSON.stringify({ image })).image).toEqual(image);
});
