/*
 * Compares what is drawn with ample room for decoded photos to what is drawn when `pictureRoom` is
 * cut to two photos or less. Scenes are drawn live on a stage or offline as images and film, and
 * the pixels must agree once finer photos have arrived. The room is module state that the decoders
 * read as they work, so a test sets it just before the run it is meant for, and it is put back
 * after each test.
 */
import { createImageEncoder, OfflineScene } from "@canvas/offline";
import { addAsset, addScene, animate } from "@canvas/offline/testing";
import { addShape, createStage } from "@canvas/run/stage.testing";
import {
  appendChild,
  createEntity,
  type EditorWorld,
  PaintKind,
  parentOf,
  ScaleMode,
  setComponent,
} from "@document/world/core";
import { addShaderEffect, addShaderPaint, getEffectByKey, SHADER_PAINTS } from "@picture/effects";
import { afterEach, expect, test, vi } from "vitest";
import { getImageDecoder, pictureRoom } from "./image";

const room = pictureRoom.pixels;
afterEach(() => {
  pictureRoom.pixels = room;
});

/**
 * Halved once, a photo is 400 wide, still above the 256 that it keeps out of view; a second
 * halving would go below.
 */
const SIDE = 800;

/**
 * Stripes 5 pixels high, shifted and alternately light and dark, make a photo that is held too
 * small differ from the whole one.
 */
async function photo(hue: number): Promise<File> {
  const canvas = new OffscreenCanvas(SIDE, SIDE);
  const context = canvas.getContext("2d")!;
  context.fillStyle = `hsl(${hue} 80% 50%)`;
  context.fillRect(0, 0, SIDE, SIDE);
  for (let y = 0; y < SIDE; y += 5) {
    context.fillStyle = `hsl(${hue + y / 10} 80% ${y % 2 ? 30 : 60}%)`;
    context.fillRect((y * 7) % 400, y, 400, 5);
  }
  return new File([await canvas.convertToBlob({ type: "image/png" })], `${hue}.png`, { type: "image/png" });
}

/**
 * Returns the fill, which holds the decoder. Whoever animates the layer or adds effects to it gets
 * it with `parentOf`.
 */
function addPhoto(world: EditorWorld, file: File, x: number, parent?: number): number {
  const { AssetId, Paint, ScaleMode: mode } = world.components;
  const layer = addShape(world, { x, width: 100, height: 100, parent });
  const fill = createEntity(world);
  setComponent(world, fill, Paint, PaintKind.IMAGE);
  // The size given here counts towards the room as soon as the picture is opened, before anything
  // is decoded.
  setComponent(world, fill, AssetId, addAsset(world, file, { width: SIDE, height: SIDE }));
  setComponent(world, fill, mode, ScaleMode.FIT);
  appendChild(world, fill, layer);
  return fill;
}

/** Six photos, each shown with an eighth of its width, so far from each other. */
async function createBoard(distance = 100) {
  const stage = await createStage(600, 100);
  const { world, draw } = stage;
  const files = await Promise.all([0, 60, 120, 180, 240, 300].map(photo));
  const fills = files.map((file, at) => addPhoto(world, file, at * distance));
  // A scale of 0 only looks: `getBitmap` then neither notes the picture as shown nor asks for a
  // finer one, so measuring changes nothing.
  const widths = () =>
    fills.map((fill) => getImageDecoder(world, fill)!.decoder.getBitmap(1, 1, 0)?.width ?? 0);
  const look = (x: number, zoom: number) => {
    world.camera = { a: zoom, b: 0, c: 0, d: zoom, e: -x * zoom, f: 0 };
    // The clock must move on: which halvings are needed is worked out once per timestamp, and
    // pictures count as seen by the time of their last frame.
    world.timestamp.now += 16;
    draw();
    return world.ctx!.getImageData(0, 0, 600, 100).data.join();
  };
  look(0, 1);
  await vi.waitFor(() => {
    look(0, 1);
    expect(widths()).not.toContain(0);
  });
  return { ...stage, fills, widths, look };
}

