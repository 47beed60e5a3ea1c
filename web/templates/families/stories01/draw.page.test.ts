/*
 * Draws the stories on a real canvas in a browser and checks both the returned cards and the
 * painted pixels. The large picture is the first card of the list and the strip follows it in
 * order.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { openStories } from "./draw";

/**
 * Eight pictures that differ in red alone. Their green stays 0, so bright green in a pixel cannot
 * come from a picture.
 */
const pictures = Array.from({ length: 8 }, (_, index) => {
  const canvas = new OffscreenCanvas(80, 100);
  const context = canvas.getContext("2d")!;
  context.fillStyle = `rgb(${index * 30}, 0, 0)`;
  context.fillRect(0, 0, 80, 100);
  return canvas;
});

function draw(params: TemplateParams, time: number) {
  const context = new OffscreenCanvas(1080, 1350).getContext("2d")!;
  const frame = { params, slots: pictures, time, width: 1080, height: 1350 };
  const cards = openStories({ mode: "offline", repaint: () => undefined }).draw(context, frame, pictures);
  return { cards, colourAt: (x: number, y: number) => [...context.getImageData(x, y, 1, 1).data] };
}

test("the first story is selected when the loop begins, and large behind all small ones", () => {
  const { cards, colourAt } = draw({}, 0);
  // Slot 0 appears twice, once as the large card and once as the first of the strip.
  expect(cards.map(({ slot }) => slot)).toEqual([0, 0, 1, 2, 3, 4, 5, 6, 7]);
  expect(cards[0]).toMatchObject({ cx: 540, cy: 675, width: 1080 * 1.15 });
  // Around the first small picture runs a white line.
  const [, first] = cards;
  // Five pixels left of the small picture's edge, where the line is expected.
  const edge = Math.round(first.cx - first.width / 2 - 5);
  expect(colourAt(edge, Math.round(first.cy))[1]).toBeGreaterThan(200);
});

test("the large picture changes halfway to the next story, and the strip can run the other way", () => {
  // One of eight steps in 13.3 seconds, less the rest of 0.33 at its start: 1.6625 - 0.33 = 1.3325
  // seconds of movement.
  const move = 13.3 / 8 - 0.33;
  const largeAt = (share: number) => draw({}, 0.33 + share * move).cards[0].slot;
  expect([largeAt(0.49), largeAt(0.51)]).toEqual([0, 1]);
  const { cards } = draw({ direction: "up" }, 0);
  // Cards 1 and 8 are the ends of the strip; running up, the first lies below the last.
  expect(cards[1].cy).toBeGreaterThan(cards[8].cy);
});
