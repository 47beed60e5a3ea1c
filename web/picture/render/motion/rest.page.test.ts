import { addShape, createStage } from "@canvas/run/stage.testing";
import { runFrameSystem } from "@document/loop";
import {
  addTextAnimation,
  BASIC_TEXT_PRESETS,
  findTextPreset,
  TEXT_ANIMATION_PRESETS,
} from "@document/text-animator";
import { replaceTrackKeyframes } from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  setComponent,
  TextMotion,
  TextPosition,
} from "@document/world/core";
import { isOutlineDrawnRun, loadFontWithTimeout } from "@picture/text";
import { styleTextRange } from "@picture/text/style";
import { addText } from "@picture/text/testing";
import { expect, test } from "vitest";

function addShadow(world: EditorWorld, layer: number, x: number, y: number, blur: number): void {
  const { Appearance, Blur, Color, Offset, Shadow } = world.components;
  const shadow = createEntity(world);
  attachComponent(world, shadow, Shadow);
  setComponent(world, shadow, Color, 0x0000ff);
  setComponent(world, shadow, Appearance, { opacity: 0.8 });
  setComponent(world, shadow, Offset, { x, y });
  setComponent(world, shadow, Blur, blur);
  appendChild(world, shadow, layer);
}

const box = { x: 100, y: 80, width: 100, height: 60 };
const KINDS: Record<string, (world: EditorWorld) => number> = {
  "a shape with a shadow": (world) => {
    const shape = addShape(world, { ...box, fill: 0xff0000 });
    addShadow(world, shape, 12, 16, 10);
    return shape;
  },
  "a turned shape with a wide line, in which something reaches out": (world) => {
    const shape = addShape(world, { ...box, fill: 0xff0000, stroke: { width: 8 } });
    setComponent(world, shape, world.components.Rotation, 20);
    addShape(world, { x: -30, y: 40, width: 60, height: 50, fill: 0x00aa00, parent: shape });
    return shape;
  },
  "a text with a shadow": (world) => {
    const text = addText(world, "Hello mc2", { x: 40, y: 60, fontSize: 48 });
    addShadow(world, text, 8, 20, 6);
    return text;
  },
  "a text with a raised letter": (world) => {
    const text = addText(world, "Hello mc2", { x: 40, y: 60, fontSize: 48 });
    styleTextRange(world, text, 8, 9, { textPosition: TextPosition.SUPERSCRIPT });
    return text;
  },
  "a text with a wide line": (world) => {
    const text = addText(world, "Hello mc2", { x: 40, y: 60, fontSize: 48 });
    const { Color, Paint, Stroke, StrokeStyle } = world.components;
    const stroke = createEntity(world);
    attachComponent(world, stroke, Stroke);
    setComponent(world, stroke, Paint, 0);
    setComponent(world, stroke, Color, 0x00aa00);
    appendChild(world, stroke, text);
    setComponent(world, text, StrokeStyle, { width: 16 });
    return text;
  },
};

/** These go on in steps to their end, where the last letter or the last corner comes. */
const STEPPING: readonly TextMotion[] = [
  TextMotion.REVEAL,
  TextMotion.SCRAMBLE,
  TextMotion.COUNTER,
  TextMotion.DRAW,
];

test.each(Object.keys(KINDS))("every entrance ends in the picture at rest: %s", async (kind) => {
  const { world, canvas, draw } = await createStage(320, 240);
  await loadFontWithTimeout(world, "Inter", "400", false);
  // On screen a text may first be drawn quickly.
  world.mode = "offline-video";
  addShape(world, { width: 320, height: 240, fill: 0xffffff });
  const layer = KINDS[kind](world);
  const isText = kind.includes("text");
  if (isText) await expect.poll(() => isOutlineDrawnRun(world, layer, [])).toBe(true);
  const picture = () => {
    for (const system of ["playback", "motion", "velkTextMeasure", "transform"] as const)
      runFrameSystem(world, system);
    draw();
    return world.ctx!.getImageData(0, 0, canvas.width, canvas.height).data;
  };
  const { Hidden } = world.components;
  attachComponent(world, layer, Hidden);
  const empty = picture();
  detachComponent(world, layer, Hidden);
  const rest = picture();
  const strays = (from: Uint8ClampedArray) =>
    picture().reduce((count, value, at) => count + (Math.abs(value - from[at]) > 90 ? 1 : 0), 0);
  const jumps: string[] = [];
  for (const preset of [...TEXT_ANIMATION_PRESETS, ...BASIC_TEXT_PRESETS]) {
    if (preset.audioOnly || (preset.textOnly && !isText) || STEPPING.includes(preset.motion)) continue;
    const animator = addTextAnimation(world, layer, preset, "in");
    const hold = (value: number) =>
      replaceTrackKeyframes(world, animator, "textAnimator.progress", [{ time: 0, value, easing: "" }]);
    hold(0.9999);
    // Seams between letters that are drawn one by one.
    if (strays(rest) > 60) jumps.push(`${preset.id} ends beside it`);
    hold(0);
    if (preset.group === "Mask" && strays(empty) > 0)
      jumps.push(`${preset.id} begins in sight ${strays(empty)}`);
    deleteEntity(world, animator);
  }
  expect(jumps).toEqual([]);
});

test("a layer keeps nothing of an entrance that is taken away while it runs", async () => {
  const { world } = await createStage(320, 240);
  const { Computed } = world.components;
  const layer = addShape(world, { ...box, fill: 0xff0000 });
  const look = () => {
    runFrameSystem(world, "motion");
    return [Computed.opacity, Computed.scaleX, Computed.offsetY, Computed.blur].map(
      (column) => column[layer],
    );
  };
  const rest = look();
  for (const id of ["fade", "spin", "slide-up", "blur"]) {
    const add = () => addTextAnimation(world, layer, findTextPreset(id)!, "in");
    add();
    expect(look()).not.toEqual(rest);
    world.history.undo();
    expect([id, ...look()]).toEqual([id, ...rest]);
    const animator = add();
    look();
    deleteEntity(world, animator);
    expect([id, ...look()]).toEqual([id, ...rest]);
  }
});
