/*
 * Builds small stages in memory, renders them through the image encoder and compares sizes and
 * single pixels with numbers that can be worked out by hand. Most tests go through one helper,
 * which decodes the encoded blobs again and turns each image into a text such as "320×180
 * 255,0,0,255". Refusals, cancellation and the default answer are checked on the encoder itself,
 * because the helper throws on anything but success. Each test has its own stage, so no state
 * passes from one to the next.
 */
import { replaceTrackKeyframes } from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  deleteEntity,
  PaintKind,
  setComponent,
  TransitionType,
} from "@document/world/core";
import {
  addShaderEffect,
  findLayerEffect,
  removeShaderEffect,
  setAdjustmentTargets,
  writeEffectParams,
} from "@picture/effects";
import { expect, test, vi } from "vitest";
import { createImageEncoder, describeMissingFiles, type ImageEncoderOptions } from ".";
import { addAsset, addClip, addScene, createStage } from "./testing";

type World = Parameters<typeof createImageEncoder>[0];

/** Sizes of the images, and the colours of some points of each. */
async function images(world: World, options: ImageEncoderOptions, points: [number, number][]) {
  // Blobs are needed here: they can be decoded below, and with them the encoder also reports width
  // and height.
  const encoder = await createImageEncoder(world, { blob: true, ...options });
  const result = await encoder.render();
  if (result.type !== "success") throw new Error(JSON.stringify(result));
  return Promise.all(
    result.data.map(async ({ blob, width, height }) => {
      const bitmap = await createImageBitmap(blob!);
      const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext("2d")!;
      context.drawImage(bitmap, 0, 0);
      // Points are pixels of the finished image, so a scale has to be counted in. Each gives its
      // four channels, joined as "255,0,0,255".
      const colours = points.map(([x, y]) => [...context.getImageData(x, y, 1, 1).data].join());
      // The size that the encoder reports must be that of the encoded picture.
      expect([bitmap.width, bitmap.height]).toEqual([width, height]);
      return `${width}×${height} ${colours.join(" ")}`;
    }),
  );
}
/**
 * Compared to the exact digit, so points have to lie inside flat colour, away from softened edges.
 */
const [RED, BLUE, WHITE, CLEAR] = ["255,0,0,255", "0,0,255,255", "255,255,255,255", "0,0,0,0"];

test("an image of a scene shows its frames as the canvas does, and changes nothing", async () => {
  const { world } = await createStage();
  // The scene's place on the canvas must not matter: its corner is put at the origin before
  // drawing.
  const scene = addScene(world, { x: 900, y: 70, fill: 0xffffff });
  // At a height of 180 the scale is 180 / 360 = 0.5, so pixel (175, 75) is point (350, 150), the
  // middle of this square.
  addClip(world, scene, { x: 300, y: 100, width: 100, height: 100, fill: 0xff0000 }, 30, 90);
  // It would cover the whole scene in blue if deleted layers were copied.
  const gone = addClip(world, scene, { width: 640, height: 360, fill: 0x0000ff }, 0, 90);
  deleteEntity(world, gone);
  // Spy and undo count are set up after the stage is built, so that only what the renders do is
  // counted.
  const queue = vi.spyOn(world.store.queue, "scheduleWrite");
  const steps = world.history.undoCount;
  // Its first layer begins at frame 30: before, the ground is all there is.
  const seen = await images(world, { eid: scene, frames: [10, 30, 80], resolution: 180 }, [[175, 75]]);
  expect(seen).toEqual([`320×180 ${WHITE}`, `320×180 ${RED}`, `320×180 ${RED}`]);
  // Without resolution or scale a unit is a pixel, hence 640×360. The white is the scene's own
  // fill, and nothing else lies at this point.
  expect(await images(world, { eid: scene, frames: [10], omitRootFills: true }, [[5, 5]])).toEqual([
    `640×360 ${CLEAR}`,
  ]);
  // Rendering works on a copy in a world of its own, so the open project gets neither a write nor
  // an undo step.
  expect(queue).not.toHaveBeenCalled();
  expect(world.history.undoCount).toBe(steps);
});

