import { markActivity } from "@document/loop";
import type { Comparison } from "./comparison";
import { openEditor } from "./editor";
import { addShapes, peerShapes, settle } from "./shapes";

const STEPS = 20;

let editor: ReturnType<typeof openEditor> | undefined;

/** Moves the view over 5,000 mixed shapes of an editor; each step is a whole frame of 1280 × 720. */
export default {
  peerName: "Konva",
  atMost: 0.5,
  where: "page",
  async ours() {
    editor ??= openEditor("pan", addShapes);
    const { world, frame } = await editor;
    markActivity();
    world.camera = { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 };
    for (let i = 0; i < 4; i++) frame();
    const from = performance.now();
    for (let step = 1; step <= STEPS; step++) {
      world.camera = { a: 1, b: 0, c: 0, d: 1, e: -step * 7, f: -step * 3 };
      frame();
    }
    // Once the view rests, all is drawn anew.
    frame(200);
    return performance.now() - from;
  },
  async peer() {
    const layer = await peerShapes();
    const canvas = layer.getCanvas()._canvas;
    const from = performance.now();
    for (let step = 1; step <= STEPS; step++) {
      layer.position({ x: -step * 7, y: -step * 3 });
      layer.draw();
      settle(canvas);
    }
    return performance.now() - from;
  },
} satisfies Comparison;
