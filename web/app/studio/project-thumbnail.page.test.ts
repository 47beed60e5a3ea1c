import { createAssetLayer } from "@engine/media/import";
import { fixtureAsset } from "@engine/media/testing/fixtures";
import { addShape, createStage } from "@engine/render/draw/stage";
import { type EditorWorld, hasComponent, setComponent } from "@engine/world/core";
import { refreshLocalTimes } from "@engine/world/time";
import { expect, test } from "vitest";
import { captureProjectThumbnail } from "./project-thumbnail";

async function pictureOf(world: EditorWorld) {
  const picture = await createImageBitmap((await captureProjectThumbnail(world, undefined))!);
  const { width, height } = picture;
  const context = new OffscreenCanvas(width, height).getContext("2d")!;
  context.drawImage(picture, 0, 0);
  return { context, width, height };
}

test("whoever leaves a project before it was drawn leaves no picture of all things in one place", async () => {
  const { world, draw } = await createStage();
  addShape(world, { x: 0, fill: 0xff0000 });
  addShape(world, { x: 400, fill: 0x0000ff });
  expect(await captureProjectThumbnail(world, undefined)).toBeNull();
  draw();
  const { context, width, height } = await pictureOf(world);
  const reds = [0.15, 0.85].map((at) => {
    const [red, , blue] = context.getImageData(width * at, height / 2, 1, 1).data;
    return red! > blue!;
  });
  expect(reds).toEqual([true, false]);
});

test("photos and films outside the view are in the picture, and rest again afterwards", async () => {
  const { world, draw } = await createStage();
  const { Cache, Culled, ImageDecoder, Position, VideoDecoder } = world.components;
  const size = { width: 320, height: 180 };
  const photo = await fixtureAsset("picture.png", { ...size, type: "IMAGE", mimeType: "image/png" });
  const film = await fixtureAsset("frames.mp4", { ...size, type: "VIDEO", frameRate: 30, duration: 10 });
  const layers = [photo, film].map((asset, at) => {
    world.assets.set(asset.id, asset);
    const layer = createAssetLayer(world, asset, asset === film ? { start: 0, end: 10 } : null);
    setComponent(world, layer, Position, { x: 1000 + at * 340, y: 0 });
    return layer;
  });
  refreshLocalTimes(world);
  draw();
  expect(layers.map((layer) => hasComponent(world, layer, Culled))).toEqual([true, true]);
  const { context, width, height } = await pictureOf(world);
  const drawn = [0, 0.5].map((from) => {
    const { data } = context.getImageData(width * from, 0, width / 2, height);
    return data.filter((value, at) => at % 4 < 3 && value < 200).length > 1000;
  });
  expect(drawn).toEqual([true, true]);
  const fills = layers.map((layer) => Cache.fills[layer]![0]!);
  expect(fills.map((fill) => ImageDecoder[fill] ?? VideoDecoder[fill] ?? null)).toEqual([null, null]);
});
