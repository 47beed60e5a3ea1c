export * from "./drag";
export { FileName } from "./file-name";
export { FolderPicture } from "./folder-picture";
export { InlineRenameField } from "./inline-rename-field";
export { type LassoBox, useLassoSelection } from "./lasso";
export { LassoOutline } from "./lasso-outline";
export { MediaTile } from "./media-tile";
export * from "./tile-selection";
export { type MediaViewMode, useMediaViewMode } from "./view-mode";
