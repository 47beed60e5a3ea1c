import { findTopHitRegion } from "@canvas/input";
import type { Comparison } from "./comparison";
import { ourShapes, peerShapes, SCREEN, seededRandom } from "./shapes";

/** A pointer is moved for hours: what counts is the time once the browser has compiled the code. */
const POINTS = 5000;

const points = () => {
  const random = seededRandom(3);
  return Array.from({ length: POINTS }, () => ({
    x: Math.floor(random() * SCREEN.width),
    y: Math.floor(random() * SCREEN.height),
  }));
};

/** Finds the topmost shape under 5,000 points. */
export default {
  peerName: "Konva",
  atMost: 1,
  where: "page",
  async ours() {
    const { world } = await ourShapes();
    const at = points();
    const from = performance.now();
    for (const { x, y } of at) findTopHitRegion(world, { clientX: x, clientY: y });
    return performance.now() - from;
  },
  async peer() {
    const layer = await peerShapes();
    const at = points();
    const from = performance.now();
    for (const point of at) layer.getIntersection(point);
    return performance.now() - from;
  },
} satisfies Comparison;
