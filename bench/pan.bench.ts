import type { Comparison } from "./comparison";
import { ourShapes, peerShapes, settle } from "./shapes";

const STEPS = 20;

/** Moves the view over 5,000 mixed shapes; each step draws a whole frame of 1280 × 720. */
export default {
  peerName: "Konva",
  atMost: 0.8,
  where: "page",
  async ours() {
    const { world, canvas, draw } = await ourShapes();
    const from = performance.now();
    for (let step = 0; step < STEPS; step++) {
      world.camera = { a: 1, b: 0, c: 0, d: 1, e: -step * 7, f: -step * 3 };
      draw();
      settle(canvas);
    }
    return performance.now() - from;
  },
  async peer() {
    const layer = await peerShapes();
    const canvas = layer.getCanvas()._canvas;
    const from = performance.now();
    for (let step = 0; step < STEPS; step++) {
      layer.position({ x: -step * 7, y: -step * 3 });
      layer.draw();
      settle(canvas);
    }
    return performance.now() - from;
  },
} satisfies Comparison;
