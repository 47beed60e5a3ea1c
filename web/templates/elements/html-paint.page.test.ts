/*
 * Checks that drawing a 1920 by 1080 layer at forty-fold zoom renders only the visible patch, with
 * a fake browser method painting the left half red.
 */
import { expect, test } from "vitest";
import { HtmlPaintSource } from "./html-paint";

test("of content that is seen from close by, only the part in view is drawn, in its place", () => {
  // Few browsers draw elements: the left half of this one is red.
  const drawElementImage = function (this: CanvasRenderingContext2D, _: Element, ...box: number[]) {
    const [x, y, width, height] = box as [number, number, number, number];
    this.fillStyle = "#ff0000";
    this.fillRect(x, y, width / 2, height);
  };
  Object.assign(CanvasRenderingContext2D.prototype, { drawElementImage });
  const content = new HtmlPaintSource();
  const target = new OffscreenCanvas(200, 100).getContext("2d")!;
  const zoom = 40;
  // Puts the layer's x 960, where red ends, at pixel 100; the target shows x 957.5 to 962.5.
  target.setTransform(zoom, 0, 0, zoom, 100 - 960 * zoom, -500 * zoom);
  content.draw(target, 1920, 1080);
  const isRed = (x: number) => target.getImageData(x, 50, 1, 1).data[0] === 255;
  expect([2, 95, 105, 198].map(isRed)).toEqual([true, true, false, false]);
  const { width, height } = content.element.parentElement as HTMLCanvasElement;
  // The shared canvas grew to the visible pixels, not to 76800 columns for the whole width.
  expect([width, height]).toEqual([200, 100]);
  content.dispose();
  Reflect.deleteProperty(CanvasRenderingContext2D.prototype, "drawElementImage");
});
