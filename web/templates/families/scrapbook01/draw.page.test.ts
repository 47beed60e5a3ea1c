/*
 * Paints a picture that is half white and half black, and reads back the darkest and lightest
 * channel. With the print look these are the standard black floor and white ceiling, 15 and 245;
 * without it they stay at 0 and 255.
 */
import type { TemplateParams } from "@document/world/templates";
import { expect, test } from "vitest";
import { openScrapbook } from "./draw";

test("a printed frame has neither black nor white", () => {
  const picture = new OffscreenCanvas(100, 100);
  const drawing = picture.getContext("2d")!;
  drawing.fillStyle = "#fff";
  drawing.fillRect(0, 0, 100, 50);
  drawing.fillStyle = "#000";
  drawing.fillRect(0, 50, 100, 50);
  const painter = openScrapbook({ mode: "offline", repaint: () => undefined });
  const levels = (params: TemplateParams) => {
    const context = new OffscreenCanvas(200, 200).getContext("2d", { willReadFrequently: true })!;
    const frame = { params, slots: [picture], time: 0, width: 200, height: 200 };
    painter.draw(context, frame, [picture]);
    // Drops every fourth byte, the alpha, which would count as white.
    const channels = context.getImageData(0, 0, 200, 200).data.filter((_value, at) => at % 4 < 3);
    return [Math.min(...channels), Math.max(...channels)];
  };
  expect(levels({})).toEqual([15, 245]);
  expect(levels({ printLook: false })).toEqual([0, 255]);
});
