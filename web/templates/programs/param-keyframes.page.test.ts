/*
 * Runs templates on a real stage and follows their keyed settings from the timeline to the stored
 * parameters and back. Edits go through animated values, as in the editor, and are checked by what
 * shownParams, the saved header or a rendered frame tells. Keyframes on the timeline count in
 * frames while stored tracks count in seconds, so the tests convert with the world's frame rate.
 * Undo steps build on one another within a test, so their order matters.
 */
import { animatedValue } from "@canvas/edit/animated-value";
import { createImageEncoder } from "@canvas/offline";
import { createStage } from "@canvas/offline/testing";
import { findKeyframeTrack, keyframesOf, replaceTrackKeyframes } from "@document/world/animation";
import { deleteEntity, type EditorWorld, setComponent } from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { templates } from "@document/world/templates";
import { expect, test } from "vitest";
import { FAMILIES } from "../families/index";
import { mountTemplatePreset, paramChannel, persistTemplateNow, replaceTemplate, shownParams } from ".";
import { readTemplateHeader } from "./read";

const carousel = FAMILIES.get("carousel01")!;

async function placed(params = {}) {
  const { world } = await createStage();
  const preset = { slug: "carousel-01", name: "Carousel 01", params: { ...carousel.defaults, ...params } };
  const host = await mountTemplatePreset(world, carousel, preset);
  const layer = templates.getTemplateDrawingSurface(world, host)!;
  const channel = paramChannel("carousel01", "gap");
  const gap = animatedValue(world, layer, channel)!;
  return { world, host, layer, channel, gap };
}
/**
 * Sets the computed local time directly, without playing; reading and writing values go by it.
 */
const goTo = (world: EditorWorld, layer: number, frame: number) => {
  world.components.Computed.localTime[layer] = frame;
};
/**
 * Stored times are seconds: the second key is made at the frame numbered world.frameRate, which is
 * second 1.
 */
const KEYS = [
  { time: 0, value: 40, easing: "" },
  { time: 1, value: 100, easing: "" },
];

test("a setting that is keyed at two times moves between them, and is stored with the template", async () => {
  const { world, host, layer, channel, gap } = await placed();
  expect([gap.label, gap.display?.unit, gap.read(), gap.keyState()]).toEqual(["Gap", "px", 40, "free"]);
  // The first key has to be toggled on; after that the setting is keyed, and writing at another
  // time adds a key by itself.
  goTo(world, layer, 0);
  gap.toggleKey();
  goTo(world, layer, world.frameRate);
  gap.write(100);
  expect(shownParams(world, host).paramTracks).toEqual({ gap: KEYS });
  goTo(world, layer, world.frameRate / 2);
  // Halfway between 40 and 100.
  expect(gap.read()).toBe(70);
  resizeEntity(world, host, { width: 1080, height: 1920 });
  await persistTemplateNow(world);
  const { params: saved, height } = await readTemplateHeader(world, host);
  expect([saved.paramTracks, height]).toEqual([{ gap: KEYS }, 1920]);
  world.history.undo();

  // Deleted on the timeline, they leave what was shown, and one undo brings all back.
  const track = findKeyframeTrack(world, layer, channel)!;
  // The playhead still stands at half a second, so the setting keeps 70 when its last keyframe
  // goes.
  world.history.transaction("Delete", () => {
    for (const key of keyframesOf(world, track)) deleteEntity(world, key);
  });
  expect([shownParams(world, host).paramTracks, gap.read()]).toEqual([undefined, 70]);
  world.history.undo();
  expect(gap.read()).toBe(70);
  goTo(world, layer, world.frameRate);
  // This removes the key of 100, and the one that is left, 40 at second 0, holds for all times.
  gap.toggleKey();
  expect(gap.read()).toBe(40);
  goTo(world, layer, 0);
  gap.toggleKey();
  // With the last key gone as well, the plain setting takes over the 40 that was shown.
  expect([gap.keyState(), gap.read(), shownParams(world, host).gap]).toEqual(["free", 40, 40]);
});

test("films show a keyed setting at each of their frames", async () => {
  const { world, host, layer } = await placed({ planeSize: 1000, centerScale: 1 });
  // These times are frames, as the track is written directly on the timeline.
  replaceTrackKeyframes(world, layer, paramChannel("carousel01", "offsetX"), [
    { time: 0, value: 0 },
    { time: 30, value: 100 },
  ]);
  const encoder = await createImageEncoder(world, { eid: host, frames: [0, 30], blob: true });
  const result = await encoder.render();
  if (result.type !== "success") throw new Error(JSON.stringify(result));
  const isEmpty = result.data.map(async ({ blob }) => {
    const picture = await createImageBitmap(blob!);
    const context = new OffscreenCanvas(1, 1).getContext("2d")!;
    // Shifts the picture so that the point at a quarter of its width and half its height lands on
    // the single pixel; a red value of 0 there counts as empty. The plane covers that point at
    // frame 0 and has left it by frame 30.
    context.drawImage(picture, -picture.width / 4, -picture.height / 2);
    return context.getImageData(0, 0, 1, 1).data[0] === 0;
  });
  expect(await Promise.all(isEmpty)).toEqual([false, true]);
});

