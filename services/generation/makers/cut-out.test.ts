import sharp from "sharp";
import { expect, it } from "vitest";
import { cutOut } from "./cut-out";

it("cuts what is drawn on a plain ground out along its edge", async () => {
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="1344" height="756">
    <rect width="1344" height="756" fill="#345"/><ellipse cx="672" cy="378" rx="260" ry="190" fill="#fd2"/></svg>`;
  const { data, width, isClear } = await cutOut(await sharp(Buffer.from(drawing)).png().toBuffer());
  const coverAt = (x: number) => data[(378 * width + x) * 4 + 3];
  expect([402, 422, 672, 922, 942].map(coverAt)).toEqual([0, 255, 255, 255, 0]);
  expect(isClear).toBe(true);
});
