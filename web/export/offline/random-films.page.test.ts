/*
 * Builds films out of randomly trimmed and retimed footage, exports them into a frame sink and
 * compares the frames around the clips' cuts with what the canvas renders at the same scene time.
 * The sink also gathers the sound, in which the beeps of the footage have to be audible where the
 * clips play them. One seeded generator decides the contents, so a seed stands for the same film
 * only as long as the draws keep their number and order.
 */
import { addClip, addScene, animate, createStage, type Stage } from "@canvas/offline/testing";
import { splitAtPlayhead } from "@document/clips";
import { runFrameSystem } from "@document/loop";
import type { AssetRecord } from "@document/sources";
import { playedSpan } from "@document/time";
import { clipRate, settleFrame } from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  deleteEntity,
  PaintKind,
  selectOnly,
  setComponent,
  type TransitionType,
} from "@document/world/core";
import { seededRandom } from "@ground/basics";
import { fixtureAsset } from "@picture/media/testing/fixtures";
import { expect, test } from "vitest";
import { exportSceneVideo } from ".";
import { strayPixels } from "./random-scenes.testing";

const SIZE = { width: 160, height: 90 };
const RATES = [24, 25, 30, 50, 60];
const SPEEDS = [0.25, 0.5, 0.75, 0.9, 1, 1, 1, 1.5, 2, 4];
const BEEP_SECONDS = 0.06;

/** Clips of footage behind each other, at any speed and with transitions; two of three lie in a group or a scene. */
function addClips({ world }: Stage, scene: number, asset: AssetRecord, random: () => number): number[] {
  const c = world.components;
  const between = (from: number, to: number) => Math.round(from + random() * (to - from));
  const addGroup = () => {
    const group = createEntity(world);
    attachComponent(world, group, c.Group);
    return group;
  };
  // Functions, so that only the chosen container is made; with null the sequence goes straight
  // into the scene.
  const around = [() => null, addGroup, () => addScene(world, { ...SIZE, length: between(20, 60) })];
  const parent = around[between(0, 2)]!();
  if (parent !== null) {
    appendChild(world, parent, scene);
    setComponent(world, parent, c.Delay, between(0, 20));
  }
  const sequence = addGroup();
  attachComponent(world, sequence, c.Sequential);
  appendChild(world, sequence, parent ?? scene);

  const clips: number[] = [];
  let at = between(0, 10);
  for (let left = between(2, 4); left > 0; left--) {
    const clip = addClip(world, sequence, { ...SIZE, fill: 0 }, 0, 1);
    const fill = c.Cache.fills[clip]![0]!;
    setComponent(world, fill, c.Paint, PaintKind.VIDEO);
    setComponent(world, fill, c.AssetId, asset.id);
    const speed = SPEEDS[between(0, SPEEDS.length - 1)]!;
    const start = between(0, 3 * world.frameRate);
    setComponent(world, clip, c.PlaybackRate, speed);
    // The start lies at most 3 s in, and the trim is at most 30 * 4 = 120 frames long, 5 s at 24
    // frames a second, so it ends within the 8 s of footage.
    setComponent(world, clip, c.Trim, { start, end: start + Math.ceil(between(10, 30) * speed) });
    // The trimmed head still counts from the delay: a start of 30 at speed 2 takes 15 frames, so
    // with a delay of `at` - 15 the picture begins at `at`.
    setComponent(world, clip, c.Delay, at - Math.round(start / speed));
    // The last clip has no next one to pass into.
    if (left > 1)
      setComponent(world, clip, c.Transition, {
        type: between(0, 4) as TransitionType,
        duration: between(2, 8),
      });
    at += c.Computed.duration[clip]!;
    clips.push(clip);
  }
  return clips;
}

/** The canvas with the playhead at a frame, as soon as its films are there. */
async function strayFromCanvas({ world }: Stage, scene: number, frame: number, picture: ImageData) {
  const { Computed } = world.components;
  // Footage may arrive while the loop waits, so the same frame is rendered again until it matches
  // or ten seconds are over. The last count is returned either way.
  let strays = Number.POSITIVE_INFINITY;
  for (const until = performance.now() + 10_000; strays > 30 && performance.now() < until; ) {
    Computed.localTime[scene] = frame;
    Computed.localTimeInSeconds[scene] = frame / world.frameRate;
    world.timestamp.delta = 0;
    world.hitRegions = [];
    for (const name of ["playback", "motion", "velkTextMeasure", "transform", "render"] as const)
      runFrameSystem(world, name);
    strays = strayPixels(world.ctx!.getImageData(0, 0, SIZE.width, SIZE.height), picture);
    if (strays > 30) await new Promise((next) => setTimeout(next, 40));
  }
  return strays;
}

