/*
 * Checks how a screen recording is edited, with numbers small enough to work out by hand. The
 * tests go from a fresh edit through the time map, zooms, the stored pointer track, the drawn
 * pointer and shadows to the reading of stored edits. They share one plain recording of ten
 * seconds and a helper that makes zooms, and spread both into new objects instead of changing
 * them. Times are in milliseconds, save for the segments and clips of the last test, which count
 * in seconds.
 */
import { expect, test } from "vitest";
import { createRecordingEdit, parseRecordingEdits, type RecordingSource } from "./edit";
import { takeFrameLayout } from "./layout";
import {
  decodeCursorTrack,
  encodeCursorTrack,
  normalizeCursorTrack,
  type PointerSample,
} from "./pointer-track";
import { screenrecShadows } from "./shadows";
import { buildTakeTimeMap, snapToKeptSourceMs, sourceToOutputMs } from "./time-map";
import {
  clampFocusTo,
  listPans,
  mergeZoomSegments,
  type ZoomRegion,
  zoomCameraAt,
  zoomStrength,
} from "./zoom";
import { shownZooms, zoomClips } from "./zooms";

const source: RecordingSource = {
  id: "take",
  name: "",
  width: 1920,
  height: 1080,
  durationMs: 10_000,
  hasAudio: false,
  mimeType: "video/mp4",
  recordedAt: 0,
  cursor: null,
};
/**
 * The id is the start as text, so two zooms with the same start share an id unless `more` gives
 * another. `more` is spread last and wins over the defaults.
 */
const zoom = (startMs: number, endMs: number, more: Partial<ZoomRegion> = {}): ZoomRegion => ({
  id: `${startMs}`,
  startMs,
  endMs,
  depth: 3,
  focus: { cx: 0.5, cy: 0.5 },
  focusMode: "manual",
  source: "manual",
  tilt: "none",
  ...more,
});

test.each([
  [900, 720],
  [1440, 1080],
])("a recording %i pixels high first gives a film of %i", (height, resolution) => {
  expect(createRecordingEdit({ ...source, height }).output.resolution).toBe(resolution);
});

test("cuts leave no gap, speeds shrink time, and what is too short counts for nothing", () => {
  // The first two overlap and become one cut from 1000 to 3000. The third lasts 80 ms, less than
  // the 100 a cut needs, and is dropped.
  const cuts = [
    { startMs: 1000, endMs: 2000 },
    { startMs: 1500, endMs: 3000 },
    { startMs: 9000, endMs: 9080 },
  ];
  // The earlier speed holds where the two meet, so the second starts at 6000 instead of 5900. That
  // leaves it 150 ms, short of the 200 it needs, though it was 250 long as given.
  const speeds = [
    { startMs: 4000, endMs: 6000, rate: 2 },
    { startMs: 5900, endMs: 6150, rate: 4 },
  ];
  const stretches = buildTakeTimeMap({ startMs: 0, endMs: 10_000 }, cuts, speeds);
  // At rate 2 the 2000 ms from 4000 to 6000 take 1000, so the film lasts 7000: the 10,000
  // recorded, less 2000 cut and 1000 saved.
  expect(
    stretches.map((s) => [s.sourceStartMs, s.sourceEndMs, s.outputStartMs, s.outputEndMs, s.rate]),
  ).toEqual([
    [0, 1000, 0, 1000, 1],
    [3000, 4000, 1000, 2000, 1],
    [4000, 6000, 2000, 3000, 2],
    [6000, 10_000, 3000, 7000, 1],
  ]);
  // 1500 was cut out and has no time in the film. It lies 500 from the edge at 1000 and 1500 from
  // the one at 3000, so it snaps back; 2600 is nearer to 3000 and snaps forward.
  expect([
    sourceToOutputMs(stretches, 1500),
    snapToKeptSourceMs(stretches, 1500),
    snapToKeptSourceMs(stretches, 2600),
  ]).toEqual([null, 1000, 3000]);
});

