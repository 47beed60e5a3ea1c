export { displacements, drawnBounds, EFFECT_ROOM, EFFECT_STEP } from "./drawn-bounds";

import "./on-canvas";

export { frameAround, toParentSpace } from "./frame-around";
export { layerBox, layerBoxBounds } from "./layer-box";
