export {
  ASSET_KIND_FILTERS,
  AssetTile,
  ProjectAssetPicker,
  ProjectAssetPickerPanel,
  type ProjectAssetPickerProps,
} from "./assets/asset-picker";
export { FillBlendModeMenu } from "./fill/blend-mode-menu";
export { FILL_EDITOR_TABS, FillEditorPanel, type FillTab } from "./fill/fill-editor";
export { FillPaintRow, FillRow, ImageTintRow } from "./fill/fill-row";
export { PAINT_KIND_LABELS, paintLabel } from "./fill/labels";
export { PaintThumbnail } from "./fill/paint-thumbnail";
export { paintGradientCss } from "./gradient/css";
export { GradientEditor } from "./gradient/gradient-editor";
export { HexInput } from "./hex-input";
