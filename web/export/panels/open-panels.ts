export { LayerImageExportDialog, ScenesExportDialog, StillExportPanel } from "./image-settings";
export { SceneExportPanel } from "./scene-panel";
