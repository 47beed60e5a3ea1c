import { addShape, createStage } from "@canvas/run/stage.testing";
import { createTextKeyframe } from "@document/keyframes";
import { runFrameSystem } from "@document/loop";
import { makeChannelRecord } from "@document/text-animator";
import { replaceTrackKeyframes } from "@document/world/animation";
import {
  AnimationType,
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  GeometryKind,
  setComponent,
  TextMotion,
} from "@document/world/core";
import { layoutText } from "@picture/text";
import { addText } from "@picture/text/testing";
import { expect, test } from "vitest";
import { evaluateEntityMotion } from "./evaluate";

function keyed(world: EditorWorld, eid: number, channel: string, from: number, to: number): void {
  replaceTrackKeyframes(world, eid, channel, [
    { time: 3, value: from, easing: "spring(0.5,628)" },
    { time: 25, value: to },
  ]);
}

/** A scene in which everything that can move does. */
function fillScene(world: EditorWorld): number {
  const { Animation, Chars, Scene, TextAnimator, TextStyle } = world.components;
  const scene = addShape(world, { width: 300, height: 200, fill: 0xffffff });
  attachComponent(world, scene, Scene);
  const box = addShape(world, { x: 20, y: 20, fill: 0xff0000, stroke: { width: 4 }, parent: scene });
  for (const [channel, from, to] of [
    ["position.x", 20, 160],
    ["rotation", 0, 120],
    ["scale", 1, 0.4],
    ["opacity", 1, 0.3],
    ["blur", 0, 6],
    ["vertexRadius", 0, 40],
    ["width", 100, 40],
  ] as const) {
    keyed(world, box, channel, from, to);
  }
  keyed(world, world.components.Cache.fills[box][0], "color", 0xff0000, 0x0000ff);
  keyed(world, world.components.Cache.strokes[box][0], "stroke.width", 4, 12);

  const round = addShape(world, {
    kind: GeometryKind.ELLIPSE,
    x: 180,
    y: 90,
    width: 80,
    height: 80,
    fill: 0x00aa00,
    parent: scene,
  });
  for (const phase of [0, 1] as const) {
    const animation = createEntity(world);
    setComponent(world, animation, Animation, { type: AnimationType.TWIST, phase, duration: 12, delay: 2 });
    appendChild(world, animation, round);
  }

  const text = createEntity(world);
  setComponent(world, text, world.components.Geometry, GeometryKind.TEXT);
  setComponent(world, text, Chars, "Hello there");
  setComponent(world, text, TextStyle, { fontSize: 24 });
  appendChild(world, text, scene);
  for (const [time, chars] of [
    [0, "First words"],
    [15, "Second"],
  ] as const) {
    setComponent(world, createTextKeyframe(world, text, time), Chars, chars);
  }
  for (const layer of [text, round]) {
    const animator = createEntity(world);
    setComponent(world, animator, TextAnimator, { motion: TextMotion.SLIDE_UP, overlap: 0.5 });
    appendChild(world, animator, layer);
    keyed(world, animator, "textAnimator.progress", 0.4, 1);
  }
  return scene;
}

test("going back to the first frame after playing gives the same picture, pixel for pixel", async () => {
  const { world, canvas, draw } = await createStage(300, 200);
  const scene = fillScene(world);
  const pictureAt = (frame: number) => {
    world.components.Computed.localTime[scene] = frame;
    for (const system of ["playback", "motion", "velkTextMeasure"] as const) runFrameSystem(world, system);
    draw();
    return world.ctx!.getImageData(0, 0, canvas.width, canvas.height).data;
  };
  const differing = (a: Uint8ClampedArray, b: Uint8ClampedArray) =>
    a.reduce((count, value, at) => count + (value === b[at] ? 0 : 1), 0);

  const first = pictureAt(0);
  const [, , middle] = [4, 9, 14, 19, 24, 40, 0].map(pictureAt);
  expect(differing(first, middle)).toBeGreaterThan(10_000);
  expect(differing(first, pictureAt(0))).toBe(0);
  expect(differing(middle, pictureAt(14))).toBe(0);
});

test("a masked animation shows a shape only within its own place", async () => {
  const { world, draw } = await createStage(300, 300);
  const box = addShape(world, { x: 50, y: 50, width: 100, height: 100, fill: 0xff0000 });
  const animator = createEntity(world);
  const channels = makeChannelRecord({ y: 40, mask: 1 });
  setComponent(world, animator, world.components.TextAnimator, { motion: TextMotion.MOVE, channels });
  appendChild(world, animator, box);
  replaceTrackKeyframes(world, animator, "textAnimator.progress", [{ time: 0, value: 0.5, easing: "" }]);
  for (const system of ["playback", "motion"] as const) runFrameSystem(world, system);
  draw();
  const isRed = (x: number, y: number) => {
    const [red, green] = world.ctx!.getImageData(x, y, 1, 1).data;
    return red > 200 && green < 50;
  };
  // Half of its way is half of its height.
  expect([75, 125, 175].map((y) => isRed(100, y))).toEqual([false, true, false]);
});

test("a text whose words and size change is as wide at a moment, whenever it was seen first", async () => {
  const { world } = await createStage(300, 300);
  const { Chars, Computed } = world.components;
  const [early, late] = [0, 1].map(() => {
    const text = addText(world, "Hello there");
    setComponent(world, createTextKeyframe(world, text, 0), Chars, "Hello there");
    keyed(world, text, "textStyle.fontSize", 20, 80);
    return text;
  });
  const lay = (frame: number, ...texts: number[]) => {
    for (const text of texts) {
      Computed.localTime[text] = frame;
      evaluateEntityMotion(world, text);
      layoutText(world, text);
    }
    return texts.map((text) => Computed.width[text]);
  };
  const [small] = lay(0, early);
  const [first, second] = lay(60, early, late);
  expect([first > 3 * small, first]).toEqual([true, second]);
});
