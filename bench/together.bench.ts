import { addAsset } from "@canvas/offline/testing";
import { setComponent } from "@document/world/core";
import type { Comparison } from "./comparison";
import { openEditor } from "./editor";
import { SCREEN } from "./shapes";

const FRAMES = 60;
const [COLUMNS, ROWS] = [5, 4];
/** After so many frames that nobody touched anything, an editor goes by that. */
const UNTOUCHED_AFTER = 120;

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

/** The frames follow each other without a pause: for the editor, time passes as on a screen. */
const clock = performance.now.bind(performance);
let skippedMs = 0;

/** An editor with template frames side by side, all in view, of which the first plays. */
async function prepare(count: number): Promise<() => void> {
  const { FAMILIES } = await import("@templates/families/index");
  const { mountTemplatePreset } = await import("@templates/programs");
  performance.now = () => clock() + skippedMs;
  const { world, frame } = await openEditor(`together-${count}`, () => {});
  const images: string[] = [];
  for (let at = 0; at < 5; at++)
    images.push(addAsset(world, await photo(at * 70), { width: 2000, height: 1500 }));
  const family = FAMILIES.get("carousel01")!;
  const preset = { slug: "carousel-01", name: "Carousel", params: family.defaults };
  const scenes: number[] = [];
  for (let at = 0; at < count; at++) {
    const position = { x: (at % COLUMNS) * 1200, y: Math.floor(at / COLUMNS) * 1450 };
    scenes.push(await mountTemplatePreset(world, family, preset, { images, position }));
  }
  const zoom = SCREEN.height / (ROWS * 1450);
  world.camera = { a: zoom, b: 0, c: 0, d: zoom, e: 0, f: 0 };
  setComponent(world, scenes[0], world.components.Playback, { playing: 1, loop: 1, speed: 1 }, false);
  const show = () => {
    skippedMs += 1000 / 60;
    frame();
  };
  for (let at = 0; at < 10; at++) {
    show();
    await new Promise((done) => setTimeout(done, 50));
  }
  for (let at = 0; at < UNTOUCHED_AFTER; at++) show();
  return show;
}
const prepared = new Map<number, ReturnType<typeof prepare>>();

async function play(count: number): Promise<number> {
  if (!prepared.has(count)) prepared.set(count, prepare(count));
  const show = await prepared.get(count)!;
  const from = clock();
  for (let frame = 0; frame < FRAMES; frame++) show();
  return clock() - from;
}

/** An editor in which a template plays for a second among nineteen others that stand still. */
export default {
  peerName: "the same template alone",
  atMost: 2,
  where: "page",
  ours: () => play(COLUMNS * ROWS),
  peer: () => play(1),
} satisfies Comparison;
