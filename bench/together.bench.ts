import { createStage } from "@engine/render/draw/stage";
import { runFrameSystem } from "@engine/render/loop";
import { addAsset } from "@engine/render/offline/testing";
import type { Comparison } from "./comparison";
import { SCREEN, settle } from "./shapes";

const FRAMES = 60;
const [COLUMNS, ROWS] = [5, 4];

async function photo(hue: number): Promise<File> {
  const canvas = new OffscreenCanvas(2000, 1500);
  const context = canvas.getContext("2d")!;
  const ground = context.createLinearGradient(0, 0, 2000, 1500);
  ground.addColorStop(0, `hsl(${hue} 70% 60%)`);
  ground.addColorStop(1, `hsl(${hue + 60} 70% 30%)`);
  context.fillStyle = ground;
  context.fillRect(0, 0, 2000, 1500);
  return new File([await canvas.convertToBlob({ type: "image/jpeg" })], "photo.jpg", { type: "image/jpeg" });
}

/** Template frames side by side, all in view, of which the first plays. */
export async function prepare(count: number) {
  const { FAMILIES } = await import("@templates/registry/families");
  const { mountTemplatePreset } = await import("@templates/programs");
  const { world, canvas, draw } = await createStage(SCREEN.width, SCREEN.height);
  document.body.append(canvas);
  const images: string[] = [];
  for (let at = 0; at < 5; at++)
    images.push(addAsset(world, await photo(at * 70), { width: 2000, height: 1500 }));
  const family = FAMILIES.get("carousel01")!;
  const preset = { slug: "carousel-01", name: "Carousel", params: family.defaults };
  const frames: number[] = [];
  for (let at = 0; at < count; at++) {
    const position = { x: (at % COLUMNS) * 1200, y: Math.floor(at / COLUMNS) * 1450 };
    frames.push(await mountTemplatePreset(world, family, preset, { images, position }));
  }
  Object.assign(world, { audio: new AudioContext() });
  world.components.Playback.playing[frames[0]] = 1;
  const zoom = SCREEN.height / (ROWS * 1450);
  world.camera = { a: zoom, b: 0, c: 0, d: zoom, e: 0, f: 0 };
  const show = () => {
    world.timestamp.delta = 1000 / 60;
    world.timestamp.now += 1000 / 60;
    for (const system of ["playback", "motion", "velkTextMeasure"] as const) runFrameSystem(world, system);
    draw();
    settle(canvas);
  };
  for (let frame = 0; frame < 10; frame++) {
    show();
    await new Promise((done) => setTimeout(done, 50));
  }
  return { show, world, draw, frames, canvas };
}
const prepared = new Map<number, ReturnType<typeof prepare>>();

async function play(count: number): Promise<number> {
  if (!prepared.has(count)) prepared.set(count, prepare(count));
  const { show } = await prepared.get(count)!;
  const from = performance.now();
  for (let frame = 0; frame < FRAMES; frame++) show();
  return performance.now() - from;
}

/** A template that plays for two seconds among nineteen others that stand still. */
export default {
  peerName: "the same template alone",
  atMost: 3,
  where: "page",
  ours: () => play(COLUMNS * ROWS),
  peer: () => play(1),
} satisfies Comparison;
