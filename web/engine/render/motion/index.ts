/*
 * Hands the motion code to the render loop, the drawing hooks and the text animator's preview as
 * soon as the module is loaded, and passes the motion functions on to importers.
 */
import { provide } from "@engine/basics";
import { drawHooks } from "@engine/render/draw";
import { layerMotion, markActivity } from "@engine/render/loop";
import { previewActivity } from "@engine/text-animator";
import { notePictureChange } from "@engine/world/core";
import { evaluateEntityMotion } from "./evaluate";
import { applyLayerTextAnimator } from "./layer-animator";
import { clearLayerTilts } from "./layer-tilts";
import { clearLayerWindows, getLayerWindow } from "./layer-windows";

provide(layerMotion, {
  evaluation: {
    evaluateEntityMotion,
    applyLayerTextAnimator,
    clearLayerTilts(world, layer) {
      // Inside the method this name still means the imported function, so the call does not
      // recurse.
      clearLayerTilts(world, layer);
      clearLayerWindows(world, layer);
    },
  },
});
provide(drawHooks, { layerWindow: getLayerWindow });
provide(previewActivity, {
  markActivity() {
    markActivity();
    notePictureChange();
  },
});

export { evaluateEntityMotion } from "./evaluate";
export { applyAnimatorToLayer, applyLayerTextAnimator } from "./layer-animator";
export { clearLayerTilts, getLayerTilt, type LayerTilt, registerLayerTilt } from "./layer-tilts";
export { applyLegacyAnimation } from "./legacy-animation";
