/*
 * Checks that poses survive the way from their stored keyframes to open settings and back.
 * Hand-written records run through readStoredPose and writeStoredPose, one in the newer form with
 * tracks and one with whole poses, and every preset of a family makes the round trip as well.
 */
import { expect, test } from "vitest";
import { FAMILIES } from "../../families/index";
import { readStoredPose, writeStoredPose } from "./stored-pose";

const key = (time: number, value: number | null, easing = "") => ({ time, value, easing });

test("poses are stored as keyframes and used as settings", () => {
  const stored = {
    device: "macbook14",
    duration: 6,
    tracks: {
      tiltX: [key(0, 5)],
      tiltY: [key(0, 1, "steps(2)"), key(2, 9)],
      posX: [key(1, 3)],
      lidAngle: [key(0, 20), key(6, null)],
    },
    keyedFields: ["posX"],
    paramTracks: { exposure: [key(0, 1), key(1, 2)] },
  };
  const open = readStoredPose(stored);
  expect(open).toMatchObject({ tiltX: 5, tiltY: 1, posX: 3 });
  // tiltX has a single key and isn't among keyedFields, so it becomes a plain number; posX has one
  // too, but is listed and keeps its track.
  const { tiltX: _rests, ...moving } = stored.tracks;
  const lidAngle = [key(0, 20), key(6, 110)];
  expect(open.paramTracks).toEqual({ ...moving, lidAngle, ...stored.paramTracks });
  expect(writeStoredPose(open)).toEqual({ ...stored, tracks: { ...stored.tracks, lidAngle } });
  expect(readStoredPose(open)).toEqual(open);
});

test("whole poses of the first templates move along the curve that leads to each", () => {
  const dot = (time: number, tiltY: number) => ({ time, pose: { tiltY, camDistance: 5 } });
  const easeIn = { h1x: 0, h1y: 0.5, h2x: 1, h2y: 1 };
  // A key holds the curve that leaves it, so easeIn of the dot at 3 lands on the key at 0.
  const open = readStoredPose({ device: "iphone17pro", dots: [dot(0, 0), { ...dot(3, 90), easeIn }] });
  expect(open.camDistance).toBe(5);
  expect(open.paramTracks).toEqual({ tiltY: [key(0, 0, "cubicBezier(0,0.5,1,1)"), key(3, 90)] });
});

test("every preset comes back from its stored form as it was", async () => {
  const { presets } = await FAMILIES.get("mockup01")!.load();
  for (const { slug, params } of presets) {
    expect(readStoredPose(JSON.parse(JSON.stringify(writeStoredPose(params)))), slug).toEqual(params);
  }
});
