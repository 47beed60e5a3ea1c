import { markActivity } from "@document/loop";
import { setComponent } from "@document/world/core";
import type { Comparison } from "./comparison";
import { editorWith } from "./many-layers";

const STEPS = 60;

/** Moves one layer from frame to frame, with 200 in view. */
async function moveOne(layers: number): Promise<number> {
  const { world, boxes, frame } = await editorWith(layers);
  markActivity();
  for (let i = 0; i < 4; i++) frame();
  const from = performance.now();
  for (let step = 0; step < STEPS; step++) {
    setComponent(world, boxes[7], world.components.Position, { x: 400 + step, y: 300 }, false);
    frame();
  }
  return performance.now() - from;
}

/** One changed layer among 20,000 must cost little more than one among 1,000. */
export default {
  peerName: "the same with 1,000 layers",
  atMost: 2,
  where: "page",
  ours: () => moveOne(20_000),
  peer: () => moveOne(1000),
} satisfies Comparison;
