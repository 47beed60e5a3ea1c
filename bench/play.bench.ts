import { addShape, createStage, type Stage } from "@canvas/run/stage.testing";
import { runFrameSystem } from "@document/loop";
import { addTextAnimation, findTextPreset } from "@document/text-animator";
import { attachComponent } from "@document/world/core";
import { loadFontWithTimeout } from "@picture/text";
import { addText } from "@picture/text/testing";
import type { Comparison } from "./comparison";
import { SCREEN, settle } from "./shapes";

const LAYERS = 200;
const FRAMES = 60;
const PRESETS = ["fade", "slide-up", "grow", "rotate", "fade-word", "typewriter"];

const scenes = new Map<boolean, Promise<Stage & { scene: number }>>();

async function makeScene(moving: boolean): Promise<Stage & { scene: number }> {
  const made = await createStage(SCREEN.width, SCREEN.height);
  document.body.append(made.canvas);
  const { world } = made;
  await loadFontWithTimeout(world, "Inter", "400", false);
  const scene = addShape(world, { ...SCREEN, fill: 0xffffff });
  attachComponent(world, scene, world.components.Scene);
  for (let i = 0; i < LAYERS; i++) {
    const text = addText(world, `Good evening ${i}`, {
      x: 10 + (i % 8) * 158,
      y: 8 + Math.floor(i / 8) * 28,
      fontSize: 18,
      parent: scene,
    });
    const preset = findTextPreset(PRESETS[i % PRESETS.length]!)!;
    if (moving) addTextAnimation(world, text, preset, "in", FRAMES / 2);
  }
  return { ...made, scene };
}

async function play(moving: boolean): Promise<number> {
  if (!scenes.has(moving)) scenes.set(moving, makeScene(moving));
  const { world, canvas, draw, scene } = await scenes.get(moving)!;
  const from = performance.now();
  for (let frame = 0; frame < FRAMES; frame++) {
    world.timestamp.now += 1000 / 60;
    world.components.Computed.localTime[scene] = frame;
    for (const system of ["playback", "motion", "velkTextMeasure"] as const) runFrameSystem(world, system);
    draw();
    settle(canvas);
  }
  return performance.now() - from;
}

/** Plays 200 texts that come in, each in its own way, for two seconds. */
export default {
  peerName: "still texts",
  atMost: 1.3,
  where: "page",
  ours: () => play(true),
  peer: () => play(false),
} satisfies Comparison;