test("an image of a sequence shows both clips while one pushes the other aside", async () => {
  const { world } = await createStage();
  const { Group, Sequential, Transition } = world.components;
  const scene = addScene(world, { length: 60 });
  const sequence = createEntity(world);
  for (const kind of [Group, Sequential]) attachComponent(world, sequence, kind);
  appendChild(world, sequence, scene);
  const first = addClip(world, sequence, { width: 300, height: 200, fill: 0xff0000 }, 0, 20);
  addClip(world, sequence, { width: 300, height: 200, fill: 0x0000ff }, 20, 40);
  setComponent(world, first, Transition, { type: TransitionType.SLIDE_FROM_RIGHT, duration: 10 });
  // A quarter of 300 is 75, so the edge between the clips falls between 73 and 77. The outer
  // points show that both clips reach the borders.
  const points: [number, number][] = [
    [1, 100],
    [73, 100],
    [77, 100],
    [298, 100],
  ];
  // The second clip has a quarter of its way to go.
  expect(await images(world, { eid: sequence, frames: [20], scale: 1 }, points)).toEqual([
    `300×200 ${RED} ${RED} ${BLUE} ${BLUE}`,
  ]);
});

test("a scene that grows shows nothing beside itself before it has grown", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { width: 320, height: 180, fill: 0x0000ff, length: 60 });
  addClip(world, scene, { width: 100, height: 180, fill: 0xff0000 }, 0, 60);
  // All frames share one box, so the first image is 320 wide too, though the scene is only 100
  // wide by then. There x = 250 lies outside the scene and stays clear; at frame 30 its blue has
  // arrived.
  replaceTrackKeyframes(world, scene, "width", [
    { time: 0, value: 100 },
    { time: 30, value: 320 },
  ]);
  const points: [number, number][] = [
    [50, 90],
    [250, 90],
  ];
  const [first, last] = await images(world, { eid: scene, frames: [0, 30], scale: 1 }, points);
  expect([first, last]).toEqual([`320×180 ${RED} ${CLEAR}`, `320×180 ${RED} ${BLUE}`]);
});

test("an image of a layer counts from the layer's start and covers where it goes", async () => {
  const { world } = await createStage();
  const { Hidden, Rotation } = world.components;
  const scene = addScene(world, { fill: 0xffffff, length: 100 });
  // Frame 0 of the request is frame 20 of the scene, where this layer starts.
  const layer = addClip(world, scene, { x: 50, y: 50, width: 40, height: 20, fill: 0xff0000 }, 20, 60);
  // Starts 10 frames into its parent, so only the second image has it. It widens the box to 40 +
  // 40 = 80 units, 160 pixels at scale 2.
  addClip(world, layer, { x: 40, width: 40, height: 20, fill: 0x0000ff }, 10, 40);
  // If hidden layers counted, the box would reach to 540 units.
  const hidden = addClip(world, layer, { x: 500, width: 40, height: 20, fill: 0 }, 0, 40);
  attachComponent(world, hidden, Hidden);
  // The layer asked for is drawn although it is hidden itself, and the turn of the scene around it
  // doesn't show.
  attachComponent(world, layer, Hidden);
  setComponent(world, scene, Rotation, 30);
  const points: [number, number][] = [
    [10, 10],
    [120, 10],
  ];
  // Pixel (120, 10) is point (60, 5), inside the second layer. Until that one appears, the matte
  // shows there.
  const seen = await images(world, { eid: layer, frames: [0, 10], scale: 2, matte: "#ffffff" }, points);
  expect(seen).toEqual([`160×40 ${RED} ${WHITE}`, `160×40 ${RED} ${BLUE}`]);
});

