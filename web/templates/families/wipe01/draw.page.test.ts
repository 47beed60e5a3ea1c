/*
 * Checks the wipe on real canvases with a plain red and a plain blue picture, so that a pixel's
 * colour tells which picture covers it. The film times are checked separately, by numbers alone.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { EASE_LINEAR } from "../../draw/easing";
import { openWipe, wipe01SlotTime } from "./draw";

/**
 * One second per change, no delay and a linear curve make the time equal to the progress: 0.25 is
 * a quarter of the way. Scale 0 rules out any zoom.
 */
const SETTING = { count: 2, duration: 1, delay: 0, scale: 0, imageFit: "fill", bezier: EASE_LINEAR };
const pictures = ["#ff0000", "#0000ff"].map((colour) => {
  const canvas = new OffscreenCanvas(100, 100);
  const context = canvas.getContext("2d")!;
  context.fillStyle = colour;
  context.fillRect(0, 0, 100, 100);
  return canvas;
});

function draw(params: TemplateParams, width: number, height: number) {
  const context = new OffscreenCanvas(width, height).getContext("2d")!;
  const frame = { params: { ...SETTING, ...params }, slots: pictures, time: 0.25, width, height };
  const cards = openWipe({ mode: "offline", repaint: () => undefined }).draw(context, frame, pictures);
  return { cards, colourAt: (x: number, y: number) => [...context.getImageData(x, y, 1, 1).data] };
}

test("the next picture comes in from the side at which the wipe begins", () => {
  const [red, blue] = [
    [255, 0, 0, 255],
    [0, 0, 255, 255],
  ];
  // Without a direction the wipe goes up, so blue holds the lowest 100 of 400 rows.
  const { colourAt } = draw({}, 400, 400);
  expect([colourAt(200, 350), colourAt(200, 200)]).toEqual([blue, red]);
  const push = draw({ transition: "push", direction: "left" }, 1000, 500);
  expect(push.cards).toEqual([
    { slot: 1, cx: 875, cy: 250, width: 250, height: 500 },
    { slot: 0, cx: 375, cy: 250, width: 750, height: 500 },
  ]);
  // The ramp spans distances -200 to 200 from the bottom; row 300 lies three quarters along it, so
  // red outweighs blue but both show.
  const soft = draw({ feather: 100 }, 400, 400);
  const [r, , b] = soft.colourAt(200, 300);
  expect(r > 40 && b > 40).toBe(true);
});

test.each([
  [5, 3, 0, 0.5],
  [5, 3, 1, 1.5],
  [5, 3, 2, 3.5],
  [5, 2, 0, 4.5],
])(
  "with %d changes between %d pictures the film of slot %d is at its second %d",
  (count, slots, slot, at) => {
    // With 5 changes between 3 pictures, slot 0 comes in at seconds 2 and 4, so at 4.5 its film is
    // at 0.5.
    expect(wipe01SlotTime({ ...SETTING, count, videoLoop: true }, slot, 4.5, slots)).toBe(at);
    expect(wipe01SlotTime({ ...SETTING, count }, slot, 4.5, slots)).toBe(4.5);
  },
);
