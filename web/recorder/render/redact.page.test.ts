/*
 * Covers random parts of a canvas full of text and measures how much detail is left there. Blur is
 * judged by the strongest step in brightness between nearby pixels, mosaic by how few different
 * colours remain. The places come from a generator with a fixed seed, so a failure comes back on
 * the next run.
 */
import { expect, test } from "vitest";
import { createRedactor } from "./redact";

const [WIDTH, HEIGHT] = [960, 540];
/** Of letters whose edges are that faint nothing can be read. */
const FAINT = 40;

function screenOf(letters: number) {
  const canvas = new OffscreenCanvas(WIDTH, HEIGHT);
  const context = canvas.getContext("2d", { willReadFrequently: true })!;
  context.fillStyle = "#fff";
  context.fillRect(0, 0, WIDTH, HEIGHT);
  context.fillStyle = "#000";
  context.font = `${letters}px sans-serif`;
  context.textBaseline = "top";
  for (let y = 1; y < HEIGHT; y += letters * 1.1) context.fillText("pA55-wQrd kEy8 ".repeat(20), 0, y);
  return canvas;
}

/** The strongest edge between two places that lie half a stroke of a letter apart. */
function strongestEdge({ data, width, height }: ImageData, apart: number) {
  let strongest = 0;
  for (let y = 0; y < height; y++)
    for (let x = apart; x < width; x++) {
      // Four bytes make a pixel and only red is compared, enough for black on white; x starts at
      // apart so that the earlier pixel is in the same row.
      const at = 4 * (y * width + x);
      strongest = Math.max(strongest, Math.abs(data[at]! - data[at - 4 * apart]!));
    }
  return strongest;
}

test.each(["blur", "mosaic"] as const)(
  "nothing can be read below a cover (%s), at the screen's edges least of all",
  (mode) => {
    // Seeded anew for each mode, so both are tried on the same rectangles.
    let seed = 7;
    const random = () => (seed = (seed * 48271) % 2147483647) / 2147483647;
    for (const letters of [12, 24, 48]) {
      const screen = screenOf(letters);
      for (let i = 0; i < 12; i++) {
        // Sizes are shares of the screen: 24px letters and a draw of 0.5 give 24 * 7 / 960 =
        // 0.175.
        const width = Math.min(1, (letters * (2 + 10 * random())) / WIDTH);
        const height = Math.min(1, (letters * (1 + 4 * random())) / HEIGHT);
        // At a corner, at an edge, or anywhere.
        const place = (room: number) => room * (random() < 0.7 ? Math.round(random()) : random());
        const rect = { x: place(1 - width), y: place(1 - height), width, height };
        const cover = { id: "a", startMs: 0, endMs: 10, rect, mode, strength: 0.5 };
        const shown = createRedactor({ redactions: [cover] }).apply(screen, WIDTH, HEIGHT, 5);
        const seen = shown
          .getContext("2d")!
          .getImageData(rect.x * WIDTH, rect.y * HEIGHT, width * WIDTH, height * HEIGHT);
        // A mosaic has one colour per tile, so 300 by 90 pixels must show fewer than 900 colours.
        if (mode === "blur")
          expect(strongestEdge(seen, 2), JSON.stringify({ letters, rect })).toBeLessThan(FAINT);
        else
          expect(new Set(new Uint32Array(seen.data.buffer)).size).toBeLessThan(
            (width * WIDTH * height * HEIGHT) / 30,
          );
      }
    }
  },
);
