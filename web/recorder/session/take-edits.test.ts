/*
 * Checks that cuts and speeds outside a trim survive edits made while it is in force.
 */
import { createRecordingEdit, type RecordingEdit } from "@templates/families/recording/edit";
import { expect, it } from "vitest";
import { createTakeEdits } from "./take-edits";

it("leaves cut out what a trim hides for a while", () => {
  let shown: RecordingEdit = createRecordingEdit({
    id: "take",
    name: "Recording",
    width: 1600,
    height: 900,
    durationMs: 12_000,
    hasAudio: false,
    mimeType: "video/webm",
    recordedAt: 0,
    cursor: null,
  });
  const edits = createTakeEdits({
    document: () => shown,
    setDocument: (next) => (shown = next),
    isOpen: () => true,
  });
  edits.addCut(10_000, 11_000);
  edits.addCut(7000, 9000);
  edits.addSpeed(9000, 10_000, 2);
  const speeds = shown.speeds;
  // Now the cut from 7000 to 9000 is half outside, and the one from 10000 and the first speed
  // wholly. Adding more normalises the lists again, which must not clip or drop them.
  edits.setTrim(0, 8000);
  edits.addCut(2000, 3000);
  edits.addSpeed(4000, 5000, 2);
  edits.setTrim(0, 12_000);
  expect(shown.cuts.map(({ startMs, endMs }) => [startMs, endMs])).toEqual([
    [2000, 3000],
    [7000, 9000],
    [10_000, 11_000],
  ]);
  expect(shown.speeds).toContainEqual(speeds[0]);
});
