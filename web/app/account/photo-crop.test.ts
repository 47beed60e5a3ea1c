/*
 * Checks which square is cut from a photo after it has been placed, moved and zoomed, and that
 * edges and zoom limits hold.
 */
import { expect, it } from "vitest";
import { cutOf, moveCrop, startCrop, zoomCrop } from "./photo-crop";

// A photo of 1600 by 900 is covered by its height: the square takes 900 of its pixels and leaves
// (1600 − 900) / 2 = 350 on the left. A zoom of 9 is held at 4, so 1000 / 4 = 250 are seen.
it.each([
  ["a wide photo", startCrop(1600, 900), { x: 350, y: 0, side: 900, pixels: 512 }],
  ["a small one", startCrop(200, 200), { x: 0, y: 0, side: 200, pixels: 200 }],
  ["one pushed past its edge", moveCrop(startCrop(1600, 900), 999, 999), { x: 0, y: 0 }],
  [
    "one enlarged at its corner",
    zoomCrop(startCrop(1000, 1000), 9, { x: 0, y: 0 }),
    { x: 0, y: 0, side: 250 },
  ],
  [
    "one made small again",
    zoomCrop(moveCrop(zoomCrop(startCrop(900, 1600), 4), -9999, -9999), 1),
    { x: 0, y: 700, side: 900 },
  ],
])("cuts a square from %s", (_, crop, expected) => {
  const cut = cutOf(crop);
  for (const [name, value] of Object.entries(expected)) {
    // Scaling there and back leaves tiny fractions, so the values are compared to six digits.
    expect(cut[name as keyof typeof cut]).toBeCloseTo(value, 6);
  }
});
