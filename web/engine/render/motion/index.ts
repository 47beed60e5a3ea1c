import { registerMotionEvaluation } from "@engine/render/loop";
import { evaluateEntityMotion } from "./evaluate";
import { applyLayerTextAnimator } from "./layer-animator";
import { clearLayerTilts } from "./layer-tilts";

registerMotionEvaluation({ evaluateEntityMotion, applyLayerTextAnimator, clearLayerTilts });

export { evaluateEntityMotion } from "./evaluate";
export { applyAnimatorToLayer, applyLayerTextAnimator } from "./layer-animator";
export { clearLayerTilts, getLayerTilt, type LayerTilt, registerLayerTilt } from "./layer-tilts";
export { applyLegacyAnimation } from "./legacy-animation";
