/*
 * Checks project thumbnails by their pixels: each test builds a stage with red against blue or
 * black, captures the picture, decodes it and samples a few points. Two tests compare the left
 * with the right side, and the last one compares frames of a chosen scene.
 */
import "@editor/canvas/scene-renderer";
import { addAsset, addClip, addScene } from "@canvas/offline/testing";
import { addShape, createStage, type Stage } from "@canvas/run/stage.testing";
import { appendChild, createEntity, PaintKind, setComponent } from "@document/world/core";
import { expect, test } from "vitest";
import { captureProjectThumbnail } from "./project-thumbnail";

/** Whether there is more red than blue near the left and the right edge of the project's picture. */
async function redsOf({ world }: Stage): Promise<boolean[]> {
  // Passing undefined means that no scene was chosen for the picture. A capture that gives null
  // would make the decoding reject, and the test fail.
  const picture = await createImageBitmap((await captureProjectThumbnail(world, undefined))!);
  const context = new OffscreenCanvas(picture.width, picture.height).getContext("2d")!;
  context.drawImage(picture, 0, 0);
  // Samples at 15 and 85 percent of the width, halfway down. Comparing red with blue, not exact
  // values, leaves room for scaling and encoding.
  return [0.15, 0.85].map((at) => {
    const [red, , blue] = context.getImageData(picture.width * at, picture.height / 2, 1, 1).data;
    return red! > blue!;
  });
}

test("whoever leaves a project before it was drawn leaves no picture of all things in one place", async () => {
  const stage = await createStage();
  const { world, draw } = stage;
  addShape(world, { x: 0, fill: 0xff0000 });
  addShape(world, { x: 400, fill: 0x0000ff });
  // Has to come before draw(): the same world yields null here and a picture right after it.
  expect(await captureProjectThumbnail(world, undefined)).toBeNull();
  draw();
  expect(await redsOf(stage)).toEqual([true, false]);
});

test("shows photos that lie outside the view", async () => {
  const stage = await createStage();
  const { world, draw } = stage;
  const canvas = new OffscreenCanvas(50, 50);
  const context = canvas.getContext("2d")!;
  context.fillStyle = "#f00";
  context.fillRect(0, 0, 50, 50);
  const photo = new File([await canvas.convertToBlob()], "photo.png", { type: "image/png" });
  const fill = createEntity(world);
  setComponent(world, fill, world.components.Paint, PaintKind.IMAGE);
  setComponent(world, fill, world.components.AssetId, addAsset(world, photo, { width: 50, height: 50 }));
  // The red photo hangs as a paint on the right shape and the blue fill is on the left, so the
  // expected order is the reverse of the test above.
  appendChild(world, fill, addShape(world, { x: 400 }));
  addShape(world, { x: 0, fill: 0x0000ff });
  draw();
  expect(await redsOf(stage)).toEqual([false, true]);
});

test("shows a chosen scene as it was seen then, wherever the playhead stands by now", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { fill: 0x000000, width: 464, height: 260, length: 60 });
  addClip(world, scene, { width: 464, height: 260, fill: 0xff0000 }, 30, 60);
  // The chosen scene is named by this durable id, not by its entity.
  world.durableIds.set(scene, "film");
  const redAt = async (velkThumbnailFrame: number) => {
    const chosen = { velkThumbnailScene: "film", velkThumbnailFrame };
    const picture = await createImageBitmap((await captureProjectThumbnail(world, chosen))!);
    const context = new OffscreenCanvas(picture.width, picture.height).getContext("2d")!;
    context.drawImage(picture, 0, 0);
    return context.getImageData(100, 100, 1, 1).data[0]! > 200;
  };
  // The red clip starts at 30, so frame 10 still shows the black scene and 45 shows red. Frame 900
  // lies far beyond the length of 60 and must still give a red picture.
  expect([await redAt(10), await redAt(45), await redAt(900)]).toEqual([false, true, true]);
});
