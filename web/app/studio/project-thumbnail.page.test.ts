import { addShape, createStage } from "@engine/render/draw/stage";
import { expect, test } from "vitest";
import { captureProjectThumbnail } from "./project-thumbnail";

test("whoever leaves a project before it was drawn leaves no picture of all things in one place", async () => {
  const { world, draw } = await createStage();
  addShape(world, { x: 0, fill: 0xff0000 });
  addShape(world, { x: 400, fill: 0x0000ff });
  expect(await captureProjectThumbnail(world, undefined)).toBeNull();
  draw();
  const picture = await createImageBitmap((await captureProjectThumbnail(world, undefined))!);
  const context = new OffscreenCanvas(picture.width, picture.height).getContext("2d")!;
  context.drawImage(picture, 0, 0);
  const reds = [0.15, 0.85].map((at) => {
    const [red, , blue] = context.getImageData(picture.width * at, picture.height / 2, 1, 1).data;
    return red! > blue!;
  });
  expect(reds).toEqual([true, false]);
});
