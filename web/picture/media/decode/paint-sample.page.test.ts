/*
 * Paints the frame at second 1 of each clip twice, with `paintSample` and with the sample's own
 * `draw`, and compares the canvases. Fewer than 2 percent of the colour values may differ by more
 * than 8 of 255.
 */
import { ALL_FORMATS, BlobSource, Input, type VideoSample, VideoSampleSink } from "mediabunny";
import { expect, test } from "vitest";
import { fixtureFile } from "../testing/fixtures";
import { paintSample } from "./paint-sample";

const pixelsAfter = async (
  sample: VideoSample,
  paint: (context: OffscreenCanvasRenderingContext2D) => unknown,
) => {
  const { displayWidth: width, displayHeight: height } = sample;
  const context = new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: true })!;
  await paint(context);
  return context.getImageData(0, 0, width, height).data;
};

test.each(["clip.mp4", "rotated.mp4", "alpha.webm"])("%s looks as if it were drawn", async (name) => {
  const input = new Input({ formats: ALL_FORMATS, source: new BlobSource(await fixtureFile(name)) });
  const sample = (await new VideoSampleSink((await input.getPrimaryVideoTrack())!).getSample(1))!;
  const painted = await pixelsAfter(sample, (context) => paintSample(context, sample));
  const drawn = await pixelsAfter(sample, (context) => sample.draw(context, 0, 0));
  sample.close();
  // `map` on a clamped byte array gives another one, which would store a negative difference as 0;
  // hence the absolute value.
  const distances = painted.map((value, at) => Math.abs(value - drawn[at]!));
  // Edges are softened a little otherwise.
  expect(distances.filter((distance) => distance > 8).length / distances.length).toBeLessThan(0.02);
});