test("keyframes that come with a stored template stand on the timeline, and go with it", async () => {
  // The entry `none` is no list of keyframes.
  const { world, host, layer, channel, gap } = await placed({ paramTracks: { gap: KEYS, none: "x" } });
  const track = findKeyframeTrack(world, layer, channel)!;
  const times = keyframesOf(world, track).map((key) => world.components.Keyframe.time[key]);
  expect(times).toEqual([0, world.frameRate]);
  // Changes the key on the timeline from 100 to 60, so that the undo below must bring back the
  // edited track and not the one that came with the preset.
  setComponent(world, keyframesOf(world, track)[1], world.components.Keyframe, { value: 60 });
  const others = { gap: [{ time: 0, value: 7, easing: "" }] };
  const preset = { name: "Carousel 02", params: { ...carousel.defaults, paramTracks: others } };
  await replaceTemplate(world, host, carousel, preset);
  expect(shownParams(world, host).paramTracks).toEqual(others);
  world.history.undo();
  goTo(world, layer, world.frameRate);
  expect(gap.read()).toBe(60);
});

test("another lens keeps the size of a device at each of its keyframes", async () => {
  const { world } = await createStage();
  const mockup = FAMILIES.get("mockup01")!;
  const paramTracks = {
    posZ: [
      { time: 0, value: -1, easing: "" },
      { time: 2, value: -3, easing: "" },
    ],
  };
  const params = { ...mockup.defaults, fov: 30, paramTracks };
  const host = await mountTemplatePreset(world, mockup, {
    slug: "universal-01",
    name: "Universal 01",
    params,
  });
  const layer = templates.getTemplateDrawingSurface(world, host)!;
  const sizes = () => {
    const { fov, camDistance, paramTracks: now } = shownParams(world, host);
    const tracks = now as typeof paramTracks;
    // The lens is a whole angle in degrees, so π/360 gives half of it in radians. Distance times
    // this tangent is half the height seen at the device; as long as it stays the same, so does
    // the device's size in the picture.
    const half = Math.tan((Number(fov) * Math.PI) / 360);
    return tracks.posZ.map(({ value }) => Math.round(100 * (Number(camDistance) - value) * half));
  };
  const before = sizes();
  animatedValue(world, layer, paramChannel("mockup01", "fov"))!.write(10);
  expect([shownParams(world, host).fov, sizes()]).toEqual([10, before]);
  world.history.undo();
  expect([shownParams(world, host).fov, sizes()]).toEqual([30, before]);
});

test("a lens with keyframes takes the device along, and is told in millimetres", async () => {
  const { world } = await createStage();
  const mockup = FAMILIES.get("mockup01")!;
  // Both keys hold 30, so any change in the size of the device comes from the write below.
  const fov = [0, 2].map((time) => ({ time, value: 30, easing: "" }));
  const params = { ...mockup.defaults, posZ: -1, paramTracks: { fov } };
  const host = await mountTemplatePreset(world, mockup, {
    slug: "universal-02",
    name: "Universal 02",
    params,
  });
  const layer = templates.getTemplateDrawingSurface(world, host)!;
  const lens = animatedValue(world, layer, paramChannel("mockup01", "fov"))!;
  expect([lens.display?.unit?.trim(), Math.round(lens.display!.ui!.toUi(30))]).toEqual(["mm", 45]);
  goTo(world, layer, 2 * world.frameRate);
  lens.write(10);
  const { posZ } = shownParams(world, host).paramTracks as Record<string, typeof fov>;
  // The lens is still 30 at second 0, so the position there gets a key with its old value.
  expect(posZ[0]).toEqual({ time: 0, value: -1, easing: "" });
  const size = (away: number, angle: number) => away * Math.tan((angle * Math.PI) / 360);
  // The device was 5 + 1 = 6 away at 30 degrees. At 10 degrees the same size takes 6 × tan 15° /
  // tan 5°, about 18.4, so the second key lands near -13.4.
  expect(size(5 - posZ[1].value, 10)).toBeCloseTo(size(6, 30), 3);
  expect(posZ).toHaveLength(2);
});
