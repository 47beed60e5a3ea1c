export { selectedLayerAssetId } from "../usage/uses";
export { ProjectMediaPanel } from "./media-panel";
export { revealAssetInMedia } from "./state";
