/*
 * Builds scenes for measuring exports and runs the export on them. `movingShapes` and
 * `footageScene` each make a stage of their own and return its world with the scene. `exportFilm`
 * renders to a blob, and `eachFrame` goes the same way but gives the pixels to a callback through
 * a frame sink.
 */
import { addAsset, addClip, addScene, animate, createStage } from "@canvas/offline/testing";
import { type EditorWorld, GeometryKind, PaintKind, setComponent } from "@document/world/core";
import { exportSceneVideo, type FrameSink, type SceneExportOptions } from "@export/offline";
import { seededRandom } from "./shapes";

/** A scene of shapes that all move, for exports. */
export async function movingShapes(count: number, frames: number) {
  const { world } = await createStage();
  const scene = addScene(world, { width: 1280, height: 720, fill: 0xffffff, length: frames });
  // The fixed seed gives the same scene every time. Adding, dropping or reordering calls of
  // `random` changes all shapes after that point.
  const random = seededRandom(7);
  for (let i = 0; i < count; i++) {
    const x = random() * 1280;
    const sketch = {
      kind: i % 3 === 1 ? GeometryKind.ELLIPSE : GeometryKind.RECT,
      x,
      y: random() * 720,
      width: 20 + random() * 80,
      height: 20 + random() * 60,
      fill: Math.floor(random() * 0x1000000),
    };
    const shape = addClip(world, scene, sketch, 0, frames);
    setComponent(world, shape, world.components.Rotation, random() * 40 - 20);
    // Moves each shape by up to 150 pixels to either side: a draw of 0 ends at `x - 150`, one of
    // 0.5 back at `x`.
    animate(world, shape, "position.x", { 0: x, [frames]: x + random() * 300 - 150 });
  }
  return { world, scene };
}

/** A scene that shows a 720p film from end to end. */
export async function footageScene(file: File, seconds: number) {
  const { world } = await createStage();
  // The scene lasts as many frames as the film at the world's own rate: 10 seconds at 30 make 300.
  const frames = seconds * world.frameRate;
  const size = { width: 1280, height: 720, fill: 0 };
  const scene = addScene(world, { ...size, length: frames });
  const clip = addClip(world, scene, size, 0, frames);
  const { AssetId, Cache, Paint } = world.components;
  // `addClip` has to have given the clip a fill already; the lines below turn that one into the
  // video.
  const fill = Cache.fills[clip]![0]!;
  const fields = { type: "VIDEO", width: 1280, height: 720, frameRate: 30, duration: seconds } as const;
  setComponent(world, fill, Paint, PaintKind.VIDEO);
  setComponent(world, fill, AssetId, addAsset(world, file, fields));
  return { world, scene };
}

export async function exportFilm(world: EditorWorld, options: SceneExportOptions): Promise<Blob> {
  const result = await (await exportSceneVideo(world, options)).render();
  // Anything but success throws, so callers never get half a film: an error is passed on as it is,
  // another outcome becomes an error named after its type.
  if (result.type !== "success") throw result.type === "error" ? result.error : new Error(result.type);
  return result.data as Blob;
}

/** Hands over the pixels of every frame. */
export async function eachFrame(
  world: EditorWorld,
  options: SceneExportOptions,
  take: (pixels: Uint8ClampedArray<ArrayBuffer>) => Promise<unknown> | undefined,
): Promise<void> {
  const velkFrameSink: FrameSink = {
    start() {},
    async add(context) {
      const { width, height } = context.canvas;
      // `add` ends only when the promise from `take` has settled. The pixels are a copy, so `take`
      // may keep or change them.
      await take(context.getImageData(0, 0, width, height).data as Uint8ClampedArray<ArrayBuffer>);
    },
    finish() {},
    cancel() {},
  };
  // Comes after the spread, so it replaces a sink already in `options`.
  await exportFilm(world, { ...options, velkFrameSink });
}
