/*
 * Draws dissolves on a canvas and reads single pixels back, so that timing, visibility and
 * blending are checked together. Each test lays two clips in a sequence within a scene, sets the
 * scene's clock in both frames and seconds, draws, and compares colours with the share that the
 * transition should have reached.
 */
import { addBox, createCanvasTest } from "@canvas/testing";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  setComponent,
  TransitionType,
} from "@document/world/core";
import { expect, test } from "vitest";

function addSequence(world: EditorWorld, parent: number): number {
  const { Group, Sequential } = world.components;
  const sequence = createEntity(world);
  attachComponent(world, sequence, Group);
  attachComponent(world, sequence, Sequential);
  appendChild(world, sequence, parent);
  return sequence;
}

test.each(["sequence", "scene"])("a dissolve lies on its cut in a %s that begins later", async (kind) => {
  const { world, frame, dispose } = await createCanvasTest();
  const { Computed, Delay, Playback, Transition, Trim } = world.components;
  const scene = addBox(world, [0, 0, 400, 300], { scene: true });
  setComponent(world, scene, Playback, {});
  const inner = kind === "scene" ? addBox(world, [0, 0, 400, 300], { scene: true, parent: scene }) : scene;
  const sequence = addSequence(world, inner);
  // Either way the delay of 90 shifts the sequence, and the cut falls at 90 + 60 = 150 on the
  // outer scene's clock.
  setComponent(world, kind === "scene" ? inner : sequence, Delay, 90);
  const [first, second] = [0xff0000, 0x0000ff].map((fill, at) => {
    const clip = addBox(world, [0, 0, 400, 300], { parent: sequence, fill });
    setComponent(world, clip, Trim, { start: 0, end: 60 });
    setComponent(world, clip, Delay, at * 60);
    return clip;
  });
  setComponent(world, first!, Transition, { type: TransitionType.DISSOLVE, duration: 20 });
  frame();
  expect(Computed.start[second!]).toBe(150);
  const redAt = (time: number) => {
    Computed.localTime[scene] = time;
    Computed.localTimeInSeconds[scene] = time / world.frameRate;
    frame();
    return world.ctx!.getImageData(200, 150, 1, 1).data[0];
  };
  // 20 frames around the cut run from 140 to 160. At 145 a quarter has passed, which leaves red at
  // 255 * 0.75, or 191.
  expect([139, 145, 150, 155, 161].map(redAt)).toEqual([255, 191, 128, 64, 0]);
  // One that is longer than its clips takes half of each.
  setComponent(world, first!, Transition, { duration: 600 });
  // Half of each 60-frame clip gives a window from 120 to 180, so a quarter has passed at 135.
  expect([119, 135, 150, 181].map(redAt)).toEqual([255, 191, 128, 0]);
  dispose();
});

test("the clip that comes in shows no earlier where it lies below the other", async () => {
  const { world, frame, dispose } = await createCanvasTest();
  const { Computed, Delay, Playback, Transition, Trim } = world.components;
  const scene = addBox(world, [0, 0, 400, 300], { scene: true, fill: 0 });
  setComponent(world, scene, Playback, {});
  const sequence = addSequence(world, scene);
  const second = addBox(world, [0, 0, 400, 300], { parent: sequence, fill: 0x0000ff });
  // Appended after the other clip though it plays first, and too small to cover the pixel that is
  // read.
  const first = addBox(world, [0, 0, 50, 50], { parent: sequence, fill: 0xff0000 });
  // One after the other they would have to make room.
  world.history.transaction("Lay out", () => {
    for (const clip of [first, second]) setComponent(world, clip, Trim, { start: 0, end: 60 });
    setComponent(world, second, Delay, 60);
  });
  setComponent(world, first, Transition, { type: TransitionType.DISSOLVE, duration: 20 });
  Computed.localTime[scene] = 55;
  Computed.localTimeInSeconds[scene] = 55 / world.frameRate;
  frame();
  frame();
  // The window runs from 50 to 70, so frame 55 shows a quarter of the blue over black: 255 * 0.25,
  // or 64.
  expect([...world.ctx!.getImageData(200, 150, 1, 1).data]).toEqual([0, 0, 64, 255]);
  dispose();
});
