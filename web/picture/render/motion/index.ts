/*
 * Bundles the motion functions into the one object that the document loop's type describes, and
 * re-exports them for direct use.
 */
import type { MotionEvaluation } from "@document/loop";
import { evaluateEntityMotion } from "./evaluate";
import { applyLayerTextAnimator } from "./layer-animator";
import { clearLayerTilts } from "./layer-tilts";
import { clearLayerWindows } from "./layer-windows";

export const motionEvaluation: MotionEvaluation = {
  evaluateEntityMotion,
  applyLayerTextAnimator,
  // Both go in one call, as a single animator step can register a tilt and a window for the same
  // layer.
  clearLayerTilts(world, layer) {
    clearLayerTilts(world, layer);
    clearLayerWindows(world, layer);
  },
};

export { evaluateEntityMotion } from "./evaluate";
export { applyAnimatorToLayer, applyLayerTextAnimator } from "./layer-animator";
export { clearLayerTilts, getLayerTilt, type LayerTilt, registerLayerTilt } from "./layer-tilts";
export { getLayerWindow } from "./layer-windows";
export { applyLegacyAnimation } from "./legacy-animation";
