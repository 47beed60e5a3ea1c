/*
 * Compares the planes made from random pixels with values worked out one by one in plain
 * arithmetic: light for each pixel, two colours for each square of four. The wide program and its
 * replacement in script must both match exactly.
 */
import { seededRandom } from "@ground/basics";
import { expect, test, vi } from "vitest";

/** The values of BT.709 in the range of television. */
function lightOf([blue, green, red]: readonly number[]): number {
  // 1,081,344 is 16.5 × 65,536: black gives 16, white 235, and the half rounds.
  return (11_966 * red! + 40_254 * green! + 4_064 * blue! + 1_081_344) >> 16;
}

// Eight pixels are worked on at once, so widths of 38 and 2 end in the middle of a step.
test.each([
  [16, 4, "with"],
  [38, 6, "with"],
  [2, 2, "with"],
  [600, 400, "with"],
  [38, 6, "without"],
])("a picture of %s × %s pixels is taken apart to the last value, %s wide registers", async (...given) => {
  const [width, height, registers] = given;
  vi.resetModules();
  if (registers === "without") vi.spyOn(WebAssembly, "validate").mockReturnValueOnce(false);
  const { makePictureRoom } = await import("./tv-range-planes");
  const { pixels, memory, layout, convert } = makePictureRoom(width, height);
  const random = seededRandom(width);
  // The fourth byte is filled as well, and must not leak into any plane.
  for (const at of pixels.keys()) pixels[at] = random() * 256;
  const pixel = (x: number, y: number) => [...pixels.subarray(4 * (y * width + x), 4 * (y * width + x) + 3)];
  const wanted: number[] = [];
  for (let y = 0; y < height; y++) for (let x = 0; x < width; x++) wanted.push(lightOf(pixel(x, y)));
  const [ofBlue, ofRed]: [number[], number[]] = [[], []];
  for (let y = 0; y < height; y += 2) {
    for (let x = 0; x < width; x += 2) {
      const four = [pixel(x, y), pixel(x + 1, y), pixel(x, y + 1), pixel(x + 1, y + 1)];
      const [blue, green, red] = [0, 1, 2].map((colour) => four.reduce((sum, one) => sum + one[colour]!, 0));
      // The weights add up to 0, so every grey gives 128. Two more bits are shifted out because
      // four pixels were summed.
      ofBlue.push((-6_596 * red! - 22_189 * green! + 28_785 * blue! + 33_685_504) >> 18);
      ofRed.push((28_785 * red! - 26_145 * green! - 2_640 * blue! + 33_685_504) >> 18);
    }
  }
  convert();
  const planes = layout.map(({ offset, stride }, at) => {
    // Strides are padded, 48 for a width of 38, so only the picture's own values are compared.
    const [across, down] = at ? [width / 2, height / 2] : [width, height];
    return Array.from({ length: down }, (_, y) => [
      ...new Uint8Array(memory, offset + y * stride, across),
    ]).flat();
  });
  expect(planes).toEqual([wanted, ofBlue, ofRed]);
});
