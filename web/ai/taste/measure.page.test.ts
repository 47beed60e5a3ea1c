/*
 * Draws word marks on a canvas, measures them as files, and checks that the hash comparison and
 * the pixel comparison together accept a shrunken JPEG copy but refuse another word, a one-letter
 * change and another colour.
 */
import { expect, test } from "vitest";
import { isDuplicateReference, measureFile, showSame } from "./measure";

/** A word mark, as brand kits have them by the folder. */
async function mark(word: string, { side = 600, colour = "#000", type = "image/png" } = {}): Promise<File> {
  const canvas = new OffscreenCanvas(side, side);
  const context = canvas.getContext("2d")!;
  context.fillStyle = "#fff";
  context.fillRect(0, 0, side, side);
  context.fillStyle = colour;
  // The type size and baseline follow the side, so a mark of 200 pixels has the same layout as one
  // of 600.
  context.font = `bold ${side / 5}px sans-serif`;
  context.textAlign = "center";
  context.fillText(word, side / 2, side * 0.57);
  return new File([await canvas.convertToBlob({ type, quality: 0.6 })], `${word}.png`, { type });
}

test("a smaller copy of a logo is known, another logo or colour isn't", async () => {
  const orbit = await measureFile(await mark("ORBIT"));
  const cases: [File, boolean][] = [
    [await mark("ORBIT", { side: 200, type: "image/jpeg" }), true],
    [await mark("Kiosk"), false],
    [await mark("ORBIS"), false],
    [await mark("ORBIT", { colour: "#e33" }), false],
  ];
  for (const [file, isSame] of cases) {
    const found = await measureFile(file);
    // Same order as the two checks are meant for: the pixels are compared only if the measures
    // already agree.
    const isTaken = isDuplicateReference(orbit, found) && (await showSame(orbit.thumbnail, found.thumbnail));
    expect(isTaken, file.name).toBe(isSame);
  }
});
