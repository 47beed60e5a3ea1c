export { ProjectMediaPanel } from "./media-panel";
export { revealAssetInMedia } from "./reveal";
