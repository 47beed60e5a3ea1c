export { downloadAssetFile, renameProjectAsset } from "./asset-actions";
export { type LassoBox, useLassoSelection } from "./lasso";
export { LassoOutline } from "./lasso-outline";
export { MediaTile } from "./media-tile";
export { RenameField } from "./panel/rename-field";
export { formatClockTime, PreviewPlaybackBar, ProgressSlider } from "./playback-bar";
export { clickSelect, isToggleClick, NO_TILES, type TileSelection } from "./tile-selection";