// Of a thousand that were compared.
test.each([1, 2, 9, 12])(
  "film %i shows at each cut what the canvas does, and is heard in time",
  async (seed) => {
    const random = seededRandom(seed);
    const stage = await createStage(SIZE.width, SIZE.height);
    const { world } = stage;
    const { Computed } = world.components;
    world.frameRate = RATES[Math.floor(5 * random())]!;
    const fps = RATES[Math.floor(5 * random())]!;
    const footage = { width: 320, height: 180, frameRate: 25, duration: 8, channels: 1 };
    const asset = await fixtureAsset("marks.mp4", footage);
    world.assets.set(asset.id, asset);
    const scene = addScene(world, { ...SIZE, fill: 0x808080, length: 90 });
    const clips = [0, 1].flatMap(() => addClips(stage, scene, asset, random));
    const square = addClip(world, scene, { width: 30, height: 20, fill: 0xff0000 }, 5, 60);
    setComponent(world, square, world.components.PlaybackRate, 0.5);
    animate(world, square, "position.x", { 0: 0, 20: 130 });
    const [first] = clips as [number];
    world.selection.scene = scene;
    // The playhead is three frames into the first clip, which is then selected, so that the split
    // cuts it. The cuts below are read after that.
    Computed.localTime[scene] = Computed.start[first]! + 3;
    selectOnly(world, first);
    splitAtPlayhead(world);

    const scale = world.frameRate / fps;
    const cuts = clips.flatMap((clip) => [Computed.start[clip]!, Computed.end[clip]!]);
    // The first film frame at or after a cut, and the one before it. At 30 scene frames and 24
    // film frames a second the scale is 1.25: a cut at 31 gives ceil(24.8) = 25 and 24. Taking off
    // 1e-6 keeps a quotient a hair above a whole number from being rounded up to the next.
    const wanted = new Set(cuts.flatMap((cut) => [-1, 0].map((by) => Math.ceil(cut / scale - 1e-6) + by)));
    const pictures = new Map<number, ImageData>();
    const seconds = 90 / world.frameRate;
    const sound = new Float32Array(Math.ceil(seconds * 48_000));
    const job = await exportSceneVideo(world, {
      scene,
      video: { fps, resolution: SIZE.height },
      velkFrameSink: {
        start() {},
        add(context, index) {
          if (wanted.has(index)) pictures.set(index, context.getImageData(0, 0, SIZE.width, SIZE.height));
        },
        addSound: ({ samples, frames, start }) => sound.set(samples.subarray(0, frames), start),
        finish() {},
        cancel() {},
      },
    });
    expect(await job.render()).toMatchObject({ type: "success" });

    const faults: string[] = [];
    for (const [index, picture] of pictures) {
      const frame = settleFrame(index * scale);
      const strays = await strayFromCanvas(stage, scene, frame, picture);
      if (strays > 30) faults.push(`${strays} pixels at ${frame}`);
    }
    for (const clip of clips) {
      const span = playedSpan(world, scene, clip);
      for (let beep = 0; beep < 8; beep++) {
        // Beeps are expected at whole seconds of the footage: at speed 2, beep 3 sounds 1.5 s
        // after the clip's delay and lasts 0.03 s. The bounds below cut off what lies outside the
        // clip's span or the scene.
        const begin = Computed.delay[clip]! / world.frameRate + beep / clipRate(world, clip);
        const from = Math.max(begin, span.start / world.frameRate, 0);
        const to = Math.min(
          begin + BEEP_SECONDS / clipRate(world, clip),
          span.end / world.frameRate,
          seconds,
        );
        if (to - from < 0.015) continue;
        // Within a frame of the film.
        const heard = sound.subarray(from * 48_000, Math.min(to, from + 1 / fps) * 48_000);
        if (!heard.some((sample) => Math.abs(sample) > 0.1)) faults.push(`silence at ${from}`);
      }
    }
    // Comes before the check, which throws on faults and would leave the scene undeleted.
    world.history.untrack(() => deleteEntity(world, scene));
    expect(faults).toEqual([]);
  },
);