test("zooms come and go smoothly, and those that meet pan from one to the next", () => {
  const region = zoom(0, 3000);
  expect(zoomStrength(region, 1522.575)).toBe(1);
  expect(zoomStrength(region, 1985)).toBeCloseTo(1, 3);
  expect(zoomStrength(region, 2400)).toBeLessThan(0.3);
  expect(zoomStrength(zoom(0, 1000), 599)).toBeLessThan(1);
  expect(zoomStrength(zoom(0, 1000), 600)).toBeCloseTo(1, 6);
  // Only 40 ms lie between these two. The pan reaches 480 ms into each: from 3000 - 480 to 3040 +
  // 480.
  const pair = [zoom(0, 3000), zoom(3040, 6000, { depth: 4, focus: { cx: 1, cy: 0 } })];
  expect(listPans(pair)).toMatchObject([{ startMs: 2520, endMs: 3520 }]);
  // The times lie before the pan, within it, in the gap between the zooms and after it. Full
  // strength at each shows that the camera doesn't zoom out on the way.
  for (const time of [2500, 2800, 3020, 3300, 3600]) expect(zoomCameraAt(pair, time).strength).toBe(1);
  expect(zoomCameraAt(pair, 3600).crop.y).toBeCloseTo(0, 9);
  expect(clampFocusTo(2, { cx: 0.95, cy: 0.5 })).toEqual({ cx: 0.75, cy: 0.5 });
});

test("zooms that name only their close part are widened, and share the time between them", () => {
  // The first can't be widened past the start of the recording, so it begins at 0 and is marked as
  // zoomed from the outset. Both would reach into the 500 ms between them, so they end up with one
  // common edge at 1246.
  const wide = mergeZoomSegments([zoom(0, 1000), zoom(1500, 2500)], 10_000);
  expect(wide.map(({ startMs, endMs, openZoomed }) => [startMs, endMs, openZoomed])).toEqual([
    [0, 1246, true],
    [1246, 3515, undefined],
  ]);
});

test("pointers are packed into ten bytes a sample", () => {
  const samples: PointerSample[] = [
    { timeMs: 1000, cx: 0.5, cy: 1, interactionType: "click", cursorType: "pointer" },
  ];
  expect(encodeCursorTrack(samples)).toBe("AegDAAAAgP//BAM=");
  expect(decodeCursorTrack("AegDAAAAgP//BAM=")?.samples[0]).toMatchObject({
    timeMs: 1000,
    cy: 1,
    cursorType: "pointer",
  });
  // One changed character at the end is enough to refuse the whole text; no part of the track is
  // handed back.
  expect([decodeCursorTrack("AegDAAAAgP//BAMA"), decodeCursorTrack("no text of ours")]).toEqual([null, null]);
});

test("a pointer's track is read from whatever was stored, in the order of time", () => {
  // Out of order on purpose, with a place beyond the screen, a cursor type that isn't known and a
  // time that is text.
  const samples = [
    { timeMs: 9, cx: 2, cy: 0.5, cursorType: "none such" },
    { timeMs: "1", cx: 0, cy: 0 },
    { timeMs: 3, cx: 0, cy: 0 },
  ];
  // Only the sample with a time that is no number is lost. The one at 9 stays, with `cx` brought
  // back to 1 and its type left out, and comes after the one at 3.
  expect(normalizeCursorTrack({ samples, assets: [{ id: 1 }] })).toEqual({
    version: 2,
    provider: "none",
    samples: [
      { timeMs: 3, cx: 0, cy: 0 },
      { timeMs: 9, cx: 1, cy: 0.5 },
    ],
    assets: [],
  });
  expect(normalizeCursorTrack({ samples: 1 })).toBeNull();
});

test("a click makes the pointer small and large again; it fades when it rests, and goes while it is hidden", () => {
  const at = (timeMs: number, more: Partial<PointerSample> = {}) => ({ timeMs, cx: 0.5, cy: 0.5, ...more });
  // The pointer stays in one place throughout, so the click at 1000 is its last sign of life
  // before it is hidden at 5001.
  const samples = [
    at(0),
    at(1000, { interactionType: "click" }),
    at(5000),
    at(5001, { visible: false }),
    at(9000),
  ];
  const edit = createRecordingEdit({
    ...source,
    cursor: { version: 2, provider: "native", samples, assets: [] },
  });
  const pointerAt = (timeMs: number) =>
    takeFrameLayout({ ...edit, cursor: { ...edit.cursor, clickBounce: 1, hideWhenIdle: true } }, timeMs, {
      width: 1920,
      height: 1080,
    }).pointer;
  // Divided by 51, the size at rest reads as 1. After the click at 1000 it is 0.76 at 1099,
  // overshoots to 1.16 at 1182 and is back at 1260.
  const sizes = [900, 1099, 1182, 1260].map((time) => pointerAt(time)!.size / 51);
  expect(sizes.map((size) => Number(size.toFixed(2)))).toEqual([1, 0.76, 1.16, 1]);
  // Still whole 1999 ms after the click, half gone at 2200 and faded out at 2401. A faded pointer
  // is still there with opacity 0, while a hidden one is null.
  expect([2999, 3200, 3401].map((time) => Number(pointerAt(time)!.opacity.toFixed(2)))).toEqual([1, 0.5, 0]);
  expect(pointerAt(7000)).toBeNull();
});

