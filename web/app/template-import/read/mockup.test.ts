/*
 * Reads whole mockup rows through readV1TemplateRow and checks the template, cards, background and
 * warnings that come out. The last two tests call the reel's timing functions directly, with plain
 * shots and whole seconds, so that offsets and frames can be worked out by hand.
 */
import { expect, test } from "vitest";
import type { MockupReelTemplate } from "./record";
import { reelScreenOffsets, reelShotWindows } from "./reel";
import { readV1TemplateRow } from "./row";

const IDS = ["5", "6", "7"].map((digit) => `${digit}a0b62c4-6c1e-4d0f-9a37-0f1d2b3c4d5e`);
/**
 * Out of order, and the last has no time: the track expected below is sorted and has only the two
 * timed keys.
 */
const dots = [
  { time: 2, pose: { tiltY: 20, fov: "wide" }, easeIn: { h1x: 0.3, h1y: 0, h2x: 0, h2y: 1 } },
  { time: 0, pose: { tiltY: 0 } },
  { pose: {} },
];
/**
 * Settings given by a test are spread last, so they can replace the mode or the manifest.
 */
const read = (settings: object, active = [true, true, true]) =>
  readV1TemplateRow({
    id: IDS[0]!,
    name: "Phone",
    settings: {
      mode: "mockup_ipadpro",
      manifest: { v: 1, assets: IDS.map((rowId, index) => ({ rowId, active: active[index] })) },
      ...settings,
    },
  });

test("a single shot becomes a mockup with its device, look and motion", () => {
  const params = { exposure: 0.9, ao: "on", screenGlare: 1, glow: 3, duration: 4 };
  const { template, cards, background, warnings } = read({
    shots: [{ deviceKey: "macbook16", dots, params, screenAssetId: IDS[1], bg: { color: "#123456" } }],
  });
  // The curve stored as easeIn on the key at 2 seconds is expected on the key at 0, as an easing
  // here belongs to the stretch that follows its key.
  expect(template).toEqual({
    kind: "mockup",
    family: "mockup01",
    device: "iphone17pro",
    params: {
      device: "iphone17pro",
      duration: 4,
      exposure: 0.9,
      fadeBg: "#000000",
      tiltY: 0,
      paramTracks: {
        tiltY: [
          { time: 0, value: 0, easing: "cubicBezier(0.3,0,0,1)" },
          { time: 2, value: 20, easing: "" },
        ],
      },
    },
    screenAssetId: IDS[1],
  });
  expect(cards).toMatchObject([{ rowId: IDS[1], order: 0 }]);
  expect(background).toEqual({ kind: "solid", color: "#123456" });
  // The list is exact: screenGlare and the fov of a pose are left out of the params without a
  // warning.
  expect(warnings.map(({ warning }) => [warning.kind, warning.key])).toEqual([
    ["bad-value", "ao"],
    ["dropped-param", "glow"],
  ]);
});

/**
 * Has no start of its own; in a list it begins where the shot before it ends.
 */
const shot = { dots, params: { duration: 2 } };
test.each([
  ["two shots", { shots: [shot, shot] }, "mockup-reel"],
  ["a late one", { shots: [{ ...shot, start: 0.5 }] }, "mockup-reel"],
  ["one that ends before its composition", { shots: [shot], compDuration: 3 }, "mockup-reel"],
  ["one as long as its composition", { shots: [shot], compDuration: 2 }, "mockup"],
  ["an older one", { dots, params: { duration: 2 } }, "mockup"],
  ["a story", { device: "story", shots: [{ dots, params: { story: { frame: "flat" } } }] }, "mockup-reel"],
  [
    "a story on a phone",
    { device: "story", shots: [{ dots, params: { story: { frame: "device" } } }] },
    "mockup",
  ],
  ["none", {}, "mockup"],
])("%s: %j is a %s", (_name, settings, kind) => {
  expect(read(settings).template.kind).toBe(kind);
});

test("a story has as many cards as slides", () => {
  const story = (count: number) => ({ dots, params: { story: { count } } });
  const { template } = read({ device: "story", shots: [story(2), story(5)] });
  const shown = (template as MockupReelTemplate).shots.map(({ screenRowIds }) => screenRowIds);
  // Five slides are asked for but only three cards are active, so the second story shows all
  // three.
  expect(shown).toEqual([IDS.slice(0, 2), IDS]);
});

test("a film on a screen plays on from shot to shot", () => {
  const shots = [
    { ...shot, start: 0, screenAssetId: IDS[2] },
    { ...shot, screenAssetId: IDS[2], bg: { color: "#222222" } },
    { ...shot, screenAssetId: "gone" },
    { ...shot, deviceKey: "iphone18pro", start: 8 },
  ];
  // With the middle card inactive, two are left. The unknown name at index 2 falls back to the
  // first of them, and the unnamed shot at index 3 to the second.
  const { template, cards, background } = read({ shots }, [true, false, true]);
  const reel = template as MockupReelTemplate;
  expect(reel).toMatchObject({ compSec: 10, lengthSec: 10 });
  // The second shot goes on at 2 because the same card has played for two seconds. The last shows
  // that card again but starts at 0, coming after another card, a gap and a change of device.
  expect(reel.shots.map((one) => [one.startSec, one.screenRowIds, one.screenOffsetSec])).toEqual([
    [0, [IDS[2]], 0],
    [2, [IDS[2]], 2],
    [4, [IDS[0]], 0],
    [8, [IDS[2]], 0],
  ]);
  expect(reel.shots[1]!.background).toEqual({ kind: "solid", color: "#222222" });
  expect(background).toEqual({ kind: "solid", color: "#000000" });
  expect(cards!.map(({ rowId, order }) => [rowId, order])).toEqual([
    [IDS[2], 0],
    [IDS[0], 1],
  ]);
});

test("a shot can begin its film anew, and those after it go on from there", () => {
  // The restart at 2 seconds sets the count back, so the third shot goes on at 2 and not at 4.
  const shots = [0, 2, 4].map((startSec) => ({
    ...{ startSec, durationSec: 2, device: "ipadpro", screenKey: "a" },
    screenFromStart: startSec === 2,
  }));
  expect(reelScreenOffsets(shots)).toEqual([0, 0, 2]);
});

test("shots and what lies behind them fill a reel without gaps", () => {
  const shots = [0, 2, 5].map((startSec) => ({ startSec, durationSec: 2 }));
  // At 30 frames a second the second shot starts at frame 60 and is held for 90, up to the third
  // at 150, which is held to the end at 240.
  const [first, second, third] = reelShotWindows(shots, 8, 30).windows;
  expect(first).toEqual({ startFrames: 0, shownFrames: 60, holdFrames: 60 });
  // Nothing follows it at once.
  expect(second).toEqual({ startFrames: 60, shownFrames: 61, holdFrames: 90 });
  expect(third).toEqual({ startFrames: 150, shownFrames: 61, holdFrames: 90 });
  // Here the reel ends together with the shot, so the extra frame is not added.
  expect(reelShotWindows(shots.slice(0, 2), 4, 30).windows[1]!.shownFrames).toBe(60);
});