test("a layer's picture keeps its turn and holds its stroke and shadow", async () => {
  const { world } = await createStage();
  const { Color, Rotation, Shadow, Offset } = world.components;
  const scene = addScene(world, { fill: 0xffffff, length: 10 });
  const sketch = { x: 90, y: 90, width: 100, height: 40, fill: 0xff0000 };
  // The stroke adds 8 on every side: 116×56, which a quarter turn makes 56×116. Pixel (4, 50) is
  // in the stroke, (28, 58) in the middle of the fill.
  const turned = addClip(world, scene, { ...sketch, stroke: { color: 0x0000ff, width: 8, align: 2 } }, 0, 10);
  setComponent(world, turned, Rotation, 90);
  expect(
    await images(world, { eid: turned, frames: [0] }, [
      [4, 50],
      [28, 58],
    ]),
  ).toEqual([`56×116 ${BLUE} ${RED}`]);
  const lifted = addClip(world, scene, sketch, 0, 10);
  const shadow = createEntity(world);
  setComponent(world, shadow, Color, 0x0000ff);
  setComponent(world, shadow, Shadow, {});
  // The shadow extends the box by its offset: 100 + 20 by 40 + 10. Pixel (110, 45) is past the
  // layer's own 100, so only the shadow can colour it.
  setComponent(world, shadow, Offset, { x: 20, y: 10 });
  appendChild(world, shadow, lifted);
  expect(
    await images(world, { eid: lifted, frames: [0] }, [
      [50, 20],
      [110, 45],
    ]),
  ).toEqual([`120×50 ${RED} ${BLUE}`]);
});

test("a layer's picture has the copies that its frame shows, and what an adjustment layer lends it", async () => {
  const { world } = await createStage();
  const { AdjustmentLayer, Appearance, Delay, Rotation } = world.components;
  const scene = addScene(world, { width: 200, height: 120, fill: 0xffffff, length: 40 });
  const layer = addClip(world, scene, { x: 10, y: 10, width: 50, height: 20, fill: 0xff0000 }, 10, 30);
  const repeat = findLayerEffect("repeat")!;
  const effect = addShaderEffect(world, layer, repeat);
  // Copies go sideways only, so the height stays 20 while the width grows from 50 to the scene's
  // 200. Pixel 195 is far outside the layer itself and must come from a copy.
  writeEffectParams(world, effect, repeat, { ...repeat.presets[0]!.params, direction: "Across", stepX: 60 });
  const last: [number, number] = [195, 10];
  expect(await images(world, { eid: layer, frames: [0] }, [last])).toEqual([`200×20 ${RED}`]);
  removeShaderEffect(world, effect);

  // Covers scene frames 20 to 40, while the layer runs from 10 to 30: they overlap only in the
  // layer's second half.
  const adjustment = addClip(world, scene, { width: 200, height: 120 }, 20, 40);
  attachComponent(world, adjustment, AdjustmentLayer);
  setAdjustmentTargets(world, adjustment, [layer]);
  setComponent(world, adjustment, Appearance, { opacity: 0 });
  setComponent(world, adjustment, Rotation, 90);
  const lent = await images(world, { eid: layer, frames: [0, 15] }, [[25, 25]]);
  // It begins with the eleventh frame of the layer.
  expect(lent.map((image) => image.split(" ")[1])).toEqual([CLEAR, CLEAR]);
  // Moved to the start, the adjustment layer already holds at the layer's frame 0. Its quarter
  // turn makes 50×20 into 20×50, and its opacity of 0 leaves nothing to see.
  setComponent(world, adjustment, Delay, 0);
  expect(await images(world, { eid: layer, frames: [0] }, [[25, 25]])).toEqual([`20×50 ${CLEAR}`]);
});