test("many photos take little more than what is seen of them, and look as they do by themselves", async () => {
  const whole = await createBoard();
  expect(whole.widths()).toEqual(Array(6).fill(SIDE));
  const far = whole.look(0, 1);
  const near = whole.look(200, 6);

  // Room for two photos, 1,280,000 pixels, where six would take 3,840,000.
  pictureRoom.pixels = 2 * SIDE * SIDE;
  const { widths, look } = await createBoard();
  const held = () => widths().reduce((sum, width) => sum + width * width, 0);
  expect(held()).toBeLessThan(pictureRoom.pixels + 1);
  expect(look(0, 1)).toBe(far);

  // The first picture after zooming in is coarse, but none is missing.
  look(200, 6);
  // Each try draws again, which renews the wish for a finer picture; without that it lapses after
  // a second. Comparing first and expecting `true` keeps 240,000 numbers out of a failure message.
  await vi.waitFor(() => expect(look(200, 6) === near).toBe(true));
  for (const x of [0, 100, 200, 300, 400, 500]) {
    await vi.waitFor(() => {
      expect(look(x, 6) === whole.look(x, 6)).toBe(true);
      // One photo more than the room is allowed, as the least can exceed it: the one in view whole
      // and five halved to 400 make 640,000 + 5 * 160,000 = 1,440,000 pixels.
      expect(held()).toBeLessThan(pictureRoom.pixels + SIDE * SIDE);
    });
  }
  await vi.waitFor(() => expect(look(0, 1) === far).toBe(true));
});

test("of photos that hide each other only the upper ones are held as they are, and nothing is decoded again and again", async () => {
  const near = (await createBoard(0)).look(0, 6);
  // Up to twice the room, so the two uppermost photos, may stay as fine as they are seen. From the
  // third down the sum is above that, and they are held halved.
  pictureRoom.pixels = SIDE * SIDE;
  const { widths, look } = await createBoard(0);
  await vi.waitFor(() => expect(look(0, 6) === near).toBe(true));
  const decode = vi.spyOn(window, "createImageBitmap");
  for (let frame = 0; frame < 20; frame++) {
    look(0, 6);
    // Gives a decoding that the last frame may have begun time to reach the spy.
    await new Promise(requestAnimationFrame);
  }
  // The lower photos ask for a finer picture in each frame, but `refine` drops the wish, since
  // they need no more than they hold.
  expect(decode).not.toHaveBeenCalled();
  // The photo added last lies on top.
  expect(widths().at(-1)).toBe(SIDE);
  expect(widths().filter((width) => width === SIDE).length).toBeLessThan(4);
});

test("pictures of a scene with many photos are the same however little room there is", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { width: 240, height: 100, length: 60 });
  const fills = await Promise.all(
    [0, 60, 120, 180].map(async (hue) => addPhoto(world, await photo(hue), hue / 2, scene)),
  );
  // What was small comes close.
  for (const fill of fills) animate(world, parentOf(world, fill)!, "scale.x", { 0: 0.05, 59: 1 });
  const decode = vi.spyOn(window, "createImageBitmap");
  const pictures = async () => {
    const encoder = await createImageEncoder(world, { eid: scene, frames: [0, 20, 40, 59], scale: 6 });
    // Only what `render` decodes is counted, not what opening the scene took.
    decode.mockClear();
    return encoder.render();
  };
  const whole = await pictures();
  expect(whole.type).toBe("success");
  expect(decode).toHaveBeenCalledTimes(4);
  // Not even one whole photo fits, so some must be decoded again as they come close.
  pictureRoom.pixels = (SIDE * SIDE) / 2;
  expect(await pictures()).toEqual(whole);
  expect(decode.mock.calls.length).toBeGreaterThan(4);
});

