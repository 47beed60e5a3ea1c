/*
 * Times sixty frames in which a carousel template is drawn six times over, against the same cards
 * drawn with `drawImage`. `prepare` runs once for both sides; it draws each frame beforehand and
 * keeps the placements that `draw` returns, which the peer replays. The sides share one canvas, so
 * `timeOf` clears it before each frame.
 */
import type { Comparison } from "./comparison";

const [WIDTH, HEIGHT, SIDE] = [1080, 1350, 500];
const FRAMES = 60;
/** Each shows five cards at a time. */
const BELTS = 6;

const context = (width: number, height: number) =>
  new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: false })!;

async function prepare() {
  const { FAMILIES } = await import("@templates/families/index");
  const { drawTemplateFrame, openFamily } = await import("@templates/programs/painter");
  const family = FAMILIES.get("carousel01")!;
  const contents = await family.load();
  const opened = { family: contents, painter: openFamily(contents, { mode: "realtime", repaint() {} }) };
  const pictures = await Promise.all(
    [0, 120, 240].map((hue) => {
      const picture = context(SIDE, SIDE);
      picture.fillStyle = `hsl(${hue} 60% 50%)`;
      picture.fillRect(0, 0, SIDE, SIDE);
      return createImageBitmap(picture.canvas);
    }),
  );
  const params = { ...family.defaults, planeSize: SIDE, gap: 20 };
  const canvas = context(WIDTH, HEIGHT);
  const draw = (seconds: number) =>
    drawTemplateFrame(canvas, opened, pictures, params, seconds, WIDTH, HEIGHT);
  // At 30 frames a second this covers the times from 0 to about 1.97 seconds, the same ones that
  // `ours` draws later.
  const places = Array.from({ length: FRAMES }, (_, frame) => draw(frame / 30));
  return { canvas, draw, pictures, places };
}
let prepared: ReturnType<typeof prepare> | undefined;

async function timeOf(drawBelt: (stage: Awaited<ReturnType<typeof prepare>>, frame: number) => void) {
  const stage = await (prepared ??= prepare());
  const from = performance.now();
  for (let frame = 0; frame < FRAMES; frame++) {
    stage.canvas.clearRect(0, 0, WIDTH, HEIGHT);
    // The belts land on the same spot; repeating them only multiplies the work of a frame.
    for (let belt = 0; belt < BELTS; belt++) drawBelt(stage, frame);
    // Drawing is done when somebody looks.
    stage.canvas.getImageData(0, 0, 1, 1);
  }
  return performance.now() - from;
}

/** Sixty frames of thirty moving cards. */
export default {
  peerName: "the same pictures drawn on a bare canvas",
  atMost: 1.2,
  where: "page",
  ours: () => timeOf(({ draw }, frame) => void draw(frame / 30)),
  peer: () =>
    timeOf(({ canvas, pictures, places }, frame) => {
      // Placements give the center of a card, while `drawImage` wants its upper left corner:
      // center 540 and width 500 start at 290. A card with a null slot has no picture to draw.
      for (const { slot, cx, cy, width, height } of places[frame]) {
        if (slot !== null) canvas.drawImage(pictures[slot], cx - width / 2, cy - height / 2, width, height);
      }
    }),
} satisfies Comparison;