test("a photo's picture holds its shadow, and waits for effects that weren't drawn yet", async () => {
  const { world } = await createStage();
  const { AssetId, Cache, Color, Offset, Paint, Shadow } = world.components;
  const canvas = new OffscreenCanvas(100, 100);
  canvas.getContext("2d")!.fillRect(0, 0, 100, 100);
  const photo = new File([await canvas.convertToBlob()], "photo.png", { type: "image/png" });
  const scene = addScene(world, { fill: 0xffffff, length: 10 });
  const layer = addClip(world, scene, { x: 90, y: 90, width: 100, height: 100, fill: 0 }, 0, 10);
  // The clip comes with a solid fill, which is turned into the photo here.
  const [fill] = Cache.fills[layer]!;
  setComponent(world, fill!, Paint, PaintKind.IMAGE);
  setComponent(world, fill!, AssetId, addAsset(world, photo, { width: 100, height: 100 }));
  const shadow = createEntity(world);
  setComponent(world, shadow, Color, 0x0000ff);
  setComponent(world, shadow, Shadow, {});
  setComponent(world, shadow, Offset, { x: 20, y: 40 });
  appendChild(world, shadow, layer);
  // Below the photo's 100 pixels but within the shadow, which spans 20 to 120 across and 40 to 140
  // down.
  const below: [number, number] = [60, 130];
  expect(await images(world, { eid: layer, frames: [0] }, [below])).toEqual([`120×140 ${BLUE}`]);
  addShaderEffect(world, layer, findLayerEffect("lens-distortion")!);
  // With strict media a photo that wasn't drawn would fail the render, and the helper would throw.
  const [distorted] = await images(world, { eid: layer, frames: [0], strictMedia: true }, [below]);
  // The distortion may change the size, so any sides from 100 to 199 will do.
  expect(distorted).toMatch(/^1\d\d×1\d\d /);
});

test("what can't be shown is refused, and a canceled render says so", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { fill: 0xffffff, length: 10 });
  const layer = addClip(world, scene, { fill: 0 }, 0, 10);
  // Bad requests already reject when the encoder is created; trouble with media only comes out of
  // the render, as a result of type "error".
  await expect(createImageEncoder(world, { eid: scene, frames: [] })).rejects.toThrow("No frames requested");
  await expect(createImageEncoder(world, { eid: 9999, frames: [0] })).rejects.toThrow("No such entity: 9999");
  await expect(createImageEncoder(world, { eid: layer, frames: [50] })).rejects.toThrow(
    "Entity is not visible at any of the requested frames",
  );
  const { AssetId, Cache, Paint } = world.components;
  const [fill] = Cache.fills[layer]!;
  const id = addAsset(world, new File([], "sea.png", { type: "image/png" }), { width: 8, height: 8 });
  // Marks the file as awaited, which leads to another message than that for a file that has gone.
  world.assets.set(id, { ...world.assets.get(id)!, velkGap: { reason: "pending" } });
  setComponent(world, fill!, AssetId, id);
  setComponent(world, fill!, Paint, PaintKind.IMAGE);
  const early = await createImageEncoder(world, { eid: scene, frames: [0], strictMedia: true });
  expect(String(((await early.render()) as { error: Error }).error)).toContain(
    "still on its way to this device",
  );
  setComponent(world, fill!, Paint, PaintKind.SOLID);
  const encoder = await createImageEncoder(world, { eid: scene, frames: [0, 45] });
  // The flag is looked at before each frame, so nothing is drawn at all.
  encoder.cancel();
  expect(await encoder.render()).toEqual({ type: "canceled" });
  const plain = await (await createImageEncoder(world, { eid: scene, frames: [0] })).render();
  // With neither a type nor blobs asked for, the answer is PNG text and timecode, without a size.
  expect(plain).toEqual({
    type: "success",
    data: [{ base64: expect.stringMatching(/^iVBOR/), timecode: "0f" }],
  });
});

test("files that have gone are told by name, three at most", () => {
  expect(describeMissingFiles(["a.png"])).toBe(
    "Couldn’t read “a.png”. The file was moved, renamed or deleted after it was added. Put it back where it was, or add the picture to the layer again, then export again.",
  );
  // Five names less the three listed leave "2 more".
  expect(describeMissingFiles(["a", "b", "c", "d", "e"])).toMatch(
    /^Couldn’t read “a”, “b”, “c” and 2 more\. /,
  );
});