test.each([
  [
    "an effect",
    (world: EditorWorld, layer: number) => addShaderEffect(world, layer, getEffectByKey("glow")!),
  ],
  [
    "a shader",
    (world: EditorWorld, layer: number) =>
      addShaderPaint(world, layer, SHADER_PAINTS.find(({ key }) => key === "heatmap")!),
  ],
])("pictures of many photos wait for %s that nobody has seen before", async (_, add) => {
  const { world } = await createStage();
  const scene = addScene(world, { width: 200, height: 100, length: 60 });
  const [fill] = await Promise.all(
    [0, 180].map(async (hue) => addPhoto(world, await photo(hue), hue / 2, scene)),
  );
  add(world, parentOf(world, fill!)!);
  const picture = async () =>
    (await createImageEncoder(world, { eid: scene, frames: [0], scale: 2 })).render();
  // The small room has to come first: by the second picture the effect or shader has been seen,
  // and there would be no wait to test.
  pictureRoom.pixels = (SIDE * SIDE) / 2;
  const first = await picture();
  expect(first.type).toBe("success");
  pictureRoom.pixels = room;
  expect(await picture()).toEqual(first);
});

test("an effect that goes on from frame to frame doesn't begin anew in a film where photos come close", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { width: 100, height: 100, length: 60 });
  const group = addShape(world, { width: 100, height: 100, parent: scene });
  addShaderEffect(world, group, getEffectByKey("pack")!);
  for (const hue of [0, 180]) {
    const layer = parentOf(world, addPhoto(world, await photo(hue), 0, group))!;
    for (const channel of ["scale.x", "scale.y"]) animate(world, layer, channel, { 0: 0.2, 7: 1 });
  }
  const film = async () => {
    const canvas = new OffscreenCanvas(200, 200);
    const audio = new OfflineAudioContext(2, 1, 48_000);
    const copy = await OfflineScene.open(world, { entity: scene, mode: "offline-video", audio, canvas });
    copy.frame(0, 0, 8);
    const frames: string[] = [];
    let trials = 0;
    for (let frame = 0; frame < 8; frame++) {
      await copy.step(frame / 30);
      copy.draw();
      // Draws the same frame again until no finer picture is due, and counts these trials.
      for (; await copy.sharpen(); trials++) copy.draw();
      frames.push(copy.context.getImageData(0, 0, 200, 200).data.join());
    }
    copy.dispose();
    return { frames, trials };
  };
  const whole = await film();
  pictureRoom.pixels = (SIDE * SIDE) / 2;
  const { frames, trials } = await film();
  // Both photos are refined in a single trial. The effect must not take that repeated drawing for
  // another step, or this frame and those after it would differ.
  expect([whole.trials, trials]).toEqual([0, 1]);
  // Booleans show which frame differs without printing its pixels.
  expect(frames.map((frame, at) => frame === whole.frames[at])).toEqual(frames.map(() => true));
});

test("a scene is drawn also when a photo under a shader has gone before it came close", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { width: 240, height: 100, length: 60 });
  for (const hue of [0, 180]) {
    const layer = parentOf(world, addPhoto(world, await photo(hue), hue / 2, scene))!;
    addShaderPaint(world, layer, SHADER_PAINTS.find(({ key }) => key === "water")!);
    animate(world, layer, "scale.x", { 0: 0.05, 59: 1 });
  }
  for (const { handle } of world.assets.values()) {
    const getFile = vi.spyOn(handle, "getFile");
    const file = await handle.getFile();
    // Each handle gives its file once more and refuses from then on, so a photo can be read at
    // first but not again for a finer picture.
    getFile.mockRejectedValue(new Error("gone")).mockResolvedValueOnce(file);
  }
  pictureRoom.pixels = (SIDE * SIDE) / 4;
  // When a finer decoding fails outside realtime, the decoder gives up its picture at once and
  // nobody waits for it any more. So the images must still be made, whatever they show of the
  // photos.
  const encoder = await createImageEncoder(world, { eid: scene, frames: [0, 59], scale: 6 });
  expect(await encoder.render()).toMatchObject({ type: "success" });
  vi.restoreAllMocks();
});
