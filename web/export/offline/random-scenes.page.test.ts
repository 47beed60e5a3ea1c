/*
 * Renders each seeded scene as stills, as films at three rates and on the canvas itself, and
 * counts the pixels in which stills and films stray from the canvas. All of them use the same
 * stage, and comparing moves its playhead, so the films are exported with the playhead where the
 * last comparison left it.
 */
import { createImageEncoder } from "@canvas/offline";
import { createStage, type Stage } from "@canvas/offline/testing";
import { loadFontWithTimeout } from "@picture/text";
import { expect, test } from "vitest";
import { exportSceneVideo } from ".";
import { addRandomScene, canvasAt, SIZE, strayPixels } from "./random-scenes.testing";

/**
 * With 30 scene frames a second, a film at 15 has the even ones only, so an odd frame here would
 * find no picture.
 */
const ATS = [0, 4, 10, 16, 28];

async function stillOf({ world }: Stage, scene: number, frames: number[]): Promise<ImageData[]> {
  const encoder = await createImageEncoder(world, { eid: scene, frames, scale: 1, blob: true });
  const result = await encoder.render();
  // A canceled result carries no error, so its type becomes the message.
  if (result.type !== "success") throw result.type === "error" ? result.error : new Error(result.type);
  return Promise.all(
    result.data.map(async ({ blob }) => {
      const context = new OffscreenCanvas(SIZE.width, SIZE.height).getContext("2d")!;
      context.drawImage(await createImageBitmap(blob!), 0, 0);
      return context.getImageData(0, 0, SIZE.width, SIZE.height);
    }),
  );
}

/** The pictures of a film before they are encoded, by the frame that the canvas has at that moment. */
async function filmOf({ world }: Stage, scene: number, fps: number): Promise<Map<number, ImageData>> {
  const pictures = new Map<number, ImageData>();
  const job = await exportSceneVideo(world, {
    scene,
    video: { fps, resolution: SIZE.height },
    velkFrameSink: {
      start() {},
      add(context, index) {
        // Only exact hits count: at 30 scene and 60 film frames a second, index 8 is frame 4,
        // while index 9 is 4.5 and is passed over.
        const frame = (index * world.frameRate) / fps;
        if (ATS.includes(frame)) pictures.set(frame, context.getImageData(0, 0, SIZE.width, SIZE.height));
      },
      finish() {},
      cancel() {},
    },
  });
  const result = await job.render();
  if (result.type === "error") throw result.error;
  return pictures;
}

/**
 * A first of 100 with 3 scenes gives 100, 101 and 102; without a number of scenes it is the first
 * alone.
 */
const { VITE_FIRST, VITE_SCENES } = import.meta.env as Record<string, string | undefined>;
/** Some of what hundreds of them found, or others by number. */
const seeds = VITE_FIRST
  ? Array.from({ length: Number(VITE_SCENES ?? 1) }, (_, at) => Number(VITE_FIRST) + at)
  : [2, 4, 12, 24, 5007];

test.each(seeds)("pictures and films show scene %i as the canvas does", async (seed) => {
  const stage = await createStage(SIZE.width, SIZE.height);
  await loadFontWithTimeout(stage.world, "Inter", "400", false);
  const { scene, parts } = await addRandomScene(stage, seed);
  const strays: string[] = [];
  const compare = (name: string, frame: number, picture: ImageData | undefined) => {
    // A picture that never came counts as -1, which fails as well.
    const count = picture ? strayPixels(canvasAt(stage, scene, frame), picture) : -1;
    if (count < 0 || count > 30) strays.push(`${name} ${frame}: ${count}`);
  };
  const stills = await stillOf(stage, scene, ATS);
  for (const [at, frame] of ATS.entries()) compare("still", frame, stills[at]);
  for (const fps of [15, 30, 60]) {
    const film = await filmOf(stage, scene, fps);
    for (const frame of ATS) compare(`film at ${fps}`, frame, film.get(frame));
  }
  // The parts of the scene are added only when something strayed, so that the failure shows them.
  expect(strays.length ? [...strays, ...parts] : []).toEqual([]);
});
