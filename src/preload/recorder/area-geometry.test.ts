/*
 * Checks the arithmetic of recording areas on a 1920 by 1080 screen, with 64 as the smallest side,
 * a gap of 12 and a strip of 96 kept free at the bottom.
 */
import { expect, it } from "vitest";
import { areaGeometry } from "./area-geometry";

const { resizeArea, drawArea, typedArea, areaPixels, areaPanelAt } = areaGeometry(64, 12, 96);
const screen = { width: 1920, height: 1080 };
const area = { x: 100, y: 200, width: 640, height: 480 };

it.each([
  // An edge stops short of the opposite one, which stays where it is.
  ["w", 5000, 0, { x: 676, y: 200, width: 64, height: 480 }],
  ["ne", 50, -500, { x: 100, y: 0, width: 690, height: 680 }],
  ["s", 0, 5000, { x: 100, y: 200, width: 640, height: 880 }],
])("pulls the area's edge %s by %i and %i", (handle, dx, dy, result) => {
  expect(resizeArea(area, handle, dx, dy, screen)).toEqual(result);
});

it("begins and ends areas only where a film can, without moving the other edge", () => {
  const even = { ...screen, step: 2 };
  // The left edge lands on 103 and rounds to 104, while the right one stays at 740, which leaves
  // 636.
  expect(resizeArea(area, "nw", 3, -5, even)).toEqual({ x: 104, y: 196, width: 636, height: 484 });
  expect(typedArea(area, "width", 2001, { ...even, width: 1365 })).toMatchObject({ x: 0, width: 1364 });
});

it("draws, types and measures areas, and keeps the panel beside them", () => {
  expect(drawArea({ x: 300, y: 5000 }, { x: -10, y: 100 }, screen)).toEqual({
    x: 0,
    y: 100,
    width: 300,
    height: 980,
  });
  expect(typedArea(area, "width", 10, screen).width).toBe(64);
  expect(areaPixels({ width: 1001, height: 600 }, 2)).toEqual({ width: 2002, height: 1200 });
  const panel = { width: 400, height: 40 };
  expect(areaPanelAt(area, panel, screen, 0)).toEqual({ x: 220, y: 692 });
  // Below, the panel would end at 500 + 480 + 12 + 40 = 1032, past the limit of 1080 - 96 = 984,
  // so it goes above, at 500 - 12 - 40 = 448.
  expect(areaPanelAt({ ...area, y: 500 }, panel, screen, 0)).toEqual({ x: 220, y: 448 });
  expect(areaPanelAt({ x: 0, y: 0, ...screen }, panel, screen, 0)).toEqual({ x: 760, y: 12 });
});
