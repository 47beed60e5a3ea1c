export { drawnBounds, tilts } from "./drawn-bounds";
export { layerBox, layerBoxBounds } from "./layer-box";
export { paintedReach } from "./reach";
