/*
 * Times forty camera steps over ten pages of text, drawn by the application's stage and by Konva.
 * Both sides show the same `pages` in the same font, go through the same `views` and end each step
 * with `settle`. Their stages are built once, before the clock starts, and reused. The peer opens
 * our stage first, because the font is loaded there.
 */
import { createStage, type Stage } from "@canvas/run/stage.testing";
import { loadFontWithTimeout } from "@picture/text";
import { addText } from "@picture/text/testing";
import Konva from "konva";
import type { Comparison } from "./comparison";
import { SCREEN, seededRandom, settle } from "./shapes";

const STEPS = 20;
const FONT = { fontFamily: "Lora", fontSize: 16 };
const WORDS =
  "the quick brown fox jumps over a lazy dog while seven wizards quietly examine bright jade symbols".split(
    " ",
  );

/** Ten pages of five hundred words, side by side in two rows. */
const pages = Array.from({ length: 10 }, (_, page) => {
  // A seed for each page makes the pages differ from one another but not between runs. Page 7
  // stands third in the second row, at x 1300 and y 920.
  const random = seededRandom(page + 1);
  const words = Array.from({ length: 500 }, () => WORDS[Math.floor(random() * WORDS.length)]);
  return {
    text: words.join(" "),
    x: 20 + (page % 5) * 640,
    y: 20 + Math.floor(page / 5) * 900,
    width: 600,
    height: 850,
  };
});

/** A pan, then a zoom into the pages. */
const views = [
  ...Array.from({ length: STEPS }, (_, step) => ({ scale: 0.39, x: -step * 7, y: -step * 3 })),
  ...Array.from({ length: STEPS }, (_, step) => ({ scale: 0.39 * 1.05 ** step, x: -140, y: -60 })),
];

let stage: Promise<Stage> | undefined;

async function ourPages(): Promise<Stage> {
  const made = await createStage(SCREEN.width, SCREEN.height);
  document.body.append(made.canvas);
  // Awaited before text is added and drawn, so that the font is there when it is needed.
  await loadFontWithTimeout(made.world, FONT.fontFamily, "400", false);
  for (const { text, x, y, width, height } of pages) {
    addText(made.world, text, { ...FONT, x, y, box: { width, height } });
  }
  // `a` and `d` scale, `e` and `f` move. At 0.39 the pages take about 1240 by 690 pixels, so all
  // ten fit on the screen.
  made.world.camera = { a: 0.39, b: 0, c: 0, d: 0.39, e: 0, f: 0 };
  made.draw();
  return made;
}

let layer: Konva.Layer | undefined;

function peerPages(): Konva.Layer {
  if (layer) return layer;
  const container = document.createElement("div");
  document.body.append(container);
  const board = new Konva.Stage({ container, ...SCREEN });
  layer = new Konva.Layer();
  board.add(layer);
  layer.getCanvas().setPixelRatio(1);
  for (const page of pages) layer.add(new Konva.Text({ ...page, ...FONT, fill: "black" }));
  layer.draw();
  return layer;
}

/** Pans and zooms over ten pages of text in a web font, drawn once before. */
export default {
  peerName: "Konva",
  atMost: 0.5,
  where: "page",
  async ours() {
    stage ??= ourPages();
    const { world, canvas, draw } = await stage;
    const from = performance.now();
    // The pan ends at -133, -57 and the zoom goes on from -140, -60, growing by 5% a step from
    // 0.39 to about 0.99. The camera is set anew in each step, so the state left by an earlier
    // round doesn't matter.
    for (const { scale, x, y } of views) {
      world.camera = { a: scale, b: 0, c: 0, d: scale, e: x, f: y };
      draw();
      settle(canvas);
    }
    return performance.now() - from;
  },
  async peer() {
    // Konva measures text when a node is made, so the font has to be awaited before `peerPages`
    // runs.
    await (stage ??= ourPages());
    const shown = peerPages();
    const canvas = shown.getCanvas()._canvas;
    const from = performance.now();
    for (const { scale, x, y } of views) {
      // Scaling and moving the layer gives the same transform as the camera on our side.
      shown.scale({ x: scale, y: scale });
      shown.position({ x, y });
      // Draws at once; changing the properties alone would leave the drawing to a later animation
      // frame, outside this step.
      shown.draw();
      settle(canvas);
    }
    return performance.now() - from;
  },
} satisfies Comparison;
