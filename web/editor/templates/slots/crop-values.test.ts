/*
 * Pins down the crop arithmetic on a 4000 by 3000 photo: scaling, placing, fitting, turning and
 * changing the frame's shape. The expected values are plain geometry, so they can be worked out
 * again by hand.
 */
import type { SlotCrop } from "@picture/paint";
import { lockSlotCropAspect } from "@templates/slots/edits";
import { expect, test } from "vitest";
import {
  fitMode,
  positionOf,
  turnCrop,
  withAspect,
  withFitMode,
  withPosition,
  withScale,
} from "./crop-values";

const photo = { width: 4000, height: 3000 };
const square: SlotCrop = { aspect: "1:1", scale: 1 };

test("a picture is scaled around its middle and moved by pixels", () => {
  const large = withScale(square, photo, 2);
  // At scale 1 the square shows 3000 by 3000 pixels from x 500. At scale 2 it shows 1500 by 1500
  // from x 1250 and y 750, and 1250 / 4000 is 0.3125.
  expect(large).toEqual({ aspect: "1:1", scale: 2, panX: 0.3125, panY: 0.25 });
  expect(withScale(large, photo, 50).scale).toBe(10);
  expect(withScale(large, photo, 0.01).scale).toBe(0.05);
  expect(withPosition(large, photo, { x: -400 })).toMatchObject({ panX: 0.1, panY: 0.25 });
});

test("on a screen a picture is placed in the screen's pixels", () => {
  const screen = { width: 1290, height: 2796 };
  const crop = lockSlotCropAspect(null, screen);
  // Filling a height of 2796 makes the photo 3728 wide, and half of what sticks out lies left of
  // the screen.
  expect(positionOf(crop, photo, screen).x).toBeCloseTo(-(3728 - 1290) / 2);
  const moved = withPosition(crop, photo, { x: -100, y: 0 }, screen);
  expect(positionOf(moved, photo, screen).x).toBeCloseTo(-100);
  expect(lockSlotCropAspect({ aspect: "1:1", scale: 2, panX: 0.1 }, screen)).toMatchObject({
    scale: 2,
    panX: 0.1,
  });
});

test("a whole picture stays whole when it is turned", () => {
  const tall = { aspect: "9:16", scale: 1 };
  const whole = withFitMode(tall, "fit", photo);
  // The frame's 0.5625 divided by the photo's 4 / 3; once turned, the photo is 3 / 4 and the
  // result is 0.75.
  expect(whole.scale).toBeCloseTo(0.421875);
  expect(fitMode(whole, photo)).toBe("fit");
  expect(turnCrop(whole, photo).scale).toBeCloseTo(0.75);
  expect(turnCrop({ ...tall, scale: 2, panX: 0.1 }, photo)).toEqual({ aspect: "9:16", scale: 2 });
});

test.each([
  [{ aspect: "16:9", scale: 2 }, "custom", { aspect: "custom", scale: 2, cropW: 16, cropH: 9 }],
  [null, "custom", { aspect: "custom", scale: 1, cropW: 1, cropH: 1 }],
  [square, "original", null],
  [null, "1:1", square],
])("the shape of %j becomes %s", (crop, aspect, expected) => {
  expect(withAspect(crop, aspect)).toEqual(expected);
});
