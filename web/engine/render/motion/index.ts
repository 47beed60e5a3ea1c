import { registerDrawHooks } from "@engine/render/draw";
import { markActivity, registerMotionEvaluation } from "@engine/render/loop";
import { registerPreviewActivity } from "@engine/text-animator";
import { notePictureChange } from "@engine/world/core";
import { evaluateEntityMotion } from "./evaluate";
import { applyLayerTextAnimator } from "./layer-animator";
import { clearLayerTilts } from "./layer-tilts";
import { clearLayerWindows, getLayerWindow } from "./layer-windows";

registerMotionEvaluation({
  evaluateEntityMotion,
  applyLayerTextAnimator,
  clearLayerTilts(world) {
    clearLayerTilts(world);
    clearLayerWindows(world);
  },
});
registerDrawHooks({ layerWindow: getLayerWindow });
registerPreviewActivity(() => {
  markActivity();
  notePictureChange();
});

export { evaluateEntityMotion } from "./evaluate";
export { applyAnimatorToLayer, applyLayerTextAnimator } from "./layer-animator";
export { clearLayerTilts, getLayerTilt, type LayerTilt, registerLayerTilt } from "./layer-tilts";
export { applyLegacyAnimation } from "./legacy-animation";
