/*
 * Checks the calculations of the import that need no world: copies of a background film, how a
 * picture covers its frame, sounds, crops and trims of cards, and overlay timing. Small makers
 * supply a neutral record, and each case changes just the fields that it is about.
 */
import { expect, test } from "vitest";
import type { ImportAudioTrack, ImportCrop, ImportOverlayAnimation } from "../read/record";
import { planAudioTiming } from "./audio";
import { placeBackgroundMedia, planBackgroundVideoCopies } from "./background";
import { convertCardCrop, convertCardTrim } from "./card-edits";
import { planOverlayAnimation } from "./overlay-timing";

const copy = (delay: number, trimStart: number, trimEnd: number) => ({ delay, trimStart, trimEnd });

// 4 s at 30 fps are 120 frames, so 300 frames take two whole copies and 60 frames of a third. An
// offset of 150 lies 30 frames into the second round: the copy begins at -30 and skips 30, which
// leaves 90 to be seen from frame 0.
test.each([
  ["from the beginning", 300, 0, [copy(0, 0, 120), copy(120, 0, 120), copy(240, 0, 60)]],
  ["as if it had always played", 90, 150, [copy(-30, 30, 120)]],
])("a film of 4 s fills a background %s", (_, hold, offset, copies) => {
  expect(planBackgroundVideoCopies(4, 30, hold, offset)).toEqual(copies);
});

test("a film that is far too short, or of no known length, is no background", () => {
  // 0.05 s is only one and a half frames at 30 fps.
  for (const seconds of [0.05, 0, null, Number.POSITIVE_INFINITY])
    expect(() => planBackgroundVideoCopies(seconds, 30, 3000)).toThrow("background video");
});

test("a picture covers its frame around its middle", () => {
  const place = { scale: 100, posX: 50, posY: 50, radiusPct: 0 };
  const media = { width: 1920, height: 1080 };
  // Covering takes the larger ratio, 1440 / 1080. The width becomes 2560, and half of the surplus
  // hangs out on the left: (1080 - 2560) / 2 = -740.
  expect(placeBackgroundMedia(place, media, { width: 1080, height: 1440 })).toEqual({
    ...{ x: -740, y: 0, width: 2560, height: 1440 },
    radius: 0,
  });
});

const sound = (track: Partial<ImportAudioTrack>): ImportAudioTrack => ({
  ...{ rowId: "", surface: "main", volume: 1, muted: false },
  ...{ offsetSec: 0, trimStartSec: 0, trimEndSec: null },
  ...track,
});

// In the first case the sound is to be heard at 5 s, frame 150. As its first 60 frames are cut
// off, the layer itself begins at 90. Half the volume is 20 · log10(0.5), about -6.02 dB; silence
// has no finite level, hence null and muted.
test.each([
  ["from its middle on", { trimStartSec: 2, offsetSec: 5 }, { delay: 90, trim: { start: 60, end: 300 } }],
  ["not beyond its end", { trimEndSec: 99 }, { delay: 0, trim: { start: 0, end: 300 } }],
  ["half as loud", { volume: 0.5 }, { volumeDb: expect.closeTo(-6.02, 2), muted: false }],
  ["not at all", { volume: 0 }, { volumeDb: null, muted: true }],
])("a sound of 10 s is heard %s", (_, track, timing) => {
  expect(planAudioTiming(sound(track), 10, 30)).toMatchObject(timing);
});

const crop = (change: Partial<ImportCrop>): ImportCrop => ({
  ...{ anchor: "cc", aspectRatio: "custom", scale: 1, cropW: null, cropH: null, offsetX: 0, offsetY: 0 },
  ...change,
});

// A custom ratio without a width and height cuts nothing off, so the neutral crop gives null.
test.each([
  ["nothing", {}, null],
  ["a corner", { aspectRatio: "1:1", anchor: "tl" }, { aspect: "1:1", scale: 1, panX: 0, panY: 0 }],
  ["the middle", { cropW: 3, cropH: 2 }, { aspect: "custom", cropW: 3, cropH: 2, scale: 1 }],
  ["what no picture has", { aspectRatio: "0:1" }, null],
  ["a part of a part", { scale: 2, offsetX: 50 }, { panX: 0, scale: 2 }],
])("a crop keeps %s", (_, change, kept) => {
  const cropped = convertCardCrop(crop(change), { width: 1000, height: 500 });
  if (kept) expect(cropped).toMatchObject(kept);
  else expect(cropped).toBeNull();
});

test("a film keeps what was cut off, and nothing that wasn't", () => {
  const trim = { inSec: 0, outSec: 10 };
  // The same trim is nothing for a film of 10 s, but takes 2 s off one of 12 s.
  expect(convertCardTrim({ trim, videoStartAtSec: null }, 10)).toBeNull();
  expect(convertCardTrim({ trim, videoStartAtSec: 0.5 }, 12)).toEqual({ in: 0, out: 10, startAt: 0.5 });
});

const still: ImportOverlayAnimation = {
  ...{ enter: "none", exit: "none", enterDurationSec: 0, exitDurationSec: 0, delaySec: 0 },
  ...{ staggerSec: 50, holdSec: null, direction: null, basis: null, exitBasis: null },
  ...{ enterEasing: null, exitEasing: null },
};
const fading = { enter: "fade", exit: "fade", enterDurationSec: 1, exitDurationSec: 1 };

// Without a hold the exit ends with the loop, from 5 to 6. A hold of 2 s counts from the end of
// the entrance, so the exit starts at 3. A delay of 10 s is cut to 6 - 1 - 1 = 4, which leaves
// room for both movements.
test.each<[string, Partial<ImportOverlayAnimation>, object | null]>([
  ["stays", {}, null],
  ["stays, as nobody knows its movement", { enter: "bounce", enterDurationSec: 1 }, null],
  ["comes and goes", fading, { enter: [0, 1], exit: [5, 6], clip: [0, 6] }],
  ["leaves after a while", { ...fading, holdSec: 2 }, { enter: [0, 1], exit: [3, 4], clip: [0, 4] }],
  ["comes as late as it can", { ...fading, delaySec: 10 }, { enter: [4, 5], exit: [5, 6], clip: [4, 6] }],
])("an overlay of a loop of 6 s %s", (_, anim, expected) => {
  const timing = planOverlayAnimation({ ...still, ...anim }, 6);
  const span = (part: { startSec: number; endSec: number } | null | undefined) =>
    part && [part.startSec, part.endSec];
  const { enter, exit, clip } = timing ?? {};
  expect(timing && { enter: span(enter), exit: span(exit), clip: span(clip) }).toEqual(expected);
});

test("logos come one after another", () => {
  const starts = [0, 1, 2].map(
    (index) =>
      planOverlayAnimation({ ...still, ...fading, basis: "each" }, 6, { index, count: 3 })?.clip.startSec,
  );
  // Each logo waits for half of the one-second entrance of the one before it: index × 1 s × 50 /
  // 100.
  expect(starts).toEqual([0, 0.5, 1]);
});