test("one amount stands for a shadow until there is a list", () => {
  // The shorter side of 540 halves the measures for 1080: `y` is 16 / 2 = 8, and the blur 20 /
  // 0.853, about 23.4. The opacity is 45 * 0.35 = 15.75, rounded to 16 hundredths.
  expect(screenrecShadows({ shadow: 0.35 }, { width: 720, height: 540 })).toMatchObject([
    { kind: "drop", opacity: 0.16, y: 8, blur: 23.4 },
  ]);
  expect(screenrecShadows({ shadow: 1, shadows: [] }, { width: 720, height: 540 })).toEqual([]);
});

test("stored edits are read whatever they hold, and only for their own recording", () => {
  // Version 3 is read and comes out as 4. The zoom of 300 ms goes, and so does the cut that would
  // leave only 50 ms of the recording. Depth 7 becomes 3, rate 20 becomes 8, and the crop is
  // narrowed to the 0.1 that is left beside `x`.
  const stored = {
    version: 3,
    source: { id: "take" },
    zooms: [
      { id: "a", startMs: 500, endMs: 800 },
      { id: "b", startMs: 500, endMs: 1800, depth: 7 },
    ],
    speeds: [{ id: "c", startMs: 0, endMs: 900, rate: 20 }],
    cuts: [{ id: "d", startMs: 0, endMs: 9950 }],
    crop: { x: 0.9, width: 0.5 },
  };
  expect(parseRecordingEdits(stored, source)).toMatchObject({
    version: 4,
    zooms: [{ id: "b", depth: 3 }],
    speeds: [{ rate: 8 }],
    cuts: [],
    crop: { x: 0.9, y: 0, width: expect.closeTo(0.1), height: 1 },
  });
  for (const other of [{ ...stored, version: 5 }, { ...stored, source: { id: "other" } }, null]) {
    expect(parseRecordingEdits(other, source)).toBeNull();
  }
});

test("zooms stay with what they show when the recording is cut and sped up", () => {
  // Recorded seconds 0 to 2 are shown as they are; 4 to 8 follow at double speed and fill seconds
  // 2 to 4 of the film.
  const segments = [
    { at: 0, in: 0, out: 2 },
    { at: 2, in: 4, out: 8, rate: 2 },
  ];
  const params = {
    durationSec: 10,
    zoomTiming: "box",
    zooms: [zoom(1000, 5000), zoom(2500, 3500), zoom(6000, 7000)],
    __velkSlotTrims: [{ segments }],
  };
  // The first zoom spans the cut: 5000 is shown at 2000 + 1000 / 2 = 2500. The second lies wholly
  // in what was cut out and isn't shown. The third starts at 2000 + 2000 / 2 = 3000.
  expect(shownZooms(params).map(({ startMs, endMs }) => [startMs, endMs])).toEqual([
    [1000, 2500],
    [3000, 3500],
  ]);
  const [first, last] = zoomClips.list(params);
  // The copy asks for the very place of its original and gets the free second ahead of it.
  const copied = zoomClips.place(params, [first, last, { ...first, id: "copy", copyOf: first.id }]);
  expect((copied.zooms as ZoomRegion[]).map(({ id, startMs, endMs }) => [id, startMs, endMs])).toContainEqual(
    ["copy", 0, 1000],
  );
  // The film ends at 4 s, so a clip from 3.5 to 4.5 can't stay there. The result matches 3 to 4 s,
  // which is 6000 to 8000 as recorded. The zoom that isn't shown keeps its place in the list.
  const moved = zoomClips.place(params, [first, { ...last, start: 3.5, end: 4.5 }]);
  expect((moved.zooms as ZoomRegion[]).map(({ startMs, endMs }) => [startMs, endMs])).toEqual([
    [1000, 5000],
    [2500, 3500],
    [6000, 8000],
  ]);
});
