export { displacements, drawnBounds, EFFECT_ROOM, EFFECT_STEP, scaleOf } from "./drawn-bounds";

export { frameAround, toParentSpace } from "./frame-around";
export { layerBox, layerBoxBounds } from "./layer-box";
export { reachesCanvas, seenBounds } from "./on-canvas";
