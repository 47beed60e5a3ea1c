import { runFrameSystem } from "@engine/render/loop";
import { ALL_FORMATS, BlobSource, CanvasSink, Input } from "mediabunny";
import { expect, test } from "vitest";
import { exportSceneVideo, type SceneExportOptions } from ".";
import { addClip, addScene, animate, createStage } from "./testing";

async function film(world: Parameters<typeof exportSceneVideo>[0], options: SceneExportOptions) {
  const job = await exportSceneVideo(world, options);
  const result = await job.render();
  if (result.type === "error") throw result.error;
  if (result.type === "canceled") throw new Error("canceled");
  return new Input({ formats: ALL_FORMATS, source: new BlobSource(result.data as Blob) });
}

const colours = (canvas: HTMLCanvasElement | OffscreenCanvas, points: [number, number][]) => {
  const copy = new OffscreenCanvas(canvas.width, canvas.height);
  const context = copy.getContext("2d", { willReadFrequently: true })!;
  context.drawImage(canvas, 0, 0);
  return points.map(([x, y]) => [...context.getImageData(x, y, 1, 1).data]);
};

test("a film shows at each time what the canvas shows, at twice the frame rate", async () => {
  const stage = await createStage(640, 360);
  const { world } = stage;
  const scene = addScene(world, { x: 500, y: 40, fill: 0xffffff, length: 90 });
  const square = addClip(world, scene, { width: 100, height: 100, y: 100, fill: 0xff0000 }, 0, 90);
  animate(world, square, "position.x", { 0: 0, 90: 540 });
  const input = await film(world, { scene, video: { fps: 60, resolution: 360 } });
  const track = (await input.getPrimaryVideoTrack())!;
  const stats = await track.computePacketStats();
  expect([await track.getDisplayWidth(), await track.getDisplayHeight(), stats.packetCount]).toEqual([
    640, 360, 180,
  ]);
  expect(await input.computeDuration()).toBeCloseTo(3, 1);
  expect((await input.getMetadataTags()).comment).toMatch(/^Made with Velk v\d/);
  const shown = (await new CanvasSink(track).getCanvas(1.5))!.canvas;
  // At frame 45 the square begins in the middle of its way.
  const edges = colours(shown, [
    [266, 150],
    [274, 150],
    [366, 150],
    [374, 150],
  ]).map(([, green]) => Math.round(green / 255));
  expect(edges).toEqual([1, 0, 0, 1]);
  runFrameSystem(world, "playback");
});
